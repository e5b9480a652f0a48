// Apps invite participants to open them, share the screen, and talk to their pages on other clients.
#include <gmock/gmock.h>

#include "platform/FileName.h"
#include "tests/support/PageTest.h"
#include "vExa/meeting/MeetingRecords.h"
#include "vExa/services/ServiceRecords.h"

namespace {

using namespace quol_apps;
using platform::Meeting;

// After construction three people are in the meeting: the user as participant 1, Ada as 2 and Ben
// as 3. The tests rely on these numbers in UserId, AccountId and the {participant-N} placeholders.
struct Invitations : tests::MeetingPageTest {
  Invitations() {
    for (const char* name : {"Ada", "Ben"}) Meeting::AddPerson(name);
    tests::AnswerTokensAtOnce(host);
    Text requestId;
    VexaHead head;
    host.service().GetVexaHead("app-1", head, requestId);  // so that the app's name is known
    host.Run();
  }
  // The count runs on through a test, so later expectations include what earlier calls sent,
  // unless the list is cleared.
  static size_t Sent() { return Meeting::Lock()->invitations.size(); }
};

TEST_F(Invitations, GoToThoseWhomThePageNames) {
  const std::string eleven = [] {
    std::string ids;
    // Persons 2 to 12 make eleven ids. Ada and Ben are there already, so only 4 and up are added,
    // each before its UUID is asked for.
    for (int person = 2; person < 13; ++person) {
      if (person > 3) Meeting::AddPerson("Somebody");
      ids += (ids.empty() ? "\"" : ", \"") + Meeting::ParticipantUUID(person).Str() + "\"";
    }
    return R"({"participantUUIDs": [)" + ids + "]}";
  }();
  // Dropping the opening brace of the other JSON joins both into one object, with 91 characters of
  // text and eleven ids. The call must then fail for its text, 10258, and not for the number of
  // people, 10028.
  const std::string wordy = R"({"messageText": ")" + std::string(91, 'x') + "\", " + eleven.substr(1);
  TryAll({{"sendAppInvitation", "{}", "10002"},
          {"sendAppInvitation", wordy.c_str(), "10258"},
          {"sendAppInvitation", R"({"participantUUIDs": ["nobody", 5]})", "10002"},
          {"sendAppInvitation", eleven.c_str(), "10028"},
          {"sendAppInvitationToMeetingOwner", "{}", "10026"}});  // I am the owner
  // A refused call must send nothing at all, not even to the people it could have reached.
  EXPECT_EQ(Sent(), 0u);
  // Participant 1 is the user. He is left out silently: three are named, two invitations go out,
  // and nobody is reported as failed.
  const Json::Value answer =
      page.Call("sendAppInvitation",
                tests::Parse(R"({"participantUUIDs": ["{participant-1}", "{participant-2}", "{participant-3}"]})"))
          .result();
  EXPECT_FALSE(answer["invitationUUID"].asString().empty());
  EXPECT_FALSE(answer.isMember("fail_user_list"));
  EXPECT_EQ(Sent(), 2u);
  EXPECT_EQ(Try("sendAppInvitationToAllParticipants"), "");
  // An invitation to all is a single record, not one per person, so 2 becomes 3.
  EXPECT_EQ(Sent(), 3u);
}

TEST_F(Invitations, AreNoneOfThePagesBusinessWithoutRights) {
  Change([](platform::MeetingRoom& room) { room.item.blocksApps = true; });
  EXPECT_EQ(Try("sendAppInvitationToAllParticipants"), "10027");
  // With named people the call itself succeeds, and those not reached are listed by user id,
  // although the page named them by UUID.
  const Json::Value answer =
      page.Call("sendAppInvitation", tests::Parse(R"({"participantUUIDs": ["{participant-2}"]})")).result();
  EXPECT_EQ(answer["fail_user_list"][0], std::to_string(Meeting::UserId(2)));
  EXPECT_EQ(Sent(), 0u);
}

TEST_F(Invitations, CarryThePagesWords) {
  // Three lists compete. The empty user_UUID_list is passed over, and user_list wins over
  // participantUUIDs: Ada gets the invitation and Ben does not. The unknown "x" does not stop it.
  Json::Value args = tests::Parse(R"({"user_UUID_list": [], "user_list": ["x"], "participantUUIDs": ["{participant-3}"],
                                      "messageText": "Join me", "deeplinkURL": "https://app.example.com/7"})");
  args["user_list"].append(std::to_string(Meeting::UserId(2)));
  EXPECT_TRUE(page.Call("sendAppInvitation", args).result().isMember("warning"));
  ASSERT_EQ(Sent(), 1u);
  const MeetingAppInvitation sent = Meeting::Lock()->invitations[0];
  EXPECT_EQ(sent.userId, Meeting::UserId(2));
  EXPECT_EQ(sent.deepLink, "https://app.example.com/7");
  EXPECT_TRUE(sent.hasCustomContent);
  EXPECT_EQ(sent.texts[0], "Join me");
}

