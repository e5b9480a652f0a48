// What an app does in the conversation that it was opened from.
#include "platform/AppBridge.h"
#include "platform/PtApp.h"
#include "tests/support/MainClientOfMeetingTest.h"
#include "tests/support/MeetingPages.h"
#include "vExa/core/TimeOut.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/hosting/VexaInterfaceImplV2.h"
#include "vExa/jssdk/ApiRecords.h"

namespace {

using namespace quol_apps;
using tests::Page;
using tests::Parse;
using tests::Reply;

// Plays the main client for pages in a chat. The peer keeps the latest request and its call id,
// and answers from two fields that a test may change. Where the result comes later, Tell sends the
// event that finishes the call. A page from OpenInChat has its conversation in the extras and has
// already been through config.
class PagesAndChats : public tests::PageTest {
 protected:
  // The main client takes what it is sent, and answers when a test says so.
  PagesAndChats() {
    const auto client = platform::MainClient::Lock();
    // The chat gets the same user record as environment 0, so that the same apps can be opened
    // there.
    client->userRecords[kChatEnv] = client->userRecords[0];
    platform::SetBridgePeer([this](const AppBridgeActionRecord& request, const Text& callId, JsSdkApiResult& result) {
      asked = Parse(request.json.Str());
      askedId = callId;
      result.errCode = refusal;
      return isThere;
    });
  }
  // Each extra turns up again in a test: the thread becomes replyMsgId, "TRUE" becomes isE2EMsg,
  // and the link is what getHoverContext returns. An empty action id means that the page was not
  // opened by a picker.
  Page OpenInChat(const Text& sessionId, const Text& actionId = {}, const Text& appId = "app-1") {
    OpenAppParam param(appId, 0, kChatEnv);
    param.SetExtra(OpenExtra::ActionId, actionId);
    param.SetExtra(OpenExtra::SessionId, sessionId);
    param.SetExtra(OpenExtra::ThreadId, "thread");
    param.SetExtra(OpenExtra::IsE2EChat, "TRUE");
    param.SetExtra(OpenExtra::HoverLink, "https://docs.example.com/1");
    Page page = host.OpenApp(param);
    // The APIs that the tests call on pages in a chat. A test that needs another one has to add it
    // here.
    const Json::Value names = Parse(R"({"js_api_lists": ["sendMessageToChat", "qxGetUserEmails", "qxGetChatInfo",
                                                         "getHoverContext", "addTab"]})");
    EXPECT_EQ(page.Call("config", names).error(), "");
    return page;
  }
  // The event carries the id of the latest request, so it finishes that call and no earlier one.
  // The data is a copy, and the caller's value stays without the id.
  void Tell(const char* event, Json::Value data) {
    data["jsCallId"] = askedId.Str();
    platform::SendEvent({1, VexaUtil::JsonToString(data), event});
  }

  // The latest request, already parsed. Each new one replaces it, so check it before the next
  // call.
  Json::Value asked;
  Text askedId;
  // The error code that the client gives at once; 0 accepts the request.
  int32_t refusal = 0;
  // False stands for a client that cannot be reached, whatever the refusal says.
  bool isThere = true;
};

