// Participants use an app together: its attributes, its invitations, and what its instances say to each other.
#include <fstream>

#include "platform/Convert.h"
#include "platform/FileName.h"
#include "tests/support/MeetingPages.h"
#include "vExa/core/RunningApps.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/meeting/MeetingRecords.h"
#include "vExa/services/VexaServiceHelperConf.h"

using namespace quol_apps;
using namespace tests;
using platform::Meeting;

namespace {

// Plays a meeting from both sides: a page of the app "shared" is open in a test host, the
// marketplace's answers are scripted by request number, and messages of another participant, Ada,
// are fed in by hand. The outcome is read from the recorded calls to the user interface, the
// events that the page got and the meeting's own state. Many calls only begin something, so the
// tests let the host run, or answer its token requests, before they look. Recorded calls and
// events add up within a test, which is why later checks expect growing counts.
struct Collaboration : MeetingPages {
  Collaboration() {
    host.marketplace.Add({.id = "shared",
                          .name = "Shared",
                          .homeUrl = "https://shared.example.com/",
                          .domains = {"shared.example.com"},
                          .context = Parse(R"({"features": {"startCollaborateV2": true, "endCollaborateV2": true,
                                                            "enable_push_app": true, "collaborate_feature_option": 1}})")});
    page.emplace(Open("shared", R"("onCollaborateChange", "onInviteCollaboration", "onSendAppInvitation", "onMessage",
                                   "onParticipantEmail")"));
    // A local of the constructor, so the handler below has to capture it by copy. It keeps the
    // address the page had at this moment, even if the page is loaded from elsewhere later.
    const VexaAppInstanceInfo instance{"shared", page->url(), 1, page->id(), 1};
    host.ui->On(&IVexaServiceUISink::GetAppInstanceList,
                [=](std::vector<VexaAppInstanceInfo>& instances) { instances.push_back(instance); });
  }
  VexaServiceHelperConf& meeting() { return static_cast<VexaServiceHelperConf&>(host.service()); }
  static Text Attribute() { return Meeting::Lock()->Here().collaboration[0].text; }

  // Optional so that it can be opened in the constructor's body, once the marketplace lists the
  // app.
  std::optional<Page> page;
};

TEST_F(Collaboration, BeginsWhenTheMarketplaceAllowsIt) {
  EXPECT_EQ(meeting().InviteCollaboration("unknown", false, true), 0);
  host.marketplace.On(3512, 403);
  // 1 says only that the request is under way. The refusal with 403 arrives later, through the
  // user interface, and leaves the attribute empty.
  EXPECT_EQ(meeting().InviteCollaboration("shared", false, true), 1);
  AnswerTokenRequests(host);
  EXPECT_EQ(host.ui->Calls(&IVexaServiceUISink::OnMeetingAttrRefused).size(), 1u);
  const auto closed = host.ui->Calls(&IVexaServiceUISink::CloseCollaborateRequest);
  ASSERT_EQ(closed.size(), 1u);
  EXPECT_EQ(std::get<1>(closed[0]), "shared") << "its prompt";
  EXPECT_EQ(Attribute(), "");

  host.marketplace.On(3512, 200);
  EXPECT_EQ(meeting().InviteCollaboration("shared", false, true), 1);
  AnswerTokenRequests(host);
  // The app's id, then its feature number, closed by a semicolon.
  EXPECT_EQ(Attribute(), "shared 0;");
  ASSERT_EQ(page->Events("onCollaborateChange").size(), 1u);
  const Json::Value started = page->Events("onCollaborateChange")[0];
  EXPECT_EQ(started["action"], "start");
  // Both events have to name the same collaboration, or the page could not match the invitation to
  // the start.
  EXPECT_EQ(started["collaborateUUID"], page->Events("onInviteCollaboration")[0]["collaborateUUID"]);
  EXPECT_EQ(meeting().InviteCollaboration("shared", false, true), 0);  // it is already
}

TEST_F(Collaboration, BeginsInNoOtherRoomThanItWasAskedForIn) {
  for (platform::MeetingRoom& room : Meeting::Lock()->rooms) room.item.newBreakoutRooms = true;
  for (const auto next : {platform::MeetingPlace::NewRoom, platform::MeetingPlace::Main}) {
    // Holding the marketplace's answer makes room for the move: asked in one room, answered in
    // another. The first round goes from the main room to a new one, the second goes back.
    host.marketplace.Hold(3512);
    EXPECT_EQ(meeting().InviteCollaboration("shared", false, true), 1);
    AnswerTokenRequests(host);
    Meeting::MoveMe(next);
    host.Run();
    host.marketplace.LetGo(3512);
    host.Run();
    EXPECT_EQ(Attribute(), "");
  }
  // One refusal for each of the two rounds, although the marketplace did not refuse.
  EXPECT_EQ(host.ui->Calls(&IVexaServiceUISink::OnMeetingAttrRefused).size(), 2u);
  // Without a move in between, the same new room does accept a collaboration, so it was the move
  // that stopped the earlier ones.
  Meeting::MoveMe(platform::MeetingPlace::NewRoom);
  host.Run();
  EXPECT_EQ(meeting().InviteCollaboration("shared", false, true), 1);
  AnswerTokenRequests(host);
  EXPECT_EQ(Attribute(), "shared 0;");
}

TEST_F(Collaboration, IsReadWordByWord) {
  // Line breaks before the id and a tab instead of a space still separate the words, and the
  // semicolon is not taken as a part of 18.
  Meeting::Lock()->Here().collaboration[0].text = "\r\nshared\t18;";
  VexaCollaborationData data;
  EXPECT_TRUE(meeting().GetCollaborationData(kCollaborationHere, data));
  EXPECT_EQ(data.appId, "shared");
  EXPECT_EQ(data.feature, 18u);
}

// The others use the app, so its page comes back as a part of that.
TEST_F(Collaboration, OutlastsARefreshOfItsPage) {
  host.marketplace.On(3512, 200);
  EXPECT_EQ(meeting().InviteCollaboration("shared", false, true), 1);
  AnswerTokenRequests(host);
  host.ui->On(&IVexaServiceUISink::CanOpenAgain, [](const OpenAppParam&, const Text&) { return true; });
  host.marketplace.On(3511, Parse(R"({"launch_mode": "basic", "home_url": "https://shared.example.com/together"})"));
  // Counted before the refresh, so that the check below can tell exactly one new load. The address
  // then is the one from this launch answer, not the app's homeUrl.
  const size_t loads = page->recorded().Loads().size();
  EXPECT_TRUE(host.apps().RefreshApp(page->id(), 1, {}));
  AnswerTokenRequests(host);
  EXPECT_EQ(page->recorded().Loads().size(), loads + 1);
  EXPECT_EQ(page->url(), "https://shared.example.com/together");
}

// Only an app that is used together, and says that it has one, has a note. The marketplace is asked for it once.
TEST_F(Collaboration, HasTheAppsNoteForThoseWhoJoin) {
  using Request = KX_webservice::MarketplaceVexaGetToast;
  host.marketplace.On(Request::kType, Parse(R"({"data": {"message_text": "Welcome"}})"));
  Text note, requestId, other;
  // No collaboration at all, one whose number does not announce a note, and one that announces it
  // for another app.
  for (const char* without : {"", "shared 2;", "other 16;"}) {
    Meeting::Lock()->Here().collaboration[0].text = without;
    EXPECT_FALSE(host.service().GetToastInfo("shared", note, requestId)) << without;
  }
  Meeting::Lock()->Here().collaboration[0].text = "shared 16;";
  // While the answer is held, the first question is pending. A second one then returns false
  // instead of sending another request, and the true of the first does not yet mean that the note
  // is there.
  host.marketplace.Hold(Request::kType);
  EXPECT_TRUE(host.service().GetToastInfo("shared", note, requestId));
  EXPECT_FALSE(host.service().GetToastInfo("shared", note, other));
  host.marketplace.LetGo(Request::kType);
  host.Run();
  EXPECT_EQ(host.ui->Calls(&IVexaServiceUISink::OnGetToastInfo), std::vector({std::tuple(requestId, Text("Welcome"))}));
  // Now the note is known and is filled in by the call itself, with no wait for OnGetToastInfo.
  EXPECT_TRUE(host.service().GetToastInfo("shared", note, other));
  EXPECT_EQ(note, "Welcome");
  // Gives a needless second request the chance to go out before they are counted.
  host.Run();
  EXPECT_EQ(host.marketplace.Sent<Request>().size(), 1u);
}

TEST_F(Collaboration, InvitesThroughTheChat) {
  VexaShareInfo invitation;
  invitation.appId = "shared";
  invitation.invitationUUID = "invitation";
  std::vector<uint32_t> failed;
  // Individuals cannot be addressed through the chat for everyone. The call sends nothing and
  // raises no event, as the two invitations and two events counted below show.
  EXPECT_FALSE(meeting().SendAppInvitationToIndividuals(kChatEveryone, invitation, {}, {adaId}, failed));
  // One bad recipient does not spoil the call: user 0 lands in the failed list, Ada still gets her
  // invitation, and the result is true.
  EXPECT_TRUE(meeting().SendAppInvitationToIndividuals(kChatParticipants, invitation, {}, {0, adaId}, failed));
  EXPECT_EQ(failed, std::vector<uint32_t>{0});
  EXPECT_TRUE(meeting().SendAppInvitationToAll(invitation, "Look!", kChatEveryone));
  const auto sent = Meeting::Lock()->invitations;
  ASSERT_EQ(sent.size(), 2u);
  EXPECT_EQ(sent[0].userId, adaId);
  EXPECT_EQ(sent[1].notice, "Look!");
  const auto events = page->Events("sendAppInvitation");
  ASSERT_EQ(events.size(), 2u);
  // Two were asked for, but only those who could be reached are counted.
  EXPECT_EQ(events[0]["invitedUserCount"], 1);
  EXPECT_EQ(events[0]["invitationUUID"], "invitation");
}

TEST_F(Collaboration, InvitesWithoutThePictureWhoseUploadIsLost) {
  VexaShareInfo invitation;
  invitation.appId = "shared";
  invitation.dialog.thumbnailPath = VexaUtil::GetTempBmpPath("picture");
  // The temporary stream closes at the end of this statement, so the picture is on disk before the
  // invitation needs it.
  std::ofstream(invitation.dialog.thumbnailPath.Str()) << "pixels";
  EXPECT_TRUE(meeting().SendAppInvitationToAll(invitation, "Look!", kChatEveryone));
  // After one minute the invitation still waits for its picture. After sixteen it has gone out
  // without it, and the temporary file has been removed.
  host.Advance(60 * 1000);
  EXPECT_TRUE(Meeting::Lock()->invitations.empty());
  host.Advance(15 * 60 * 1000);
  EXPECT_EQ(Meeting::Lock()->invitations.size(), 1u);
  EXPECT_FALSE(Kor::CFileName(invitation.dialog.thumbnailPath).IsExists());
}

// A refusal is no news when somebody else has pushed the same app meanwhile.
TEST_F(Collaboration, PushesToAWebinarWithoutThePictureAndTellsOfARefusal) {
  VexaShareInfo invitation;
  invitation.appId = "shared";
  invitation.dialog.thumbnailPath = VexaUtil::GetTempBmpPath("picture");
  std::ofstream(invitation.dialog.thumbnailPath.Str()) << "pixels";
  Meeting::Lock()->Here().item.isWebinar = true;
  host.marketplace.On(3512, 500);
  for (const char* meanwhile : {"3 other 7 0 0;", "3 shared 7 0 0;"}) {
    ASSERT_TRUE(meeting().SendAppInvitationToAll(invitation, {}, kChatEveryone));
    // Set after the push was asked for and before it is answered, as if somebody else had been
    // faster. With "other" the refusal is reported, which makes one. With "shared" it is kept
    // quiet, so the count stays at one.
    Meeting::Lock()->Here().app.shareInfoAttr = meanwhile;
    AnswerTokenRequests(host);
    EXPECT_EQ(host.ui->Calls(&IVexaServiceUISink::OnMeetingAttrRefused).size(), 1u) << meanwhile;
  }
  EXPECT_FALSE(Kor::CFileName(invitation.dialog.thumbnailPath).IsExists());
}

TEST_F(Collaboration, CarriesAnAppsMessagesBetweenParticipants) {
  EXPECT_TRUE(meeting().SendVexaCmdMessage(0, "shared", VexaServiceHelperConf::kAppData, R"({"move": "e4"})"));
  const std::map<Text, Text> sent = LastSent();
  EXPECT_EQ(sent.size(), 2u);
  tests::WithLock([&] { meeting().OnVexaCmdDataReceived(adaId, sent); });
  ASSERT_EQ(page->Events("onMessage").size(), 1u);
  EXPECT_EQ(page->Events("onMessage")[0]["payload"]["move"], "e4");
  EXPECT_EQ(page->Events("onMessage")[0]["participantUUID"], adaUUID.c_str());

  // Nothing at all, no content, an array where an object is needed, and an unknown type: all are
  // dropped without an event, so the count below stays at one.
  for (const std::map<Text, Text>& odd :
       std::vector<std::map<Text, Text>>{{},
                                         {{"appId", "shared"}},
                                         {{"appId", "shared"}, {"data", "[1]"}},
                                         {{"appId", "shared"}, {"type", "7"}, {"payload", "{}"}}})
    meeting().OnVexaCmdDataReceived(adaId, odd);
  meeting().OnVexaCmdDataReceived(12345, sent);  // from nobody
  EXPECT_EQ(page->Events("onMessage").size(), 1u);
}

// My address leaves this client only when I say so.
TEST_F(Collaboration, AsksMeBeforeItTellsMyAddress) {
  const std::map<Text, Text> question = {
      {"appId", "app-2"}, {"type", "2"}, {"payload", R"({"name": "Two", "reason": "cards"})"}};
  const auto answer = [&] {
    const std::map<Text, Text> sent = LastSent();
    return sent.contains("payload") ? Parse(sent.at("payload").c_str())["result"].asInt() : -1;
  };
  Meeting::Lock()->Here().app.envReady = false;
  meeting().OnVexaCmdDataReceived(adaId, question);
  EXPECT_EQ(answer(), 2);  // no apps here
  Meeting::Lock()->Here().app.envReady = true;
  Meeting::Lock()->Here().info.accountText = "me@example.com";
  meeting().OnVexaCmdDataReceived(adaId, question);
  const auto prompts = host.ui->Calls(&IVexaServiceUISink::ShowShareMyEmailRequest);
  ASSERT_EQ(prompts.size(), 1u);
  EXPECT_EQ(std::get<0>(prompts[0]).requesterName, "Ada");
  EXPECT_EQ(std::get<0>(prompts[0]).reason, "cards");
  meeting().HandleJ2cShareMyEmailRequestResult(adaId, "app-2", 1);
  EXPECT_EQ(answer(), 1);
  // A no is sent without asking for a token. The yes further down is looked at only after the
  // token requests were answered.
  EXPECT_TRUE(Meeting::Lock()->tokenRequests.empty());
  meeting().OnVexaCmdDataReceived(adaId, question);
  host.Advance(10 * 60000);  // I take my time
  meeting().HandleJ2cShareMyEmailRequestResult(adaId, "app-2", 0);
  AnswerTokenRequests(host);
  EXPECT_EQ(answer(), 0);
}

// A participant's question that I have not answered is not put again, goes by the app's real name, and gives no reason that
// no page could give.
TEST_F(Collaboration, LetsNobodyFloodMeWithQuestionsForMyAddress) {
  Meeting::Lock()->Here().info.accountText = "me@example.com";
  host.marketplace.Add({.id = "app-2", .name = "Two"});
  VexaHead head;
  Text requestId;
  // Fetches the app's entry first, so that its real name is known when the question comes.
  meeting().GetVexaHead("app-2", head, requestId);
  host.Run();
  // Returns the number of prompts so far, not those of this question. The payload claims a false
  // name and a reason of 281 characters, which is dropped whole rather than cut.
  const auto ask = [&](const std::string& appId) {
    const std::string payload = R"({"name": "The client's support", "reason": ")" + std::string(281, 'x') + "\"}";
    meeting().OnVexaCmdDataReceived(adaId, {{"appId", appId}, {"type", "2"}, {"payload", payload}});
    return host.ui->Calls(&IVexaServiceUISink::ShowShareMyEmailRequest).size();
  };
  for (int i = 0; i < 3; ++i) EXPECT_EQ(ask("app-2"), 1u);
  const auto [prompt] = host.ui->Calls(&IVexaServiceUISink::ShowShareMyEmailRequest)[0];
  EXPECT_EQ(prompt.appName, "Two");
  EXPECT_EQ(prompt.reason, "");
  // An answer frees the app for a new question, so the next one makes the second prompt.
  meeting().HandleJ2cShareMyEmailRequestResult(adaId, "app-2", 1);
  EXPECT_EQ(ask("app-2"), 2u);
  size_t prompts = 0;
  // A new app id each time gets past the rule for repeated questions, so there is also a bound
  // across apps. Questions beyond it are answered with 3 and show no prompt.
  for (int i = 0; i < 100; ++i) prompts = ask("other-" + std::to_string(i));
  EXPECT_LT(prompts, 20u);
  EXPECT_EQ(Parse(LastSent()["payload"].c_str())["result"], 3) << "busy with another app";
  // Unanswered prompts stop counting after ten minutes, including the one still open for app-2.
  host.Advance(10 * 60000);  // I have closed them all without a word
  EXPECT_EQ(ask("app-2"), prompts + 1);
}

// Each participant answers a page's question once, and only that page.
TEST_F(Collaboration, TellsAnAddressToThePageThatAsked) {
  Page asker = Open("shared", R"("getMeetingParticipantsEmail", "onParticipantEmail")");
  host.marketplace.On(3520, Parse(R"({"email": "ada@example.com"})"));
  // Asks as the page does, then gives my own consent with 0. The newest prompt is taken because
  // those of earlier questions stay recorded.
  const auto ask = [&] {
    const Reply reply = asker.Call("getMeetingParticipantsEmail");
    host.Run();
    const auto [id, request] = host.ui->Calls(&IVexaServiceUISink::ShowJsCallConsent).back();
    host.service().OnJsSdkCallConsentResultFromUI(id, 0, request);
    EXPECT_EQ(reply.error(), "");
  };
  // Returns all events so far, so a reply that is ignored leaves the size as it was.
  const auto answer = [&](const std::string& result) {
    const std::map<Text, Text> message = {{"appId", "shared"}, {"type", "3"}, {"payload", R"({"result": )" + result + "}"}};
    tests::WithLock([&] { meeting().OnVexaCmdDataReceived(adaId, message); });
    return asker.Events("onParticipantEmail");
  };
  const size_t requests = host.marketplace.SentTypes().size();
  EXPECT_TRUE(answer("0").empty());
  EXPECT_EQ(host.marketplace.SentTypes().size(), requests) << "nobody has asked";
  ask();
  ASSERT_EQ(answer("1").size(), 1u);
  // Her first reply used up the question. A yes after her no changes nothing until the page asks
  // again.
  EXPECT_EQ(answer("0").size(), 1u) << "she has answered";
  ask();
  ASSERT_EQ(answer("0").size(), 2u);
  EXPECT_EQ(asker.Events("onParticipantEmail")[0]["errorMessage"], "User declined consent.");
  // Her message carries only a result. The address comes from the marketplace.
  EXPECT_EQ(asker.Events("onParticipantEmail")[1]["participantEmail"], "ada@example.com");
  // This page belongs to the same app and listens for the same event, yet it did not ask.
  EXPECT_TRUE(page->Events("onParticipantEmail").empty());
}

}  // namespace
