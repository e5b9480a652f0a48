// What a real client may do to the module, the tests' client does too.
#include <cstdio>
#include <cstdlib>
#include <string_view>

#include "platform/Control.h"
#include "vExa/core/ModuleLock.h"

#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)
#include <sanitizer/common_interface_defs.h>
#define PRINT_STACK __sanitizer_print_stack_trace()
#else
#define PRINT_STACK
#endif

namespace {

// It may wait in its services for another of our calls. So a test fails when the module enters one while it holds its lock.
void OnEntry(const char* service) {
  if (!quol_apps::ModuleLock::IsHeld()) return;
  std::fprintf(stderr, "The module's lock was held in a call to the host: %s\n", service);
  PRINT_STACK;
  if (!std::getenv("LOCKWATCH")) std::_Exit(EXIT_FAILURE);
}

// It may be quicker than the return of the call that it answers. HOST_ANSWERS=inside: within that call; =threads: meanwhile,
// on another thread.
bool BeUnkind() {
  platform::OnEntry(OnEntry);
  const char* const answers = std::getenv("HOST_ANSWERS");
  if (answers && std::string_view(answers) == "inside") platform::AnswerWhen(platform::Answers::Inside);
  if (answers && std::string_view(answers) == "threads") platform::AnswerWhen(platform::Answers::OnAnotherThread);
  return true;
}
const bool g_isUnkind = BeUnkind();

}  // namespace
