// What the client's other components ask of the module over the app bridge, and what the meeting's process asks about
// people.
#include <fstream>

#include "platform/AppBridge.h"
#include "platform/PtApp.h"
#include "platform/meeting/Meeting.h"
#include "tests/support/HostTest.h"
#include "vExa/hosting/IAppMessageHandler.h"

namespace {

using namespace quol_apps;
using tests::Parse;

class DesktopLinks : public tests::HostTest {
 protected:
  DesktopLinks() {
    platform::SetBridgeListener([this](const AppBridgeMessage& message) { sent.push_back(message); });
  }
  ~DesktopLinks() override { platform::SetBridgeListener(nullptr); }

  int32_t Act(const Text& json, const Text& callId = {}) {
    int32_t answer = -1;
    platform::SendAction({kDesktopLinkMessage, {}, json}, callId, [&](int32_t result) { answer = result; });
    host.Run();
    return answer;
  }

  std::vector<AppBridgeMessage> sent;
};

TEST_F(DesktopLinks, AnActionIsServedAndAnswered) {
  const struct {
    const char* json;
    int32_t answer;
    const char *event, *payload;
  } cases[] = {
      {R"({"action": "DLAct_SendMessageToOtherApp", "params": {"a": [1]}})", 1, "DLEv_RecieveMessageFromOtherApp",
       R"({"a": [1]})"},
      {R"({"action": "DLAct_SetHuddleActiveAlertGroup", "jsCallId": "j", "params": {"channelId": "c", "notifyWhenActive": "1"}})",
       0, "DLEv_SetHuddleActiveAlertGroup", R"({"jsCallId": "j", "returnCode": 0})"},
      {R"({"action": "DLAct_GetChannelsHuddleInfo"})", 0, "DLEv_GetChannelsHuddleInfo",
       R"({"jsCallId": "call", "returnCode": 0})"},
      {R"({"action": "DLAct_GetChannelsHuddleInfo", "params": {"channelIds": []}})", 1, "DLEv_GetChannelsHuddleInfo",
       R"({"jsCallId": "call", "returnCode": 1, "channelIds": null})"},
      {R"({"action": "DLAct_GetChannelsHuddleInfo", "params": {"channelIds": ["loud", 7]}})", 1,
       "DLEv_GetChannelsHuddleInfo",
       R"({"jsCallId": "call", "returnCode": 1,
           "channelIds": {"loud": {"notifyWhenActive": true, "showHuddleButton": false}}})"},
      {R"({"action": "DLAct_GetAppInfo"})", 0, "DLEv_OnGetAppInfo", R"({"appId": "", "displayname": "", "icon": ""})"},
      {R"({"action": "DLAct_GetAppInfo", "params": {"appId": "app-2"}})", 1, "DLEv_OnGetAppInfo", nullptr},
      {R"({"action": "dlact_getappinfo"})", 0, nullptr, nullptr},
      {R"({"action": 15})", 0, nullptr, nullptr},
      {"[]", 0, nullptr, nullptr},
  };
  platform::MainClient::Lock()->accountFlags = {"loud"};
  for (const auto& c : cases) {
    sent.clear();
    EXPECT_EQ(Act(c.json, "call"), c.answer) << c.json;
    ASSERT_EQ(sent.size(), c.event ? 1u : 0u) << c.json;
    if (c.event) {
      EXPECT_EQ(sent[0].name, c.event);
    }
    if (c.payload) {
      EXPECT_EQ(Parse(sent[0].payload.Str()), Parse(c.payload));
    }
  }
}

struct HostHandler : IAppMessageHandler {
  int32_t HandleAppMessage(int32_t id, const Text& params, const Text& callId, const Text& webviewId) override {
    heard = {id, Parse(params.Str()), callId, webviewId};
    return 42;
  }
  std::tuple<int32_t, Json::Value, Text, Text> heard;
};

