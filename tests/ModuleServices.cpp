// What the host can ask the module for, and when it comes to life.
#include <algorithm>
#include <thread>

#include "tests/support/HostTest.h"
#include "vExa/core/VexaInterfaceImpl.h"
#include "vExa/core/VexaModuleClient.h"

using namespace quol_apps;

namespace {

using ModuleServices = tests::HostTest;

TEST_F(ModuleServices, AreFoundByTheirExactName) {
  EXPECT_EQ(host.client().QueryInterface("quolus.class.IVexaModuleAPI"), &host.module());
  // The comparison is exact, so a name in another case finds nothing, and neither an empty name
  // nor a null one may crash the lookup. The cast makes the null a const char* like the literals;
  // a bare nullptr would leave the list without one common type.
  for (const char* name : {"quolus.class.ivexamoduleapi", "", static_cast<const char*>(nullptr)})
    EXPECT_EQ(host.client().QueryInterface(name), nullptr);
}

TEST_F(ModuleServices, LiveFromTheFirstGetToTheRelease) {
  // Pointers to members let one loop check the four get and release pairs. The last column is the
  // number that the service must report as its environment, which shows that each getter returns
  // its own service and not another's.
  const struct {
    IVexaService* (IVexaModuleAPI::*get)(bool);
    void (IVexaModuleAPI::*release)();
    VExaRunningEnv env;
  } services[] = {
      {&IVexaModuleAPI::GetPtService, &IVexaModuleAPI::ReleasePtService, 0},
      {&IVexaModuleAPI::GetConfService, &IVexaModuleAPI::ReleaseConfService, 1},
      {&IVexaModuleAPI::GetPhoneService, &IVexaModuleAPI::ReleasePhoneService, 2},
      {&IVexaModuleAPI::GetContactCenterService, &IVexaModuleAPI::ReleaseContactCenterService, 30},
  };
  IVexaModuleAPI& module = host.module();
  // Each round releases first, because the fixture may have started the service already, and the
  // first check needs it gone.
  for (const auto& [get, release, env] : services) {
    (module.*release)();
    // With false the getter only looks and creates nothing; with true it creates the service if
    // there is none.
    EXPECT_EQ((module.*get)(false), nullptr);
    IVexaService* service = (module.*get)(true);
    ASSERT_NE(service, nullptr);
    EXPECT_EQ(service->GetVExaRunningEnv(), env);
    // A second get with true must return the same object and not replace the one that callers
    // hold.
    EXPECT_EQ((module.*get)(true), service);
    (module.*release)();
    EXPECT_EQ((module.*get)(false), nullptr);
  }
}

TEST_F(ModuleServices, OnlyAReadableMessageEndsThem) {
  // The core is created here so that the last check can show that it outlives the services.
  ASSERT_EQ(host.module().GetVexaCommonApi(false), nullptr);
  ASSERT_NE(host.module().GetVexaCommonApi(true), nullptr);
  Kor::IKorMessageQueueClient& client = host.client();
  // The body is no archive that could be read, so the handlers get a message with content that
  // they must still reject.
  Kor::KorMQ_Msg garbage(20006, "no archive");
  EXPECT_EQ(client.SyncMessageReceived(nullptr, &garbage), 4);
  EXPECT_EQ(client.SyncMessageReceived("com.Quol.app.mainboard.notifyAfterInit", &garbage), 7);
  EXPECT_EQ(client.SyncMessageReceived("com.Quol.app.mainboard.notifyBeforeTerm", &garbage), 7);
  EXPECT_EQ(client.SyncMessageReceived("com.Quol.app.mainboard.notifyBeforeTerm", nullptr), 7);
  // An unknown name is passed over with 0 even though the message is null; only a name that the
  // module handles leads to 7.
  EXPECT_EQ(client.SyncMessageReceived("com.Quol.app.other", nullptr), 0);
  // The unreadable notifyBeforeTerm messages above must have ended nothing: the service that the
  // fixture started is still there.
  EXPECT_NE(host.module().GetPtService(false), nullptr);
  EXPECT_EQ(host.Send(host::kNotifyAfterInit), 0);
  EXPECT_NE(host.module().GetPtService(false), nullptr);
  EXPECT_EQ(host.AnnounceEnd(), 0);
  EXPECT_EQ(host.module().GetPtService(false), nullptr);
  EXPECT_NE(host.module().GetVexaCommonApi(false), nullptr);  // the core lives on, but for process type 33
}

TEST_F(ModuleServices, WorkWithoutDelegates) {
  host.module().SetConfAppDelegate(nullptr);
  host.module().SetPtAppDelegate(nullptr);
  EXPECT_EQ(VexaInterfaceImpl::GetConfAppDelegate(), nullptr);
  EXPECT_EQ(VexaInterfaceImpl::GetPtAppDelegate(), nullptr);
  // With no delegate to ask, the answer falls back to false, and a page's call below still ends
  // without an error.
  EXPECT_FALSE(IsConfInBreakoutRoom());
  EXPECT_EQ(host.OpenPage().Call("getRunningContext").error(), "");
}

// A body tests for null once, calls out, and goes on with the delegate.
TEST_F(ModuleServices, KeepTheirDelegatesUntilTheirCallEndsAgainstOtherThreads) {
  // Starting with false makes the test fail as well if the callback never runs.
  bool hadBoth = false;
  // SetVexaUISink calls this back before it returns, so the delegates are cleared in the middle of
  // a service call. The temporary thread is joined at once, which means that both setters have
  // finished before the check after it.
  host.ui->On(&IVexaServiceUISink::RefreshAppList, [&] {
    std::jthread([&] {
      host.module().SetConfAppDelegate(nullptr);
      host.module().SetPtAppDelegate(nullptr);
    }).join();
    hadBoth = VexaInterfaceImpl::GetConfAppDelegate() && VexaInterfaceImpl::GetPtAppDelegate();
  });
  // This shows that a delegate was there at first; otherwise the empty id at the end would prove
  // nothing.
  EXPECT_EQ(host.service().GetCurrentUserId(), "user-1");
  host.module().GetConfService(true)->SetVexaUISink(host.ui.get());  // calls out
  EXPECT_TRUE(hadBoth);
  EXPECT_EQ(host.service().GetCurrentUserId(), "") << "the next call has none";
}

// The user interface may end a service from within the service's own call.
TEST_F(ModuleServices, StayWhileTheirCallGoesOn) {
  // Starting with true makes the test fail if the callback never runs.
  bool isDeleted = true;
  host.ui->On(&IVexaServiceUISink::RefreshAppList, [&] {
    host.module().ReleaseConfService();
    // The destructor's log entry tells whether the helper is gone while its own SetVexaUISink is
    // still on the stack.
    isDeleted = host.Logged("~VexaServiceHelper");
  });
  host.module().GetConfService(true)->SetVexaUISink(host.ui.get());
  EXPECT_FALSE(isDeleted);
  // The release still counts: once the call is over, the service can no longer be found.
  EXPECT_EQ(host.module().GetConfService(false), nullptr);
}

// A client that embeds the module may end it and start it again.
TEST(ModuleStarts, ServePagesEachTime) {
  // The host is destroyed at the end of each round, so the second round starts the module anew in
  // the same process.
  for (int start = 0; start < 2; ++start) {
    tests::Host host({.process = Kor::kEmbeddedProcess});
    host.RegisterApi("m", "echo", [&](const Text& id, const JsApiCallInfo&) { host.Answer(id, 0); });
    EXPECT_EQ(host.OpenPage().Call("echo", {}, "m").count(), 1u) << start;
  }
}

// In any process, and for whichever user comes next.
TEST(ModuleStarts, KnowNothingOfTheLastUser) {
  constexpr uint32_t kLauncherToken = 3510;
  for (const int process : {Kor::kMainClientProcess, Kor::kEmbeddedProcess}) {
    for (int start = 0; start < 2; ++start) {
      tests::Host host({.process = process});
      host.OpenApp("app-1");
      // Exactly one request per start: 0 would mean that a token from the start before was still
      // in use.
      EXPECT_EQ(std::ranges::count(host.marketplace.SentTypes(), kLauncherToken), 1) << process << " " << start;
      // The old entries must go, or a HeartBeatTask logged during the open would pass for one that
      // the timer brought.
      platform::Logs::Clear();
      host.Advance(60001);
      EXPECT_TRUE(host.Logged("HeartBeatTask")) << process << " " << start;
    }
  }
}

TEST(ModuleStarts, ForgetTheirUserAlsoWhenTheClientHasReleasedItsServicesFirst) {
  constexpr uint32_t kLauncherToken = 3510;
  tests::Host host;
  host.OpenApp("app-1");
  // The service goes before the sign-off, so the sign-off has to forget the user without its help.
  host.module().ReleasePtService();
  host.module().SignOff();
  host.module().GetPtService(true)->SetVexaUISink(host.ui.get());
  host.OpenApp("app-1");
  // One host saw both opens, so the count is 1 + 1; a count of 1 would mean that the second open
  // used the last user's token.
  EXPECT_EQ(std::ranges::count(host.marketplace.SentTypes(), kLauncherToken), 2);
}

// Neither a reply that never came to the last start, nor the end of its timers, keeps the next one waiting.
TEST(ModuleStarts, OweTheirAnswersThemselves) {
  constexpr uint32_t kLauncherToken = 3510;
  // These requests outlive the first host, so that one of them can be answered after its start has
  // ended.
  std::vector<platform::WebRequest> late;
  {
    tests::Host host({.process = Kor::kEmbeddedProcess});
    host.marketplace.Hold(kLauncherToken);
    host.OpenApp("app-1");
    late = host.marketplace.Waiting(kLauncherToken);
    ASSERT_EQ(late.size(), 1u);
  }
  tests::Host host({.process = Kor::kEmbeddedProcess});
  host.marketplace.Hold(kLauncherToken);
  host.OpenApp("app-1");
  // The new start sends a request of its own instead of waiting for the one still open from the
  // last start.
  EXPECT_EQ(host.marketplace.Waiting(kLauncherToken).size(), 1u);
  // The reply is held back throughout, so only the passing of time can bring the open to its one
  // result.
  host.Advance(16 * 60000);
  EXPECT_EQ(host.sink->Calls(&IVexaSink::OnAppOpen).size(), 1u);
  // The reply belongs to the ended start. It must not add a second OnAppOpen to the one already
  // counted.
  late[0].Reply({});
  host.Run();
  EXPECT_EQ(host.sink->Calls(&IVexaSink::OnAppOpen).size(), 1u);
}

}  // namespace
