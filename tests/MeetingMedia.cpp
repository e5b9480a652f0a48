// Microphones and cameras: mine, and those of others.
#include "tests/support/MeetingTest.h"

namespace {

using namespace quol_apps;
using platform::SentCommand;
using testing::ElementsAre;
using tests::Meeting;
using tests::MeetingPlace;

// These tests call the audio, video, device and sharing functions of meeting and read the effect
// back from the scripted room: its users, its recorded commands and its recorded calls. Person
// numbers are turned into ids by Meeting, and a person's user id differs from room to room.
// Refusals are switched on through Meeting::Lock, either for single ids or by changing the room's
// settings. Steps within a test share that state, so their order matters.
struct MeetingMedia : tests::MeetingTest {
  // An unknown person counts as not muted, so false does not show that somebody is there.
  static bool IsMuted(int person) {
    for (const ConfUser& user : Room().users)
      if (user.userId == Meeting::UserId(person)) return user.audio.muted != 0;
    return false;
  }
};

// Whatever number a caller takes for a user id: it is that user's or nobody's.
TEST_F(MeetingMedia, AWrongIdMutesNobody) {
  // These are Ada's numbers of other kinds, her user id in a room where she is not, a person who
  // does not exist, and a bare 1.
  for (uint32_t id : {Meeting::NodeId(kAda), Meeting::ShareSourceId(kAda), Meeting::UserId(kAda, MeetingPlace::NewRoom),
                      Meeting::UserId(99), 1u}) {
    EXPECT_FALSE(meeting.ToggleParticipantsAudio({id}, true));
    EXPECT_FALSE(meeting.ToggleParticipantsVideo({id}, true));
    EXPECT_FALSE(meeting.SetUserAudioValue(id, 0, 0.0f));
    EXPECT_FALSE(meeting.AllowParticipantToRecord(id, true));
    EXPECT_FALSE(meeting.IsValidUserIdText(std::to_string(id)));
  }
  EXPECT_FALSE(IsMuted(kAda) || IsMuted(kBen));
  // Only plain digits within range will do: no empty text, trailing letters, sign or leading
  // space. The last one has twenty digits and would overflow even 64 bits.
  for (const char* text : {"", "12a", "-5", " 1", "99999999999999999999"}) EXPECT_FALSE(meeting.IsValidUserIdText(text));
}

TEST_F(MeetingMedia, MutesTheListedOrEverybody) {
  EXPECT_TRUE(meeting.ToggleParticipantsAudio({Meeting::UserId(kAda)}, true));
  EXPECT_TRUE(IsMuted(kAda));
  EXPECT_FALSE(IsMuted(kBen));
  // An empty list stands for everybody but me. Ada is muted already, and that is no failure.
  EXPECT_TRUE(meeting.ToggleParticipantsAudio({}, true));
  EXPECT_TRUE(IsMuted(kBen));
  EXPECT_FALSE(IsMuted(kMe));
}

// In a breakout room the room is told, by its own ids; who is not there makes the answer a refusal.
TEST_F(MeetingMedia, ReachesTheRoomThatIAmIn) {
  Change([](platform::MeetingRoom& room) { room.item.newBreakoutRooms = true; });
  Meeting::MovePerson(kAda, MeetingPlace::NewRoom);
  Meeting::MoveMe(MeetingPlace::NewRoom);
  // Ben stayed behind, so the answer is false, but Ada is muted all the same, as the first command
  // below shows.
  EXPECT_FALSE(meeting.ToggleParticipantsAudio({Meeting::UserId(kAda), Meeting::UserId(kBen)}, true));
  EXPECT_TRUE(meeting.ToggleParticipantsVideo({Meeting::UserId(kAda)}, false));
  // The caller passes Ada's id of the main room, and the command carries this one.
  const uint32_t adaThere = Meeting::UserId(kAda, MeetingPlace::NewRoom);
  EXPECT_THAT(Room(MeetingPlace::NewRoom).commands,
              ElementsAre(SentCommand{ConfCommand::Mute, adaThere}, SentCommand{ConfCommand::StopVideo, adaThere}));
  EXPECT_TRUE(Room().commands.empty());
}

// One refusal among many is a refusal, and the others are still done.
TEST_F(MeetingMedia, OneRefusedVideoIsReported) {
  Meeting::Lock()->refusedIds = {Meeting::UserId(kAda)};
  EXPECT_FALSE(meeting.ToggleParticipantsVideo({Meeting::UserId(kAda), Meeting::UserId(kBen)}, true));
  EXPECT_THAT(Room().commands, ElementsAre(SentCommand{ConfCommand::AskToStartVideo, Meeting::UserId(kBen)}));
  // The empty list includes Ada, who is still refused.
  EXPECT_FALSE(meeting.ToggleParticipantsVideo({}, true));
}

TEST_F(MeetingMedia, TheLivePerformanceIsASwitchOverTheProfiles) {
  auto set = [&](const char* profile) {
    meeting.SetAudioProfile(profile);
    return meeting.GetAudioProfile();
  };
  EXPECT_EQ(set("livePerformanceAudio"), "livePerformanceAudio");
  EXPECT_EQ(set("livePerformanceAudio"), "livePerformanceAudio");
  EXPECT_EQ(set("OriginalSound"), "livePerformanceAudio");  // no such profile
  EXPECT_EQ(set("audioIsolation"), "audioIsolation");
  // Five steps above make three calls: the repeated request and the unknown name make none, and
  // choosing audioIsolation first switches the live performance off and then sets the profile.
  EXPECT_THAT(Room().calls, ElementsAre("SetLivePerformance 1", "SetLivePerformance 0", "SetProfile 4"));
  Change([](platform::MeetingRoom& room) { room.media.profile = 3; });
  EXPECT_EQ(meeting.GetAudioProfile(), "");
}

TEST_F(MeetingMedia, DevicesAreListedChosenAndNamed) {
  std::vector<AudioDeviceRecord> microphones;
  Text id, name;
  EXPECT_TRUE(meeting.SelectMicrophoneDevice("mic-2", {}));
  // A speaker is no microphone, and the failed choice leaves mic-2 selected.
  EXPECT_FALSE(meeting.SelectMicrophoneDevice("speaker-2", {}));
  EXPECT_TRUE(meeting.GetMicrophoneDevices(microphones));
  ASSERT_EQ(microphones.size(), 2u);
  EXPECT_EQ(microphones[1].deviceName, "Microphone Two");
  EXPECT_EQ(microphones[1].isSelected, 1u);
  EXPECT_TRUE(meeting.GetSelectedAudioDevice(1, id, name));
  EXPECT_EQ(id, "mic-2");
  EXPECT_FALSE(meeting.GetSelectedAudioDevice(5, id, name));

  std::vector<CameraDeviceRecord> cameras = {{"mine", "already there"}};
  EXPECT_TRUE(meeting.GetCameraDeviceList(cameras));
  EXPECT_EQ(cameras.size(), 3u);
  Meeting::Lock()->cameraState = 1;
  EXPECT_FALSE(meeting.GetCameraDeviceList(cameras));
}

TEST_F(MeetingMedia, WhoIsNotConnectedIsSilent) {
  // Both start with the opposite of what is expected, so the checks show that the call writes
  // them.
  uint32_t muted = 0, connected = 1;
  // The entry says not muted, but without a connection the answer is muted.
  Meeting::ChangePerson(kMe, [](ConfUser& me) { me.audio = {ConfAudioStatus::kNotConnected, 0}; });
  EXPECT_TRUE(meeting.GetMyAudioStatus(muted, connected));
  EXPECT_EQ(muted, 1u);
  EXPECT_EQ(connected, 0u);
}

TEST_F(MeetingMedia, SharingIsAllowedByTheMeeting) {
  EXPECT_TRUE(meeting.IsScreenShareAllowed(true));
  // This forbids sharing with sound alone; the flag false asks about sharing without it.
  Change([](platform::MeetingRoom& room) { room.item.computerSound = false; });
  EXPECT_FALSE(meeting.IsScreenShareAllowed(true));
  EXPECT_TRUE(meeting.IsScreenShareAllowed(false));
}

}  // namespace
