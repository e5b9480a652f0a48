// What the main client answers its meeting's process, and what it tells it unasked, seen from there.
#include <algorithm>

#include "platform/Policy.h"
#include "platform/PtApp.h"
#include "tests/support/HostTest.h"
#include "vExa/launcher/QuolAppDataCache.h"
#include "vExa/services/ProcessMessages.h"
#include "vExa/services/VexaServiceHelper.h"
#include "vExa/webservice/MarketplaceRequests.h"

using namespace quol_apps;
using namespace tests;

namespace {

// Plays the meeting's process towards the main client's service: a test hands in a message by its
// type number and compares what the client queued for the meeting in return. The user record
// starts without a launcherHomeUrl, so requests to connect an app are refused until LetAppsConnect
// has added one.
struct ServingTheMeeting : HostTest {
  ServingTheMeeting() {
    VexaUserRecord record;
    record.flags = VexaUserRecord::kAutoOpenApps;
    record.launcherAppId = "launcher";
    record.contextText = "context";
    record.manageUrl = "https://manage.example.com/";
    platform::MainClient::SetUserRecord(0, record);
    // Messages reach the meeting in this state; the last test sets it to 0 and the same call sends
    // nothing.
    platform::MainClient::Lock()->meetingState = 2;
  }

  // The main client opens apps for the meeting only when it has a launcher.
  void LetAppsConnect() {
    // The record is copied within this one statement, so what Lock() returned is gone again before
    // SetUserRecord is called.
    VexaUserRecord record = *platform::MainClient::Lock()->userRecords[0];
    record.launcherHomeUrl = "https://launcher.example.com/";
    platform::MainClient::SetUserRecord(0, record);
  }

