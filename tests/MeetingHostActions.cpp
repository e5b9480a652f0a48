// What a host does to others, and what is refused.
#include "tests/support/MeetingTest.h"

namespace {

using namespace quol_apps;
using platform::SentCommand;
using testing::ElementsAre;
using tests::Meeting;
using tests::MeetingPlace;

// These tests set up a scripted platform meeting through Meeting and Change, call a host function
// on meeting, and compare the returned code with the commands that the room has recorded. A
// success leaves a command or a changed room behind, while a refusal gives its own code. The state
// lives in the shared meeting, so later steps of a test build on earlier ones. The webinar fixture
// extends the first one with two attendees.
struct MeetingHostActions : tests::MeetingTest {
  static std::vector<SentCommand> Sent(MeetingPlace place = MeetingPlace::Main) { return Room(place).commands; }
  static void MakeMeParticipant() {
    Change([](platform::MeetingRoom& room) { room.status = {}; });
    Meeting::ChangePerson(kMe, [](ConfUser& me) { me.isHost = false; });
  }
};

TEST_F(MeetingHostActions, ParticipantsWaitAndAreAdmitted) {
  const Text ada = Meeting::ParticipantUUID(kAda);
  std::vector<WaitingRoomParticipant> waiting;
  // The flag false admits and true puts. Ada is still in the meeting here, so there is nobody to
  // admit.
  EXPECT_EQ(meeting.AdmitOrPutParticipantToWaitingRoom(ada, false), 10238);
  EXPECT_EQ(meeting.AdmitOrPutParticipantToWaitingRoom(ada, true), 0);
  EXPECT_TRUE(meeting.GetWaitingRoomParticipants(waiting));
  EXPECT_THAT(waiting, ElementsAre(WaitingRoomParticipant{ada, "Ada"}));
  // Ada waits already, so this sends nothing; the list of commands below has a single
  // PutIntoWaitingRoom.
  EXPECT_EQ(meeting.AdmitOrPutParticipantToWaitingRoom(ada, true), 10237);

  // From a breakout room the host still admits, but puts nobody.
  Change([](platform::MeetingRoom& room) { room.item.newBreakoutRooms = true; });
  Meeting::MoveMe(MeetingPlace::NewRoom);
  EXPECT_EQ(meeting.AdmitOrPutParticipantToWaitingRoom(Meeting::ParticipantUUID(kBen), true), 10236);
  EXPECT_EQ(meeting.AdmitOrPutParticipantToWaitingRoom(ada, false), 0);
  // Both commands are recorded in the main room, although the second was given from the breakout
  // room, where admitting has a command of its own. The refused calls left no trace.
  EXPECT_THAT(Sent(), ElementsAre(SentCommand{ConfCommand::PutIntoWaitingRoom, Meeting::UserId(kAda)},
                                  SentCommand{ConfCommand::AdmitFromBreakoutRoom, Meeting::UserId(kAda)}));
  // The vector still holds Ada from the call above, so it is empty afterwards only if the call
  // drops old entries.
  meeting.GetWaitingRoomParticipants(waiting);
  EXPECT_TRUE(waiting.empty());
}

TEST_F(MeetingHostActions, SomeCannotBePutIntoTheWaitingRoom) {
  struct Case {
    std::function<void()> make;
    int32_t code;
  };
  // Each entry spoils one condition. A person who cannot be moved and one who has left share the
  // code 10051.
  const Case cases[] = {{[] { Meeting::ChangePerson(kAda, [](ConfUser& user) { user.isCoHost = true; }); }, 10239},
                        {[] { Meeting::ChangePerson(kAda, [](ConfUser& user) { user.isMovable = false; }); }, 10051},
                        {[] { Meeting::RemovePerson(kAda); }, 10051},
                        {[] { Change([](platform::MeetingRoom& room) { room.item.hasWaitingRoom = false; }); }, 10240},
                        {[] { Meeting::Lock()->refuses = true; }, 10001},
                        {MakeMeParticipant, 10061}};
  for (const Case& refused : cases) {
    // A fresh meeting for each case, or a refusal or a lost host role would spill over into the
    // next. Ada has to be added again before make can change her.
    Meeting::Start();
    Meeting::AddPerson("Ada");
    refused.make();
    EXPECT_EQ(meeting.AdmitOrPutParticipantToWaitingRoom(Meeting::ParticipantUUID(kAda), true), refused.code);
    EXPECT_TRUE(Sent().empty());
  }
}

TEST_F(MeetingHostActions, TheWaitingRoomIsSwitched) {
  EXPECT_EQ(meeting.SetWaitingRoomState(true), 0);
  EXPECT_TRUE(meeting.IsWaitingRoomEnabled());
  Meeting::Lock()->refuses = true;
  EXPECT_EQ(meeting.SetWaitingRoomState(false), 10001);
  EXPECT_TRUE(meeting.IsWaitingRoomEnabled());
  // The refusal has to end first, or 10001 would hide the answer that depends on the room.
  Meeting::Lock()->refuses = false;
  Meeting::MoveMe(MeetingPlace::ClassicRoom);
  EXPECT_EQ(meeting.SetWaitingRoomState(false), 10236);
}

struct WebinarAttendees : MeetingHostActions {
  WebinarAttendees() {
    Change([](platform::MeetingRoom& room) { room.item.isWebinar = true; });
  }
  // Members are initialised before the constructor's body runs, so both attendees are there before
  // the room becomes a webinar. Cyd is declared first and therefore listed first.
  const int cyd = Meeting::AddAttendee("Cyd"), dee = Meeting::AddAttendee("Dee");
  // Attendees are addressed by their node id here, not by the user id that the waiting room
  // commands carry.
  static SentCommand Talk(int person) { return {ConfCommand::AllowToTalk, Meeting::NodeId(person)}; }
  static std::vector<Text> Present() {
    std::vector<Text> names;
    for (const ConfWebinarAttendee& attendee : Room().attendees) names.push_back(attendee.name);
    return names;
  }
};

// One unknown name, and nothing happens to anybody. Only an empty list is everybody.
TEST_F(WebinarAttendees, AreAllKnownOrNoneIsTouched) {
  const Text cydId = Meeting::ParticipantUUID(cyd);
  EXPECT_EQ(meeting.HandleAttendeesToSpeak(true, {cydId, "nobody"}), 10051);
  EXPECT_EQ(meeting.ExpelWebinarAttendees({cydId, "nobody"}), 10051);
  EXPECT_EQ(meeting.ExpelWebinarAttendees({cydId, Meeting::ParticipantUUID(kMe)}), 10051);
  EXPECT_TRUE(Sent().empty());
  EXPECT_THAT(Present(), ElementsAre("Cyd", "Dee"));

  EXPECT_EQ(meeting.HandleAttendeesToSpeak(true, {cydId}), 0);
  EXPECT_EQ(meeting.HandleAttendeesToSpeak(true, {}), 0);  // Cyd may already
  // The empty list reaches Cyd too, but she may talk already, so the second call adds a command
  // for Dee alone.
  EXPECT_THAT(Sent(), ElementsAre(Talk(cyd), Talk(dee)));
  EXPECT_EQ(meeting.ExpelWebinarAttendees({cydId}), 0);
  EXPECT_THAT(Present(), ElementsAre("Dee"));
  EXPECT_EQ(meeting.ExpelWebinarAttendees({}), 0);
  EXPECT_THAT(Present(), ElementsAre());
}

TEST_F(WebinarAttendees, AreLeftAloneWhenTheMeetingRefuses) {
  Meeting::Lock()->refusedIds = {Meeting::NodeId(cyd)};
  // Dee is not refused, yet one refused attendee is enough for an error.
  EXPECT_EQ(meeting.HandleAttendeesToSpeak(true, {}), 10134);
  EXPECT_EQ(meeting.ExpelWebinarAttendees({Meeting::ParticipantUUID(cyd)}), 10133);
  MakeMeParticipant();
  EXPECT_EQ(meeting.HandleAttendeesToSpeak(false, {}), 10061);
  Change([](platform::MeetingRoom& room) { room.item.isWebinar = false; });
  EXPECT_EQ(meeting.HandleAttendeesToSpeak(false, {}), 10136);
}

TEST_F(MeetingHostActions, SpotlightNeedsVideosAndTheRightRoom) {
  auto code = [&] { return meeting.CheckCanSpotlightParticipant(Meeting::UserId(kAda)); };
  auto show = [](int person) { Meeting::ChangePerson(person, [](ConfUser& user) { user.video = {1, 1, 0, 0, 0}; }); };
  EXPECT_EQ(code(), 10212);
  show(kAda);
  show(kBen);
  // Two videos of others are not enough; the code turns to 0 once mine is on as well.
  EXPECT_EQ(code(), 10231);
  show(kMe);
  EXPECT_EQ(code(), 0);
  // Ada's node id is not her user id, so it names nobody.
  EXPECT_EQ(meeting.CheckCanSpotlightParticipant(Meeting::NodeId(kAda)), 10051);
  Meeting::MoveMe(MeetingPlace::GreenRoom);
  EXPECT_EQ(code(), 10211);
}

TEST_F(MeetingHostActions, RecordingIsAllowedToOthersOnly) {
  uint32_t state = 0;
  Text name;
  EXPECT_EQ(meeting.CheckCanAllowParticipantToRecord(Meeting::UserId(kMe), state, name), 10051);
  EXPECT_TRUE(meeting.AllowParticipantToRecord(Meeting::UserId(kAda), true));
  EXPECT_EQ(meeting.CheckCanAllowParticipantToRecord(Meeting::UserId(kAda), state, name), 0);
  EXPECT_EQ(state, 1u);
  Change([](platform::MeetingRoom& room) { room.item.localRecordingRestricted[2] = true; });
  EXPECT_EQ(meeting.CheckCanAllowParticipantToRecord(Meeting::UserId(kAda), state, name), 10055);
}

// A participant who cannot be removed is reported as such.
TEST_F(MeetingHostActions, RemovesAParticipantOrSaysNo) {
  EXPECT_FALSE(meeting.RemoveParticipantByUUID(Meeting::ParticipantUUID(kMe)));
  // The refusal is set by user id while the call takes a UUID, so the call has to translate one
  // into the other.
  Meeting::Lock()->refusedIds = {Meeting::UserId(kAda)};
  EXPECT_FALSE(meeting.RemoveParticipantByUUID(Meeting::ParticipantUUID(kAda)));
  EXPECT_TRUE(meeting.RemoveParticipantByUUID(Meeting::ParticipantUUID(kBen)));
  EXPECT_FALSE(meeting.IsParticipantUUIDInMeeting(Meeting::ParticipantUUID(kBen)));
}

}  // namespace
