// Pages start and end what participants do together, join it and leave it.
#include "tests/support/MainClientOfMeetingTest.h"
#include "tests/support/MeetingPages.h"
#include "vExa/core/RunningApps.h"
#include "vExa/jssdk/ConsentRequest.h"
#include "vExa/launcher/QuolAppDataCache.h"
#include "vExa/services/VexaServiceHelperConf.h"

namespace {

using namespace quol_apps;
using platform::Meeting;
using tests::Parse;

// A meeting with one app, shared, whose page may call the collaborating APIs. The sink callbacks
// play the client, and the collaboration itself is the text kept in the meeting's shared state,
// which the tests read and also set directly.
struct CollaboratingPages : tests::MeetingPages {
  CollaboratingPages() {
    host.marketplace.Add({.id = "shared",
                          .name = "Shared",
                          .homeUrl = "https://shared.example.com/",
                          .domains = {"shared.example.com"},
                          .context = Parse(R"({"features": {"startCollaborateV2": true, "endCollaborateV2": true}})")});
    page.emplace(Open("shared", R"("startCollaborate", "endCollaborate", "joinCollaborate", "leaveCollaborate",
        "getCollaborateContext", "startCollaborateSidecar", "endCollaborateSidecar", "qxConfirmCollaborate",
        "qxGetCollaborateButtonState", "qxSetCollaborateButtonState", "qxStartFileScreenShare",
        "qxStartFileCollaboration", "qxAddParticipantToCollaboration", "qxSystemBrowserCollaboration",
        "qxOnCollaborateRequest", "qxGetMeetingInviteesDetails", "sendMessage", "onMessage")"));
    // The service asks the client whether the user takes part. Joining or leaving does not change
    // this answer; a test has to set takesPart itself.
    host.ui->On(&IVexaServiceUISink::IsAppInCollaborateMode, [this](const Text&, const Text&) { return takesPart; });
    const VexaAppInstanceInfo instance{"shared", page->url(), 1, page->id(), 1};
    host.ui->On(&IVexaServiceUISink::GetAppInstanceList,
                [=](std::vector<VexaAppInstanceInfo>& instances) { instances.push_back(instance); });
    // The client does what the user has allowed.
    host.ui->On(&IVexaServiceUISink::RunJsCallInUI, [this](const Text& id, uint32_t, const JsCallConsentRequest& request) {
      const bool starts = request.consentItem == ConsentItem::StartCollaborate;
      if (starts || request.consentItem == ConsentItem::EndCollaborate)
        meeting().InviteCollaboration("shared", !starts, true);
      host.service().OnJsSdkCallReturnFromUI(id, 0, {}, {0, static_cast<uint32_t>(request.consentItem)});
    });
  }
  // The cast holds only while the host's service is the one for meetings, as it is in this
  // fixture.
  VexaServiceHelperConf& meeting() { return static_cast<VexaServiceHelperConf&>(host.service()); }
  // Runs the host first, so that prompts still under way are counted. The result holds all prompts
  // since the start, with the newest last.
  std::vector<std::tuple<Text, JsCallConsentRequest>> Prompts() {
    host.Run();
    return host.ui->Calls(&IVexaServiceUISink::ShowJsCallConsent);
  }
  // Makes the calls in order, allows each one that prompts the user, and compares the error. Later
  // rows meet the state that earlier rows left behind, so their order is part of the test.
  void TryAll(std::initializer_list<std::array<const char*, 3>> calls) {
    for (const auto& [api, args, error] : calls) {
      const size_t prompts = Prompts().size();
      const tests::Reply reply = page->Call(api, Parse(args));
      // A call that is turned down before the user is asked adds no prompt. Without this check the
      // prompt of an earlier call would be answered a second time.
      if (Prompts().size() > prompts) {
        const auto [id, request] = Prompts().back();
        host.service().OnJsSdkCallConsentResultFromUI(id, 0, request);
      }
      // The error is read only after the token requests are answered, because a call may wait for
      // the meeting's token before it can end.
      tests::AnswerTokenRequests(host);
      EXPECT_EQ(reply.error(), error) << api << args;
    }
  }
  // The text is the app's id, a number and a semicolon, as in "shared 12;", and it is empty when
  // nothing is running.
  static Text Attribute() { return Meeting::Lock()->Here().collaboration[0].text; }

  std::optional<tests::Page> page;
  bool takesPart = false;
};

TEST_F(CollaboratingPages, StartJoinLeaveAndEnd) {
  // With nothing running, joining and ending give 10085. After the start, a second start gives
  // 10084, and the starter can neither join (10086) nor leave (10088) what is their own.
  TryAll({{"joinCollaborate", "{}", "10085"},
          {"endCollaborate", "{}", "10085"},
          {"startCollaborateSidecar", "{}", "10085"},
          {"endCollaborateSidecar", "{}", "10282"},
          {"startCollaborate", R"({"messageText": "Come"})", ""},
          {"startCollaborate", "{}", "10084"},
          {"joinCollaborate", "{}", "10086"},
          {"leaveCollaborate", "{}", "10088"}});
  const Json::Value context = page->Call("getCollaborateContext").result();
  EXPECT_EQ(context["isActiveCollaboration"], true);
  EXPECT_EQ(context["collaborationInitiator"]["participantUUID"], Meeting::ParticipantUUID(1).Str());

  // Somebody else's can be joined once, and left by those who are in it.
  Meeting::Lock()->Here().collaboration[0].contentActorId = Meeting::NodeId(ada);
  TryAll({{"leaveCollaborate", "{}", "10087"}, {"joinCollaborate", "{}", ""}});
  takesPart = true;
  // Ada comes twice, with the user between. The second time shows that the id of the user's own
  // collaboration is not kept once it is somebody else's.
  for (const int starter : {ada, 1, ada}) {
    Meeting::Lock()->Here().collaboration[0].contentActorId = Meeting::NodeId(starter);
    const std::string id = page->Call("getCollaborateContext").result()["collaborateUUID"].asString();
    EXPECT_EQ(id.empty(), starter == ada) << "I know only the id of my own";
  }
  // Ada is the starter at this point, so the last call also shows that this user may end what
  // another participant began.
  TryAll({{"joinCollaborate", "{}", "10086"}, {"leaveCollaborate", "{}", ""}, {"endCollaborate", "{}", ""}});
  EXPECT_EQ(Attribute(), "");
}

TEST_F(CollaboratingPages, NeedTheMeetingsLeave) {
  // The fixture gives the collaborate features to shared only, and this page belongs to another
  // app.
  EXPECT_EQ(Open("app-1", R"("startCollaborate")").Call("startCollaborate").error(), "10089");
  Meeting::Lock()->Here().app.mayStartCollaboration = false;
  TryAll({{"startCollaborate", "{}", "10047"}});
  Meeting::Lock()->Here().app.mayStartCollaboration = true;
  Meeting::Lock()->Here().app.mayEndCollaboration = false;
  TryAll({{"startCollaborate", "{}", ""}, {"endCollaborate", "{}", "10047"}});
  // The collaboration started above is still running, since ending it was refused. Getting 10090
  // and not 10084 shows that the webinar is checked first.
  Meeting::Lock()->Here().item.isWebinar = true;
  TryAll({{"startCollaborate", "{}", "10090"}, {"getCollaborateContext", "{}", "10090"}});
}

// What a page says with a start belongs to that call, and goes with it.
TEST_F(CollaboratingPages, BeginWithTheWordsOfTheCallThatTheUserAllows) {
  tests::Page other = Open("shared", "\"startCollaborate\"");
  // Makes the call and returns its prompt unanswered, so that several calls can wait for the user
  // at the same time.
  const auto ask = [this](tests::Page& asker, const char* wishes) {
    asker.Call("startCollaborate", Parse(wishes));
    return Prompts().back();
  };
  const auto decide = [this](const auto& prompt, int32_t code) {
    host.service().OnJsSdkCallConsentResultFromUI(std::get<0>(prompt), code, std::get<1>(prompt));
    tests::AnswerTokenRequests(host);
  };
  // The prompts arise in this order from two pages of one app, and all three are open before the
  // first is decided.
  const auto denied = ask(*page, R"({"messageText": "denied"})"), first = ask(other, R"({"messageText": "first"})"),
             second = ask(*page, R"({"messageText": "second"})");
  decide(denied, 10017);
  meeting().UpdateOpenedAppMeetingAttr("shared");  // the user opens it for all without being asked
  tests::AnswerTokenRequests(host);
  // Two calls with a message are still waiting, yet their words must not slip into this start.
  // With a message the number would be 12 + 16 = 28.
  EXPECT_EQ(Attribute(), "shared 12;") << "16 more with a message";
  // Emptied by hand, so that the next start does not find a collaboration running already.
  Meeting::Lock()->Here().collaboration[0].text = {};
  decide(first, 0);
  // The call with "second" was made later and is still open. The words must come from the call
  // that was allowed, not from the latest one.
  EXPECT_EQ(host.marketplace.Sent<KX_webservice::MarketplaceVexaMeetingAttr>().back()->mText5, "first");
  (void)second;
}

// A request takes one answer, and its prompt never stays behind.
TEST_F(CollaboratingPages, ConfirmWhatTheUserBegan) {
  // The record is shared and const, so it is copied, changed and put back as a new one.
  VexaUserRecord user = *Meeting::Lock()->Here().userRecord;
  user.flags |= VexaUserRecord::kConfirmCollaboration;
  Meeting::Lock()->Here().userRecord = std::make_shared<const VexaUserRecord>(user);
  const char *api = "qxConfirmCollaborate", *yes = R"({"startCollaborate": true, "messageText": "Come"})";
  // The closed column is a running total. The three answers that start nothing close the prompt
  // once each, giving 1, 2 and 3; the last answer starts the collaboration and adds no close.
  const struct {
    const char *args, *error, *attribute;
    size_t closed;
  } cases[] = {
      {"[]", "10001", "", 1},
      {R"({"startCollaborate": "true"})", "10002", "", 2},
      {R"({"startCollaborate": false})", "", "", 3},
      {yes, "", "shared 20;", 3},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(meeting().InviteCollaboration("shared", false, false), 1);
    // The second answer is a proper one and still gets 10293, because even a malformed first
    // answer has used up the request.
    TryAll({{api, c.args, c.error}, {api, yes, "10293"}});
    EXPECT_EQ(Attribute(), c.attribute) << c.args;
    EXPECT_EQ(host.ui->Calls(&IVexaServiceUISink::CloseCollaborateRequest).size(), c.closed) << c.args;
  }
  EXPECT_EQ(page->Events("qxOnCollaborateRequest").size(), std::size(cases));

  // Nor when the page's own start comes to nothing.
  Meeting::Lock()->Here().collaboration[0].text = {};
  // The text was emptied above, so the client can ask the page once more. This time the page does
  // not confirm but tries a start of its own, which is refused.
  EXPECT_EQ(meeting().InviteCollaboration("shared", false, false), 1);
  Meeting::Lock()->Here().app.mayStartCollaboration = false;
  TryAll({{"startCollaborate", "{}", "10047"}});
  // The count is taken after two minutes, so it covers a close at the refusal as well as one by a
  // timer. One more than before means that the prompt was closed, and not twice.
  host.Advance(120000);
  EXPECT_EQ(host.ui->Calls(&IVexaServiceUISink::CloseCollaborateRequest).size(), 4u);
}

// The call ends when the second page's app has been found, and the client has given it a web view.
TEST_F(CollaboratingPages, OpenAnotherBesideThem) {
  TryAll({{"startCollaborate", "{}", ""}});
  takesPart = true;
  // The client has not supplied a web view yet, so there is nothing to open the second page in.
  TryAll({{"startCollaborateSidecar", "{}", "10001"}});
  const Text beside = platform::WebView::Create()->GetWebviewId();
  host.ui->On(&IVexaServiceUISink::PrepareOpenInWebview,
              [=](const Text&, const VexaContext&, Text& webviewId, Text&) { webviewId = beside; });
  TryAll({{"startCollaborateSidecar", "{}", ""}, {"endCollaborateSidecar", "{}", ""}});
  EXPECT_EQ(host.ui->Calls(&IVexaServiceUISink::PerformAppAction).size(), 1u);
  // From here on the web view is there, but looking up the app fails, and the page gets the same
  // 10001.
  host.marketplace.On(KX_webservice::MarketplaceVexaGetAppContext::kType, 500);
  TryAll({{"startCollaborateSidecar", "{}", "10001"}});
  // Called directly, since TryAll would answer the token request at once and the call must be
  // caught while it waits.
  const tests::Reply unsent = page->Call("startCollaborateSidecar");
  EXPECT_FALSE(unsent.arrived()) << "it waits for the meeting's token";
  // Requests are refused only after the call has begun to wait. The failure then strikes the
  // request that follows the token, and the page must still get its answer.
  platform::WebServer::Lock()->refusesRequests = true;
  tests::AnswerTokenRequests(host);
  EXPECT_EQ(unsent.error(), "10001");
  platform::WebServer::Lock()->refusesRequests = false;
  Meeting::Lock()->Here().collaboration[0].text = "shared 8;";  // it runs in the system's browser
  TryAll({{"startCollaborateSidecar", "{}", "10287"}});
}

TEST_F(CollaboratingPages, ShareTheirMessagesWithThePageBesideThem) {
  platform::WebView* view = platform::WebView::Create();
  host.ui->On(&IVexaServiceUISink::PrepareOpenInWebview,
              [=](const Text&, const VexaContext&, Text& webviewId, Text&) { webviewId = view->GetWebviewId(); });
  TryAll({{"startCollaborate", "{}", ""}});
  takesPart = true;
  TryAll({{"startCollaborateSidecar", "{}", ""}});
  // Wraps the web view that the sidecar was opened in, so it stands for the second page of the
  // same app.
  tests::Page beside(view);
  EXPECT_EQ(beside.Call("config", Parse(R"({"js_api_lists": ["sendMessage", "onMessage"]})")).error(), "");
  // Lists the senders in the order heard, so a missing, doubled or misplaced message changes the
  // text.
  const auto heard = [](const tests::Page& listener) {
    std::string senders;
    for (const Json::Value& message : listener.Events("onMessage")) senders += message["payload"]["from"].asString() + " ";
    return senders;
  };
  // One round: each page sends a message and then one from Ada arrives through the meeting. A page
  // should hear the other page and Ada, but not itself.
  const auto talk = [&] {
    EXPECT_EQ(page->Call("sendMessage", Parse(R"({"payload": {"from": "page"}})")).error(), "");
    EXPECT_EQ(beside.Call("sendMessage", Parse(R"({"payload": {"from": "beside"}})")).error(), "");
    tests::WithLock([&] { meeting().OnVexaCmdDataReceived(adaId, {{"appId", "shared"}, {"data", R"({"from": "Ada"})"}}); });
  };
  talk();
  EXPECT_EQ(heard(*page), "beside Ada ");
  EXPECT_EQ(heard(beside), "page Ada ");
  // A client may list all its pages, and the one beside the app's own among them.
  const std::vector<VexaAppInstanceInfo> all = {{"shared", page->url(), 1, page->id(), 1},
                                                {"shared", beside.url(), 1, beside.id(), 1}};
  // Now the second page can be found in two ways, by the client's list and as the one beside the
  // app. It must still hear a message once: two rounds give four entries, not six.
  host.ui->On(&IVexaServiceUISink::GetAppInstanceList,
              [=](std::vector<VexaAppInstanceInfo>& instances) { instances = all; });
  talk();
  EXPECT_EQ(heard(*page), "beside Ada beside Ada ");
  EXPECT_EQ(heard(beside), "page Ada page Ada ");
}

// The participants use the app together, and the user follows a link into it.
TEST_F(CollaboratingPages, KnowWhereALinkLeads) {
  platform::WebView* view = platform::WebView::Create();
  host.ui->On(&IVexaServiceUISink::PrepareOpenInWebview,
              [=](const Text&, const VexaContext&, Text& webviewId, Text&) { webviewId = view->GetWebviewId(); });
  host.marketplace.On(KX_webservice::MarketplaceVexaLaunchCollaborateOrPushApp::kType,
                      Parse(R"({"home_url": "https://shared.example.com/", "context": "c"})"));
  // Marks the app as already in use by the participants before the link is followed.
  Meeting::Lock()->Here().collaboration[0].text = "shared 0;";
  host.service().HandleMessageFromPt(0, R"({"clientId": "shared", "action": "board-7", "userId": "", "deeplink": 1})");
  tests::AnswerTokenRequests(host);
  tests::Page opened(view);
  // The link's action reaches the page in the answer to its config call, so the page needs no
  // event to learn where it should go.
  EXPECT_EQ(opened.Call("config", Parse(R"({"js_api_lists": ["onMessage"]})")).result()["action"], "board-7");
}

TEST_F(CollaboratingPages, LeaveFilesToTheClient) {
  std::vector<Text> files;
  host.ui->On(&IVexaServiceUISink::StartFileScreenShare,
              [&](const Text&, const J2CAPIInfo&, const Text& url, const Text& id) {
                files.push_back(url);
                host.service().OnJsSdkCallReturnFromUI(id, 0, {}, {});
              });
  host.ui->On(&IVexaServiceUISink::StartSystemBrowserCollaboration,
              [&](const Text& id, const Text&, const J2CAPIInfo&, const Text& url) {
                files.push_back(url);
                // The client starts the collaboration while the page's call is still open and
                // returns the call afterwards. That is how the call's message comes to belong to
                // this start.
                meeting().UpdateOpenedAppMeetingAttr("shared");
                host.service().OnJsSdkCallReturnFromUI(id, 0, {}, {});
              });
  // A wrong type gives 10002 and an empty address 10001, and neither reaches the client. The last
  // row is stopped as well, because the row before it left a collaboration running.
  TryAll({{"qxStartFileScreenShare", R"({"fileUrl": 5})", "10002"},
          {"qxStartFileScreenShare", R"({"fileUrl": "shown"})", ""},
          {"qxSystemBrowserCollaboration", R"({"fileUrl": ""})", "10001"},
          {"qxSystemBrowserCollaboration", R"({"fileUrl": "opened", "messageText": "Come"})", ""},
          {"qxSystemBrowserCollaboration", R"({"fileUrl": "again"})", "10084"}});
  EXPECT_EQ(files, (std::vector<Text>{"shown", "opened"}));
  // 28 is the 12 of a start through UpdateOpenedAppMeetingAttr and 16 for the message "Come".
  EXPECT_EQ(Attribute(), "shared 28;");
}

TEST_F(CollaboratingPages, SetTheButtonThatStartsThem) {
  uint32_t shown = 0;
  host.ui->On(&IVexaServiceUISink::GetCollaborateButtonState,
              [&](const Text&, const J2CAPIInfo&, uint32_t& state) { state = shown; });
  host.ui->On(&IVexaServiceUISink::SetCollaborateButtonState,
              [&](const Text&, const J2CAPIInfo&, uint32_t state, int32_t&) { shown = state; });
  // A state of 0 is none that can be named, so reading it fails. The names are case-sensitive:
  // "Enabled" is refused where "enabled" is accepted.
  TryAll({{"qxGetCollaborateButtonState", "{}", "10001"},
          {"qxSetCollaborateButtonState", "[]", "10001"},
          {"qxSetCollaborateButtonState", R"({"setState": "Enabled"})", "10002"}});
  for (const char* state : {"hidden", "enabled", "disabled"}) {
    // Kept in a variable because the rows hold plain pointers into it until TryAll is done.
    const std::string args = std::string(R"({"setState": ")") + state + "\"}";
    TryAll({{"qxSetCollaborateButtonState", args.c_str(), ""}, {"qxSetCollaborateButtonState", args.c_str(), "10288"}});
    EXPECT_EQ(page->Call("qxGetCollaborateButtonState").result()["currentState"], state);
  }
  // The button was last set to disabled, so this would be a real change. It is the running
  // collaboration that forbids it.
  TryAll({{"startCollaborate", "{}", ""}, {"qxSetCollaborateButtonState", R"({"setState": "enabled"})", "10084"}});
}

TEST_F(CollaboratingPages, LetInviteesIntoADocumentOneByOne) {
  // Returns a copy made under the module's lock, so the checks can read it without holding the
  // lock.
  const auto document = [] {
    ModuleLock::Hold hold;
    return QuolAppDataCache::GetInstance()->mFileCollaborationInfo;
  };
  {
    ModuleLock::Hold hold;
    QuolAppDataCache::GetInstance()->mFileCollaborationInfo.invitees = {
        {Meeting::EncryptedEmail(ada), "ada@example.com", {}, 0}};
  }
  host.ui->On(&IVexaServiceUISink::StartFileCollaboration,
              [this](const Text&, const J2CAPIInfo&, const Text&, const Text&, const Text&, const Text& id) {
                host.service().OnJsSdkCallReturnFromUI(id, 0, {}, {});
              });
  // Entries that cannot be used, one without an email and one that is no object, are skipped
  // without failing the call. Of the two entries for b the later one counts.
  TryAll({{"qxStartFileCollaboration", R"({"fileUrl": "doc", "fileName": 1, "collaborateList":
      [{"email": "b", "shareUrl": "old"}, {"email": "b", "shareUrl": "new"}, {"shareUrl": "x"}, 7],
      "excludedFromCollaborate": [{"email": "ada@example.com", "reason": "no"}]})",
           ""}});
  EXPECT_EQ(document().fileUrl, "doc");
  EXPECT_EQ(document().granted, (std::map<Text, Text>{{"b", "new"}}));

  const char* api = "qxAddParticipantToCollaboration";
  TryAll({{api, R"({"email": "ada@example.com", "collaborate": true})", "10269"}});  // I share none yet
  const uint32_t source = Meeting::ShareSourceId(1);
  Meeting::Lock()->Here().shareSources[source] = Meeting::UserId(1);
  Meeting::Lock()->Here().documents[source] = {1, "doc", "two", "three"};
  // Forgets the earlier calls, so that the comparison below sees only the two grants.
  Meeting::Lock()->Here().calls.clear();
  TryAll({{api, R"({"email": "b", "collaborate": true})", "10001"},  // not invited
          {api, R"({"email": "ada@example.com", "collaborate": true, "shareUrl": "hers"})", ""}});
  // The file's start had excluded Ada. Letting her in takes her off the denied list.
  EXPECT_TRUE(document().denied.empty());
  TryAll({{api, R"({"email": "ada@example.com", "collaborate": false, "reason": "full"})", ""}});
  EXPECT_EQ(document().denied, (std::map<Text, Text>{{"ada@example.com", "full"}}));
  EXPECT_EQ(document().granted, (std::map<Text, Text>{{"b", "new"}}));
  const Text to = "SendDocumentGrant " + Text(std::to_string(source));
  const Text node(std::to_string(Meeting::NodeId(ada)));
  // The grant carries the address given with it and an empty reason, hence the two spaces. The
  // denial names no address, so the document's own, "doc", is sent with the reason.
  EXPECT_EQ(Meeting::Lock()->Here().calls, (std::vector<Text>{to + " hers 1  " + node, to + " doc 0 full " + node}));

  Meeting::Lock()->refuses = true;
  TryAll({{api, R"({"email": "ada@example.com", "collaborate": false, "reason": "late"})", "10001"}});
  // The call failed because the meeting refused to send, yet the new reason has been stored. The
  // record is not rolled back on a failed send.
  EXPECT_EQ(document().denied.at("ada@example.com"), "late");

  Meeting::Lock()->refuses = false;
  // Ada has told her address herself; the main client lists the invited again, and knows only those of its contacts.
  const auto list = [&](const std::string& more) {
    const tests::Reply reply = page->Call("qxGetMeetingInviteesDetails");
    // The reply is built on the request that was sent, so the fields which came with it go back
    // unchanged.
    Json::Value answer = tests::LastToMainClient(host, ProcessMessage::GetEmails);
    answer["inviteesList"] = Parse("[{}" + more + "]");
    answer["inviteesList"][0]["encryptedEmail"] = Meeting::EncryptedEmail(ada).Str();
    host.service().HandleMessageFromPt(static_cast<int32_t>(ProcessMessage::GetEmails), answer.toStyledString());
    EXPECT_EQ(reply.result()["participants"].size(), more.empty() ? 0u : 1u);
    return document().invitees.at(0).email;
  };
  // An entry without an address does not wipe out the one already known.
  EXPECT_EQ(list(""), "ada@example.com");
  // The same address, apart from the capital, now comes with another invitee's encrypted one. It
  // cannot belong to both, so Ada's entry loses it.
  EXPECT_EQ(list(R"(, {"email": "Ada@example.com", "encryptedEmail": "e", "jid": "j"})"), "") << "it is another's";
  // The invitees and grants belong to one meeting and must not outlast its service.
  host.module().ReleaseConfService();
  EXPECT_TRUE(document().invitees.empty() && document().granted.empty()) << "in the next meeting";
}

}  // namespace