TEST_F(PagesAndChats, AMessageGoesToTheConversation) {
  Page page = OpenInChat("session");
  // The message must be text. A number is refused with a code of its own.
  EXPECT_EQ(page.Call("sendMessageToChat", Parse(R"({"message": 5})")).error(), "10228");
  const Json::Value message = Parse(R"({"message": "hello"})");
  // Success needs an xmppError that is there and is 0: a result without one counts as a failure,
  // 10006. An event without any result gives 10001. The channelId is left out of the answer where
  // the event has no sessionId.
  const struct {
    const char *result, *error, *answer;
  } cases[] = {
      {R"({"result": {"xmppError": 0, "sessionId": "session", "msgId": "m"}})", "",
       R"({"result": [{"channelId": "session", "messageId": "m"}]})"},
      {R"({"result": {"xmppError": 0, "msgId": "m"}})", "", R"({"result": [{"messageId": "m"}]})"},
      {R"({"result": {"xmppError": 4}})", "10006", "null"},
      {R"({"result": {}})", "10006", "null"},
      {"{}", "10001", "null"},
  };
  for (const auto& c : cases) {
    Reply reply = page.Call("sendMessageToChat", message);
    // The client has accepted the request, but the page hears nothing until the event comes.
    EXPECT_FALSE(reply.arrived());
    EXPECT_EQ(asked, Parse(R"({"action": "DLAct_MessageSend", "params": {"sessionId": "session", "body": "hello",
        "replyMsgId": "thread", "msgType": 0, "isE2EMsg": true, "isMyNote": false}})"));
    Tell("DLEv_MessageSend", Parse(c.result));
    EXPECT_EQ(reply.error(), c.error) << c.result;
    EXPECT_EQ(reply.result(), Parse(c.answer)) << c.result;
  }
  refusal = 10035;  // no event follows
  EXPECT_EQ(page.Call("sendMessageToChat", message).error(), "10035");

  // Some clients leave the code alone, and only their event tells. A page that hears of a failure sends its message again.
  refusal = 10001;
  // The code 10001 may mean a failure or just an untouched result, so the call stays open instead
  // of failing, unlike 10035 above.
  Reply lost = page.Call("sendMessageToChat", message);
  EXPECT_FALSE(lost.arrived());
  // This request replaces askedId, so the event below belongs to it and the first call stays
  // unanswered.
  Reply sent = page.Call("sendMessageToChat", message);
  EXPECT_FALSE(sent.arrived());
  Tell("DLEv_MessageSend", Parse(cases[0].result));
  EXPECT_EQ(sent.error(), "");
  // No event came for the first call. When this time is over it fails, so the page is not left
  // waiting for ever.
  host.Advance(kAnswerIsLostAfterMs);
  EXPECT_EQ(lost.error(), "10001");
  isThere = false;
  // A client that is not there is a certain failure, so the answer comes at once although the code
  // is still 10001.
  EXPECT_EQ(page.Call("sendMessageToChat", message).error(), "10001");

  // Outside a conversation the user chooses where it goes.
  Reply reply = OpenPage().Call("sendMessageToChat", message);
  EXPECT_FALSE(reply.arrived());
  // The interface receives the message with a request id, and that id brings the user's choice
  // back to the waiting call.
  const VexaChatMessage handed = std::get<0>(host.ui->Calls(&IVexaServiceUISink::SendMessageToChat).back());
  EXPECT_EQ(handed.message, "hello");
  host.service().OnJsSdkCallReturnFromUI(handed.requestId, 0, {}, {});
  EXPECT_EQ(reply.error(), "");
}

TEST_F(PagesAndChats, TheOtherPersonsAddressIsKnown) {
  // The session id of a chat with one person is that person's chat address, which is the key here.
  platform::MainClient::Lock()->contacts["ada@chat.example.com"] = {true, "ada@example.com", 2};
  EXPECT_EQ(OpenInChat("ada@chat.example.com").Call("qxGetUserEmails").result(),
            Parse(R"({"participants": [{"email": "ada@example.com"}]})"));
  // An unknown person gives an empty list, not an error.
  EXPECT_EQ(OpenInChat("bob@chat.example.com").Call("qxGetUserEmails").result(), Parse(R"({"participants": []})"));
}