  // Texts that hold JSON are read, too.
  static Json::Value Read(const std::string& text) {
    // Text that does not start with a brace stays a string, such as "true" or "app-1;". Members
    // that are strings are read in the same way, so a settingValue holding `{"appId": "app-2"}`
    // can be compared as an object, whatever the order of its members.
    if (text.empty() || text[0] != '{') return text;
    Json::Value json = Parse(text);
    for (const std::string& name : json.getMemberNames())
      if (json[name].isString()) json[name] = Read(json[name].asString());
    return json;
  }
  // What the meeting gets while `act` runs: [[type, message], ...].
  Json::Value Sent(const std::function<void()>& act) {
    // What was pending is run and dropped before `act`, and the second Run brings in what `act`
    // only queued.
    host.Run();
    platform::MainClient::Lock()->messagesToConf.clear();
    act();
    host.Run();
    Json::Value sent(Json::arrayValue);
    for (const auto& [type, text] : platform::MainClient::Lock()->messagesToConf) {
      Json::Value& message = sent.append(Json::arrayValue);
      message.append(type);
      message.append(Read(text.Str()));
      // Answers about settings say whose they are.
      if (message[1].isObject() && message[1].isMember("settingValue") && message[1]["type"] != UserData::kSignedOff) {
        // The id is checked here and taken out, so that the expected texts can do without it. If
        // it is missing, `user` stays null, which equals no string, and the check fails.
        Json::Value user;
        message[1].removeMember("userId", &user);
        EXPECT_EQ(user, platform::MainClient::Lock()->userId.Str());
      }
    }
    return sent;
  }
};

TEST_F(ServingTheMeeting, AnswersItsQuestions) {
  const std::string now = std::to_string(Kor::Time::Now().ToMicroseconds() / 1000000);
  // The rows run in order on one host and build on each other: "true 1" is refused, so the
  // getKeepAppsOpen after it still finds the "true" stored before. Questions of type 3 are
  // answered with 4, 5 with 6, 8 with 9 and 18 with 19.
  const struct {
    int type;
    std::string question, answers;
  } kQuestions[] = {
      {3, R"({"reqId": "r", "type": "setClearCacheTime"})",
       R"([[4, {"reqId": "r", "type": "getClearCacheTime", "settingValue": ")" + now + R"("}]])"},
      {5, R"({"reqId": "r", "type": "getClearCacheTime"})",
       R"([[6, {"reqId": "r", "type": "getClearCacheTime", "settingValue": ")" + now + R"("}]])"},
      {3, R"({"reqId": "r", "type": "setKeepAppsOpen", "settingValue": "true"})",
       R"([[4, {"reqId": "r", "type": "setKeepAppsOpen", "settingValue": "true"}]])"},
      {3, R"({"reqId": "r", "type": "setKeepAppsOpen", "settingValue": "true 1"})", "[]"},
      {5, R"({"reqId": "r", "type": "getKeepAppsOpen"})",
       R"([[6, {"reqId": "r", "type": "getKeepAppsOpen", "settingValue": "true"}]])"},
      {5, R"({"reqId": "r", "type": "getManageUrl", "settingValue": "app-1"})",
       R"([[6, {"reqId": "r", "type": "getManageUrl", "settingValue": "https://manage.example.com/"}]])"},
      {5, R"({"reqId": "r", "type": "getAutoOpenAppsFeature"})",
       R"([[6, {"reqId": "r", "type": "getAutoOpenAppsFeature", "settingValue": "true"}]])"},
      // The change is told for itself, then as the answer.
      {3, R"({"reqId": "r", "type": "setAutoOpenedInMeeting", "settingValue": "app-1 1"})",
       R"([[4, {"reqId": "", "type": "setAutoOpenedInMeeting", "settingValue": "app-1 true true"}],
           [4, {"reqId": "r", "type": "setAutoOpenedInMeeting", "settingValue": "app-1 true 1"}]])"},
      {3, R"({"reqId": "r", "type": "setAutoOpenedInMeeting", "settingValue": ""})", "[]"},
      {5, R"({"reqId": "r", "type": "getAutoOpenedInMeeting"})",
       R"([[6, {"reqId": "r", "type": "getAutoOpenedInMeeting", "settingValue": "app-1;"}]])"},
      {3, R"({"reqId": "r", "type": "setAutoOpenAppInfo", "settingValue": "{\"appId\": \"app-2\", \"targetType\": 2}"})",
       R"([[4, {"reqId": "r", "type": "setAutoOpenAppInfo",
                "settingValue": {"appId": "app-2", "targetType": 2, "isSuccess": false}}]])"},
      {5, R"({"reqId": "r", "type": "getAutoOpenAppsInfo"})",
       R"([[6, {"reqId": "", "type": "getAutoOpenedInMeeting", "settingValue": ""}],
           [6, {"reqId": "r", "type": "getAutoOpenAppsInfo",
                "settingValue": {"autoOpenApps": [{"appId": "app-1", "webType": 0, "isLocked": false, "localType": 3,
                                                   "isFromWeb": false, "hasOperated": true}]}}]])"},
      {5, R"({"reqId": "r", "type": 7})", "[]"},
      {17, "app-1;;app-2;", "[]"},
      {18, "", R"([[19, "app-1;app-2;"]])"},
      {42, R"({"reqId": "r", "more": 1})", R"([[42, {"reqId": "r", "more": 1, "dateFormat": ""}]])"},
      // The launcher has no address, so nothing can open.
      {8, R"({"appId": "app-1", "srcWebviewId": "w"})",
       R"([[9, {"appId": "app-1", "connected": false, "targetWebviewId": "w"}]])"},
  };
  // An expected "[]" means that the question gets no answer at all, as for a value that cannot be
  // read. The synced list is tidied on its way: "app-1;;app-2;" comes back as "app-1;app-2;".
  for (const auto& [type, question, answers] : kQuestions)
    EXPECT_EQ(Sent([&] { host.service().OnConfMessageReceived(type, question); }), Parse(answers)) << type << question;

  platform::MainClient::Lock()->state = 1;  // closed to apps
  // Both types are answered with 6 and "notServed" under the question's own reqId, so whoever
  // waits for "r" still hears something.
  for (const int type : {3, 5})
    EXPECT_EQ(Sent([&] { host.service().OnConfMessageReceived(type, R"({"reqId": "r", "type": "getAutoOpenAppsInfo"})"); }),
              Parse(R"([[6, {"reqId": "r", "type": "notServed", "settingValue": ""}]])"));
}

// The meeting's page waits for "onConnect".
TEST_F(ServingTheMeeting, TellsItWhenAnAppCannotBeOpenedToConnect) {
  LetAppsConnect();
  // The marketplace answers request 3502 with 500, which keeps the app from opening although there
  // is a launcher now.
  host.marketplace.On(3502, 500);
  const auto connect = [&] { host.service().OnConfMessageReceived(8, R"({"appId": "app-1", "srcWebviewId": "w"})"); };
  // The srcWebviewId of the request returns as targetWebviewId, which leads the refusal to the
  // page that asked.
  EXPECT_EQ(Sent(connect), Parse(R"([[9, {"appId": "app-1", "connected": false, "targetWebviewId": "w"}]])"));
  EXPECT_FALSE(host.service().IsAppConnected("app-1"));
}

