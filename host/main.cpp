// The client: its main window, and the window of the meeting, which is a process of its own.
//
//   vexa_client <folder> [<session>]                      plays <session>.client, if one is given
//   vexa_client <folder> [<session>] --meeting <socket>   what the main client starts; plays <session>.meeting
//
// With VEXA_LOG=1 in the environment the log goes to the error output.
#include <cstdio>
#include <cstdlib>
#include <functional>
#include <optional>

#include "host/Client.h"
#include "host/MainLoop.h"
#include "host/MeetingPanel.h"
#include "host/MeetingProcess.h"
#include "host/PageRequests.h"
#include "host/Session.h"
#include "host/Widgets.h"
#include "platform/HostContext.h"
#include "platform/Log.h"
#include "platform/LogOutput.h"
#include "platform/PtApp.h"
#include "platform/meeting/Meeting.h"

namespace {

using namespace host;
using platform::Meeting;

constexpr const char* kMeetingsApp = "notes";  // opens beside the meeting
constexpr const char* kMainHint =
    "<big>This client shows the apps module at work.</big>\n\n"
    "Press <b>Notes</b> in the list of apps, then <b>Start a meeting</b>.";
constexpr const char* kMeetingHint = "Open an app at the left.";

struct Arguments {
  std::string folder;
  std::string session;
  int socket = -1;
};

int RunMainClient(const Arguments& arguments) {
  platform::MainClient::SetUserRecord(quol_apps::kMainClientEnv, Client::UserRecord());
  Client client(Kor::kMainClientProcess, arguments.folder);
  MeetingProcess meeting(client.Service(), {arguments.folder, arguments.session}, std::bind_front(&Client::Say, &client));

  GtkBox* left = GTK_BOX(gtk_box_new(GTK_ORIENTATION_VERTICAL, 6));
  GtkWidget* launcher = gtk_box_new(GTK_ORIENTATION_VERTICAL, 0);
  gtk_box_pack_start(left, launcher, TRUE, TRUE, 0);
  AddButton(left, "Start a meeting", [&] { meeting.Start(); });
  AddButton(left, "About this client", [&] { client.OpenApp(Client::kBuiltInApp); });
  client.Show("Client", left, kMainHint);
  client.OpenLauncher(GTK_BOX(launcher));

  using enum MeetingProcess::Ending;
  std::optional<Session> session;
  if (!arguments.session.empty())
    session.emplace(client, arguments.session + ".client",
                    Session::Facts{{"the meeting has ended well", [&] { return meeting.HowItEnded() == Well; }},
                                   {"the meeting was killed", [&] { return meeting.HowItEnded() == Killed; }}});
  RunMainLoop();
  const bool passed = !session || session->Passed();
  return meeting.End() && passed ? EXIT_SUCCESS : EXIT_FAILURE;
}

int RunMeeting(const Arguments& arguments) {
  Meeting::Start();
  Meeting::Lock()->Here().userRecord = std::make_shared<quol_apps::VexaUserRecord>(Client::UserRecord());
  Meeting::ConnectToMainClient(platform::ProcessChannel::OverSocket(arguments.socket));
  Client client(Kor::kMeetingProcess, arguments.folder);
  Meeting::Lock()->answerToken = [&client](uint32_t requestNumber) { client.AnswerMeetingToken(requestNumber); };

  MeetingPanel panel(client);
  client.Show("Meeting", panel.Box(), kMeetingHint);
  client.OpenApp(kMeetingsApp);

  std::optional<Session> session;
  if (!arguments.session.empty()) session.emplace(client, arguments.session + ".meeting");
  RunMainLoop();
  return !session || session->Passed() ? EXIT_SUCCESS : EXIT_FAILURE;
}

}  // namespace

// The browser engine keeps what it has to the end of the process.
extern "C" __attribute__((visibility("default"))) const char* __asan_default_options() { return "detect_leaks=0"; }

int main(int argc, char** argv) {
  Arguments arguments;
  for (int i = 1; i < argc; ++i) {
    const std::string argument = argv[i];
    if (argument == "--meeting" && i + 1 < argc) {
      arguments.socket = std::atoi(argv[++i]);
    } else if (arguments.folder.empty()) {
      arguments.folder = argument;
    } else {
      arguments.session = argument;
    }
  }
  if (arguments.folder.empty()) {
    std::fprintf(stderr, "usage: vexa_client <folder with marketplace/ and sites/> [<session>]\n");
    return EXIT_FAILURE;
  }
  platform::Logs::SetMinLevel(platform::IsLogShown() ? 2 : 3);  // a user's client logs failures only
  StartMainLoop(argc, argv);
  ServePageRequests();
  return arguments.socket < 0 ? RunMainClient(arguments) : RunMeeting(arguments);
}