TEST_F(DesktopLinks, TheHostServesWhatIsItsOwn) {
  HostHandler handler;
  VexaUserRecord user;
  user.labApps[3] = {.appId = "lab-3", .index = 3, .enable = true};
  user.labApps[4] = {.appId = "lab-4", .index = 4, .enable = false};
  platform::MainClient::SetUserRecord(0, user);
  host.core().RegisterAppMessageHandler(2, &handler);

  // Where the bridge names no web view, the page that caused the action is known by its own id of the call.
  host.RegisterSilentApi("m", "open");
  const tests::Page page = host.OpenPage();
  const tests::Reply waiting = tests::Page(page).Call("open", Json::objectValue, "m");
  host.Run();
  const struct {
    const char *params, *appId;
  } cases[] = {
      {R"({"appId": "app-2"})", "app-2"}, {R"({"appIdIndex": 3, "appId": "x"})", "lab-3"},
      {R"({"appIdIndex": 4})", nullptr},  {R"({"appIdIndex": 9})", nullptr},
      {R"({"appId": ""})", nullptr},      {"{}", nullptr},
  };
  for (const auto& c : cases) {
    handler.heard = {};
    const Text json = Text(R"({"action": "DLAct_OpenOtherApp", "jsCallId": "other", "params": )") + c.params + "}";
    EXPECT_EQ(Act(json, waiting.id()), c.appId ? 42 : 0) << c.params;
    const auto& [id, params, callId, webviewId] = handler.heard;
    EXPECT_EQ(id, c.appId ? 2 : 0);
    if (!c.appId) continue;
    EXPECT_EQ(params["appId"], c.appId);
    EXPECT_EQ(callId, "other");
    EXPECT_EQ(webviewId, page.id());
  }
  host.core().UnRegisterAppMessageHandler(&handler);
  EXPECT_EQ(Act(R"({"action": "DLAct_OpenOtherApp", "params": {"appId": "app-2"}})"), 0);
}

// Its call has been answered by then, and another page may wait under the same id.
TEST_F(DesktopLinks, APagesActionIsItsOwn) {
  HostHandler handler;
  host.core().RegisterAppMessageHandler(4, &handler);
  host.RegisterSilentApi("m", "hold");
  tests::Page speaker = host.OpenPage(), other = host.OpenPage({.appId = "app-2"});
  other.Post(R"({"jsCallId": "1", "moduleName": "m", "apiName": "hold"})");
  for (const char* jsCallId : {"1", "2"}) {
    handler.heard = {};
    platform::SendAction({kDesktopLinkMessage, speaker.id(), R"({"action": "DLAct_CloseApp"})"}, jsCallId);
    host.Run();
    EXPECT_EQ(std::get<3>(handler.heard), speaker.id()) << jsCallId;
  }
  host.core().UnRegisterAppMessageHandler(&handler);
}

TEST(DesktopLinksInAMeeting, APageOpensTheMeetingsLabApp) {
  tests::Host host({.process = Kor::kMeetingProcess});
  host.service().InitVexaService();
  VexaUserRecord user = *platform::Meeting::Lock()->Here().userRecord;
  user.labApps[3] = {.appId = "lab-3", .index = 3, .enable = true};
  platform::Meeting::Lock()->Here().userRecord = std::make_shared<const VexaUserRecord>(user);
  HostHandler handler;
  host.core().RegisterAppMessageHandler(2, &handler);
  for (tests::Page page : {host.OpenAppInMeeting("app-1"), host.OpenPage({.appId = "app-2", .env = 1})}) {
    page.Call("config", Parse(R"({"js_api_lists": ["qxAppBridgePub"]})"));
    host.Run();
    handler.heard = {};
    const Json::Value action = Parse(R"({"action": "DLAct_OpenOtherApp", "params": {"appIdIndex": 3}})");
    EXPECT_EQ(page.Call("qxAppBridgePub", action).error(), "");
    EXPECT_EQ(std::get<1>(handler.heard)["appId"], "lab-3");
    EXPECT_EQ(std::get<3>(handler.heard), page.id());
  }
  host.core().UnRegisterAppMessageHandler(&handler);
}