TEST_F(ServingTheMeeting, TellsItWhenTheAppIsClosedOrGetsNoWebViewBeforeItIsConnected) {
  LetAppsConnect();
  const auto connectIn = [&](const Text& given) {
    // Captured by value, because the handler stays with host.ui after connectIn has returned and
    // `given` refers to the caller's object.
    host.ui->On(&IVexaServiceUISink::PrepareOpenInWebview,
                [=](const Text&, const VexaContext&, Text& webviewId, Text&) { webviewId = given; });
    return Sent([&] { host.service().OnConfMessageReceived(8, R"({"appId": "app-1", "srcWebviewId": "w"})"); });
  };
  // The page's config call with "onMessage" is what completes a connection. If the page closes
  // before it, the request is refused with message 9; if it closes after it, an existing
  // connection ends with message 11.
  const struct {
    bool isReady;
    const char* messages;
  } cases[] = {
      {false, R"([[9, {"appId": "app-1", "connected": false, "targetWebviewId": "w"}]])"},
      {true, R"([[11, {"appId": "app-1"}]])"},
  };
  for (const auto& [isReady, messages] : cases) {
    Page page(platform::WebView::Create());
    connectIn(page.id());
    if (isReady) page.Call("config", Parse(R"({"js_api_lists": ["onMessage"]})")).arrived();
    EXPECT_EQ(Sent([&] { page.view().Close(); }), Parse(messages));
  }
  // Without a usable web view there is nothing to wait for, so the refusal comes at once, both for
  // an empty id and for one that belongs to no web view.
  for (const char* none : {"", "a web view that is gone"}) {
    EXPECT_EQ(connectIn(none), Parse(R"([[9, {"appId": "app-1", "connected": false, "targetWebviewId": "w"}]])")) << none;
    EXPECT_FALSE(host.service().IsAppConnected("app-1"));
  }
}

TEST_F(ServingTheMeeting, TellsItWhenAnotherAppOrASignOffComesBeforeTheConnection) {
  LetAppsConnect();
  Page page(platform::WebView::Create());
  host.ui->On(&IVexaServiceUISink::PrepareOpenInWebview,
              [id = page.id()](const Text&, const VexaContext&, Text& webviewId, Text&) { webviewId = id; });
  // Two ends for a request that is still open: another app takes over the web view, or the user
  // signs off.
  const std::function<void()> ends[] = {[&] {
                                          host.apps().OpenApp(page.id(), {"app-2", 0, 0}, host.sink.get());
                                        },
                                        [&] { host.service().SignOff(); }};
  for (const auto& end : ends) {
    // The page does not call config in this test, so the app is still unconnected when `end` runs.
    host.service().OnConfMessageReceived(8, R"({"appId": "app-1", "srcWebviewId": "w"})");
    const Json::Value sent = Sent(end);
    // The refusal is counted rather than the whole list compared, because a sign-off sends a
    // message of its own as well. It has to come exactly once.
    EXPECT_EQ(std::count(sent.begin(), sent.end(),
                         Parse(R"([9, {"appId": "app-1", "connected": false, "targetWebviewId": "w"}])")),
              1)
        << sent;
    EXPECT_FALSE(host.service().IsAppConnected("app-1"));
  }
}