TEST_F(PagesAndChats, AChannelsAddressesComePageByPage) {
  Page page = OpenInChat("team@conference.example.com");
  // The answer takes two events. The first links the call to the client's reqId, and the second
  // brings the members under that reqId alone, as JSON text inside JSON. That is why the second
  // does not go through Tell, which would add the call id.
  const auto answer = [&](const char* members) {
    Tell("DLEv_GetChannelMembersEmailList", Parse(R"({"result": {"reqId": "query"}})"));
    Json::Value event;
    event["reqId"] = "query";
    event["resp"] = members;
    platform::SendEvent({1, VexaUtil::JsonToString(event), "DLEv_Ntf_GetChannelMembersEmailList"});
  };
  Reply first = page.Call("qxGetUserEmails", Parse(R"({"pageSize": 2})"));
  EXPECT_FALSE(first.arrived());
  // The first page is number 0 and has no last value to go on from.
  EXPECT_EQ(asked["params"],
            Parse(R"({"sessionId": "team@conference.example.com", "page": 0, "size": 2, "lastValue": ""})"));
  // Of the four entries one reaches the page: user.one is left out, as are the entry without an
  // address and the one that is no object. The total stays 3, as the client gave it.
  answer(R"({"data": [{"email": "ada@example.com"}, {"email": "user.one@example.com"}, {}, 3], "haveMore": true,
             "lastValue": "ada", "total": 3})");
  Json::Value result = first.result();
  Json::Value next;
  // The token's text is not fixed here. It is taken aside for the next call, and the rest is
  // compared without it.
  next["nextPageToken"] = result["nextPageToken"];
  result.removeMember("nextPageToken");
  EXPECT_EQ(result, Parse(R"({"participants": [{"email": "ada@example.com"}], "pageSize": 2, "totalRecords": 3})"));

  Reply second = page.Call("qxGetUserEmails", next);
  EXPECT_FALSE(second.arrived());
  // The page number and the last value were carried by the token, since the page sent nothing
  // else.
  EXPECT_EQ(asked["params"]["page"], 1);
  EXPECT_EQ(asked["params"]["lastValue"], "ada");
  answer("{}");
  // The size of 2 does not travel with the token, so 30 applies again. An answer without data is
  // an empty page and has no further token.
  EXPECT_EQ(second.result(), Parse(R"({"participants": [], "pageSize": 30, "totalRecords": 0})"));

  Reply broken = page.Call("qxGetUserEmails");
  EXPECT_FALSE(broken.arrived());
  // The member list is not readable JSON, which gives 10001. An error code from the client, as in
  // the next call, gives 10006.
  answer("[");
  EXPECT_EQ(broken.error(), "10001");
  Reply failed = page.Call("qxGetUserEmails");
  EXPECT_FALSE(failed.arrived());
  Tell("DLEv_GetChannelMembersEmailList", Parse(R"({"result": {"reqId": "query"}})"));
  // The resp is readable here, so the failure comes from errorCode alone.
  Tell("DLEv_Ntf_GetChannelMembersEmailList", Parse(R"({"reqId": "query", "errorCode": 3, "resp": "{}"})"));
  EXPECT_EQ(failed.error(), "10006");
  Reply refused = page.Call("qxGetUserEmails");
  EXPECT_FALSE(refused.arrived());
  // Without a reqId no second event could be matched to the call, so it fails right away.
  Tell("DLEv_GetChannelMembersEmailList", Json::objectValue);
  EXPECT_EQ(refused.error(), "10006");

  EXPECT_EQ(page.Call("qxGetUserEmails", Parse(R"({"pageSize": 501})")).error(), "10002");
  EXPECT_EQ(page.Call("qxGetUserEmails", Parse(R"({"nextPageToken": "%"})")).error(), "10002");
  // A token holds for the conversation it was made in. The same one worked above for the team's
  // channel.
  EXPECT_EQ(OpenInChat("other@conference.example.com").Call("qxGetUserEmails", next).error(), "10002") << "another's token";
  refusal = 10035;
  EXPECT_EQ(page.Call("qxGetUserEmails").error(), "10035");
}

TEST_F(PagesAndChats, ThePageKnowsWhereItIs) {
  const Json::Value info = OpenInChat("session").Call("qxGetChatInfo").result();
  EXPECT_EQ(info["session_id"], "session");
  EXPECT_EQ(info["typ"], "chat");
  EXPECT_EQ(info["user_id"], "user-1");
  // Present but empty, as is the action id, which OpenInChat left out.
  EXPECT_EQ(info["client_id"], "");
  EXPECT_EQ(info["action_id"], "");
  EXPECT_EQ(OpenPage().Call("qxGetChatInfo").error(), "10001");
}

TEST_F(PagesAndChats, AnAppOfTheClientsOwnKnowsWhatItWasOpenedFor) {
  // Index 7 links the record to the web view settings below, where the app is listed under the
  // same number. The name in configuredNames lets the page call the API without a config call
  // first.
  VexaUserRecord user;
  user.labApps[7] = {.appId = "app-1", .index = 7, .enable = true, .enableWebView = true};
  user.appRecords["app-1"].clientId = "app-1";
  // Both environments get the record, because the page is opened in the chat.
  for (const VExaRunningEnv env : {kMainClientEnv, kChatEnv}) platform::MainClient::SetUserRecord(env, user);
  platform::SetWebViewSettings(
      {.hybridApps = {
           {7, {.appId = "app-1", .url = "https://local.example/app", .configuredNames = {"qxGetOpenAppParam"}}}}});
  // The last value is what the page gets back as its action.
  Page page = host.OpenApp({"app-1", kOpenByHost, kChatEnv, {}, "compose"});
  EXPECT_EQ(page.Call("qxGetOpenAppParam").result(), Parse(R"({"action": "compose"})"));
}

