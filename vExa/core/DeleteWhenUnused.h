// The end of an object that other threads may still be using.
#pragma once

#include <memory>
#include <vector>

#include "vExa/core/Log.h"
#include "vExa/core/ModuleLock.h"

namespace quol_apps {

// Deletes an object that can no longer be found, once all threads that are in the module have left it: one of them may be in
// a call to the host, and go on with the object afterwards. Call it without the lock. False when one does not leave, because
// it waits for this very thread, or is this thread: the host may end things from within our calls. Then the object stays for
// good.
template <class T>
bool DeleteWhenUnused(std::unique_ptr<T> object) {
  const bool isUnused = !ModuleLock::IsInside() && ModuleLock::WaitForOthers();
  ModuleLock::Hold door;
  if (isUnused) {
    object.reset();
  } else {
    Log(kLogFailure, "DeleteWhenUnused") << " the host is still in a call of the module";
    static auto* kept = new std::vector<std::unique_ptr<T>>;
    kept->push_back(std::move(object));
  }
  return isUnused;
}

}  // namespace quol_apps