// The page in the meeting has to know when there is nobody left to speak to. It may connect to the app's next page.
TEST_F(ServingTheMeeting, KeepsAConnectionAsLongAsItsPageIsThere) {
  LetAppsConnect();
  const Json::Value closed = Parse(R"([[11, {"appId": "app-1"}]])");
  const Json::Value signedOff =
      Parse(R"([[6, {"reqId": "", "type": "signedOff", "settingValue": ""}], [11, {"appId": "app-1"}]])");
  // The first element points to one of the two expectations above, and the loop compares that
  // pointer to tell a sign-off from a closed page. A sign-off is told first, and the end of the
  // connection after it.
  const std::pair<const Json::Value*, std::function<void(Page&)>> ends[] = {
      {&closed, [](Page& page) { page.view().Close(); }},
      {&signedOff, [&](Page&) { host.service().SignOff(); }},
      {&signedOff, [&](Page&) { host.core().SignOff(); }},
      {&signedOff, [&](Page&) { host.module().ReleasePtService(); }}};
  for (const auto& [told, end] : ends) {
    // The round before may have signed off or released the service, so the sink is set anew before
    // pages are opened.
    host.service().SetVexaUISink(host.ui.get());
    // Three pages of the same app: the connection goes to `page`, `next` is there to take over,
    // and `other` is missing from the list the user interface gives.
    Page page = host.OpenApp("app-1"), next = host.OpenApp("app-1"), other = host.OpenApp("app-1");
    for (Page* each : {&page, &next, &other})
      EXPECT_EQ(each->Call("config", Parse(R"({"js_api_lists": ["onMessage"]})")).error(), "");
    std::vector<VexaAppInstanceInfo> shown = {{"app-1", page.url(), 0, page.id(), 1},
                                              {"app-1", next.url(), 0, next.id(), 1}};
    // The handler reads `shown` by reference, so each later change to it decides what the next
    // request gets to see.
    host.ui->On(&IVexaServiceUISink::GetAppInstanceList, [&](std::vector<VexaAppInstanceInfo>& pages) { pages = shown; });
    const auto connect = [&] { host.service().OnConfMessageReceived(8, R"({"appId": "app-1"})"); };
    const auto speak = [&] { host.service().OnConfMessageReceived(7, R"({"appId": "app-1", "payload": {"a": 1}})"); };
    const auto connectForAda = [&] { host.service().OnConfMessageReceived(8, R"({"appId": "app-1", "userId": "ada"})"); };
    // The request carries the id of another user. It is refused, and a message of type 6 follows
    // with the current user's id, which Sent checks and removes.
    const Json::Value refused = Sent(connectForAda);
    EXPECT_EQ(refused[0][1]["connected"], false) << "she has signed off";
    EXPECT_EQ(refused[1][0], 6) << "and this is who has come";
    EXPECT_EQ(Sent(connect)[0][1]["connected"], true);
    // `other` shows the same app but does not hold the connection, so its closing is no news for
    // the meeting.
    EXPECT_EQ(Sent([&] { other.view().Close(); }), Parse("[]"));
    // With the list emptied, the second request can succeed only through the connection that
    // exists already.
    const std::vector<VexaAppInstanceInfo> all = std::exchange(shown, {});
    EXPECT_EQ(Sent(connect)[0][1]["connected"], true) << "the meeting's next page joins in";
    // Now `next` is listed first. The message still arrives at `page`, since a connection stays
    // with its page and does not follow the order of the list.
    shown.assign(all.rbegin(), all.rend());
    speak();
    EXPECT_EQ(page.Events("onMessage").size(), 1u);
    EXPECT_EQ(Sent([&] { end(page); }), *told);
    // After a sign-off the apps of that user are over, so connecting to the next page is tried
    // only in the round that closed `page`.
    if (told == &signedOff) continue;
    // The list is reversed, so its last entry is the page that was just closed, and `next`
    // remains.
    shown.pop_back();
    EXPECT_EQ(Sent(connect)[0][1]["connected"], true);
    speak();
    // One event, not two: what was said to the former page is not repeated to this one.
    EXPECT_EQ(next.Events("onMessage").size(), 1u);
    // Ends the connection to `next`, so that the following round starts without one.
    next.view().Close();
  }
  // The last round released the service, and the end of the process announced now must not reach
  // for the meeting any more.
  EXPECT_EQ(Sent([&] { host.AnnounceEnd(); }), Parse("[]")) << "the client's delegate may be gone, or the next user there";
}

// The app's server was away when its page was loaded again.
TEST_F(ServingTheMeeting, ConnectsToAPageThatIsThereOnly) {
  LetAppsConnect();
  Page page = host.OpenApp("app-1");
  EXPECT_EQ(page.Call("config", Parse(R"({"js_api_lists": ["onMessage"]})")).error(), "");
  // Opening the app again is directed to the same web view, so another attempt shows up as one
  // more load of this page.
  host.ui->On(&IVexaServiceUISink::PrepareOpenInWebview,
              [&](const Text&, const VexaContext&, Text& webviewId, Text&) { webviewId = page.id(); });
  host.ui->On(&IVexaServiceUISink::GetAppInstanceList, [&](std::vector<VexaAppInstanceInfo>& pages) {
    pages = {{"app-1", page.url(), 0, page.id(), 1}};
  });
  const auto connect = [&] {
    host.service().OnConfMessageReceived(8, R"({"appId": "app-1", "srcWebviewId": "w"})");
    host.Run();
  };
  connect();
  EXPECT_TRUE(host.service().IsAppConnected("app-1"));
  // Holding the loads lets the test decide how the reload ends; FailLoad then makes it fail.
  page.recorded().HoldLoads();
  page.PressReload();
  host.Run();
  page.FailLoad();
  // The user interface still lists the page, and its web view still exists, but nothing in it
  // could listen. The request therefore has to load the app again instead of reporting a
  // connection.
  const size_t loads = page.recorded().Loads().size();
  connect();
  EXPECT_EQ(page.recorded().Loads().size(), loads + 1);
}

