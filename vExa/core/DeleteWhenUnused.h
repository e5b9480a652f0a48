// The end of an object that other threads may still be using.
#pragma once

#include <memory>
#include <utility>

#include "vExa/core/ModuleLock.h"

namespace quol_apps {

// Deletes an object that can no longer be found, once all threads that are in the module have left it: one of them may be in
// a call to the host, and go on with the object afterwards.
template <class T>
void DeleteWhenUnused(std::unique_ptr<T> object) {
  ModuleLock::OnceAllHaveLeft([unused = std::shared_ptr<T>(std::move(object))]() mutable { unused.reset(); });
}

}  // namespace quol_apps
