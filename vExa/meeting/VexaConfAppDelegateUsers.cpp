// The other people: who an id, a UUID or an e-mail address means, and what is known of them.
#include "platform/Convert.h"
#include "vExa/core/Log.h"
#include "vExa/meeting/VexaConfAppDelegate.h"

namespace quol_apps {
namespace {

MeetingParticipantInfo DescribeUser(const ConfUser& user, float audioLevel) {
  MeetingParticipantInfo info;
  info.screenName = user.screenName;
  info.userId = user.userId;
  info.participantUUID = user.participantUUID;
  info.isAttendee = user.isAttendee;
  info.audioLevel = audioLevel > 0.0f ? 1.0f : 0.0f;
  info.videoOn = user.video.IsOn();
  info.hasVideoSource = user.video.hasSource;
  info.avatarUrl = user.avatarUrl;
  return info;
}

bool Give(const char* method, const Text& found, Text& out) {
  Log(kLogInfo, method) << ", found:" << !found.IsEmpty();
  if (found.IsEmpty()) return false;
  out = found;
  return true;
}

}  // namespace

// --- Who is meant

bool VexaConfAppDelegate::GetUserIdByParticipantUUID(const Text& participantUUID, uint32_t& userId) {
  const ConfUser user = FindUserHereOrInRooms({.participantUUID = participantUUID});
  if (!user) return false;
  userId = user.userId;
  return true;
}

bool VexaConfAppDelegate::GetUserByParticipantUUID(const Text& participantUUID, Text& screenName, uint32_t& userId) {
  const ConfUser user = FindUserHereOrInRooms({.participantUUID = participantUUID});
  if (!user) return false;
  screenName = user.screenName;
  userId = user.userId;
  return true;
}

bool VexaConfAppDelegate::GetUserInfoByParticipantUUID(const Text& participantUUID, MeetingUserInfo& info) {
  if (!GetUserByParticipantUUID(participantUUID, info.screenName, info.userId)) return false;
  info.participantUUID = participantUUID;
  return true;
}

bool VexaConfAppDelegate::IsParticipantUUIDInMeeting(const Text& participantUUID) {
  return static_cast<bool>(FindUserHereOrInRooms({.participantUUID = participantUUID}));
}

// In the main meeting some users are hidden from the others; in a breakout room everybody is seen.
bool VexaConfAppDelegate::GetVisibleUserIdByParticipantUUID(const Text& participantUUID, uint32_t& userId) {
  const ConfUser user = FindUserInList(GetCurrentUsers(), {.participantUUID = participantUUID});
  if (!user || !GetCurrentMeetingItem()) return false;
  if ((user.isHidden || user.isHiddenToo) && !CurrentItem().isBreakoutRoom && !IsInNewBreakoutRoom()) return false;
  userId = user.userId;
  return true;
}

bool VexaConfAppDelegate::GetUserIdByParticipantUUIDInRoom(const Text& participantUUID, uint32_t& userId) {
  if (!IsInGreenRoom() && !IsInNewBreakoutRoom()) return GetVisibleUserIdByParticipantUUID(participantUUID, userId);
  HostPtr room = GetSelectedConfInst(FirstAsked::GreenRoom);
  const ConfUser user = FindUserInList(Next(room, &IConfInst::Users), {.participantUUID = participantUUID});
  if (!user) return false;
  userId = user.userId;
  return true;
}

bool VexaConfAppDelegate::GetParticipantUUIDByUserId(uint32_t userId, Text& participantUUID) {
  if (!GetCurrentConfInst()) return false;
  const uint32_t instType = GetConfInstType();
  const bool isBeside = instType == kConfInstGreenRoom || instType == kConfInstNewBreakoutRoom;
  const ConfUser user = isBeside ? FindUserBesideMain(userId) : GetCurrentUserById(userId);
  if (!user) return false;
  participantUUID = user.participantUUID;
  return true;
}

bool VexaConfAppDelegate::FindParticipantUUID(uint32_t userId, Text& participantUUID) {
  ConfUser user = FindUserBesideMain(userId);
  if (!user) user = FindUserHereOrInRooms({.userId = userId});
  if (!user) return false;
  participantUUID = user.participantUUID;
  return true;
}

Text VexaConfAppDelegate::GetParticipantUUIDOrMine(uint32_t userId) {
  if (userId) return FindUserInMainList(userId).participantUUID;
  return GetCurrentUsers().Call(&IConfUserList::Me).participantUUID;
}

bool VexaConfAppDelegate::ResolveUserId(uint32_t userId, uint32_t& resolved) {
  const ConfUser user = FindUserInMainList(userId);
  if (!user) return false;
  resolved = user.userId;
  return true;
}

// For the main meeting `userId` is a node id, as the owners of streams are known by it.
bool VexaConfAppDelegate::ConvertUserIdForConfInst(uint32_t instType, uint32_t inMainMeeting, uint32_t userId,
                                                   uint32_t& converted) {
  if (instType == kConfInstGreenRoom || (instType == kConfInstNewBreakoutRoom && IsNewBreakoutRoomEnabled())) {
    HostPtr info = Next(GetMeetingByConfInstType(instType), &IMeeting::Info);
    if (!info) return false;
    const uint32_t there = info.Call(&IMeetingInfo::ConvertUserId, userId);
    if (there) converted = there;
    return there != 0;
  }
  HostPtr users = inMainMeeting ? Next(GetConfMgrAPI(), &IKorConfMgrAPI::MainUsers) : GetCurrentUsers();
  const ConfUser user = FindUserInList(users, {.nodeId = userId});
  if (!user) return false;
  converted = user.userId;
  return true;
}

bool VexaConfAppDelegate::IsValidUserIdText(const Text& text) {
  uint32_t userId = 0;
  const std::string& digits = text.Str();
  if (digits.empty() || digits.find_first_not_of("0123456789") != std::string::npos) return false;
  if (!Kor::StringToUInt(text, userId) || !userId) return false;
  return GetCurrentUserById(userId) || FindUserBesideMain(userId);
}

// Guests have no account, so that two of them are never one person.
bool VexaConfAppDelegate::IsSameUser(uint32_t nodeId, uint32_t otherNodeId) {
  if (nodeId == otherNodeId) return true;
  const Text account = FindUserInList(GetCurrentUsers(), {.nodeId = nodeId}).accountUserId;
  return !account.IsEmpty() && account == FindUserInList(GetCurrentUsers(), {.nodeId = otherNodeId}).accountUserId;
}

// No address is nobody's, although guests have none.
bool VexaConfAppDelegate::GetUserByUserEncEmail(const Text& encryptedEmail, std::vector<uint32_t>& nodeIds) {
  nodeIds.clear();
  if (encryptedEmail.IsEmpty()) return false;
  nodeIds = GetMeetingInfo().Call(&IMeetingInfo::NodeIdsByEncEmail, encryptedEmail);
  Log(kLogInfo, "GetUserByUserEncEmail") << ", email:" << kMasked << ", users:" << nodeIds.size();
  return !nodeIds.empty();
}

bool VexaConfAppDelegate::GetEncEmailByUserId(uint32_t userId, Text& encryptedEmail) {
  return Give("GetEncEmailByUserId", GetMeetingInfo().Call(&IMeetingInfo::EncEmailOf, userId), encryptedEmail);
}

bool VexaConfAppDelegate::GetConfUserIdByUserId(uint32_t userId, Text& confUserId) {
  return Give("GetConfUserIdByUserId", GetMeetingInfo().Call(&IMeetingInfo::ConfUserIdOf, userId), confUserId);
}

bool VexaConfAppDelegate::GetEncEmailByConfUserID(const Text& confUserId, Text& encryptedEmail) {
  if (confUserId.IsEmpty()) return false;
  return Give("GetEncEmailByConfUserID", GetMeetingInfo().Call(&IMeetingInfo::EncEmailOfConfUser, confUserId),
              encryptedEmail);
}

bool VexaConfAppDelegate::IsEmailInMeetingList(const Text& email) {
  const std::vector<Text> emails = GetMeetingInfo().Call(&IMeetingInfo::People, 0);
  return std::ranges::find(emails, email) != emails.end();
}

// --- One user

Text VexaConfAppDelegate::GetUserScreenName(uint32_t userId) {
  if (const ConfUser user = FindUserBesideMain(userId)) return user.screenName;
  return Next(GetActiveMeeting(), &IMeeting::MeetingUsers).Call(&IMeetingUsers::UserName, userId);
}

// The person whom a bot stands for. Bots are named by their node id.
Text VexaConfAppDelegate::GetBotRelatedUserName(uint32_t userId) {
  const ConfUser bot = PickConfInstByUser({.nodeId = userId});
  if (!bot.isBot) return {};
  uint32_t relatedId = bot.botRelatedUserId;
  if (!relatedId) relatedId = FindUserInOtherLists({.nodeId = userId}).botRelatedUserId;
  return PickConfInstByUser({.userId = relatedId}).screenName;
}

bool VexaConfAppDelegate::GetUserEmailText(uint32_t userId, Text& email) {
  const ConfUser user = FindUserInMainList(userId);
  if (!user) return false;
  email = user.email;
  return true;
}

bool VexaConfAppDelegate::IsUserHost(uint32_t userId) { return FindUserInMainList(userId).isHost; }
bool VexaConfAppDelegate::IsUserCoHost(uint32_t userId) { return FindUserInMainList(userId).isCoHost; }
bool VexaConfAppDelegate::HasUserCoHostPrivilege(uint32_t userId) { return FindUserInMainList(userId).hasCoHostPrivilege; }

uint32_t VexaConfAppDelegate::GetUserRole(uint32_t userId) {
  HostPtr status = GetMyConfStatus();
  if (!status) return MeetingRole::kOther;
  const ConfUser user = userId ? FindUserInMainList(userId) : GetCurrentUsers().Call(&IConfUserList::Me);
  if (status.Call(&IConfLocalStatus::IsHostUser, userId && user ? user.userId : userId)) return MeetingRole::kHost;
  if (!user) return MeetingRole::kOther;
  if (user.isCoHost || user.hasCoHostPrivilege) return MeetingRole::kCoHost;
  if (!CurrentItem().isWebinar) return MeetingRole::kOther;
  if (!userId) return ImWebinarAttendee() ? MeetingRole::kOther : MeetingRole::kPanelist;
  const ConfWebinarAttendee known = Next(GetCurrentConfInst(), &IConfInst::QA).Call(&IConfQA::AttendeeByNodeId, user.nodeId);
  return known && known.kind == ConfWebinarAttendee::kPanelist ? MeetingRole::kPanelist : MeetingRole::kOther;
}

bool VexaConfAppDelegate::IsUserAttendeeByConf(uint32_t userId) { return GetCurrentUserById(userId).isAttendee; }

bool VexaConfAppDelegate::IsUserAttendeeByMeeting(uint32_t userId) {
  return Next(GetActiveMeeting(), &IMeeting::MeetingUsers).Call(&IMeetingUsers::IsAttendee, userId);
}

bool VexaConfAppDelegate::IsUserWebinarAttendee(uint32_t userId) {
  return IsWebinar() && (IsUserAttendeeByMeeting(userId) || IsUserAttendeeByConf(userId));
}

bool VexaConfAppDelegate::IsUserInOtherRoom(uint32_t userId) {
  return Next(GetActiveMeeting(), &IMeeting::MeetingUsers).Call(&IMeetingUsers::IsInOtherRoom, userId);
}

bool VexaConfAppDelegate::IsUserUnavailable(uint32_t userId) {
  return Next(GetActiveMeeting(), &IMeeting::MeetingUsers).Call(&IMeetingUsers::IsUnavailable, userId);
}

bool VexaConfAppDelegate::IsUserAudioConnected(uint32_t userId) {
  if (const ConfUser user = FindUserBesideMain(userId)) return user.audio.IsConnected();
  return Next(GetActiveMeeting(), &IMeeting::MeetingUsers).Call(&IMeetingUsers::UserAudio, userId).IsConnected();
}

float VexaConfAppDelegate::GetUserAudioLevel(uint32_t userId) {
  return Next(GetActiveMeeting(), &IMeeting::MeetingAudio).Call(&IMeetingAudio::AudioLevel, userId);
}

// In a room beside the main meeting I have two ids, and both mean me.
bool VexaConfAppDelegate::IsMyself(uint32_t userId) {
  if (const ConfUser user = FindUserBesideMain(userId)) return user.userId == GetMyUserId();
  return Next(GetActiveMeeting(), &IMeeting::MeetingUsers).Call(&IMeetingUsers::IsUserMe, userId, Identity().userId);
}

// --- Everybody

uint32_t VexaConfAppDelegate::GetUserCount() {
  if (!GetCurrentConfInst()) return 0;
  HostPtr everybody = GetBreakoutUsers();
  return static_cast<uint32_t>((everybody ? everybody : GetCurrentUsers()).Call(&IConfUserList::All).size());
}

uint32_t VexaConfAppDelegate::GetParticipantCount() {
  return GetCurrentConfInst().Call(&IConfInst::ReadInst).participantCount;
}

HostPtr<IConfUserList> VexaConfAppDelegate::GetUserList() { return GetCurrentUsers(); }

bool VexaConfAppDelegate::HasOtherPanelist() {
  HostPtr users = GetCurrentUsers();
  const uint32_t me = users.Call(&IConfUserList::Me).userId;
  for (const ConfUser& user : users.Call(&IConfUserList::All))
    if (user.userId != me && !user.isAttendee) return true;
  return false;
}

bool VexaConfAppDelegate::IsAloneInMeeting() {
  HostPtr users = GetCurrentUsers();
  if (!users || !GetCurrentMeetingItem()) return true;
  const MeetingItemInfo item = CurrentItem();
  if (item.blocksApps) return true;
  const uint32_t me = users.Call(&IConfUserList::Me).userId;
  for (const ConfUser& user : users.Call(&IConfUserList::All)) {
    const bool isUnlisted =
        item.countsListedUsersOnly ? !user.isCounted || user.kind != ConfUser::kListedKind : user.isSkipped;
    const bool isUnseen = user.isHidden && !item.isBreakoutRoom;
    if (user.userId != me && !user.inWaitingRoom && !user.isAttendee && !isUnlisted && !isUnseen) return false;
  }
  return true;
}

std::vector<MeetingParticipantInfo> VexaConfAppDelegate::GetParticipantList(uint32_t mode,
                                                                            const std::vector<uint32_t>& userIds) {
  std::vector<MeetingParticipantInfo> participants;
  HostPtr users = GetCurrentUsers();
  if (!users || !GetCurrentMeetingItem()) return participants;
  const MeetingItemInfo item = CurrentItem();
  if (item.isWebinar && ImWebinarAttendee()) return participants;

  auto add = [&](const ConfUser& user) { participants.push_back(DescribeUser(user, GetUserAudioLevel(user.userId))); };
  if (mode == 0) {
    for (uint32_t userId : userIds)
      if (const ConfUser user = GetCurrentUserById(userId)) add(user);
    return participants;
  }
  const bool inNewRoom = IsInNewBreakoutRoom();
  if (HostPtr room = inNewRoom ? GetNewBOConfInst() : nullptr) users = Next(room, &IConfInst::Users);
  const bool showsHidden = item.isBreakoutRoom || inNewRoom;
  const uint32_t me = users.Call(&IConfUserList::Me).userId;
  for (const ConfUser& user : users.Call(&IConfUserList::All))
    if (user.userId != me && !user.inWaitingRoom && (showsHidden || !(user.isHidden || user.isHiddenToo))) add(user);
  return participants;
}

std::vector<MeetingParticipantInfo> VexaConfAppDelegate::GetWebinarAttendeeList() {
  std::vector<MeetingParticipantInfo> participants;
  for (const ConfWebinarAttendee& attendee : Next(GetCurrentConfInst(), &IConfInst::QA).Call(&IConfQA::Attendees, Text())) {
    if (attendee.isUnlisted || attendee.name.IsEmpty()) continue;
    MeetingParticipantInfo info;
    info.screenName = attendee.name;
    info.userId = attendee.nodeId;
    info.participantUUID = attendee.participantUUID;
    info.audioLevel = GetUserAudioLevel(attendee.nodeId) > 0.0f ? 1.0f : 0.0f;
    participants.push_back(info);
  }
  return participants;
}

bool VexaConfAppDelegate::GetMeetingOwnerIfHost(uint32_t& userId) {
  const Text owner = GetConfMgrAPI().Call(&IKorConfMgrAPI::OwnerAccountId);
  if (owner.IsEmpty()) return false;
  const bool showsHidden = CurrentItem().isBreakoutRoom;
  for (const ConfUser& user : GetCurrentUsers().Call(&IConfUserList::All)) {
    if (user.accountUserId != owner || (user.isHidden && !showsHidden)) continue;
    if (!user.HasHostRole() && !user.hasCoHostPrivilege) return false;
    userId = user.userId;
    return true;
  }
  return false;
}

// The people who were invited with the meeting, then those who were added later. One person may be in both lists.
std::vector<MeetingInviteeInfo> VexaConfAppDelegate::GetMeetingInviteesList() {
  std::vector<MeetingInviteeInfo> invitees;
  HostPtr info = GetMeetingInfo();
  for (const MeetingInvitee& invitee : info.Call(&IMeetingInfo::Invitees)) {
    MeetingInviteeInfo record{invitee.encryptedEmail, {}, invitee.confUserId, 1};
    GetEncEmailByConfUserID(invitee.confUserId, record.encryptedEmail);
    invitees.push_back(record);
  }
  for (const Text& confUserId : info.Call(&IMeetingInfo::People, IMeetingInfo::kConfUserIds)) {
    MeetingInviteeInfo record{{}, {}, confUserId, 0};
    GetEncEmailByConfUserID(confUserId, record.encryptedEmail);
    auto isSame = [&](const MeetingInviteeInfo& known) {
      return (!record.encryptedEmail.IsEmpty() && known.encryptedEmail == record.encryptedEmail) ||
             (!confUserId.IsEmpty() && known.confUserId.CompareNoCase(confUserId) == 0);
    };
    auto known = std::ranges::find_if(invitees, isSame);
    if (known == invitees.end()) {
      invitees.push_back(record);
      continue;
    }
    known->confUserId = confUserId;
    if (!record.encryptedEmail.IsEmpty()) known->encryptedEmail = record.encryptedEmail;
  }
  Log(kLogInfo, "GetMeetingInviteesList") << ", confUserId: " << kMasked << ", encryptedEmail: " << kMasked
                                          << ", invitees:" << invitees.size();
  return invitees;
}

}  // namespace quol_apps
