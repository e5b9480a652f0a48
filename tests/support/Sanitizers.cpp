// What the sanitizers pass over. It is compiled in, so that it holds however a test program is started.
#ifdef __SANITIZE_ADDRESS__
#include <sanitizer/lsan_interface.h>

// The runtime and Foundation keep their tables for good. Their objects are passed over too, so the tests count those.
extern "C" __attribute__((visibility("default"))) const char* __lsan_default_suppressions() {
  return "leak:libobjc.so\nleak:libgnustep-base.so\n";
}
extern "C" __attribute__((visibility("default"))) const char* __lsan_default_options() { return "print_suppressions=0"; }

namespace {

// To match a leak against these takes the program's symbols, which costs more than most tests do. So the checker does not
// watch while classes are registered: from before the libraries' constructors until this file's.
__attribute__((section(".preinit_array"), used)) void (*const g_lookAway)() = __lsan_disable;
__attribute__((constructor)) void WatchAgain() { __lsan_enable(); }

}  // namespace
#endif

#ifdef __SANITIZE_THREAD__
// While its classes are initialised, Foundation takes the runtime's lock and one of its own in both orders.
extern "C" __attribute__((visibility("default"))) const char* __tsan_default_suppressions() {
  return "deadlock:^objc_mutex_lock$\n";
}
#endif