TEST_F(ServingTheMeeting, TellsItWhenAnAppIsNotInstalledAfterAllOrTheClientIsClosedToApps) {
  LetAppsConnect();
  // The app is known to the marketplace but not installed, and its install_url gives the client a
  // page to offer in the web view.
  host.marketplace.Add({.id = "new",
                        .name = "New",
                        .domains = {"new.example.com"},
                        .context = Parse(R"({"install_url": "https://install.example.com/"})")});
  Page offer(platform::WebView::Create());
  host.ui->On(&IVexaServiceUISink::PrepareOpenInWebview,
              [&](const Text&, const VexaContext&, Text& webviewId, Text&) { webviewId = offer.id(); });
  const auto connect = [&] { host.service().OnConfMessageReceived(8, R"({"appId": "new", "srcWebviewId": "w"})"); };
  const Json::Value failed = Parse(R"([[9, {"appId": "new", "connected": false, "targetWebviewId": "w"}]])");
  EXPECT_EQ(Sent(connect), Parse("[]")) << "the user may install it";
  // Closing the offer without installing settles the request that was left open, with the refusal
  // it would have had at once otherwise.
  EXPECT_EQ(Sent([&] { offer.view().Close(); }), failed);
  platform::MainClient::Lock()->state = 1;
  // With the client closed to apps no offer is made, and the refusal follows directly.
  EXPECT_EQ(Sent(connect), failed);
}

TEST_F(ServingTheMeeting, ConnectsAnAppThatStillLoadsWhenASecondRequestGetsNoWebView) {
  LetAppsConnect();
  Page page(platform::WebView::Create());
  // The first request gets a web view and the second gets none. On its own the second would be
  // refused, as an earlier test shows, but here the app is still loading for the first, so both
  // stay open and silent.
  for (const Text& given : {page.id(), Text()}) {
    host.ui->On(&IVexaServiceUISink::PrepareOpenInWebview,
                [=](const Text&, const VexaContext&, Text& webviewId, Text&) { webviewId = given; });
    EXPECT_TRUE(Sent([&] { host.service().OnConfMessageReceived(8, R"({"appId": "app-1"})"); }).empty());
  }
  // The config call completes the first request's load, and the meeting hears of a connection
  // after all.
  const Json::Value sent = Sent([&] { page.Call("config", Parse(R"({"js_api_lists": ["onMessage"]})")).arrived(); });
  EXPECT_EQ(sent[0][1]["connected"], true);
}

// The meeting goes by what it has sent, and is not told that the client is closed to apps for a while.
TEST_F(ServingTheMeeting, TakesWhatChangesThereWhileItServesNoApps) {
  LetAppsConnect();
  Page page = host.OpenApp("app-1");
  EXPECT_EQ(page.Call("config", Parse(R"({"js_api_lists": ["onMessage"]})")).error(), "");
  host.ui->On(&IVexaServiceUISink::GetAppInstanceList, [&](std::vector<VexaAppInstanceInfo>& pages) {
    pages = {{"app-1", page.url(), 0, page.id(), 1}};
  });
  host.service().OnConfMessageReceived(8, R"({"appId": "app-1"})");
  EXPECT_TRUE(host.service().IsAppConnected("app-1"));
  // From here questions about settings would be turned away, but a connection that exists goes on
  // carrying messages.
  platform::MainClient::Lock()->state = 1;
  host.service().OnConfMessageReceived(7, R"({"appId": "app-1", "payload": {"a": 1}})");
  EXPECT_EQ(page.Events("onMessage").size(), 1u);
  // Both are changes the meeting has already made on its side: it gave up the connection and has a
  // new synced list. If they were dropped here, the two processes would disagree once apps are
  // served again.
  host.service().OnConfMessageReceived(11, R"({"appId": "app-1"})");
  host.service().OnConfMessageReceived(17, "app-1;");
  // Apps are served again before the results are read.
  platform::MainClient::Lock()->state = 0;
  EXPECT_FALSE(host.service().IsAppConnected("app-1"));
  EXPECT_EQ(Sent([&] { host.service().OnConfMessageReceived(18, ""); })[0][1], "app-1;");
}

TEST_F(ServingTheMeeting, KeepsItsSyncedAppsUntilTheUserSignsOff) {
  const auto synced = [&] {
    return Sent([&] { host.service().OnConfMessageReceived(static_cast<int32_t>(ProcessMessage::GetSyncedAppIdList), ""); });
  };
  host.service().OnConfMessageReceived(static_cast<int32_t>(ProcessMessage::SetSyncedAppIdList), "app-1;");
  EXPECT_EQ(synced()[0][1], "app-1;");
  // The list belongs to the user, so the sign-off empties it. The sink is set again afterwards for
  // the session that follows.
  host.module().SignOff();
  host.service().SetVexaUISink(host.ui.get());
  EXPECT_EQ(synced()[0][1], "");
}

// The user interface's thread brings them.
TEST_F(ServingTheMeeting, LeavesALongMessageToTheWorkerLoopAndWhatFollowsBehindIt) {
  const Text apps = std::string(100'000, 'a') + ";";
  const Json::Value sent = Sent([&] {
    // As long as this thread holds the lock, the worker loop cannot get on with the long message.
    // It lets go when the lambda returns, before Sent runs the loop for the second time.
    const ModuleLock::Hold keepsTheLoopWaiting;
    host.service().OnConfMessageReceived(static_cast<int32_t>(ProcessMessage::SetSyncedAppIdList), apps);
    // This question is short, but if it were handled at once it would overtake the list and be
    // answered with the old, empty one.
    host.service().OnConfMessageReceived(static_cast<int32_t>(ProcessMessage::GetSyncedAppIdList), {});
    // Still empty, so the long message was not worked through on the calling thread.
    EXPECT_TRUE(QuolAppDataCache::GetInstance()->mSyncedAppIdList.empty());
  });
  ASSERT_EQ(sent.size(), 1u);
  // Compared inside EXPECT_TRUE, so a failure does not print the 100,001 characters twice.
  EXPECT_TRUE(sent[0][1] == apps.Str());
}

// The meeting has a copy of each list.
TEST_F(ServingTheMeeting, TakesAnAppThatIsGoneFromBothListsOfThoseThatOpen) {
  Text requestId;
  std::vector<AutoOpenAppEntry> records;
  // "gone" is put into the newer list first. After the take-over below, both apps are put into the
  // older one, so "gone" stands in both lists and "gone-2" in the older one.
  EXPECT_TRUE(host.service().SetAutoOpenAppInfo("gone", kAutoOpenAlways, requestId));
  EXPECT_TRUE(host.service().GetAutoOpenAppsInfo(records, requestId));  // takes over what is in the older list by now
  for (const char* app : {"gone", "gone-2"}) EXPECT_TRUE(host.service().SetAutoOpenedInMeeting(app, true, requestId));
  // The marketplace now names no installed apps, so both count as gone when the list is fetched.
  host.marketplace.On(3516, Parse(R"({"items": []})"));
  std::vector<VexaHead> known;
  const Json::Value sent = Sent([&] { host.service().GetInstallAppsListInfo(known); });
  // The last word is the new state: switching on is told as "app-1 true true", and here it is
  // "false". One message for each app is right, even for the one that stood in two lists.
  for (const char* isOff : {"gone true false", "gone-2 true false"}) {
    Json::Value message = Parse(R"([4, {"reqId": "", "type": "setAutoOpenedInMeeting"}])");
    message[1]["settingValue"] = isOff;
    EXPECT_EQ(std::count(sent.begin(), sent.end(), message), 1) << isOff << sent;
  }
}

// Somebody chose in the meeting's window, and signed off before that arrived here.
TEST_F(ServingTheMeeting, StoresNoChoiceOfAFormerUser) {
  const char* const choices[][2] = {{"setKeepAppsOpen", "true"},
                                    {"setAutoOpenedInMeeting", "app-1 true"},
                                    {"setAutoOpenAppInfo", R"({"appId": "app-2", "targetType": 3})"}};
  // Adds 1 for the kept-open setting and 1 for each app found in either list: 0 means that nothing
  // was stored, 3 that all three choices were.
  const auto stored = [&] {
    std::vector<AutoOpenAppEntry> apps;
    std::vector<Text> older;
    Text requestId;
    host.service().GetAutoOpenedInMeeting(older, requestId);
    host.service().GetAutoOpenAppsInfo(apps, requestId);
    return host.service().GetKeepAppsOpen(requestId) + older.size() + apps.size();
  };
  // "ada" is not the current user and "user-1" is.
  for (const char* const user : {"ada", "user-1"}) {
    // In the second round this is the real check: ada's three choices were answered, yet nothing
    // of them was stored.
    EXPECT_EQ(stored(), 0u);
    for (const auto& [type, value] : choices) {
      const Text choice = ComposeVexaUserDataJson({"r", type, value, user});
      EXPECT_NE(Sent([&] { host.service().OnConfMessageReceived(3, choice); }), Parse("[]")) << "a page waits";
    }
  }
  EXPECT_EQ(stored(), 3u);
}

TEST_F(ServingTheMeeting, NamesEachUserBeforeTheFirstChoice) {
  // The message has nothing in it but the userId, which Sent compares with the current user before
  // taking it out. The meeting needs that id to mark the choices it sends.
  const Json::Value named = Parse(R"([[6, {"reqId": "", "type": "", "settingValue": ""}]])");
  EXPECT_EQ(Sent([&] { host.service().OnMeetingStatusChanged(2); }), named);
  host.module().SignOff();
  // Another user comes after the sign-off, and is named as soon as the user interface is attached,
  // before any choice can arrive.
  platform::MainClient::Lock()->userId = "ben";
  EXPECT_EQ(Sent([&] { host.service().SetVexaUISink(host.ui.get()); }), named);
}

// The meeting shows both lists, each in a window of its own.
TEST_F(ServingTheMeeting, TellsItWhenTheOlderListHasMoved) {
  Text requestId;
  std::vector<AutoOpenAppEntry> apps;
  // Goes into the older list; the first read below moves it to the newer one and tells the meeting
  // that the older list is empty now.
  host.service().SetAutoOpenedInMeeting("app-1", true, requestId);
  const auto read = [&] { host.service().GetAutoOpenAppsInfo(apps, requestId); };
  EXPECT_EQ(Sent(read), Parse(R"([[6, {"reqId": "", "type": "getAutoOpenedInMeeting", "settingValue": ""}]])"));
  // Nothing is left to move, so a second read is silent.
  EXPECT_EQ(Sent(read), Parse("[]"));
}

TEST_F(ServingTheMeeting, AsksTheMarketplaceForIt) {
  const auto ask = [&](const char* type, const char* value) {
    return Sent([&] {
      host.service().OnConfMessageReceived(
          5, std::string(R"({"reqId": "r", "type": ")") + type + R"(", "settingValue": ")" + value + "\"}");
    });
  };
  const Json::Value head = ask("getHead", "app-1"), none = ask("getHead", "nobody"), list = ask("getInstallList", "");
  ASSERT_EQ(head.size(), 1u);
  EXPECT_EQ(head[0][0], 6);
  EXPECT_EQ(head[0][1]["reqId"], "r");
  EXPECT_EQ(head[0][1]["settingValue"]["appId"], "app-1");
  EXPECT_EQ(head[0][1]["settingValue"]["appDisplayName"], "app-1");
  ASSERT_EQ(none.size(), 1u);
  // An app the marketplace does not know is answered too, with an empty name, so the page does not
  // wait in vain.
  EXPECT_EQ(none[0][1]["settingValue"]["appDisplayName"], "");
  ASSERT_EQ(list.size(), 1u);
  // The list arrives without the question's "r", so a receiver has to know it by its type and not
  // by its reqId.
  EXPECT_EQ(list[0][1]["reqId"], "");
  EXPECT_EQ(list[0][1]["settingValue"]["installList"]["items"].size(), 3u);
}

// A meeting that took the first page for the whole list would forget which of the other apps open by themselves.
TEST_F(ServingTheMeeting, TellsItWhetherMoreOfAListFollows) {
  host.marketplace.On(3516, [](const MarketplaceRequest& request) {
    using Request = KX_webservice::MarketplaceVexaGetInstallAppsListInfo;
    // A request without a page token asks for the first page; the "2" given out with that page
    // brings the second.
    const bool isFirst = static_cast<const Request&>(request).mPageToken.IsEmpty();
    return platform::WebReply{.body = isFirst ? R"({"items": [{"id": "app-1"}], "nextPageToken": "2"})"
                                              : R"({"items": [{"id": "app-2"}]})"};
  });
  std::vector<VexaHead> known;
  const Json::Value sent = Sent([&] { host.service().GetInstallAppsListInfo(known); });
  // One message for each page fetched, and each holds the whole list so far: first 1 item with a
  // nextPageToken, then 2 items without. The missing token is what says that the list is complete.
  ASSERT_EQ(sent.size(), 2u);
  for (const Json::ArrayIndex page : {0, 1}) {
    const Json::Value& list = sent[page][1]["settingValue"]["installList"];
    EXPECT_EQ(list["items"].size(), page + 1);
    EXPECT_EQ(list.isMember("nextPageToken"), page == 0);
  }
}

// Five is the limit for what pages may do by themselves.
TEST_F(ServingTheMeeting, LetsTheUserChooseAnyNumberOfAppsThatOpen) {
  // Six apps, one more than that limit, and each has to be accepted.
  for (const char* appId : {"a", "b", "c", "d", "e", "f"}) {
    const Json::Value sent =
        Sent([&] {
          // The settingValue is JSON text within JSON, hence the escaped quotes around appId and
          // targetType.
          host.service().OnConfMessageReceived(3, std::string(R"({"reqId": "r", "type": "setAutoOpenAppInfo",
          "settingValue": "{\"appId\": \")") + appId + R"(\", \"targetType\": 3}"})");
        });
    ASSERT_EQ(sent.size(), 1u);
    EXPECT_EQ(sent[0][1]["settingValue"]["isSuccess"], true) << appId;
  }
}

TEST_F(ServingTheMeeting, TellsItWhatConcernsIt) {
  IVexaService& service = host.service();
  // The rows below share this object through their captures. One of them sets isInMeeting and it
  // stays set, so the row that expects no message has to come before it.
  VexaTransferredAppInfo app;
  app.appId = "app-1";
  app.qxcEnv = 1;
  app.openPurpose = 3;
  app.targetUrl = "https://t/";
  app.accessInfo.userId = "ada";
  app.accessInfo.meetingToken = "token";
  app.accessInfo.headers = {{"a", "1"}, {"b", "2"}};
  // Some news is held back or cut down: policy 461 is passed on but 5 is not, an empty red packet
  // is dropped, and a payload that is an array, as "[1]", is left out while its message still
  // goes.
  const struct {
    std::function<void()> act;
    const char* messages;
  } kNews[] = {
      {[&] { service.NotifyRefreshWUXResult(3); }, R"([[20, {"result": "3"}]])"},
      {[&] { platform::SetPolicy(461, 1); }, R"([[35, {"policyIds": [{"policyId": 461}]}]])"},
      {[&] { platform::SetPolicy(5, 1); }, "[]"},
      {[&] { service.ForwardRedPacketToConf(""); }, "[]"},
      {[&] { service.ForwardRedPacketToConf("{\"name\": \"x\"}"); }, R"([[38, {"name": "x"}]])"},
      {[&] { service.ResetConnectedAppStatus("app-1"); }, R"([[11, {"appId": "app-1"}]])"},
      {[&] { service.PostMessageToConnectApp("app-1", "{\"a\": 1}"); }, R"([[7, {"appId": "app-1", "payload": {"a": 1}}]])"},
      {[&] { service.PostMessageToConnectApp("app-1", "[1]"); }, R"([[7, {"appId": "app-1"}]])"},
      {[&] { service.OpenTransferredAppForQH(app); }, "[]"},  // the room system is in no meeting
      {[&] { app.accessInfo.isInMeeting = 1, service.OpenTransferredAppForQH(app); },
       R"([[33, {"appId": "app-1", "qxcEnv": 1, "openPurpose": 3, "targetUrl": "https://t/",
                 "accessInfo": {"isInMeeting": 1, "userId": "ada", "meetingToken": "token",
                                "requestHeaders": [{"key": "a", "value": "1"}, {"key": "b", "value": "2"}]}}]])"},
      {[&] { service.UpdateWebAutoOpenAppsInfo({}); },
       R"([[4, {"reqId": "", "type": "updateWebAutoOpenAppsInfo", "settingValue": {"autoOpenApps": []}}]])"},
  };
  for (const auto& [act, messages] : kNews) EXPECT_EQ(Sent(act), Parse(messages));
  // The same call that sent message 20 in the first row sends nothing once the meeting is over.
  platform::MainClient::Lock()->meetingState = 0;
  EXPECT_EQ(Sent([&] { service.NotifyRefreshWUXResult(3); }), Parse("[]"));
}

}  // namespace