// The picture goes into the chat first. When it doesn't get there, the invitation goes without it.
TEST_F(Invitations, WaitForTheirPicture) {
  const struct {
    uint32_t to;
    bool arrives;
  } cases[] = {{0, true}, {Meeting::UserId(2), true}, {0, false}};  // 0: all
  for (const auto& [to, arrives] : cases) {
    // Both lists must be empty at the start of each round, since index 0 below has to mean this
    // round's upload and invitation.
    Meeting::Lock()->invitations.clear();
    Meeting::Lock()->transfers.clear();
    EXPECT_EQ(Try("showAppInvitationDialog", R"({"thumbnail": {"width": 1, "height": 1, "bitmap": "AAAA/w=="}})"), "");
    VexaShareInfo invitation;
    invitation.appId = "app-1";
    // The test plays the user who confirms the dialog: what the UI was given goes back into the
    // invitation. Calls pile up over the rounds, so the last one counts.
    invitation.dialog = std::get<2>(host.ui->Calls(&IVexaServiceUISink::ShowAppInvitationDialog).back());
    std::vector<uint32_t> failed;
    EXPECT_TRUE(to ? host.service().SendAppInvitationToIndividuals(kChatParticipants, invitation, {}, {to}, failed)
                   : host.service().SendAppInvitationToAll(invitation, {}, kChatEveryone));
    const auto upload = Meeting::Lock()->transfers.at(0);
    EXPECT_TRUE(Kor::CFileName(upload.path).IsExists());
    EXPECT_EQ(Sent(), 0u);
    // The upload's id ties this answer to the waiting invitation. The address and the key 2 are
    // passed even when the picture fails, to show that they are then ignored.
    host.service().HandleVexaMeetingRequest(arrives, upload.id, 0, "https://files.example.com/1", 1, 2);
    host.Run();
    ASSERT_EQ(Sent(), 1u);
    const MeetingAppInvitation sent = Meeting::Lock()->invitations[0];
    EXPECT_EQ(sent.userId, to);
    EXPECT_EQ(sent.downloadUrl, arrives ? "https://files.example.com/1" : "");
    EXPECT_EQ(sent.generateKey, arrives ? 2u : 0u);
    // The temporary picture is deleted after either outcome, but not before the answer, as the
    // check above shows.
    EXPECT_FALSE(Kor::CFileName(upload.path).IsExists());
  }
}

