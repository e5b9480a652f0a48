// A test fails when somebody in it uses the module's store without the module's lock.
#include <cstdio>
#include <cstdlib>

#include "vExa/core/ModuleLock.h"

namespace {

const bool g_isWatched = [] {
  quol_apps::ModuleLock::OnMissing([] {
    std::fputs("The module's store was used without the module's lock\n", stderr);
    std::abort();
  });
  return true;
}();

}  // namespace
