#include "host/MainLoop.h"

#include <glib-unix.h>
#include <gtk/gtk.h>

#include <algorithm>
#include <atomic>

#include "platform/Control.h"

namespace host {
namespace {

std::atomic<bool> g_scheduled = false;

// A share of the work that is due, so that the windows stay alive however much there is.
gboolean Work(gpointer) {
  g_scheduled = false;
  for (int i = 0; i < 100; ++i)
    if (!platform::RunOne()) return G_SOURCE_REMOVE;
  return G_SOURCE_CONTINUE;
}

}  // namespace

void StartMainLoop(int argc, char** argv) {
  // Without it pages stay blank where there is no graphics card, as on a virtual display.
  g_setenv("WEBKIT_DISABLE_DMABUF_RENDERER", "1", FALSE);
  gtk_init(&argc, &argv);
  for (const int signal : {SIGINT, SIGTERM})
    g_unix_signal_add(
        signal,
        [](gpointer) -> gboolean {
          QuitMainLoop();
          return G_SOURCE_CONTINUE;
        },
        nullptr);
  platform::OnWork([](Kor::Time due) {
    const int64_t wait = (due - Kor::Time::Now()).InMilliseconds();
    if (wait > 0) {
      g_timeout_add(static_cast<guint>(std::min<int64_t>(wait + 1, G_MAXUINT)), Work, nullptr);
    } else if (!g_scheduled.exchange(true)) {
      g_idle_add_full(G_PRIORITY_DEFAULT, Work, nullptr, nullptr);
    }
  });
}

void RunMainLoop() { gtk_main(); }
void QuitMainLoop() {
  if (gtk_main_level() > 0) gtk_main_quit();
}

}  // namespace host
