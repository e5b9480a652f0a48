// What was kept for a page ends with it; a page that is gone starts nothing that lasts and asks the user nothing.
#include <functional>
#include <latch>
#include <optional>
#include <utility>

#include "platform/AppBridge.h"
#include "platform/PtApp.h"
#include "tests/support/PageTest.h"
#include "vExa/core/VexaInterfaceImpl.h"
#include "vExa/hosting/VexaInterfaceImplV2.h"
#include "vExa/jssdk/ApiRecords.h"
#include "vExa/launcher/QuolAppDataCache.h"
#include "vExa/services/VexaPtAppDelegate.h"
#include "vExa/services/VexaServiceHelper.h"

namespace {

using namespace quol_apps;
using namespace KX_webservice;
using tests::Page;
using tests::Parse;

// names is a comma-separated list of quoted names that goes into the JSON array as it stands. A
// failing ASSERT_EQ returns from this helper only; the test that called it goes on.
void Configure(Page& page, const std::string& names) {
  ASSERT_EQ(page.Call("config", Parse(R"({"js_api_lists": [)" + names + "]}")).error(), "");
}

// Every web view that is made from now on is noted.
void NoteNewWebViews(std::vector<platform::WebView*>& views) {
  // The hook keeps a reference to views, so the vector has to live as long as web views may be
  // made. It holds plain pointers and does not own them. A recording page is still returned,
  // because the tests talk to the new windows through it.
  platform::SetWebViewSettings({.makePage = [&views](platform::PageHost& view, const TolvaWebViewCreateParam&) {
    views.push_back(dynamic_cast<platform::WebView*>(&view));
    return std::make_unique<platform::RecordingPage>(view);
  }});
}

// app-1 gives way to app-2, which listens for all that app-1 did.
struct NextApp : tests::HostTest {
  static constexpr const char* kNames = R"("authorize", "onAuthorized", "openUrlSession", "onUrlSessionClosed",
                                           "qxTextToImage", "qxOnTextToImage", "promptUpgradeRequest")";
  static constexpr const char* kInstallFirst = R"({"launch_mode": "in_client_install", "install_url": "https://m/i"})";

