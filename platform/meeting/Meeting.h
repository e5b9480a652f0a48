// The meeting of the in-process host: people in rooms, each room a conference instance of its own. A person has another user
// id and another node id in every room; numbers of different kinds never meet.
#pragma once

#include <functional>
#include <memory>

#include "platform/Locked.h"
#include "platform/ProcessChannel.h"
#include "platform/meeting/ConfManager.h"
#include "platform/meeting/MeetingBridge.h"

namespace platform {

// Where somebody is. EveryRoom is no room: it lists everybody, as who runs the classic breakout rooms sees them.
enum class MeetingPlace { Main, GreenRoom, ClassicRoom, NewRoom, EveryRoom, WaitingRoom };

// The host's objects, each of which can be taken away.
// clang-format off
enum class MeetingObject {
  // of the meeting manager
  Manager, CurrentInst, SecondaryInstances, GreenRoom, NewBreakoutEntry, NewBreakoutInst, NewBreakoutData, NewBreakoutRooms,
  BreakoutController, AllUsers, MainUsers, Reactions, ContentAccess, UniversalUi, Pinning,
  // of a conference instance
  Users, Item, Details, FeatureOptions, Status, QA, Feedback, AppComponent, Video, VideoSettings, Backgrounds,
  BackgroundComponent, Filters, MediaPipe, Rendering, Audio, AudioDevices, Interpretation, Language, Links, Selection,
  Collaboration, ShareTest,
  // of the bridge
  ActiveMeeting, MeetingByType, Info, Identity, MeetingUsers, Participants, MeetingFeedback, Chat, MeetingWaitingRoom,
  Recording, Share, Render, VideoControl, MeetingAudio, AppService, BusinessHelper, CameraStatus, BreakoutService,
  BreakoutEditor, BreakoutOperator, RoomJoiner, RoomLeaver, AssignedRoomJoiner, BridgeExport, BridgeInst, AppEvents,
  BreakoutEvents,
  Count
};
// clang-format on

struct SentCommand {
  ConfCommand command;
  uint32_t argument;

  bool operator==(const SentCommand&) const = default;
};

struct MeetingMedia {
  bool hd = false;
  bool originalRatio = false;
  bool mirrored = false;
  Text cameraId;
  std::vector<ConfVideoFilter> filters;  // the one in use, or none
  std::vector<ConfVideoFilter> recentFilters;
  bool avatarOn = false;

  VirtualBackgroundSettings background;
  std::vector<quol_apps::HostBackgroundItem> backgrounds;
  bool inImmersiveScene = false;
  bool canShowVideo = true;
  bool canShowImage = true;
  uint32_t greenScreenUsable = 1;
  bool rendering = false;
  uint32_t renderingMode = 0;

  uint32_t profile = IConfAudio::kOptimized;
  bool livePerformance = false;
  bool echoCancellation = false;
  bool stereo = false;
  bool highFidelity = false;
  uint32_t noiseSuppression = 0;
  std::vector<ConfAudioDevice> microphones;
  std::vector<ConfAudioDevice> speakers;
  std::map<uint32_t, float> volumes;      // by kind of device
  std::map<uint32_t, float> userVolumes;  // by user id
};

// A conference instance.
struct MeetingRoom {
  std::vector<ConfUser> users;
  std::vector<ConfUser> left;
  uint32_t myUserId = 0;
  std::vector<ConfWebinarAttendee> attendees;
  std::set<uint32_t> mediaExcluded;

  ConfInstInfo inst;  // its counts are counted when somebody asks
  MeetingItemInfo item;
  MeetingDetailsInfo details;
  quol_apps::VexaUserRecordPtr userRecord;
  quol_apps::VexaInternalAppsConf internalApps;
  std::map<int32_t, quol_apps::VexaLabAppInfo> labClients;
  std::vector<int64_t> featureOptions;
  std::vector<ConfQueryPrivilege> queryPrivileges;
  quol_apps::LvsxAppStartModes lvsxStartModes;
  ConfLocalStatus status;
  MeetingMedia media;

  MeetingInfo info;
  MeetingIdentity identity;  // its ids and its name are those of my user
  MeetingChatInfo chat;
  MeetingWaitingRoomInfo waitingRoom;
  MeetingRecordingInfo recording;
  MeetingShareInfo share;
  std::map<uint32_t, uint32_t> shareSources;  // who shares what: user ids by source id
  MeetingRenderInfo render;
  std::vector<ConfCamera> cameras;
  uint32_t videoControlState = 1;
  std::map<uint32_t, float> audioLevels;
  MeetingAppInfo app;
  std::map<Text, tqv::timer_update_data_t> indicators;
  quol_apps::MeetingCollaborationRecord collaboration[2];
  std::map<uint32_t, quol_apps::CollaborateEntry> documents;
  std::vector<quol_apps::LvsxAppInstanceEntry> lvsxInstances;
  std::vector<quol_apps::LvsxAppListEntry> lvsxApps;
  std::vector<quol_apps::LvsxAppStatusInfo> lvsxReports;
  std::vector<Text> lvsxAutoOpen;
  std::vector<MeetingContentApp> contentApps;

  // What it was asked to do.
  std::vector<SentCommand> commands;
  std::vector<Text> calls;  // everything else that only leaves here: "DrawImage 3 image-1"
};

struct MeetingState {
  MeetingPlace place = MeetingPlace::Main;
  MeetingRoom rooms[5];
  MeetingRoom& operator[](MeetingPlace place) { return rooms[static_cast<int>(place)]; }
  MeetingRoom& Here();  // the one that I am in

