// The client's main loop: GTK's, with the platform's main-thread work in it.
#pragma once

#include <csignal>
#include <functional>

namespace host {

void StartMainLoop(int argc, char** argv);  // before anything else that shows or posts
void RunMainLoop();
void QuitMainLoop();  // SIGINT and SIGTERM do so too

inline constexpr int kRaiseSignal = SIGUSR2;  // brings the windows to the front
// In a process that is being started: SIGTERM and kRaiseSignal wait until StartMainLoop is ready for them.
void HoldBackSignals(bool hold);

// Runs `cause` and, once that has returned, the work that is due. Waiting for the loop's next turn would cost a page's call
// a tenth of its time.
void RunWithItsWork(const std::function<void()>& cause);

}  // namespace host
