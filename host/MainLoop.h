// The client's main loop: GTK's, with the platform's main-thread work in it.
#pragma once

namespace host {

void StartMainLoop(int argc, char** argv);  // before anything else that shows or posts
void RunMainLoop();
void QuitMainLoop();

}  // namespace host