// Attendees have no chat. The meeting's attribute tells their clients which app to open, and when to close it.
TEST_F(Invitations, ToAWholeWebinarPushTheAppUntilItIsClosed) {
  // The 40 attendees are only a number here. With Ada and Ben they make the 42 invited users
  // expected below; the user is not counted.
  Change([](platform::MeetingRoom& room) { room.item.isWebinar = true, room.info.webinarAttendeeCount = 40; });
  page.Call("config", tests::Parse(R"({"js_api_lists": ["onSendAppInvitation"]})")).count();
  EXPECT_NE(Try("sendAppInvitationToAllParticipants"), "") << "the marketplace has not allowed it";
  host.marketplace.Add({.id = "app-1",
                        .name = "One",
                        .homeUrl = "https://app-1.example.com/",
                        .domains = {"app-1.example.com"},
                        .context = tests::Parse(R"({"features": {"enable_push_app": true}})")});
  host.OpenApp("app-1", kMeetingEnv);
  const std::string me = std::to_string(Meeting::UserId(1));
  // Pending work has to run first, or the text read here could be the one from before the change.
  const auto attribute = [&] {
    host.Run();
    return Meeting::Lock()->Here().app.shareInfoAttr.Str();
  };
  // Plays an attendee's client for one launch and then turns the user back, because the calls that
  // follow are made as the host's side. Launches are compared with the count before, since earlier
  // ones stay recorded.
  const auto opensForAttendee = [&] {
    const auto launches = [&] { return host.marketplace.Sent<KX_webservice::MarketplaceVexaLaunchCollaborateOrPushApp>(); };
    const size_t before = launches().size();
    Text requestId;
    Change([](platform::MeetingRoom& room) { room.info.imWebinarAttendee = true; });
    host.service().LaunchAppInMeeting({"app-1", 0, kMeetingEnv}, kAttrPushed, requestId);
    host.Run();
    Change([](platform::MeetingRoom& room) { room.info.imWebinarAttendee = false; });
    return launches().size() > before;
  };
  EXPECT_FALSE(opensForAttendee());

  EXPECT_EQ(Try("sendAppInvitationToAllParticipants"), "");
  // The user's id stands third. The fourth field is 0 while the app is open and holds the id of
  // whoever closed it for attendees; the leading 3 then becomes 5.
  EXPECT_EQ(attribute(), "3 app-1 " + me + " 0 0;");
  EXPECT_EQ(Sent(), 0u);
  ASSERT_EQ(page.Events("sendAppInvitation").size(), 1u);
  EXPECT_EQ(page.Events("sendAppInvitation")[0]["mode"], "everyone");
  EXPECT_EQ(page.Events("sendAppInvitation")[0]["invitedUserCount"], 42);
  EXPECT_TRUE(opensForAttendee());

  // The attribute speaks of app-1, so closing another app is refused and changes nothing.
  EXPECT_FALSE(host.service().UpdateShareInfoMeetingAttr("app-2", kAttrClosedForAttendees));
  EXPECT_TRUE(host.service().UpdateShareInfoMeetingAttr("app-1", kAttrClosedForAttendees));
  EXPECT_EQ(attribute(), "5 app-1 " + me + " " + me + " 0;");
  EXPECT_FALSE(opensForAttendee());
  // Closing for all removes the entry, where closing for attendees only rewrites it.
  EXPECT_TRUE(host.service().UpdateShareInfoMeetingAttr("app-1", kAttrClosedForAll));
  EXPECT_EQ(attribute(), "");
}

TEST_F(Invitations, OfAWebinarsAttendeeReachNobody) {
  Change([](platform::MeetingRoom& room) { room.item.isWebinar = room.info.imWebinarAttendee = true; });
  const Json::Value args = tests::Parse(R"({"participantUUIDs": ["{participant-1}", "{participant-2}"]})");
  // Even the user himself is reported as failed here, unlike in a meeting where he may invite.
  EXPECT_EQ(page.Call("sendAppInvitation", args).result()["fail_user_list"].size(), 2u);
  EXPECT_EQ(Try("showMeetingInvitationDialog"), "10163");
  EXPECT_EQ(Sent(), 0u);
}

TEST_F(Invitations, GoToTheOwnerAsFarAsTheMeetingAllows) {
  const struct {
    uint32_t sharingLevel;
    int owner;
    bool isOwnerHost;
    const char* error;
  } cases[] = {
      {1, 2, false, ""},       // to anybody
      {1, 9, false, "10026"},  // the owner is not here
      {3, 2, false, "10027"},  // to hosts only
      {3, 2, true, ""},       {0, 2, true, "10027"},
  };
  for (const auto& c : cases) {
    Change([&](platform::MeetingRoom& room) {
      // The user begins as owner and host. Without this each call would end in 10026 or pass by
      // his own rights, whatever the row says.
      room.identity.isOriginalHost = room.status.hasHostPrivilege = false;
      room.status.appSharingLevel = c.sharingLevel;
    });
    Meeting::ChangePerson(2, [&](ConfUser& ada) { ada.isHost = c.isOwnerHost; });
    // Account 9 belongs to none of the three people present.
    Meeting::Lock()->ownerAccountId = Meeting::AccountId(c.owner);
    EXPECT_EQ(Try("sendAppInvitationToMeetingOwner"), c.error) << c.sharingLevel;
  }
  // Two rows expect no error, the first and the fourth, and both invitations go to Ada.
  ASSERT_EQ(Sent(), 2u);
  EXPECT_EQ(Meeting::Lock()->invitations[1].userId, Meeting::UserId(2));
}

TEST_F(Invitations, ToTheOwnerCarryNoSceneAndAreNewsOnlyWhenSent) {
  Change([](platform::MeetingRoom& room) { room.identity.isOriginalHost = false; });
  Meeting::Lock()->ownerAccountId = Meeting::AccountId(2);
  page.Call("config", tests::Parse(R"({"js_api_lists": ["onSendAppInvitation"]})")).count();
  // The app is in a scene when it invites, so the empty fields below show that the scene was left
  // out on purpose.
  host.service().SetRenderedAppState("app-1", "immersive", page.id(), 3);
  EXPECT_EQ(Try("sendAppInvitationToMeetingOwner"), "");
  const MeetingAppInvitation sent = Meeting::Lock()->invitations.at(0);
  EXPECT_FALSE(sent.isImmersive || sent.renderingNumber);
  // When the meeting refuses to send, the page gets the same error as for an absent owner, and no
  // second event.
  Meeting::Lock()->refuses = true;
  EXPECT_EQ(Try("sendAppInvitationToMeetingOwner"), "10026");
  ASSERT_EQ(page.Events("sendAppInvitation").size(), 1u);
  EXPECT_EQ(page.Events("sendAppInvitation")[0]["invitedUserCount"], 1);
}

