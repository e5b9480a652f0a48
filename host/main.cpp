// The client: its main window, and the window of the meeting, which is a process of its own.
//
//   vexa_client <folder> [<session>]              plays <session>.client and <session>.meeting, if one is given
//   vexa_client <folder> --meeting <socket> ...   what the main client starts
//
// With VEXA_LOG in the environment the log goes to the error output.
#include <fcntl.h>
#include <signal.h>
#include <sys/prctl.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdlib>
#include <memory>

#include "host/Client.h"
#include "host/MainLoop.h"
#include "host/Session.h"
#include "platform/Control.h"
#include "platform/HostContext.h"
#include "platform/Log.h"
#include "platform/PtApp.h"
#include "platform/Settings.h"
#include "platform/meeting/Meeting.h"
#include "vExa/jssdk/ConsentRequest.h"

namespace {

using host::Client;
using platform::Meeting;
using platform::ProcessChannel;

constexpr const char* kTheApp = "notes";  // the one that opens beside the meeting

struct Arguments {
  std::string folder;
  std::string session;
  int socket = -1;
};

void AddButton(GtkBox* box, const char* label, std::function<void(GtkButton*)> pressed) {
  GtkWidget* button = gtk_button_new_with_label(label);
  auto* kept = new std::function<void(GtkButton*)>(std::move(pressed));
  g_signal_connect_data(
      button, "clicked",
      G_CALLBACK(+[](GtkButton* button, std::function<void(GtkButton*)>* pressed) { (*pressed)(button); }), kept,
      [](gpointer kept, GClosure*) { delete static_cast<std::function<void(GtkButton*)>*>(kept); }, GConnectFlags(0));
  gtk_box_pack_start(box, button, FALSE, FALSE, 0);
}

// A window with something of the client's at the left and its apps at the right.
GtkWidget* NewWindow(const char* title, Client& client, GtkBox* left) {
  GtkWidget* window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
  gtk_window_set_title(GTK_WINDOW(window), title);
  gtk_window_set_default_size(GTK_WINDOW(window), 1000, 640);
  GtkWidget* all = gtk_box_new(GTK_ORIENTATION_VERTICAL, 6);
  GtkWidget* panes = gtk_box_new(GTK_ORIENTATION_HORIZONTAL, 6);
  gtk_widget_set_size_request(GTK_WIDGET(left), 280, -1);
  gtk_box_pack_start(GTK_BOX(panes), GTK_WIDGET(left), FALSE, FALSE, 6);
  gtk_box_pack_start(GTK_BOX(panes), GTK_WIDGET(client.Tabs()), TRUE, TRUE, 0);
  gtk_box_pack_start(GTK_BOX(all), panes, TRUE, TRUE, 0);
  gtk_box_pack_start(GTK_BOX(all), GTK_WIDGET(client.Status()), FALSE, FALSE, 6);
  gtk_container_add(GTK_CONTAINER(window), all);
  g_signal_connect(window, "destroy", G_CALLBACK(host::QuitMainLoop), nullptr);
  gtk_widget_show_all(window);
  return window;
}

// Runs the windows until they are closed or the session is over; 0 unless the session failed.
int Run(Client& client, const std::string& session, std::function<bool()> mayEnd = nullptr) {
  if (session.empty()) return host::RunMainLoop(), 0;
  host::Session play(client, session, std::move(mayEnd));
  play.Play();
  host::RunMainLoop();
  return play.Failed() ? 1 : 0;
}

// The meeting's process, as the main client sees it.
class MeetingProcess {
 public:
  MeetingProcess(Client& client, const Arguments& arguments) : client_(client), arguments_(arguments) {}

  void Start() {
    if (!HasEnded()) return;
    int ends[2];
    if (socketpair(AF_UNIX, SOCK_STREAM, 0, ends) != 0) return;
    fcntl(ends[0], F_SETFD, FD_CLOEXEC);
    pid_ = fork();
    if (pid_ == 0) {
      prctl(PR_SET_PDEATHSIG, SIGTERM);
      const std::string socket = std::to_string(ends[1]);
      execl("/proc/self/exe", "vexa_client", arguments_.folder.c_str(), "--meeting", socket.c_str(),
            arguments_.session.c_str(), nullptr);
      _exit(127);
    }
    close(ends[1]);
    const std::shared_ptr<ProcessChannel> channel = ProcessChannel::OverSocket(ends[0]);
    channel->SetReceiver([this](int32_t type, const Text& text) { client_.Service().OnConfMessageReceived(type, text); });
    platform::MainClient::Lock()->toConf = channel;
  }

  bool HasEnded() { return pid_ <= 0 || (waitpid(pid_, &status_, WNOHANG) == pid_ && (pid_ = 0, true)); }

  // Asks it to end; 0 when it ended as it should.
  int End() {
    if (!HasEnded()) kill(pid_, SIGTERM), waitpid(std::exchange(pid_, 0), &status_, 0);
    return status_;
  }

