// Which meeting this is, what it allows, and who I am in it.
#include "platform/Convert.h"
#include "vExa/jssdk/JsError.h"
#include "vExa/meeting/VexaConfAppDelegate.h"

namespace quol_apps {

// --- The meeting

Text VexaConfAppDelegate::GetMeetingNumber() {
  HostPtr info = GetMeetingInfo();
  return info ? Kor::UInt64ToString(info.Call(&IMeetingInfo::ReadInfo).number) : Text();
}

Text VexaConfAppDelegate::GetMeetingTopic() { return Info().topic; }
Text VexaConfAppDelegate::GetMeetingUUID() { return Info().uuid; }
Text VexaConfAppDelegate::GetMainMeetingUUID() { return Info().mainUUID; }

Text VexaConfAppDelegate::GetBreakoutRoomId() {
  if (IsInNewBreakoutRoom()) {
    HostPtr rooms = Next(GetConfMgrAPI(), &IKorConfMgrAPI::SecondaryInstances);
    HostPtr room = Next(rooms, &ISecondaryInstances::NewBreakoutEntry);
    return room ? Kor::UIntToString(static_cast<uint16_t>(room.Call(&INewBreakoutEntry::RoomId))) : Text();
  }
  const MeetingItemInfo item = SelectedItem();
  return item.isBreakoutRoom ? item.breakoutRoomId : Text();
}

bool VexaConfAppDelegate::IsMeetingJoinUrlAvailable() { return Info().joinUrlAvailable; }

Text VexaConfAppDelegate::GetMeetingJoinUrl() {
  const MeetingItemInfo item = CurrentItem();
  if (!item.showsJoinUrl || (item.isWebinar && ImWebinarAttendee())) return {};
  return CurrentDetails().joinUrl;
}

Kor::Time VexaConfAppDelegate::GetMeetingStartTime() {
  return Kor::Time::FromMicroseconds(GetConfMgrAPI().Call(&IKorConfMgrAPI::StartTime));
}

// An owner without an account is nobody: guests have none either.
uint32_t VexaConfAppDelegate::GetMeetingOwnerUserId() {
  const Text owner = GetConfMgrAPI().Call(&IKorConfMgrAPI::OwnerAccountId);
  if (owner.IsEmpty()) return 0;
  for (const ConfUser& user : GetCurrentUsers().Call(&IConfUserList::All))
    if (user.accountUserId == owner) return user.userId;
  return 0;
}

Text VexaConfAppDelegate::GetShareInfoAttr() { return App().shareInfoAttr; }
bool VexaConfAppDelegate::IsOriginalHost() { return Identity().isOriginalHost; }

bool VexaConfAppDelegate::IsOriginalHostCurrentHost() {
  const uint32_t owner = GetMeetingOwnerUserId();
  return IsUserHost(owner) || IsUserCoHost(owner);
}

uint32_t VexaConfAppDelegate::GetConfStatus() { return Info().confStatus; }
uint32_t VexaConfAppDelegate::GetConfInstType() { return GetActiveMeeting().Call(&IMeeting::InstType); }
bool VexaConfAppDelegate::IsMeetingKindOne() { return Info().kind == MeetingInfo::kKindOne; }
bool VexaConfAppDelegate::IsMeetingKindThree() { return Info().kind == MeetingInfo::kKindThree; }
bool VexaConfAppDelegate::IsInGreenRoom() { return Info().kind == MeetingInfo::kGreenRoom; }

bool VexaConfAppDelegate::IsInNewBreakoutRoom() {
  return GetGlobalBusinessHelper().Call(&IBusinessHelper::InNewBreakoutRoom) != 0 && IsNewBreakoutRoomEnabled();
}

bool VexaConfAppDelegate::IsMultiConfStateThree() {
  HostPtr rooms = Next(GetConfMgrAPI(), &IKorConfMgrAPI::SecondaryInstances);
  return rooms.Call(&ISecondaryInstances::SecondaryState) == 3;
}

bool VexaConfAppDelegate::IsIdInMeetingList(uint32_t instType, uint32_t id) {
  const std::vector<uint32_t> ids =
      Next(GetMeetingByConfInstType(instType), &IMeeting::Info).Call(&IMeetingInfo::ReadInfo).ids;
  return std::ranges::find(ids, id) != ids.end();
}

bool VexaConfAppDelegate::HasMeetingDetails() {
  return static_cast<bool>(Next(GetSelectedMeetingItem(), &IMeetingItem::Details));
}

bool VexaConfAppDelegate::IsWebinar() { return SelectedItem().isWebinar; }
bool VexaConfAppDelegate::IsWebinarAttendee() { return Info().imWebinarAttendee; }
bool VexaConfAppDelegate::IsAutoOpenBlocked() { return SelectedItem().blocksAutoOpen; }
bool VexaConfAppDelegate::IsMeetingOptionEnabled() { return SelectedItem().option; }
bool VexaConfAppDelegate::GetMeetingModeFlag() { return CurrentItem().mode; }
bool VexaConfAppDelegate::IsLvsxAutoOpenAllowed() { return CurrentItem().allowsLvsxAutoOpen; }

bool VexaConfAppDelegate::HasConfInstFlags() {
  const ConfInstInfo inst = GetCurrentConfInst().Call(&IConfInst::ReadInst);
  return inst.specialModeA || inst.specialModeB;
}

std::vector<int64_t> VexaConfAppDelegate::GetAppFeatureOptions() {
  return Next(GetCurrentMeetingItem(), &IMeetingItem::FeatureOptions).Call(&IFeatureOptions::Numbers);
}

bool VexaConfAppDelegate::HasGuestUserInMeeting() { return Info().hasGuest; }
bool VexaConfAppDelegate::IsMeetingManageable() { return Info().isManageable; }
bool VexaConfAppDelegate::HasMeetingAuthFlag() { return Info().hasAuthFlag; }
Text VexaConfAppDelegate::GetMeetingInfoText() { return Info().infoText; }
Text VexaConfAppDelegate::GetMeetingAccountText() { return Info().accountText; }
uint32_t VexaConfAppDelegate::GetMeetingStateCode() { return Info().stateCode; }
bool VexaConfAppDelegate::HasMeetingStateFlag() { return Info().stateFlag; }
bool VexaConfAppDelegate::GetMeetingInfoFlag() { return Info().flag; }
uint32_t VexaConfAppDelegate::GetMeetingOptionValue() { return Info().webinarAttendeeCount; }
Text VexaConfAppDelegate::GetUserMeetingToken() { return Info().userMeetingToken; }

bool VexaConfAppDelegate::GetMyMeetingUserToken(uint32_t& requestNumber) {
  return GetMeetingApp().Call(&IMeetingApp::RequestUserMeetingToken, requestNumber);
}

bool VexaConfAppDelegate::IsUserMeetingTokenEnabled() { return App().userMeetingToken; }
bool VexaConfAppDelegate::IsMeetingEnvReady() { return App().envReady; }

// A meeting that cannot say how it is counts as not ready, like none at all.
uint32_t VexaConfAppDelegate::GetMeetingAppServiceState() {
  const uint32_t state = App().state;
  return state == MeetingAppInfo::kNoState ? uint32_t{VexaEnableState::kNotReady} : state;
}

uint32_t VexaConfAppDelegate::QueryMeetingAppFlag(uint32_t value) {
  return GetMeetingApp().Call(&IMeetingApp::Query, value);
}
Text VexaConfAppDelegate::GetConfMgrText() { return GetConfMgrAPI().Call(&IKorConfMgrAPI::ManagerText); }

int32_t VexaConfAppDelegate::GetMeetingLanguages(std::set<Text>& languages) {
  HostPtr interpretation = Next(GetCurrentConfInst(), &IConfInst::Interpretation);
  if (!interpretation) return JsError::Failed;
  std::vector<uint32_t> ids;
  if (!interpretation.Call(&IInterpretation::IsInterpreting)) return JsError::Ok;
  if (!interpretation.Call(&IInterpretation::LanguageIds, ids)) return JsError::Ok;
  for (uint32_t id : ids)
    if (Text name; interpretation.Call(&IInterpretation::LanguageById, id, name)) languages.insert(name);
  return JsError::Ok;
}

bool VexaConfAppDelegate::IsValidJoinMeetingLink(const Text& url) {
  HostPtr links = Next(GetCurrentConfInst(), &IConfInst::Links);
  return links.Call(&ILinkValidator::IsMeetingLink, url) || links.Call(&ILinkValidator::IsPersonalLink, url);
}

VexaUserRecordPtr VexaConfAppDelegate::GetMeetingUserRecord() {
  VexaUserRecordPtr record = Next(GetSelectedMeetingItem(), &IMeetingItem::Details).Call(&IMeetingDetails::UserRecord);
  return record ? record : EmptyUserRecord();
}

VexaUserRecordPtr VexaConfAppDelegate::GetMeetingAppRecord() {
  VexaUserRecordPtr record = GetMeetingApp().Call(&IMeetingApp::AppUserRecord);
  return record ? record : EmptyUserRecord();
}

// --- Me

uint32_t VexaConfAppDelegate::GetMyUserId() { return GetMyUserInSelectedConfInst().userId; }

uint32_t VexaConfAppDelegate::GetMyUserNodeId() {
  return Next(GetMeetingByConfInstType(kConfInstMain), &IMeeting::Identity).Call(&IMeetingIdentity::ReadIdentity).nodeId;
}

Text VexaConfAppDelegate::GetMyScreenName() { return Identity().screenName; }
Text VexaConfAppDelegate::GetMyParticipantUUID() { return GetMyUserInSelectedConfInst().participantUUID; }
Text VexaConfAppDelegate::GetMyAccountUserId() { return GetMyUserInSelectedConfInst().accountUserId; }
Text VexaConfAppDelegate::GetMyJid() { return GetMyUserInSelectedConfInst().jid; }
Text VexaConfAppDelegate::GetMyAvatarPath() { return GetMyUserInSelectedConfInst().avatarPath; }
Text VexaConfAppDelegate::GetMyAvatarUrl() { return GetMyUserInSelectedConfInst().avatarUrl; }
Text VexaConfAppDelegate::GetMyUserInfoText() { return Identity().email; }
uint32_t VexaConfAppDelegate::GetMyUserStateCode() { return Identity().stateCode; }
Text VexaConfAppDelegate::GetLoginAccountId() { return Info().loginAccountId; }
bool VexaConfAppDelegate::IsLoggedIn() { return !GetLoginAccountId().IsEmpty(); }
bool VexaConfAppDelegate::PromptLogin() { return GetConfMgrAPI().Call(&IKorConfMgrAPI::PromptLogin, 1); }
bool VexaConfAppDelegate::HasMyAuthFlag() { return Identity().hasAuthFlag; }
bool VexaConfAppDelegate::IsExternalUser() { return GetMyUserInSelectedConfInst().isExternal; }
bool VexaConfAppDelegate::IsInWaitingRoom() { return Identity().inWaitingRoom; }
bool VexaConfAppDelegate::IsMyselfHost() { return MyStatus().isHost; }
bool VexaConfAppDelegate::HasHostPrivilege() { return MyStatus().hasHostPrivilege; }
bool VexaConfAppDelegate::HasMyCoHostPrivilege() { return GetMyUserInSelectedConfInst().hasCoHostPrivilege; }
bool VexaConfAppDelegate::IsFollowHostsVideoOrder() { return MyStatus().followsHostsVideoOrder; }

bool VexaConfAppDelegate::IsMyselfInMainMeeting(uint32_t userId) {
  HostPtr meeting = GetMeetingByConfInstType(kConfInstMain);
  const uint32_t myId = Next(meeting, &IMeeting::Identity).Call(&IMeetingIdentity::ReadIdentity).userId;
  return Next(meeting, &IMeeting::MeetingUsers).Call(&IMeetingUsers::IsUserMe, userId, myId);
}

bool VexaConfAppDelegate::GetMyVideoStatus(uint32_t& videoOn, uint32_t& hasVideoSource) {
  const ConfUser me = GetMyUserInSelectedConfInst();
  if (!me) return false;
  videoOn = me.video.IsOn();
  hasVideoSource = me.video.hasSource;
  return true;
}

// Who is not connected is silent, whatever the switch says.
bool VexaConfAppDelegate::GetMyAudioStatus(uint32_t& muted, uint32_t& audioConnected) {
  const ConfUser me = GetMyUserInSelectedConfInst();
  if (!me) return false;
  audioConnected = me.audio.IsConnected();
  muted = !audioConnected || me.audio.muted;
  return true;
}

uint32_t VexaConfAppDelegate::GetMyAppActionMask(bool inWebinar) {
  using Mask = AppActionMask;
  HostPtr item = GetCurrentMeetingItem();
  HostPtr myStatus = GetMyConfStatus();
  if (!item || !myStatus) return 0;
  const MeetingItemInfo options = item.Call(&IMeetingItem::ReadItem);
  const ConfLocalStatus status = myStatus.Call(&IConfLocalStatus::ReadStatus);
  if (options.blocksApps) return 0;

  if (options.isWebinar) {
    if (!inWebinar || ImWebinarAttendee()) return 0;
    uint32_t mask = Mask::kInviteInWebinar;
    if (!options.invitesPanelistsOnly && HasOtherPanelist()) mask |= Mask::kInviteAnybodyInWebinar;
    if (status.hasHostPrivilege) mask |= Mask::kOpenForEverybody;
    return mask;
  }
  if (status.hasHostPrivilege || status.hasSecondPrivilege || status.appSharingLevel == ConfLocalStatus::kShareFreely)
    return Mask::kOpenForEverybody | (IsAloneInMeeting() ? Mask::kNobodyElseHere : Mask::kInviteAnybody);
  if (status.appSharingLevel == ConfLocalStatus::kOpenAndInviteHosts) return Mask::kOpenForEverybody | Mask::kInviteHosts;
  if (status.appSharingLevel == ConfLocalStatus::kInviteHostsOnly) return Mask::kInviteHosts;
  return 0;
}

Text VexaConfAppDelegate::ReservedText40() { return {}; }
bool VexaConfAppDelegate::Reserved47() { return false; }

}  // namespace quol_apps
