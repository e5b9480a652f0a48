/*
 * Runs this program a second time as a child, joined by a socket pair, and turns the child's life
 * into the module's meeting state. Start spawns it and announces the meeting; the child watch
 * calls OnEnded from the main loop, which takes that back however the child ended. mPid links
 * them: it is nonzero while a child runs, and Start and End decide by it.
 */
#include "host/MeetingProcess.h"

#include <signal.h>
#include <sys/prctl.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include <filesystem>

#include "host/MainLoop.h"
#include "platform/PtApp.h"

namespace host {
namespace {

constexpr int kChildsSocket = 3;
constexpr int kSecondsToEnd = 30;  // a build machine may have much else to do

// Without a line the platform keeps what is sent, and whoever sent it would wait for an answer. This one has no other end.
void HangUp() { platform::MainClient::Lock()->toConf = platform::ProcessChannel::MakePair().first; }

}  // namespace

MeetingProcess::MeetingProcess(quol_apps::IVexaService& service, std::vector<std::string> arguments,
                               std::function<void(const Text&)> say)
    : mService(service), mArguments(std::move(arguments)), mSay(std::move(say)) {
  HangUp();
}

void MeetingProcess::Start() {
  if (mPid != 0) {
    kill(mPid, kRaiseSignal);
    return;
  }
  int ends[2];
  // Close-on-exec keeps these descriptors out of other programs; the spawn below gives the child
  // its end as number 3.
  if (socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, ends) != 0) return;
  const auto channel = platform::ProcessChannel::OverSocket(ends[0]);

  const std::string program = std::filesystem::read_symlink("/proc/self/exe"), socket = std::to_string(kChildsSocket);
  std::vector<const char*> argv = {program.c_str()};
  for (const std::string& argument : mArguments) argv.push_back(argument.c_str());
  argv.insert(argv.end(), {"--meeting", socket.c_str(), nullptr});
  // Runs in the child between fork and exec. The death signal outlasts the exec, so the child gets
  // SIGTERM when the thread that started it ends.
  const auto endWithParent = [](gpointer) {
    HoldBackSignals(true);
    prctl(PR_SET_PDEATHSIG, SIGTERM);
  };
  // GLib must leave the reaping to the watch below, or the exit status would be lost.
  const bool started =
      g_spawn_async_with_pipes_and_fds(nullptr, argv.data(), nullptr, G_SPAWN_DO_NOT_REAP_CHILD, endWithParent, nullptr, -1,
                                       -1, -1, &ends[1], &kChildsSocket, 1, &mPid, nullptr, nullptr, nullptr, nullptr);
  // While this copy stayed open, the parent could not notice that the child's end had closed.
  close(ends[1]);
  mEnding.reset();
  mHasFailed |= !started;
  if (!started) return mSay("The meeting could not be started");

  g_child_watch_add(
      mPid, [](GPid, int status, gpointer self) { static_cast<MeetingProcess*>(self)->OnEnded(status); }, this);
  channel->SetReceiver([&service = mService](int32_t type, const Text& text) { service.OnConfMessageReceived(type, text); });
  platform::MainClient::Lock()->toConf = channel;
  platform::MainClient::Lock()->meetingState = PtMeetingState::kInMeeting;
  mService.OnMeetingStatusChanged(PtMeetingState::kInMeeting);
  mSay("The meeting has its own window");
}

bool MeetingProcess::End() {
  if (mPid == 0) return !mHasFailed;
  kill(mPid, SIGTERM);
  // Repeats every 30 seconds until the source is removed. The check matters: kill with pid 0 would
  // hit this process's own group.
  const auto killIt = [](gpointer self) -> gboolean {
    if (const GPid pid = static_cast<MeetingProcess*>(self)->mPid) kill(pid, SIGKILL);
    return G_SOURCE_CONTINUE;
  };
  // The loop below turns the main context by hand, so that the child watch can run and OnEnded can
  // set mPid to 0.
  const guint deadline = g_timeout_add_seconds(kSecondsToEnd, killIt, this);
  while (mPid != 0) g_main_context_iteration(nullptr, TRUE);
  g_source_remove(deadline);
  return mEnding == Ending::Well && !mHasFailed;
}

void MeetingProcess::OnEnded(int status) {
  mPid = 0;
  // This is a raw wait status: 0 means exit code 0, while exit code 1 arrives as 256.
  const bool killed = WIFSIGNALED(status) && WTERMSIG(status) == SIGKILL;
  mEnding = status == 0 ? Ending::Well : killed ? Ending::Killed : Ending::Badly;
  // A kill makes the End that waited for it return false, but is not remembered for later calls.
  mHasFailed |= mEnding == Ending::Badly;
  mSay(mEnding == Ending::Well ? "The meeting is over" : "The meeting ended unexpectedly");
  HangUp();
  platform::MainClient::Lock()->meetingState = PtMeetingState::kNoMeeting;
  mService.OnMeetingStatusChanged(PtMeetingState::kNoMeeting);
  mService.ClearMeetingEnvAppStates();  // this client takes over no page from the meeting
}

}  // namespace host
