// The client's main loop: GTK's, with the platform's main-thread work in it.
#pragma once

#include <functional>

namespace host {

void StartMainLoop(int argc, char** argv);  // before anything else that shows or posts
void RunMainLoop();
void QuitMainLoop();  // SIGINT and SIGTERM do so too

// In a process that is being started: SIGTERM waits until StartMainLoop is ready for it.
void HoldBackEndSignal(bool hold);

// Runs `cause` and, once that has returned, the work that is due. Waiting for the loop's next turn would cost a page's call
// a tenth of its time.
void RunWithItsWork(const std::function<void()>& cause);

}  // namespace host