TEST_F(Invitations, ThatTheUserNeverSendsLeaveFewPicturesAndNoneAfterTheMeeting) {
  for (int i = 0; i < 20; ++i)
    EXPECT_EQ(Try("showAppInvitationDialog", R"({"thumbnail": {"width": 1, "height": 1, "bitmap": "AAAA/w=="}})"), "");
  const auto shown = host.ui->Calls(&IVexaServiceUISink::ShowAppInvitationDialog);
  const auto isThere = [](const auto& call) { return Kor::CFileName(std::get<2>(call).thumbnailPath).IsExists(); };
  // No dialog was answered, so only the limit clears files: of twenty pictures ten remain, the
  // latest among them.
  EXPECT_EQ(std::ranges::count_if(shown, isThere), 10);
  EXPECT_TRUE(isThere(shown.back()));
  host.module().ReleaseConfService();
  EXPECT_TRUE(std::ranges::none_of(shown, isThere));
}

// Without sound the marketplace says whether the user is asked; here it says no.
TEST_F(Invitations, AnAppIsSharedWithSoundOnlyWhenTheUserAgrees) {
  // The UI consents at once, from within the call, with result 0.
  host.ui->On(&IVexaServiceUISink::RunJsCallInUI, [this](const Text& id, uint32_t, const JsCallConsentRequest&) {
    host.service().OnJsSdkCallReturnFromUI(id, 0, {}, {});
  });
  // Case and surrounding blanks in the action do not matter.
  EXPECT_EQ(Try("shareApp", R"({"action": " START "})"), "");
  EXPECT_TRUE(Prompts().empty());
  EXPECT_EQ(Try("shareApp", R"({"action": "start", "withSound": true})"), "");
  ASSERT_EQ(Prompts().size(), 1u);
  EXPECT_TRUE(std::get<JsCallConsentRequest>(Prompts()[0]).withSound);
  // Both starts pass through the UI, though only the one with sound asked the user.
  EXPECT_EQ(host.ui->Calls(&IVexaServiceUISink::RunJsCallInUI).size(), 2u);
  Change([](platform::MeetingRoom& room) { room.item.sharingRefused = true; });
  TryAll({{"shareApp", R"({"action": "start"})", "10022"}, {"promptShareScreen", "{}", "10022"}});
}

TEST_F(Invitations, TheClientAnswersWhatItShowsItself) {
  for (const auto& [api, operation] : {std::pair("stopShareScreen", &IVexaServiceUISink::StopShareScreen),
                                       {"showMeetingInvitationDialog", &IVexaServiceUISink::ShowMeetingInvitationDialog}}) {
    const tests::Reply reply = page.Call(api);
    // The reply stays open until the client reports back under the id it was given; its error code
    // reaches the page unchanged.
    EXPECT_FALSE(reply.arrived()) << api;
    host.service().OnJsSdkCallReturnFromUI(std::get<0>(host.ui->Calls(operation).at(0)), 10017, {}, {});
    EXPECT_EQ(reply.error(), "10017") << api;
  }
}

TEST_F(Invitations, AndMessagesAndShares) {
  // The text alone has 1024 characters, so the payload with its key and braces is longer.
  const std::string large = R"({"payload": {"a": ")" + std::string(1024, 'x') + R"("}})";
  TryAll({{"sendMessage", R"({"payload": "hello"})", "10002"},
          {"sendMessage", large.c_str(), "10229"},
          {"sendMessage", R"({"payload": {"a": 1}})", ""},
          {"shareApp", R"({"action": "dance"})", "10002"},
          {"shareApp", R"({"action": "stop"})", "10024"},
          {"promptShareScreen", R"({"shareWithApp": true})", "10255"},
          {"promptShareScreen", R"({"shareToBreakoutRooms": true})", "10187"},
          {"promptShareScreen", "{}", ""}});
  // Of the three messages only the valid one reaches the other clients.
  EXPECT_EQ(Meeting::Lock()->peerMessages.size(), 1u);
}

}  // namespace