 private:
  Client& client_;
  const Arguments& arguments_;
  pid_t pid_ = 0;
  int status_ = 0;
};

int RunMainClient(const Arguments& arguments) {
  quol_apps::VexaUserRecord user;
  user.launcherAppId = "launcher";
  user.launcherHomeUrl = "https://launcher.example.com/index.html";
  platform::MainClient::SetUserRecord(0, user);

  Client client(Kor::kMainClientProcess, arguments.folder);
  MeetingProcess meeting(client, arguments);
  GtkBox* left = GTK_BOX(gtk_box_new(GTK_ORIENTATION_VERTICAL, 6));
  GtkWidget* launcher = gtk_box_new(GTK_ORIENTATION_VERTICAL, 0);
  gtk_box_pack_start(left, launcher, TRUE, TRUE, 0);
  AddButton(left, "Start a meeting", [&](GtkButton*) { meeting.Start(); });
  NewWindow("Client", client, left);
  client.OpenLauncher(GTK_BOX(launcher));

  const int failed =
      Run(client, arguments.session.empty() ? "" : arguments.session + ".client", [&] { return meeting.HasEnded(); });
  return meeting.End() != 0 || failed != 0;
}

int RunMeeting(const Arguments& arguments) {
  Meeting::Start();
  quol_apps::VexaUserRecord user;
  user.launcherAppId = "launcher";
  (*Meeting::Lock())[platform::MeetingPlace::Main].userRecord = std::make_shared<quol_apps::VexaUserRecord>(user);

  Client client(Kor::kMeetingProcess, arguments.folder);
  Meeting::Lock()->answerToken = [&client](uint32_t requestNumber) { client.AnswerMeetingToken(requestNumber); };
  Meeting::ConnectToMainClient(ProcessChannel::OverSocket(arguments.socket));
  GtkBox* left = GTK_BOX(gtk_box_new(GTK_ORIENTATION_VERTICAL, 6));
  GtkWidget* people = gtk_label_new("");
  gtk_box_pack_start(left, people, TRUE, TRUE, 0);
  const auto showPeople = [people] {
    std::string names = "In this meeting:\n";
    const auto state = Meeting::Lock();
    for (const ConfUser& user : (*state)[platform::MeetingPlace::Main].users)
      names += "\n" + user.screenName.Str() + (user.audio.muted ? " (muted)" : "");
    gtk_label_set_text(GTK_LABEL(people), names.c_str());
  };
  const auto muteMe = [&client, showPeople](bool mute) {
    Meeting::ChangePerson(1, [mute](ConfUser& me) { me.audio.muted = mute; });
    client.Service().TriggerJsEventOnMyAudioChange();
    showPeople();
  };
  AddButton(left, "Mute me", [muteMe](GtkButton*) { muteMe(true); });
  AddButton(left, "Unmute me", [muteMe](GtkButton*) { muteMe(false); });
  client.perform = [muteMe](const quol_apps::JsCallConsentRequest& request) {
    const bool mute = request.consentItem == quol_apps::ConsentItem::MuteMyAudio;
    if (!mute && request.consentItem != quol_apps::ConsentItem::UnmuteMyAudio) return false;
    muteMe(mute);
    return true;
  };
  std::vector<int> guests;
  AddButton(left, "Somebody joins", [&](GtkButton*) {
    guests.push_back(Meeting::AddPerson("Guest " + std::to_string(guests.size() + 1)));
    showPeople();
  });
  AddButton(left, "Somebody leaves", [&](GtkButton*) {
    if (guests.empty()) return;
    Meeting::RemovePerson(guests.back());
    guests.pop_back();
    showPeople();
  });
  bool gallery = false;
  AddButton(left, "Change the view", [&](GtkButton*) {
    gallery = !gallery;
    client.Service().TriggerJsEventOnMeetingViewChange(gallery ? 1 : 0);
  });
  showPeople();
  NewWindow("Meeting", client, left);
  client.OpenApp({kTheApp, quol_apps::kOpenByHost, 1});
  return Run(client, arguments.session.empty() ? "" : arguments.session + ".meeting");
}

}  // namespace

int main(int argc, char** argv) {
  Arguments arguments;
  for (int i = 1; i < argc; ++i) {
    const std::string argument = argv[i];
    if (argument == "--meeting" && i + 1 < argc) {
      arguments.socket = std::stoi(argv[++i]);
    } else if (arguments.folder.empty()) {
      arguments.folder = argument;
    } else {
      arguments.session = argument;
    }
  }
  const bool log = std::getenv("VEXA_LOG") != nullptr;  // a user's client logs failures only
  platform::Logs::EchoToStderr(log);
  platform::Logs::SetMinLevel(log ? 2 : 3);
  host::StartMainLoop(argc, argv);
  return arguments.socket < 0 ? RunMainClient(arguments) : RunMeeting(arguments);
}