  NextApp() { Configure(page, kNames); }
  // Puts another app into the same web view, whose id stays the same. The new app configures the
  // same names again, so when it hears nothing of an event, that is not because it did not ask for
  // it.
  void Show(const Text& appId) {
    host.apps().OpenApp(page.id(), {appId, 0, 0}, host.sink.get());
    ASSERT_EQ(page.url(), "https://" + appId + ".example.com/index.html");
    Configure(page, kNames);
  }
  // owner travels in the running context, so the window that opens can later be told apart by the
  // app it was opened for.
  tests::Reply OpenSession(const std::string& owner) {
    return page.Call("openUrlSession",
                     Parse(R"({"url": "https://a.example.com/", "app_running_context": {"of": ")" + owner + R"("}})"));
  }
  // Returns how many onMessage events the page has had so far, not just the new one: a page that
  // still hears goes from 1 to 2, a deaf one stays at 1.
  size_t HeardAfterAnEvent(const Page& listener) {
    host.registry().TriggerJsEventByWebviewId(listener.id(), "onMessage", "{}", {});
    return listener.Events("onMessage").size();
  }
  void Authorize() { ASSERT_EQ(page.Call("authorize", Parse(R"({"codeChallenge": "x"})")).error(), ""); }

  Page page = host.OpenApp("app-1");
  std::vector<platform::WebView*> windows;
};

TEST_F(NextApp, HearsNothingOfTheBridgeThatTheFormerSubscribedTo) {
  const auto heard = [&] {
    const size_t before = page.recorded().Received().size();
    Kor::GetAppBridge()->SendAppBridgeMessage({});
    host.Run();
    return page.recorded().Received().size() - before;
  };
  ASSERT_EQ(page.Call("qxAppBridgeSub").error(), "");
  EXPECT_EQ(heard(), 1u);
  Show("app-2");
  EXPECT_EQ(heard(), 0u);
}

TEST_F(NextApp, GetsNoBridgeMessageThatWasOnItsWayToTheFormer) {
  ASSERT_EQ(page.Call("qxAppBridgeSub").error(), "");
  const platform::RecordingPage& recorded = page.recorded();
  // Sent but not yet delivered: the test does not run the host between this and the opening of the
  // next app.
  Kor::GetAppBridge()->SendAppBridgeMessage({});
  const VexaContext next{.appId = "app-2", .homeUrl = "https://app-2.example.com/"};
  {
    ModuleLock::Hold hold;
    VexaInterfaceImplV2::GetInstance().OpenAppByContext(page.id(), {"app-2", 0, 0}, next, nullptr);
  }
  // Counts what came while the former page was still there. It has no value until the posted task
  // has run, and an empty optional equals no number, so the last check also fails if the task did
  // not run.
  std::optional<size_t> heardBeforeTheLoad;
  platform::Post([&] { heardBeforeTheLoad = recorded.Received().size(); });
  ASSERT_EQ(page.url(), next.homeUrl);
  EXPECT_EQ(recorded.Received().size(), heardBeforeTheLoad);
}

TEST_F(NextApp, HasNoPartInALateAnswerToAnAuthorisation) {
  // Both kinds of answer are tried, a code and a demand to install. As a round ends with app-2 in
  // the view, the next one starts by showing app-1 again.
  for (const char* answer : {R"({"launch_mode": "code", "code": "c", "state": "s"})", kInstallFirst}) {
    Show("app-1");
    host.marketplace.On(MarketplaceVexaStartAuth::kType, Parse(answer));
    // Keeps the answer back until app-2 has taken over; without this app-1 could get it while it
    // is still there.
    host.marketplace.Hold(MarketplaceVexaStartAuth::kType);
    Authorize();
    Show("app-2");
    host.marketplace.LetGo(MarketplaceVexaStartAuth::kType);
    EXPECT_TRUE(page.Events("onAuthorized").empty());
    EXPECT_TRUE(host.sink->Calls(&IVexaSink::OnRequestInstallApp).empty());
    EXPECT_TRUE(host.ui->Calls(&IVexaServiceUISink::OnVexaAuthInfo).empty());
  }
}

TEST_F(NextApp, IsNeitherToldNorRefreshedWhenTheUserAuthorisesTheFormer) {
  Page installer = host.OpenApp("launcher");
  Configure(installer, R"("setAuthResult")");
  // The client says that it has taken care of the installation and names the installer's page as
  // the one it opened, so the result which that page reports later belongs to the request of
  // app-1.
  host.sink->On(&IVexaSink::OnRequestInstallApp, [&](const Text&, const InstallRequest&, bool& handled, Text& opened) {
    handled = true;
    opened = installer.id();
  });
  host.sink->On(&IVexaSink::OnAuthorizeResult, [](const Text&, const AuthorizeNotice&, bool& handled) { handled = true; });
  host.marketplace.On(MarketplaceVexaStartAuth::kType, Parse(kInstallFirst));
  Authorize();
  host.Run();
  ASSERT_EQ(host.sink->Calls(&IVexaSink::OnRequestInstallApp).size(), 1u);
  Show("app-2");

  // Opening an app asks the marketplace for its context, so an unchanged number of these requests
  // shows that app-2 was not refreshed.
  const size_t opens = host.marketplace.Sent<MyMarketplaceVexaGetAppContext>().size();
  EXPECT_EQ(installer.Call("setAuthResult", Parse(R"({"clientId": "app-1", "code": "c"})")).error(), "");
  EXPECT_TRUE(page.Events("onAuthorized").empty());
  EXPECT_TRUE(host.sink->Calls(&IVexaSink::OnAuthorizeResult).empty());
  EXPECT_EQ(host.marketplace.Sent<MyMarketplaceVexaGetAppContext>().size(), opens);
}

TEST_F(NextApp, HasAUrlSessionOfItsOwn) {
  NoteNewWebViews(windows);
  EXPECT_EQ(OpenSession("app-1").error(), "");
  Show("app-2");
  EXPECT_EQ(OpenSession("app-2").error(), "");
  ASSERT_EQ(windows.size(), 2u);
  EXPECT_EQ(Page(windows[1]).Call("getUrlSessionRunningContext").result()["of"], "app-2");

  // Both windows finish, and both were opened from the same web view, so a single event with the
  // second message shows that the window of app-1 found no listener.
  Page(windows[0]).Call("notifyUrlSessionFinished", Parse(R"({"message": "of app-1"})"));
  Page(windows[1]).Call("notifyUrlSessionFinished", Parse(R"({"message": "of app-2"})"));
  const auto ends = page.Events("onUrlSessionClosed");
  ASSERT_EQ(ends.size(), 1u);
  EXPECT_EQ(ends[0]["message"], "of app-2");
}

TEST_F(NextApp, IsAnotherPageEvenWhenTheFormerAppComesBack) {
  NoteNewWebViews(windows);
  EXPECT_EQ(OpenSession("app-1").error(), "");
  Show("app-2");
  // The web view and the app id are the same again, so neither can tell this page from the one
  // that opened the window.
  Show("app-1");
  windows.at(0)->Close();
  EXPECT_TRUE(page.Events("onUrlSessionClosed").empty());
}

TEST_F(NextApp, IsNotAskedToInstallTheFormer) {
  const auto asks = [&](const Text& appId) {
    VexaInterfaceImpl::GetInstance()->PumpMsg_InstallApp(
        {appId, kLaunchModeInClientInstall, "https://m/i", {}, {}, {}, page.id()});
    host.Run();
    return host.sink->Calls(&IVexaSink::OnRequestInstallApp).size();
  };
  Show("app-2");
  EXPECT_EQ(asks("app-1"), 0u);
  EXPECT_EQ(asks("app-2"), 1u);
}

TEST_F(NextApp, GetsNoAnswerToTheClientsCallForTheFormer) {
  // The client's call for app-1 stops at the check and is let go when app-2 is there. The one
  // waiting question proves that the call was under way and not refused at the start.
  host.marketplace.Hold(MarketplaceVexaJsSdkCheck::kType);
  Configure(page, R"("getRunningContext")");
  Text requestId;
  const Text message = R"({"jsCallId": "1", "apiName": "getRunningContext"})";
  ASSERT_TRUE(host.apps().JsSdkCall({"app-1", page.url(), message, {}, page.id(), 0}, requestId));
  Show("app-2");
  ASSERT_EQ(host.marketplace.Waiting(MarketplaceVexaJsSdkCheck::kType).size(), 1u);
  host.marketplace.LetGo(MarketplaceVexaJsSdkCheck::kType);
  host.Run();
  EXPECT_TRUE(page.recorded().Received().empty());
}

TEST_F(NextApp, HasNotComeWhenTheWebViewWasOnlyRecycled) {
  NoteNewWebViews(windows);
  EXPECT_EQ(OpenSession("app-1").error(), "");
  // The view is recycled and restored with the same app, so unlike after Show the end of the
  // session must still arrive.
  page.view().Recycle();
  page.view().Restore();
  host.Run();
  Configure(page, kNames);
  windows.at(0)->Close();
  EXPECT_EQ(page.Events("onUrlSessionClosed").size(), 1u);
}

TEST_F(NextApp, HearsNoEventOfAnAppThatTheClientsOwnPageHeld) {
  // This web view is made directly and not by opening an app, so the app comes in through the
  // call, which names app-1 together with the view's id.
  const Page own(platform::WebView::Create({.url = "https://client.example.com/"}));
  const Text config = R"({"jsCallId": "1", "apiName": "config", "data": {"js_api_lists": ["onMessage"]}})";
  Text requestId;
  ASSERT_TRUE(host.apps().JsSdkCall({"app-1", page.url(), config, {}, own.id(), 0}, requestId));
  host.Run();
  ASSERT_EQ(HeardAfterAnEvent(own), 1u);
  host.apps().OpenApp(own.id(), {"app-2", 0, 0}, nullptr);
  host.Run();
  EXPECT_EQ(HeardAfterAnEvent(own), 1u);
}

TEST_F(NextApp, GetsNoListOfEventsThatIsHandedOverForTheFormer) {
  // Both hand-overs name the same web view, and the app id is what decides. The module is entered
  // directly here, so the lock is taken by hand.
  const auto handOver = [&](const Text& appId) {
    ModuleLock::Hold hold;
    QuolAppDataCache::GetInstance()->GetServiceHelperByEnv(0)->HandleConfigTransInfo(
        R"({"methods": ["onMessage"], "currentUrl": "https://a.example.com/", "appId": ")" + appId + R"(", "webviewId": ")" +
        page.id() + R"("})");
  };
  Show("app-2");
  handOver("app-1");
  EXPECT_EQ(HeardAfterAnEvent(page), 0u);
  handOver("app-2");
  EXPECT_EQ(HeardAfterAnEvent(page), 1u);
}

TEST_F(NextApp, GetsNoEventOfTheFormerOnItsBridge) {
  const auto postEvent = [&] {
    VexaInterfaceImplV2::GetInstance().OnPostJsEventToApp("app-1", page.id(), {}, R"({"type": "event"})");
  };
  postEvent();
  ASSERT_EQ(page.recorded().Received().size(), 1u);
  {
    ModuleLock::Hold hold;
    const VexaContext next{.appId = "app-2", .homeUrl = "https://app-2.example.com/"};
    VexaInterfaceImplV2::GetInstance().OpenAppByContext(page.id(), {"app-2", 0, 0}, next, nullptr);
  }
  postEvent();  // the web view has yet to load the next page
  EXPECT_EQ(page.recorded().Received().size(), 1u);
}

TEST_F(NextApp, SeesNoWindowThatTheFormerAskedFor) {
  NoteNewWebViews(windows);
  host.marketplace.On(MarketplaceVexaUpgradeRequestMeta::kType, Parse(R"({"dialog_content": "a", "confirm_button_text": "b",
      "input_box_placeholder": "c", "input_box_length_limit": 1})"));
  const uint32_t kQuestions[] = {MarketplaceVexaJsSdkOpenExternal::kType, MarketplaceVexaUpgradeRequestMeta::kType};
  for (const uint32_t question : kQuestions) host.marketplace.Hold(question);
  OpenSession("app-1");
  page.Call("promptUpgradeRequest");
  host.Run();
  Show("app-2");
  for (const uint32_t question : kQuestions) {
    ASSERT_EQ(host.marketplace.Waiting(question).size(), 1u);
    host.marketplace.LetGo(question);
  }
  host.Run();
  EXPECT_TRUE(windows.empty());
  EXPECT_TRUE(host.ui->Calls(&IVexaServiceUISink::ShowUpgradeRequestPrompt).empty());
}

TEST_F(NextApp, HearsNothingOfTheFormersPictures) {
  // Pictures that came and pictures that failed are both reported late, under the id g that the
  // server gave to the request of app-1.
  for (const char* outcome : {R"({"event": {"uniqueId": "g", "images": []}})",
                              R"({"event": {"uniqueId": "g", "error": {"code": 1, "message": "no cats"}}})"}) {
    Show("app-1");
    const tests::Reply accepted = page.Call("qxTextToImage", Parse(R"({"query": "cat"})"));
    host.Run();
    platform::WebServer::AnswerImages([](auto& request) {
      request.answered = 1;
      request.result = {1, 1, "g"};
    });
    ASSERT_EQ(accepted.result()["requestId"], "g");
    Show("app-2");
    host.service().OnAIGenerateVBResult(outcome);
    EXPECT_TRUE(page.Events("qxOnTextToImage").empty()) << outcome;
  }
}

// --- A page that goes while the module asks the client whether its app needs a check

struct PageGoesMeanwhile : tests::HostTest {
  // The record is copied, changed and set anew. The page member is opened before this body runs,
  // so its opening goes by without the client below being asked.
  PageGoesMeanwhile() {
    constexpr int64_t kNeedsNoCheck = 8;
    VexaUserRecord user = *platform::MainClient::Lock()->userRecords.at(0);
    VexaLabAppInfo& lab = user.labApps[7] = {.appId = "app-1", .enable = true};
    lab.options = kNeedsNoCheck;
    platform::MainClient::SetUserRecord(0, user);
    host.module().SetPtAppDelegate(&client);
  }
  // client is a member and dies before the host of the base class does, so the module must let go
  // of it here.
  ~PageGoesMeanwhile() override { host.module().SetPtAppDelegate(nullptr); }
  // Questions already on their way are dealt with first, or one of them would use up the hook. The
  // page then goes in the middle of the next one.
  void GoAtTheNextQuestion() {
    host.Run();
    client.meanwhile = [this, id = page.id()] { host.apps().ClearAppCommonInst(id); };
  }

