#include "host/MainLoop.h"

#include <glib-unix.h>
#include <gtk/gtk.h>

#include <algorithm>
#include <atomic>

#include "platform/Control.h"
#include "platform/Looper.h"

namespace host {
namespace {

constexpr int kWorkPerTurn = 100;  // so that the windows stay alive however much there is

std::atomic<bool> g_workComes = false;  // Work is scheduled, or runs and will look for more

gboolean Work(gpointer);

void ScheduleWork() {
  if (!g_workComes.exchange(true)) g_idle_add_full(G_PRIORITY_DEFAULT, Work, nullptr, nullptr);
}

gboolean Work(gpointer) {
  g_workComes = true;
  int done = 0;
  while (done < kWorkPerTurn && platform::RunOne()) ++done;
  g_workComes = false;
  if (platform::RunOne()) ScheduleWork();  // more than a turn's share, or it came from another thread just now
  return G_SOURCE_REMOVE;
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
  g_unix_signal_add(
      kRaiseSignal,
      [](gpointer) -> gboolean {
        GList* windows = gtk_window_list_toplevels();
        for (GList* each = windows; each; each = each->next)
          if (gtk_widget_get_visible(GTK_WIDGET(each->data))) gtk_window_present(GTK_WINDOW(each->data));
        g_list_free(windows);
        return G_SOURCE_CONTINUE;
      },
      nullptr);
  HoldBackSignals(false);
  platform::RunLoopsOnMainThread(true);
  platform::OnWork([](Kor::Time due) {
    const Kor::TimeDelta wait = due - Kor::Time::MM_Now();
    if (wait.InMicroseconds() > 0)
      g_timeout_add(static_cast<guint>(std::min<int64_t>(wait.InMilliseconds() + 1, G_MAXUINT)), Work, nullptr);
    else
      ScheduleWork();
  });
}

void HoldBackSignals(bool hold) {
  sigset_t signals;
  sigemptyset(&signals);
  sigaddset(&signals, SIGTERM);
  sigaddset(&signals, kRaiseSignal);
  pthread_sigmask(hold ? SIG_BLOCK : SIG_UNBLOCK, &signals, nullptr);
}

void RunWithItsWork(const std::function<void()>& cause) {
  g_workComes = true;
  cause();
  Work(nullptr);
}

void RunMainLoop() { gtk_main(); }
void QuitMainLoop() {
  if (gtk_main_level() > 0) gtk_main_quit();
}

}  // namespace host