TEST_F(PagesAndChats, ATabGoesToTheConversationThatOpenedThePicker) {
  const Json::Value tab = Parse(R"({"url": "https://app-1.example.com/board", "title": "Board"})");
  EXPECT_EQ(OpenPage().Call("addTab").error(), "10001") << "not in a chat";
  // A picker opened by another app must not help app-1, whose page on the next line has none.
  OpenInChat("another app's", "open_picker", "app-2");
  EXPECT_EQ(OpenInChat("no-picker").Call("addTab", tab).error(), "10277");

  // Two pages of one app are open together, each from its own picker. The tab has to follow the
  // page that calls, not the picker opened last.
  Page first = OpenInChat("first", "open_picker"), second = OpenInChat("second", "open_picker");
  EXPECT_EQ(first.Call("addTab", Parse(R"({"title": "Board"})")).error(), "10002");
  // This call is finished by the client's acceptance alone, with no event to follow.
  EXPECT_EQ(first.Call("addTab", tab).error(), "");
  EXPECT_EQ(asked["action"], "DLAct_AddToTab");
  EXPECT_EQ(asked["params"], Parse(R"({"session_id": "first", "tab_type": 5, "tab_name": "Board", "isApp": true,
                                       "tab_link": "https://app-1.example.com/board", "applicationId": "app-1"})"));
  EXPECT_EQ(second.Call("addTab", tab).error(), "");
  EXPECT_EQ(asked["params"]["session_id"], "second");
  refusal = 10035;
  // Any refusal reaches the page as 10001 here, whereas sendMessageToChat passes 10035 on.
  EXPECT_EQ(second.Call("addTab", tab).error(), "10001");
}

// An app that is opened for a link may show more of it.
TEST_F(PagesAndChats, ALinkIsKnownToItsApp) {
  // The hover link of OpenInChat lies on docs.example.com, and this entry ties that domain to
  // app-1.
  VexaInterfaceImplV2::GetInstance().SetHoverApps({{.id = "app-1",
                                                    .name = "Docs",
                                                    .view_post = "https://docs.example.com/v",
                                                    .hover_domain_list = {"docs.example.com"}}});
  platform::MainClient::Lock()->resolvedUrls["https://docs.example.com/v"] = "https://eu.docs.example.com/v";
  // The link comes back as it was given, while view_post is replaced by the address that the
  // client resolved.
  EXPECT_EQ(OpenInChat("session").Call("getHoverContext").result(), Parse(R"({"link": "https://docs.example.com/1",
      "biz_name": "Docs", "uris": {"view_post": "https://eu.docs.example.com/v"}})"));
}

// The client knows the host that serves its user.
TEST_F(PagesAndChats, AnAppMayShowFramesOfTheHostThatTheClientChose) {
  // Must be known before the page opens, since it decides the address that is loaded.
  platform::MainClient::Lock()->resolvedUrls["https://app-1.example.com/index.html"] = "https://eu.app-1.example/";
  Page page = OpenInChat("session");
  ASSERT_EQ(page.url(), "https://eu.app-1.example/");
  // This host is not under app-1.example.com. It is allowed because the client chose it for the
  // page.
  EXPECT_TRUE(page.view().OnIframe("https://eu.app-1.example/frame"));
  EXPECT_FALSE(page.view().OnIframe("https://elsewhere.example/"));
}

using MeetingChat = tests::MainClientOfMeetingTest;

TEST_F(MeetingChat, AMessageGoesToEverybody) {
  // In the meeting the call is finished at once, without an event from the main client.
  EXPECT_EQ(page.Call("sendMessageToChat", Parse(R"({"message": "hello"})")).error(), "");
  ASSERT_EQ(platform::Meeting::Lock()->chatMessages.size(), 1u);
  EXPECT_EQ(platform::Meeting::Lock()->chatMessages[0].text, "hello");
  // The lock is a temporary that ends with this statement, so it is not held during the call
  // below.
  platform::Meeting::Lock()->refuses = true;
  EXPECT_EQ(page.Call("sendMessageToChat", Parse(R"({"message": "hello"})")).error(), "10001");
}

// Nobody is meant by it, and the meeting would tell everybody.
TEST_F(MeetingChat, APrivateMessageNeedsItsReceiver) {
  Page page = OpenPage({.env = kMeetingDirectChatEnv});
  EXPECT_EQ(page.Call("sendMessageToChat", Parse(R"({"message": "hello"})")).error(), "10001");
  // The error alone would not do: this shows that nothing went out to the meeting either.
  EXPECT_TRUE(platform::Meeting::Lock()->chatMessages.empty());
}

// The members of its channel, or where it has none, those who were invited.
TEST_F(MeetingChat, TheMainClientKnowsTheAddresses) {
  Change([](platform::MeetingRoom& room) { room.info.emailQueryEnabled = false; });
  Reply invited = page.Call("qxGetUserEmails");
  // The request itself is sent back with the list added, so whatever links it to the call returns
  // unchanged.
  Json::Value answer = LastToMainClient(ProcessMessage::GetEmails);
  // An invitation without an address is dropped from the answer.
  answer["inviteesList"] = Parse(R"([{"email": "ada@example.com"}, {"email": ""}])");
  FromMainClient(ProcessMessage::GetEmails, answer);
  EXPECT_EQ(invited.result(), Parse(R"({"participants": [{"email": "ada@example.com"}]})"));

  // Both are needed to leave the invitees and ask the channel: the query must be enabled and the
  // chat must have a session id.
  Change([](platform::MeetingRoom& room) { room.info.emailQueryEnabled = true, room.chat.sessionId = "channel"; });
  AppBridgeActionRecord asked;
  platform::SetBridgePeer([&](const AppBridgeActionRecord& request, const Text&, JsSdkApiResult& result) {
    // Keeps the request, accepts it and returns true, in that order.
    return asked = request, result.errCode = 0, true;
  });
  EXPECT_FALSE(page.Call("qxGetUserEmails").arrived());
  EXPECT_EQ(asked.kind, 8);
  EXPECT_EQ(Parse(asked.json.Str())["params"]["sessionId"], "channel");
}

TEST_F(MeetingChat, TheLaunchersHeadersComeWithTheMeetingsToken) {
  Reply reply = page.Call("qxGetVexaRequestInfo");
  // The answer waits for the meeting's token, which the next line supplies.
  EXPECT_FALSE(reply.arrived());
  tests::AnswerTokenRequests(host);
  EXPECT_EQ(reply.result()["meetingToken"], "meeting-token");
}

TEST_F(MeetingChat, APhoneCallRingsOut) {
  Json::Value asked;
  bool isThere = true;
  platform::SetBridgePeer([&](const AppBridgeActionRecord& request, const Text&, JsSdkApiResult& result) {
    asked = Parse(request.json.Str());
    result.errCode = 0;
    return isThere;
  });
  // The codes are put into the JSON as they stand, so the last one is the text "0" and not the
  // number. It counts as a failure, like 5.
  for (const auto& [code, error] : {std::pair("0", ""), {"5", "10006"}, {"\"0\"", "10006"}}) {
    Reply reply = page.Call("makePhoneCall", Parse(R"({"number": "1"})"));
    EXPECT_FALSE(reply.arrived());
    EXPECT_EQ(asked["params"]["number"], "1");
    // The request names its own call id, and the event must carry it to reach this call.
    const Text id = asked["jsCallId"].asString();
    platform::SendEvent({3, R"({"jsCallId": ")" + id + R"(", "returnCode": )" + code + "}", "DLEv_InviteByPhone"});
    EXPECT_EQ(reply.error(), error) << code;
  }
  isThere = false;
  // With no client to dial, the call fails at once, even though no number was given.
  EXPECT_EQ(page.Call("makePhoneCall", Json::objectValue).error(), "10001");
}

}  // namespace