TEST_F(DesktopLinks, TheUserPicksFilesForThePageThatAsked) {
  const Text path = testing::TempDir() + "linked.txt";
  std::ofstream(path.c_str()) << "12345";
  platform::SetWebViewSettings({.chooseFiles = [=](const Text&) { return std::vector<Text>{path}; }});
  host.RegisterSilentApi("m", "pick");
  const tests::Reply waiting = host.OpenPage().Call("pick", Json::objectValue, "m");
  host.Run();
  EXPECT_EQ(Act(R"({"action": "DLAct_OpenFileSelector", "jsCallId": "pick"})", waiting.id()), 1);
  ASSERT_EQ(sent.size(), 1u);
  EXPECT_EQ(sent[0].name, "DLEv_OnFileSelected");
  EXPECT_EQ(Parse(sent[0].payload.Str())["jsCallId"], "pick");
  EXPECT_EQ(Parse(sent[0].payload.Str())["selectedFiles"].size(), 1u);
}

TEST_F(DesktopLinks, FilesThatWereTakenBackAreForgotten) {
  host.core().OnFileSelected("call", {{"/tmp/a", "a", 1}, {"/tmp/b", "b", 2}});
  EXPECT_EQ(Act(R"({"action": "DLAct_RemoveSelectedFiles", "params": {"fileIDs": ["call-1", 2, "call-9"]}})"), 1);
  std::map<Text, SelectedFileInfo> files;
  host.core().GetSelectedFilesByIds({"call-1", "call-2"}, files);
  ASSERT_EQ(files.size(), 1u);
  EXPECT_EQ(files.begin()->first, "call-2");
}

// The meeting's process asks for its invitees' addresses.
class InviteeEmails : public DesktopLinks {
 protected:
  static constexpr int32_t kGetEmails = 41;

  InviteeEmails() {
    const auto client = platform::MainClient::Lock();
    client->contacts["ada@chat.example.com"] = {true, "ada@example.com", 2};
    client->contacts["bob@chat.example.com"] = {true, "", 1};
    client->refreshesContacts = true;
  }
  void Ask() {
    host.service().OnConfMessageReceived(kGetEmails, R"({"reqId": "r", "APIName": "qxGetUserEmails", "jids": [
        {"jid": "ADA", "encryptedEmail": "e", "isScheduledUser": true}, {"jid": "bob"}, 7]})");
  }
  std::vector<Json::Value> Answers() {
    host.Run();
    std::vector<Json::Value> answers;
    for (const auto& [type, text] : platform::MainClient::Lock()->messagesToConf)
      if (type == kGetEmails) answers.push_back(Parse(text.Str()));
    return answers;
  }
  void UpdateCards(const char* jids) {
    platform::SendEvent({1, Text(R"({"jids": )") + jids + "}", "DLEv_Ntf_ProfileCardInfoUpdatedWithJIDs"});
  }
};

TEST_F(InviteeEmails, WaitForTheContactCards) {
  Ask();
  UpdateCards(R"(["ada@chat.example.com", "bob@chat.example.com"])");  // not the ones that are awaited
  EXPECT_TRUE(Answers().empty());
  platform::MainClient::Lock()->contacts["bob@chat.example.com"].email = "bob@example.com";
  UpdateCards(R"(["bob@chat.example.com"])");
  ASSERT_EQ(Answers().size(), 1u);
  EXPECT_EQ(Answers()[0], Parse(R"({"reqId": "r", "APIName": "qxGetUserEmails", "inviteesList": [
      {"jid": "ADA", "email": "ada@example.com", "encryptedEmail": "e", "isScheduledUser": true},
      {"jid": "bob", "email": "bob@example.com", "encryptedEmail": "", "isScheduledUser": false}]})"));
  host.Advance(8000);
  UpdateCards(R"(["bob@chat.example.com"])");
  EXPECT_EQ(Answers().size(), 1u);
}

TEST_F(InviteeEmails, AreAnsweredOnceWithoutThem) {
  Ask();
  host.Advance(7999);
  EXPECT_TRUE(Answers().empty());
  host.Advance(1);
  EXPECT_EQ(Answers().size(), 1u);
  platform::MainClient::Lock()->refreshesContacts = false;
  Ask();
  EXPECT_EQ(Answers().size(), 2u);
  host.Advance(8000);
  EXPECT_EQ(Answers().size(), 2u);
}

}  // namespace