  struct Client : VexaPtAppDelegate {
    VexaUserRecordPtr GetUserRecord(VExaRunningEnv env) override {
      // The hook is emptied before it is called, so it works once, and a question that arises from
      // clearing the page does not start it again.
      if (meanwhile) std::exchange(meanwhile, nullptr)();
      return VexaPtAppDelegate::GetUserRecord(env);
    }
    std::function<void()> meanwhile;
  } client;
  Page page = host.OpenApp("app-1");
};

TEST_F(PageGoesMeanwhile, AndLeavesNoListOfEvents) {
  GoAtTheNextQuestion();
  page.Call("config", Parse(R"({"js_api_lists": ["onMessage"]})"));
  host.Run();
  ASSERT_FALSE(client.meanwhile);
  EXPECT_FALSE(host.registry().IsApiConfiguredByRunningApp({}, "onMessage", 0));
}

TEST_F(PageGoesMeanwhile, AndIsSentNoEvent) {
  Configure(page, R"("onMessage")");
  host.registry().TriggerJsEventByWebviewId(page.id(), "onMessage", "{}", {});
  GoAtTheNextQuestion();
  // The page goes after the event is triggered and before it is sent, so the count stays at the
  // one from before.
  host.registry().TriggerJsEventByWebviewId(page.id(), "onMessage", "{}", {});
  EXPECT_EQ(page.Events("onMessage").size(), 1u);
  EXPECT_FALSE(client.meanwhile);
}

// --- A page that goes before its long message has been read

struct UnreadMessage : tests::PageTest {};

TEST_F(UnreadMessage, HasNoRightsOnceItsPageIsGone) {
  int ran = 0;
  host.RegisterApi("client", "secret", [&](const Text& requestId, const JsApiCallInfo&) {
    ++ran;
    host.Answer(requestId, 0);
  });
  std::latch closed(1);  // until then the worker loop reads nothing
  host.RegisterApi("client", "wait", [&](const Text&, const JsApiCallInfo&) { closed.wait(); });
  // secret is not among the APIs that this page may call, and the page's end must not turn that
  // into a permission.
  Page hybrid = OpenPage({.apis = {"config", "wait"}});
  host.Run();
  hybrid.Post(R"({"jsCallId": "0", "apiName": "wait", "moduleName": "client"})");
  // Long enough to be left to the worker loop, which is stuck in wait until the latch opens.
  // Closing the page first and opening the latch second makes sure that the message is read too
  // late.
  hybrid.Post(R"({"jsCallId": "1", "apiName": "secret", "moduleName": "client", "data": {"x": ")" +
              std::string(100'000, 'x') + "\"}}");
  hybrid.view().Close();
  closed.count_down();
  host.Run();
  EXPECT_EQ(ran, 0);
}

// --- In a meeting, by every road on which a page goes

enum class Road { Closed, Cleared, Replaced, ReportedClosed };

struct GonePage : tests::MeetingPageTest, testing::WithParamInterface<Road> {
  GonePage() {
    platform::Meeting::ChangePerson(1, [](ConfUser& me) { me.video = {1, 1, 0, 0, 0}; });
    tests::AnswerTokensAtOnce(host);
    Configure(app, R"("setVideoState", "runRenderingContext", "closeApp", "showNotification")");
  }
  // Runs what is waiting before and after, so the page goes from a settled state and the tests see
  // the result. Replaced keeps the web view and gives it to app-1; ReportedClosed tells the
  // service without closing the view.
  void Leave(const Page& leaving) {
    host.Run();
    switch (GetParam()) {
      case Road::Closed:
        leaving.view().Close();
        break;
      case Road::Cleared:
        host.apps().ClearAppCommonInst(leaving.id());
        break;
      case Road::Replaced:
        host.apps().OpenApp(leaving.id(), {"app-1", 0, 1}, host.sink.get());
        break;
      case Road::ReportedClosed:
        host.service().TriggerJsEventOpenCloseApp("app-2", leaving.id(), false);
        break;
    }
    host.Run();
  }
  Text OffScreenId() {
    ModuleLock::Hold hold;
    return VexaInterfaceImplV2::GetInstance().GetLayersCefWebviewId(app.id());
  }

  const Json::Value kCamera = Parse(R"({"view": "camera"})"), kVideoOff = Parse(R"({"video": false})");
  const Json::Value kVideoOn = Parse(R"({"video": true})");
  Page app = host.OpenAppInMeeting("app-2");
};
// Runs each TEST_P of this fixture once for each road.
INSTANTIATE_TEST_SUITE_P(, GonePage, testing::Values(Road::Closed, Road::Cleared, Road::Replaced, Road::ReportedClosed));

TEST_P(GonePage, TakesItsOpenPromptAlong) {
  platform::Meeting::ChangePerson(1, [](ConfUser& me) { me.video = {1, 0, 0, 0, 0}; });
  app.Call("setVideoState", kVideoOn);
  ASSERT_EQ(Prompts().size(), 1u);
  Leave(app);
  // The user agrees after the page has gone and wants that remembered. Neither may have an effect:
  // nothing runs, and the same app has to ask again, which makes the second prompt. A remembered
  // consent would leave the count at 1.
  Decide(0, true);
  host.Run();
  EXPECT_TRUE(host.ui->Calls(&IVexaServiceUISink::RunJsCallInUI).empty());

  Page again = host.OpenAppInMeeting("app-2");
  Configure(again, R"("setVideoState")");
  again.Call("setVideoState", kVideoOn);
  EXPECT_EQ(Prompts().size(), 2u) << "the late answer is not remembered either";
}

TEST_P(GonePage, HasOnlyThoseCallsCarriedOutThatNeedNeitherItNorTheUser) {
  // Stops the four calls at their check, so that what becomes of them is settled after the page
  // has gone.
  host.marketplace.Hold(MarketplaceVexaJsSdkCheck::kType);
  app.Call("setVideoState", kVideoOff);
  app.Call("runRenderingContext", kCamera);
  app.Call("closeApp");
  app.Call("showNotification", Parse(R"({"type": "info", "title": "Bye", "message": "Saved"})"));
  Leave(app);
  ASSERT_EQ(host.marketplace.Waiting(MarketplaceVexaJsSdkCheck::kType).size(), 4u);
  host.marketplace.LetGo(MarketplaceVexaJsSdkCheck::kType);

  EXPECT_TRUE(Prompts().empty());
  EXPECT_EQ(OffScreenId(), "");
  EXPECT_TRUE(host.sink->Calls(&IVexaSink::OnJ2cCloseApp).empty());
  EXPECT_TRUE(host.ui->Calls(&IVexaServiceUISink::DoAppWindowAction).empty());
  EXPECT_EQ(host.ui->Calls(&IVexaServiceUISink::ShowNotification).size(), 1u);
}

TEST_P(GonePage, LeavesNoCallWaitingForAPromptThatNeverComes) {
  host.marketplace.Hold(MarketplaceVexaJsSdkCheck::kType);
  const Text message = R"({"jsCallId": "1", "apiName": "setVideoState", "data": {"video": false}})";
  Text requestId;
  ASSERT_TRUE(host.apps().JsSdkCall({"app-2", app.url(), message, {}, app.id(), kMeetingEnv}, requestId));
  const auto waits = [&] {
    host.Run();
    ModuleLock::Hold hold;
    J2CAPIInfo call;
    return VexaInterfaceImpl::GetInstance()->GetPendingJsCall(requestId, call);
  };
  Leave(app);
  // The call may wait as long as the check is open; after that no prompt comes that could end it,
  // so it has to be dropped then.
  ASSERT_TRUE(waits());
  host.marketplace.LetGo(MarketplaceVexaJsSdkCheck::kType);
  EXPECT_FALSE(waits());
}

TEST_P(GonePage, AsksNoParticipantForAnAddressEvenWithARememberedConsent) {
  Configure(app, R"("getMeetingParticipantsEmail")");
  app.Call("getMeetingParticipantsEmail");
  // The consent is remembered, so the second call needs no prompt, and it is the page's absence
  // that has to stop it.
  Decide(0, true);
  host.marketplace.Hold(MarketplaceVexaJsSdkCheck::kType);
  app.Call("getMeetingParticipantsEmail");
  Leave(app);
  // The first call has sent its one message. Emptying the list here lets the last check speak of
  // the second call alone.
  ASSERT_EQ(std::exchange(platform::Meeting::Lock()->peerMessages, {}).size(), 1u);
  host.marketplace.LetGo(MarketplaceVexaJsSdkCheck::kType);
  host.Run();
  EXPECT_TRUE(platform::Meeting::Lock()->peerMessages.empty());
}

// The page does not say whose it is: its web view names the app.
using ClientsOwnPage = tests::MeetingPageTest;

TEST_F(ClientsOwnPage, TakesItsOpenPromptAlongWhenItsAppEnds) {
  platform::Meeting::ChangePerson(1, [](ConfUser& me) { me.video = {1, 0, 0, 0, 0}; });
  // The page's app is app-1. When that one ends, the late consent runs nothing; when app-2 ends,
  // the prompt stays good and the consent starts one run.
  for (const Text ends : {"app-1", "app-2"}) {
    const tests::Reply reply = page.Call("setVideoState", Parse(R"({"video": true})"));
    ASSERT_EQ(Progress(page, reply), "begin ");
    host.service().RemoveRunningAppRecord(ends, page.id());
    Decide(0);
    host.Run();
    EXPECT_EQ(host.ui->Calls(&IVexaServiceUISink::RunJsCallInUI).size(), ends == "app-1" ? 0u : 1u) << ends;
    page.Call("config", Parse(R"({"js_api_lists": ["onExtendedProcessing"]})"));
  }
}

TEST_F(ClientsOwnPage, OutlastsWhatTheClientClearsInAnotherEnvironment) {
  platform::Meeting::ChangePerson(1, [](ConfUser& me) { me.video = {1, 0, 0, 0, 0}; });
  const tests::Reply reply = page.Call("setVideoState", Parse(R"({"video": true})"));
  ASSERT_EQ(Progress(page, reply), "begin ");
  // The call was made in the meeting, so clearing the chat's environment leaves it waiting, and
  // clearing the meeting's ends it with 10001.
  host.core().ClearAppStateForEnv("app-1", page.id(), kMeetingChatEnv);
  EXPECT_FALSE(reply.arrived());
  host.core().ClearAppStateForEnv("app-1", page.id(), kMeetingEnv);
  EXPECT_EQ(reply.error(), "10001");
}

// What an app has in the meeting outlasts each of its pages but the last.
TEST_P(GonePage, LeavesTheAppItsPlaceInTheMeetingWhileAnotherIsThere) {
  platform::Meeting::ChangePerson(1, [](ConfUser& me) { me.isHost = true; });
  // The record is shared, so a changed copy takes its place instead of being altered where others
  // may read it.
  Change([](platform::MeetingRoom& room) {
    VexaUserRecord user = *room.userRecord;
    user.flags |= VexaUserRecord::kDynamicIndicators;
    room.userRecord = std::make_shared<VexaUserRecord>(user);
  });
  Page other = host.OpenAppInMeeting("app-2");
  Configure(other, R"("setDynamicIndicator", "closeRenderingContext")");
  ASSERT_EQ(other.Call("setDynamicIndicator", Parse(R"({"text": "Break"})")).error(), "");
  ASSERT_EQ(other.Call("runRenderingContext", kCamera).error(), "");
  const auto indicators = [] { return platform::Meeting::Lock()->Here().indicators.size(); };
  // The indicator was set by the other page but belongs to the app: it stays while one of the
  // app's pages is left and goes with the last.
  Leave(app);
  EXPECT_EQ(indicators(), 1u);
  EXPECT_EQ(other.Call("closeRenderingContext").error(), "") << "else nobody could take the drawing off my camera";
  Leave(other);
  for (const Page* reported : {&app, &other}) reported->view().Close();  // unless the client has closed it already
  host.Run();
  EXPECT_EQ(indicators(), 0u);
}

TEST_P(GonePage, EndsItsDrawingOverMyCameraWhicheverOfTheTwoItIs) {
  // The off-screen page goes first, because app still has to be there to start the drawing again
  // in the second round.
  for (const bool offScreenGoes : {true, false}) {
    ASSERT_EQ(app.Call("runRenderingContext", kCamera).error(), "");
    host.Run();
    const Page offScreen(platform::WebView::Find(OffScreenId()));
    Leave(offScreenGoes ? offScreen : app);
    EXPECT_TRUE(offScreen.view().IsClosed());
    EXPECT_EQ(OffScreenId(), "");
    EXPECT_EQ(host.service().GetRenderedAppView("app-2"), "");
  }
}

}  // namespace
