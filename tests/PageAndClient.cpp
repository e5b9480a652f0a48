// What a page tells the client about itself, and asks the client to do.
#include "platform/AppBridge.h"
#include "platform/PtApp.h"
#include "platform/Telemetry.h"
#include "platform/WebServer.h"
#include "tests/support/PageTest.h"
#include "vExa/hosting/AuthResult.h"
#include "vExa/jssdk/ApiRecords.h"
#include "vExa/jssdk/ConsentRequest.h"
#include "vExa/meeting/MeetingRecords.h"
#include "vExa/webservice/MarketplaceRequests.h"

namespace {

using namespace quol_apps;
using tests::Page;
using tests::Parse;
using tests::Reply;

using PageAndClient = tests::PageTest;

TEST_F(PageAndClient, AConfigurationTakesWhatIsOfItsType) {
  Page page = host.OpenApp("app-1");
  // An empty error means that the call succeeds. The name list must be an array, else the call
  // ends with 10002; within it the number 1 is passed over and the second "a" adds nothing. A
  // width or height that is missing or of another type is sent as -1, so a width of "100" costs
  // the width alone and the height of 200 still arrives.
  const struct {
    const char *arguments, *error;
    std::set<Text> names;
    int32_t width, height;
  } cases[] = {
      {R"({"js_api_lists": []})", "", {}, -1, -1},
      {R"({"js_api_lists": ["a", 1, "b", "a"], "size": {"width": "100", "height": 200}})", "", {"a", "b"}, -1, 200},
      {R"({"js_api_lists": "a", "size": {"width": 100}})", "10002", {}, 0, 0},
      {R"({"sdkVersion": "1"})", "10002", {}, 0, 0},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(page.Call("config", Parse(c.arguments)).error(), c.error) << c.arguments;
    if (*c.error) continue;
    const auto sent = host.marketplace.Sent<MyMarketplaceVexaJsSdkConfig>().back();
    EXPECT_EQ(sent->mApiList, c.names);
    EXPECT_EQ(sent->mWidth, c.width);
    EXPECT_EQ(sent->mHeight, c.height);
  }
}

// The marketplace may answer with the app's context what the page is going to ask.
TEST_F(PageAndClient, AConfigurationThatCameWithTheAppIsUsedOnce) {
  // The empty config object in the context is enough to answer the first configuration, even
  // though it says nothing about any API.
  host.marketplace.Add({.id = "app-3",
                        .name = "Third",
                        .homeUrl = "https://app-3.example.com/",
                        .domains = {"app-3.example.com"},
                        .context = Parse(R"({"config": {}})")});
  Page page = host.OpenApp("app-3");
  // The loop value doubles as the expected number of requests: none after the first call, one
  // after the second.
  for (size_t asked : {0, 1}) {
    EXPECT_EQ(page.Call("config", Parse(R"({"js_api_lists": ["getRunningContext"]})")).error(), "");
    EXPECT_EQ(host.marketplace.Sent<MyMarketplaceVexaJsSdkConfig>().size(), asked);
  }
}

// The app that asked for it is told, its window opens again, and the page that asked has done its work.
TEST_F(PageAndClient, AnAuthorisationReachesTheAppThatItWasFor) {
  Page app = host.OpenApp("app-2");
  app.Call("config", Parse(R"({"js_api_lists": ["onAuthorized"]})"));
  // With this entry app-2 counts as open. The test of a closed app below leaves it out and gets
  // purpose 9 where this one gets 14.
  instances.push_back({"app-2", app.url(), 0, app.id(), 1});
  Page authorising = OpenPage();
  const auto opens = [&] { return host.marketplace.Sent<MyMarketplaceVexaGetAppContext>(); };
  // Opening the pages may already have sent such requests, so only the growth from here on is
  // measured.
  const size_t before = opens().size();

  EXPECT_EQ(authorising.Call("setAuthCancel", Parse(R"({"clientId": "app-2", "reason": "no"})")).error(), "");
  EXPECT_EQ(authorising.Call("setAuthResult", Parse(R"({"clientId": "app-2", "code": "c"})")).error(), "");
  EXPECT_EQ(opens().size(), before);  // without a target nothing opens
  // This call has a target but no code. It still yields the third event and is the one that opens
  // the window.
  authorising.Call("setAuthResult", Parse(R"({"clientId": "app-2", "targetUrl": "https://app-2.example.com/x"})"));
  const std::vector<Json::Value> told = app.Events("onAuthorized");
  ASSERT_EQ(told.size(), 3u);
  EXPECT_EQ(told[0]["result"], false);
  EXPECT_EQ(told[0]["reason"], "no");
  EXPECT_EQ(told[1]["result"], true);
  EXPECT_EQ(told[1]["code"], "c");
  ASSERT_EQ(opens().size(), before + 1);
  EXPECT_EQ(opens().back()->mOpenPurpose, 14u);
  EXPECT_EQ(host.ui->Calls(&IVexaServiceUISink::OnVexaAuthorizeResult).size(), 3u);
}

// It configures itself anew after an authorisation, and has used up no less.
TEST_F(PageAndClient, AnAuthorisingPageKeepsItsLimits) {
  Page page = host.OpenApp("app-1");
  const auto configure = [&] { page.Call("config", Parse(R"({"js_api_lists": ["getRunningContext", "setAuthCancel"]})")); };
  const auto ask = [&] { return page.Call("getRunningContext").error(); };
  Json::Value verdict = Parse(R"({"result": true, "ratelimit": {"valid_count": 1}})");
  // Microseconds divided by 1000 are milliseconds, so the verdict runs out one minute from now,
  // well after the calls below.
  verdict["ratelimit"]["valid_for"] = Json::Int64(Kor::Time::Now().ToMicroseconds() / 1000 + 60000);
  host.marketplace.On(3505, verdict);
  configure();
  // A valid_count of 1 goes with three successful calls here; the fourth is refused with 10033.
  for (const char* error : {"", "", "", "10033"}) EXPECT_EQ(ask(), error);
  EXPECT_EQ(page.Call("setAuthCancel", Parse(R"({"clientId": "app-2"})")).error(), "");
  // The same verdict is still set up for the marketplace, yet the next call is refused. Were the
  // count started anew, a page could renew its allowance by cancelling an authorisation.
  configure();
  EXPECT_EQ(ask(), "10033");
}

TEST_F(PageAndClient, AnAuthorisedAppThatIsClosedOpensAtItsTarget) {
  Page authorising = OpenPage();
  authorising.Call("setAuthResult", Parse(R"({"clientId": "app-2", "targetUrl": "https://app-2.example.com/x"})"));
  host.Run();
  const auto opens = host.marketplace.Sent<MyMarketplaceVexaGetAppContext>();
  ASSERT_FALSE(opens.empty());
  EXPECT_EQ(opens.back()->mOpenPurpose, 9u);
  EXPECT_EQ(opens.back()->mTargetURL, "https://app-2.example.com/x");
}

TEST_F(PageAndClient, TellsThePageAboutTheClient) {
  platform::MainClient::Lock()->clientText = "https://web.example.com";
  // The page is a temporary that ends with this statement; info is a value of its own and outlives
  // it.
  const Json::Value info = OpenPage().Call("qxGetClientInfo").result();
  EXPECT_EQ(info["webDomain"], "https://web.example.com");
  EXPECT_EQ(info["product"], "desktop");
  EXPECT_TRUE(info.isMember("timeZone"));
  EXPECT_FALSE(info.isMember("context"));  // the page is no launcher
}

// The window's own sink comes first, then the client's user interface; a refusal says which action it was.
TEST_F(PageAndClient, AWindowActionIsDoneByWhoeverHandlesIt) {
  Page page = host.OpenApp("app-1");
  page.Call("config", Parse(R"({"js_api_lists": ["closeApp", "bringAppToFront", "sendAppToBackground", "appPopout"]})"));
  // The user interface refuses whatever reaches it. A call that succeeds below was therefore
  // handled by the window's sink, which says so by setting handled before it returns 0.
  host.ui->On(&IVexaServiceUISink::DoAppWindowAction, [](const auto&...) { return JsSdkApiResult(10247, {}, {}); });
  host.sink->On(&IVexaSink::OnJ2cCloseApp, [](const Text&, bool& handled) { return handled = true, 0; });
  host.sink->On(&IVexaSink::OnJ2cSendAppToForeground, [](const Text&, bool& handled) { return handled = true, 0; });

  EXPECT_EQ(page.Call("closeApp").error(), "");
  EXPECT_EQ(page.Call("bringAppToFront").error(), "");
  EXPECT_EQ(page.Call("sendAppToBackground").message(),
            "App is within a context where sendAppToBackground cannot be executed.");
  // The action is matched with its case, so "Dock" is refused before it reaches the user
  // interface. The two recorded actions are the send to background and the lower-case dock, whose
  // height of 300.5 is no whole number and arrives as -1.
  EXPECT_EQ(page.Call("appPopout", Parse(R"({"action": "Dock"})")).error(), "10002");
  EXPECT_EQ(page.Call("appPopout", Parse(R"({"action": "dock", "width": 400, "height": 300.5})")).error(), "10247");
  const auto actions = host.ui->Calls(&IVexaServiceUISink::DoAppWindowAction);
  ASSERT_EQ(actions.size(), 2u);
  const AppWindowActionInfo& dock = std::get<AppWindowActionInfo>(actions[1]);
  EXPECT_EQ(dock.action, AppWindowActionInfo::Dock);
  EXPECT_EQ(dock.width, 400);
  EXPECT_EQ(dock.height, -1);
}

// The marketplace knows which addresses an app may open, and which ones the user is asked about.
TEST_F(PageAndClient, AUrlOpensOnceItIsAllowed) {
  Page page = OpenPage();
  const auto opened = [] { return platform::MainClient::Lock()->openedUrls.size(); };
  host.marketplace.On(3506, Parse(R"({"result": true, "redirect_url": "https://a.example.com/"})"));
  EXPECT_EQ(page.Call("openUrl", Parse(R"({"url": "https://a.example.com/"})")).error(), "");
  EXPECT_EQ(opened(), 1u);

  // With popup the user is asked first. The refusal 10017 is passed to the page, and the number of
  // opened addresses stays at 1.
  host.marketplace.On(3506, Parse(R"({"result": true, "redirect_url": "https://a.example.com/", "popup": true})"));
  Reply asked = page.Call("openUrl", Parse(R"({"url": "https://a.example.com/"})"));
  Decide(10017);
  EXPECT_EQ(asked.error(), "10017");

  // Even an allowed answer is checked: a redirect to a file address is refused with the same 10015
  // as a plain no.
  host.marketplace.On(3506, Parse(R"({"result": true, "redirect_url": "file:///etc/passwd"})"));
  EXPECT_EQ(page.Call("openUrl", Parse(R"({"url": "https://a.example.com/"})")).error(), "10015");
  host.marketplace.On(3506, Parse(R"({"result": false})"));
  EXPECT_EQ(page.Call("openUrl", Parse(R"({"url": "https://b.example.com/"})")).error(), "10015");
  EXPECT_EQ(opened(), 1u);

  Page inWaitingRoom = OpenPage({.env = 10});  // no marketplace is asked there
  EXPECT_EQ(inWaitingRoom.Call("openUrl", Parse(R"({"url": "file:///etc/passwd"})")).error(), "10002");
}

TEST_F(PageAndClient, AnswersWhatThePageMayKnow) {
  VexaUserRecord user;
  user.marketplaceDomain = "market.example.com";
  user.appRecords["app-1"].ext = "ext";
  // This address is plain http, so its domain is answered as an empty string. The next one is
  // https in capitals: the scheme is recognised all the same and written in lower case, and the
  // path and query are dropped, leaving only scheme and host.
  user.appRecords["app-1"].staticResourceConf.downloadUrl = "http://files.example.com/a";
  user.appRecords["app-1"].staticResourceConf.htmlUrl = "HTTPS://cdn.example.com/a?b";
  platform::MainClient::SetUserRecord(0, user);
  platform::Telemetry::SetLogService(3, "https://log.example.com/", 2);
  platform::Telemetry::SetClientInfo({.clientType = "mac", .osVersion = "14"});
  Page page = OpenPage();
  // A null member marks a row whose call fails, so there is no result to look into. An unknown
  // service name gives 10001, an empty one 10002.
  const struct {
    const char *api, *arguments, *error, *member, *value;
  } cases[] = {
      {"qxGetLanguage", "{}", "", "language", "en-US"},
      {"qxGetUserInfo", "{}", "", "userName", "User One"},
      {"qxGetPAAPLogServiceInfo", "{}", "", "url", "https://log.example.com/"},
      {"qxGetPAAPLogServiceInfo", "{}", "", "os_version", "14"},
      {"qxGetQuolApiDomain", R"({"serviceName": "DOCS"})", "", "domain", "api.example.com"},
      {"qxGetQuolApiDomain", R"({"serviceName": "marketplace"})", "", "domain", "market.example.com"},
      {"qxGetQuolApiDomain", R"({"serviceName": "other"})", "10001", nullptr, nullptr},
      {"qxGetQuolApiDomain", R"({"serviceName": ""})", "10002", nullptr, nullptr},
      {"qxGetStaticResourceConfiguration", "{}", "", "ext", "ext"},
      {"qxGetStaticResourceConfiguration", "{}", "", "download_url_domain", ""},
      {"qxGetStaticResourceConfiguration", "{}", "", "cdn_html_url_domain", "https://cdn.example.com"},
      {"qxGetOpenAppParam", "{}", "10001", nullptr, nullptr},
      {"getHoverContext", "{}", "10001", nullptr, nullptr},
      {"getQuolRoomContext", "{}", "10001", nullptr, nullptr},
  };
  for (const auto& c : cases) {
    Reply reply = page.Call(c.api, Parse(c.arguments));
    EXPECT_EQ(reply.error(), c.error) << c.api << c.arguments;
    if (c.member) {
      EXPECT_EQ(reply.result()[c.member], c.value) << c.api << "." << c.member;
    }
  }
  EXPECT_TRUE(page.Call("qxGetVexaRequestInfo").result().isMember("launcherHeaders"));
}

TEST_F(PageAndClient, ThePagesCookiesAreItsOwnToSet) {
  Page page = OpenPage();
  const Json::Value cookie = Parse(R"({"name": "n", "value": "v", "domain": "d", "path": "/", "httpOnly": true,
                                       "isStrictSameSite": false})");
  for (const std::string& name : cookie.getMemberNames()) {
    // A fresh copy keeps the error to one field per round. The number 1 is neither a string nor a
    // boolean, so it is wrong for all six.
    Json::Value wrong = cookie;
    wrong[name] = 1;
    EXPECT_EQ(page.Call("qxSetCookie", wrong).error(), "10002") << name;
  }
  EXPECT_EQ(page.Call("qxSetCookie", cookie).error(), "");
  // A count of one also shows that none of the six refused calls left a cookie.
  ASSERT_EQ(page.recorded().Cookies().size(), 1u);
  EXPECT_TRUE(page.recorded().Cookies()[0].httpOnly);
  EXPECT_EQ(page.Call("qxDeleteCookie", cookie).error(), "");
  EXPECT_TRUE(page.recorded().Cookies().empty());
}

TEST_F(PageAndClient, AFileGoesWhereTheUserWants) {
  Page page = OpenPage();
  const Json::Value file = Parse(R"({"serverFileId": "file-1", "fileName": "../../notes.txt"})");
  EXPECT_EQ(page.Call("qxDownloadFile", Parse(R"({"serverFileId": 1})")).error(), "10002");
  EXPECT_EQ(page.Call("qxDownloadFile", file).error(), "10001") << "the user closed the dialog";
  Text suggested;
  const Text path = testing::TempDir() + "notes.txt";
  // The comma expression notes the proposed name and then returns the choice. Only the last part
  // of the page's file name is proposed, so "../../notes.txt" becomes "notes.txt" and does not
  // steer the dialog to another folder.
  platform::SetWebViewSettings({.chooseFiles = [&](const Text& name) { return suggested = name, std::vector<Text>{path}; }});
  EXPECT_EQ(page.Call("qxDownloadFile", file).error(), "10001") << "there is no such file";
  platform::WebServer::Lock()->files["file-1"] = "my notes";
  EXPECT_EQ(page.Call("qxDownloadFile", file).result()["savedPath"], path.Str());
  EXPECT_EQ(suggested, "notes.txt");
  // The last part here is "..", which is no file name. The dialog then gets an empty proposal and
  // the download still succeeds, since the user's choice decides where the file goes.
  EXPECT_EQ(page.Call("qxDownloadFile", Parse(R"({"serverFileId": "file-1", "fileName": "notes/.."})")).error(), "");
  EXPECT_EQ(suggested, "");
  platform::SetAvailable(platform::Service::WebViewsEx, false);
  EXPECT_EQ(page.Call("qxDownloadFile", file).error(), "10001");
  platform::SetAvailable(platform::Service::WebViewsEx, true);
  // The sign-off below happens while the dialog is open. When the dialog returns, the user who
  // asked is gone, so the chosen path must be dropped: no reply reaches the page and no download
  // is begun.
  platform::WebServer::Lock()->holdsDownloads = true;
  platform::SetWebViewSettings(
      {.chooseFiles = [&](const Text&) { return host.module().SignOff(), std::vector<Text>{path}; }});
  EXPECT_FALSE(page.Call("qxDownloadFile", file).arrived());
  EXPECT_TRUE(platform::WebServer::Lock()->downloads.empty()) << "the next user does not get it";
}

TEST_F(PageAndClient, OnlyAFaxsPagePicksFiles) {
  std::vector<AppBridgeMessage> sent;
  platform::SetBridgeListener([&](const AppBridgeMessage& message) { sent.push_back(message); });
  const Json::Value wish = Parse(R"({"filter": "pdf"})");
  EXPECT_EQ(OpenPage({.env = 11}).Call("qxSelectFile", wish).error(), "10305");
  EXPECT_EQ(OpenPage({.env = 45}).Call("qxSelectFile", wish).error(), "");
  // The listener refers to the local vector, so it has to be taken off before the test ends.
  platform::SetBridgeListener(nullptr);
  ASSERT_EQ(sent.size(), 1u);
  EXPECT_EQ(sent[0].name, "DLEv_SelectFilePicker");
  EXPECT_EQ(Parse(sent[0].payload.Str()), wish);
}

TEST_F(PageAndClient, ANotificationRespectsTheUsersPeace) {
  Page page = OpenPage(), inChat = OpenPage({.appId = "app-2", .env = 11});
  const Json::Value words = Parse(R"({"title": "t", "message": "m"})");
  EXPECT_EQ(page.Call("showNotification", words).error(), "");
  platform::MainClient::Lock()->notificationSuppressed = true;
  EXPECT_EQ(page.Call("showNotification", words).error(), "10042");
  EXPECT_EQ(inChat.Call("showNotification", words).error(), "") << "only the main window's pages are held back";
  const auto shown = host.ui->Calls(&IVexaServiceUISink::ShowNotification);
  ASSERT_EQ(shown.size(), 2u);
  const VexaNotificationInfo& first = std::get<0>(shown[0]);
  EXPECT_EQ(std::tie(first.appId, first.title, first.message, first.webviewId), std::tuple("app-1", "t", "m", page.id()));
}

// Five apps at most, and a wish that changes nothing is refused.
TEST_F(PageAndClient, AnAppOpensInEveryMeetingIfTheUserAgrees) {
  Page page = OpenPage();
  // The page states its wish first and the user's decision follows; 0 is consent. The reply is
  // read only after that, because until then it may be waiting for the user.
  const auto set = [&](bool opens, int32_t decision = 0) {
    Json::Value wish;
    wish["autoOpen"] = opens;
    const Reply reply = page.Call("setAutoOpenState", wish);
    Decide(decision);
    return reply.error();
  };
  const auto opens = [&] { return page.Call("getAutoOpenState").result()["autoOpen"]; };
  EXPECT_EQ(set(false), "10311");
  EXPECT_EQ(set(true, 10017), "10017");
  EXPECT_EQ(opens(), false);
  EXPECT_EQ(set(true), "");
  EXPECT_EQ(opens(), true);
  EXPECT_EQ(set(true), "10311");
  EXPECT_EQ(set(false), "");

  Text requestId;
  // Five other apps fill the limit. The page's own app has been switched off again above, so the
  // 10311 below comes from the limit and not from an unchanged state.
  for (const char* other : {"a", "b", "c", "d", "e"}) host.service().SetAutoOpenAppInfo(other, kAutoOpenAlways, requestId);
  EXPECT_EQ(set(true), "10311");
  // One place is freed first, so that the next refusal, 10312, comes from the settings being out
  // of reach and not from the limit.
  host.service().SetAutoOpenAppInfo("e", kAutoOpenOff, requestId);
  platform::SetAvailable(platform::Service::Settings, false);
  EXPECT_EQ(set(true), "10312");
  EXPECT_EQ(opens(), false);
}

TEST_F(PageAndClient, TheUsersAccessKeyComesOnceThereIsOne) {
  Page page = OpenPage();
  const Reply token = page.Call("qxGetAuthToken");
  EXPECT_FALSE(token.arrived());
  platform::WebServer::Lock()->accessKey = "key-1";
  // The call for the token has been waiting for a key. After this notice its kept reply is
  // completed with the new key, so the page need not ask a second time.
  host.service().OnRefreshWUX(0);
  EXPECT_EQ(token.result()["token"], "key-1");
  EXPECT_EQ(page.Call("qxGetMarketplaceConfiguration").result()["headers"]["X-Auth-Wux"], "key-1");
  EXPECT_EQ(OpenPage({.env = 36}).Call("qxGetMarketplaceConfiguration").error(), "10235");
  // Without a login there is no key to wait for, so both calls are answered at once, with the bare
  // text "Success" and no token.
  platform::MainClient::Lock()->loggedIn = false;
  for (const char* api : {"qxGetAuthToken", "qxGetMarketplaceConfiguration"})
    EXPECT_EQ(page.Call(api).result(), "Success") << "no key for " << api;
}

TEST_F(PageAndClient, WordsForAPictureGoToTheService) {
  // The size is expected as a string. The number 3 is not refused but reaches the service as an
  // empty text.
  const Reply reply = OpenPage().Call("qxTextToImage", Parse(R"({"query": "a boat", "size": 3, "color": "red"})"));
  EXPECT_FALSE(reply.arrived());
  platform::WebServer::AnswerImages([](qWebService_Biz::qGenerateVBImageRequestHandler& request) {
    EXPECT_EQ(std::tie(request.query, request.size, request.color), std::tuple("a boat", "", "red"));
    request.answered = 1;
    request.result = {1, 1, "generation-1"};
  });
  EXPECT_EQ(reply.result()["requestId"], "generation-1");
}

TEST_F(PageAndClient, AMenuShowsWhatTheUserMayDo) {
  Page page = OpenPage();
  // Names are trimmed and compared without regard to case, so " CopyShareLink " is known. An
  // unknown name is passed over, but a list with nothing else is refused. A copyShareLink without
  // a link, or an entry that is no object, spoils the whole list, even with a valid closeApp
  // beside it.
  const struct {
    const char *items, *error;
    std::vector<int32_t> shown;
    const char* shareLink;
  } cases[] = {
      {R"([{"name": " CopyShareLink ", "data": {"link": "l"}}, {"name": "other"}, {"name": "closeApp"}])", "", {1, 5}, "l"},
      {R"([{"name": "appDetails"}, {"name": "share", "data": {"link": "s"}}])", "", {3, 6}, "s"},
      {R"([{"name": "copyShareLink"}, {"name": "closeApp"}])", "10002", {}, ""},
      {R"([{"name": "closeApp"}, 1])", "10002", {}, ""},
      {R"([{"name": "other"}])", "10002", {}, ""},
      {"{}", "10002", {}, ""},
  };
  platform::MainClient::Lock()->accountTest = true;
  platform::MainClient::Lock()->accountState = 2;
  for (const auto& c : cases) {
    // The x of 10.9 is cut to 10. The y lies far outside 32 bits and is held at the smallest
    // value, since converting such a double directly is undefined in C++.
    Json::Value arguments = Parse(R"({"appId": "app-2", "appName": "Second", "position": {"x": 10.9, "y": -1e300}})");
    arguments["menuItems"] = Parse(c.items);
    EXPECT_EQ(page.Call("qxShowActionMenu", arguments).error(), c.error) << c.items;
    if (*c.error) continue;
    const ActionMenuInfo menu = std::get<1>(host.ui->Calls(&IVexaServiceUISink::ShowActionMenu).back());
    EXPECT_EQ(menu.items, c.shown) << c.items;
    EXPECT_EQ(menu.shareLink, c.shareLink) << c.items;
    EXPECT_EQ(menu.x, 10);
    EXPECT_EQ(menu.y, INT32_MIN);
    EXPECT_EQ(menu.webviewId, page.id());
  }
}

TEST_F(PageAndClient, TheClientShowsItsOwnWindows) {
  Page page = OpenPage();
  Reply settings = page.Call("qxOpenSettings", Parse(R"({"settingType": "audioTab"})"));
  EXPECT_FALSE(settings.arrived());
  const auto [requestId, audioTab] = host.ui->Calls(&IVexaServiceUISink::OpenSettings).back();
  EXPECT_TRUE(audioTab);
  // The page's reply is bound to the request id that the user interface was given; returning that
  // id with 0 completes the call.
  host.service().OnJsSdkCallReturnFromUI(requestId, 0, {}, {});
  EXPECT_EQ(settings.error(), "");

  EXPECT_EQ(page.Call("qxOpenUrl", Parse(R"({"url": "https://a.example.com/"})")).error(), "");
  EXPECT_EQ(page.Call("qxOpenUrl", Parse(R"({"url": "file:///etc/passwd"})")).error(), "10002");
  EXPECT_EQ(platform::MainClient::Lock()->openedUrls.size(), 1u);
  // Without the client even a good address fails, with 10001 instead of the 10002 for a bad one.
  // Availability is restored right after, so that this state does not carry into the calls below.
  platform::MainClient::SetAvailable(false);
  EXPECT_EQ(page.Call("qxOpenUrl", Parse(R"({"url": "https://a.example.com/"})")).error(), "10001");
  platform::MainClient::SetAvailable(true);

  // Only the first entry needs std::pair, because the element type of the list is deduced from it.
  // An empty action is no error and gives kind 0.
  for (const auto& [action, kind] : {std::pair("TRIGGERLEGACY", 2u), {"goBackToScreenShareModal", 1u}, {"", 0u}}) {
    Json::Value arguments;
    arguments["action"] = action;
    EXPECT_EQ(page.Call("qxCloseWebview", arguments).error(), "");
    EXPECT_EQ(std::get<2>(host.ui->Calls(&IVexaServiceUISink::CloseWebview).back()), kind) << action;
  }
}

// The dialog's own words are remembered for every later question of the app.
TEST_F(PageAndClient, AnAppAsksTheUserInItsOwnWords) {
  Page page = OpenPage();
  // showRemember is a string here, not a boolean, and so counts as false. An empty btnNo is
  // accepted, while a missing one is refused at the end.
  Json::Value question = Parse(R"({"title": "t", "message": "m", "btnYes": "y", "btnNo": "", "showRemember": "true"})");
  Reply first = page.Call("qxShowConsentDialog", question);
  const JsCallConsentRequest prompt = std::get<1>(Prompts().back());
  EXPECT_EQ(prompt.question.yesButton, "y");
  EXPECT_FALSE(prompt.question.showRemember);
  // The second argument asks for the decision to be remembered. It then holds for the app, not for
  // the wording: the question with another title gets 10017 without a second prompt.
  Decide(10017, true);
  EXPECT_EQ(first.error(), "10017");
  question["title"] = "another";
  EXPECT_EQ(page.Call("qxShowConsentDialog", question).error(), "10017");
  EXPECT_EQ(Prompts().size(), 1u);
  // The arguments are checked before the remembered decision is used, or this would be 10017 as
  // well.
  question.removeMember("btnNo");
  EXPECT_EQ(page.Call("qxShowConsentDialog", question).error(), "10002");
}

// The marketplace's own words reach the page or the user.
TEST_F(PageAndClient, TheMarketplaceTellsAboutTheApp) {
  Page page = host.OpenApp("app-1");
  page.Call("config", Parse(R"({"js_api_lists": ["getAppContext", "promptUpgradeRequest"]})"));
  host.marketplace.On(3514, Parse(R"({"context": "signed"})"));
  EXPECT_EQ(page.Call("getAppContext").result(), Parse(R"({"context": "signed"})"));
  host.marketplace.On(3514, 500);
  EXPECT_EQ(page.Call("getAppContext").error(), "10118");
  host.marketplace.On(3523, Parse(R"({"dialog_content": "c", "confirm_button_text": "b", "input_box_placeholder": "p",
                                      "input_box_length_limit": 7})"));
  EXPECT_EQ(page.Call("promptUpgradeRequest").error(), "");
  EXPECT_EQ(std::get<1>(host.ui->Calls(&IVexaServiceUISink::ShowUpgradeRequestPrompt).back()).inputBoxLengthLimit, 7u);
}

struct InvitationsOfPages : tests::MeetingPageTest {};

TEST_F(InvitationsOfPages, HaveWordsOfTheirOwn) {
  // The heading may have 40 characters and the message 90. One more is refused, each with an error
  // of its own, and exactly the limit is accepted.
  const std::string forty(40, 'a'), ninety(90, 'b');
  const auto ask = [&](const std::string& heading, const std::string& message) {
    Json::Value words;
    words["dialogHeading"] = heading;
    words["messageText"] = message;
    // Button texts are mapped to fixed words and not shown as sent: "SHARE" comes out as "Share"
    // and "join" as "Open".
    words["dialogButtonText"] = "SHARE";
    words["primaryButtonText"] = "join";
    words["secondaryButtonText"] = "dismiss";
    return page.Call("showAppInvitationDialog", words).error();
  };
  EXPECT_EQ(ask(forty + "a", ninety), "10257");
  EXPECT_EQ(ask(forty, ninety + "b"), "10258");
  EXPECT_EQ(ask(forty, ninety), "");
  const auto shown = host.ui->Calls(&IVexaServiceUISink::ShowAppInvitationDialog);
  ASSERT_EQ(shown.size(), 1u);
  const InvitationDialogInfo& info = std::get<2>(shown[0]);
  EXPECT_EQ(info.dialogButtonText, "Share");
  EXPECT_EQ(info.primaryButtonText, "Open");
  EXPECT_EQ(info.secondaryButtonText, "Dismiss");
  EXPECT_EQ(info.custom, 1u);
}

}  // namespace