  std::set<MeetingObject> missing;
  bool refuses = false;           // nothing that is asked for is done
  std::set<uint32_t> refusedIds;  // nor what is asked for these users and attendees

  Text ownerAccountId;
  int64_t startTime = 0;
  uint32_t secondaryState = 0;
  uint32_t immersiveCutout = 0;
  uint32_t contentState = 0;
  bool contentSummary = false;
  std::set<Text> emojis;
  Text emojiConfiguration;
  bool pinningUnavailable = false;
  bool multiPinningUnavailable = false;
  std::map<uint32_t, Text> languages;  // of the interpreters
  uint32_t mySpeakingLanguage = ISpeakingLanguage::kNone;
  std::set<Text> meetingLinks;
  std::vector<Text> selection;

  // The people beyond the rooms.
  std::vector<MeetingInvitee> invitees;
  std::map<Text, Text> encryptedEmails;  // by conference user id
  std::vector<Text> people[2];           // e-mails; conference user ids

  // Breakout rooms.
  bool breakoutSwitch = true;  // the business helper knows that I am in a room of the new kind
  uint32_t businessState = 0;
  uint32_t cameraState = 0;
  uint32_t breakoutState = IBreakoutService::kNotStarted;
  std::vector<ClassicBreakoutRoom> classicRooms;
  uint32_t nextRoomNumber = 1;
  uint32_t maxRooms = 50;
  bool roomsReady = true;
  bool usesFlow = false;
  bool canList = true;
  bool canManage = true;
  bool canBroadcast = true;
  Text myAssignedRoom;
  ClassicBreakoutOptions classicOptions;
  NewBreakoutOptions newOptions;
  std::vector<NewBreakoutRoom> newRooms;
  uint32_t myNewRoomId = 0;
  uint16_t nextNewRoomId = 1;
  struct RoomAction {
    uint32_t action;
    Text text1, text2;
    uint32_t value;

    bool operator==(const RoomAction&) const = default;
  };
  std::vector<RoomAction> roomActions;

  // What left the meeting.
  std::vector<std::pair<int32_t, Text>> messagesToPt;
  std::shared_ptr<ProcessChannel> toPt;  // without one the messages are only kept above
  struct PeerMessage {
    uint32_t receiverId;
    uint32_t channel;  // 0: a photo message, whose text is under ""
    std::map<Text, Text> data;
  };
  std::vector<PeerMessage> peerMessages;
  std::vector<MeetingChatMessage> chatMessages;
  std::vector<MeetingAppInvitation> invitations;
  std::vector<quol_apps::VBTelemetryEvent> telemetry;
  struct Transfer {
    Text id;
    bool isUpload;
    Text path;
    Text url;
    uint32_t receiverId;
    uint32_t target;
  };
  std::vector<Transfer> transfers;
  uint32_t nextRequest = 1;
  std::vector<uint32_t> tokenRequests;  // for the user's meeting token; a test or the client answers the module
  std::function<void(uint32_t requestNumber)> answerToken;  // the client, on the main thread
  std::vector<Text> tokenCallKeys;                          // for the user-info token; answered through the bridge's event
};

class Meeting {
 public:
  // The meeting begins: I am person 1, its host, and alone. Module "com.quolus.module.ConfApp" appears.
  static void Start();
  static void End();

  static Locked<MeetingState>::Access Lock();
  static void SetAvailable(MeetingObject object, bool available);
  // Another build of the bridge's library, by file name. Empty: the usual one.
  static void SetBridgeLibrary(const Text& fileName);
  static void ConnectToMainClient(std::shared_ptr<ProcessChannel> channel);

  // People. A number stands for one of them everywhere.
  static int AddPerson(const Text& name, MeetingPlace place = MeetingPlace::Main);
  static void RemovePerson(int person);
  static void MovePerson(int person, MeetingPlace place);
  static void MoveMe(MeetingPlace place) { MovePerson(1, place); }
  static void ChangePerson(int person, const std::function<void(ConfUser&)>& change);  // in every room
  static int AddAttendee(const Text& name);                                            // of a webinar

  static uint32_t UserId(int person, MeetingPlace place = MeetingPlace::Main);
  static uint32_t NodeId(int person, MeetingPlace place = MeetingPlace::Main);
  static uint32_t ShareSourceId(int person);
  static Text ParticipantUUID(int person);
  static Text AccountId(int person);
  static Text EncryptedEmail(int person);
  static Text ConfUserId(int person);

  // Events of the bridge, to everyone who registered. They arrive in order, on the main thread.
  static void RaiseUI(std::function<void(IKorConfUIAPI&)> event);
  static void RaiseQA(std::function<void(IQuolQAUI&)> event);
  static void RaiseLanguages();
  static void RaiseRooms(std::function<void(qx::new_bo::IBOControlSink&)> event);
  static void RaiseApp(std::function<void(QX_MEETING_BRIDGE::IVexasEventSink&)> event);
  static void RaiseShare(std::function<void(QX_MEETING_BRIDGE::IQXBMultiShareEventSink&)> event, MeetingPlace from);
  static void RaiseFlow(uint32_t status, uint32_t instType);

  // What the bridge's library exports.
  static int InitBridge(int, int);
  static int TermBridge(int, int);
  static int BridgeUsers();  // how often it was started and not ended
  static IMeeting* GetActiveMeeting();
  static IMeeting* GetMeetingByConfInstType(uint32_t type);
  static IBusinessHelper* GetGlobalBusinessHelper();
};

}  // namespace platform
