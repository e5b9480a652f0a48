// The apps that stream the meeting's media, as the meeting keeps them. Their owners are known by node id.
#include "vExa/meeting/VexaConfAppDelegate.h"

namespace quol_apps {
namespace {

// The meeting's modes run from 0 to 2, and those seen by this class's callers from 1 to 3. Both
// conversions below depend on this count.
constexpr uint32_t kLvsxModeCount = 3;

}  // namespace

bool VexaConfAppDelegate::GetLvsxAppInstanceList(std::vector<LvsxAppInstanceEntry>& instances) {
  HostPtr app = GetMeetingApp();
  // Replaces what the caller had in the list; true with no entries means that the app was there
  // but had no instances.
  instances = app.Call(&IMeetingApp::LvsxInstances);
  return static_cast<bool>(app);
}

std::vector<LvsxAppListEntry> VexaConfAppDelegate::GetLvsxAppList() { return GetMeetingApp().Call(&IMeetingApp::LvsxApps); }

// Counts the entries of ContentApps, not those that GetLvsxAppInstanceList or GetLvsxAppList
// return, so the numbers need not agree.
uint32_t VexaConfAppDelegate::GetLvsxInstanceCount() {
  return static_cast<uint32_t>(GetMeetingApp().Call(&IMeetingApp::ContentApps).size());
}

std::vector<Text> VexaConfAppDelegate::GetLvsxInstanceInfoList() {
  return GetMeetingApp().Call(&IMeetingApp::LvsxAutoOpenAppIds);
}

bool VexaConfAppDelegate::GetMeetingItemAppState(LvsxAppStartModes& modes) {
  return GetSelectedMeetingItem().Call(&IMeetingItem::LvsxStartModes, modes);
}

bool VexaConfAppDelegate::IsLvsxFeatureEnabled() { return App().lvsx; }
uint32_t VexaConfAppDelegate::GetLvsxAppAccessState() { return App().lvsxAccessState; }

// The meeting counts the modes from 0; here they begin at 1, and 0 is none.
uint32_t VexaConfAppDelegate::GetLvsxPermissionMode() {
  HostPtr app = GetMeetingApp();
  const uint32_t mode = app.Call(&IMeetingApp::ReadApp).lvsxMode;
  // The meeting's 0, 1 and 2 become 1, 2 and 3, and anything from 3 up becomes 0. The app is
  // tested too, because a mode of 0 read without one would otherwise pass for the first real mode.
  return app && mode < kLvsxModeCount ? mode + 1 : 0;
}

void VexaConfAppDelegate::SetLvsxPermissionMode(uint32_t mode) {
  // Values outside 1 to 3 are dropped without a word. The test must come before the subtraction,
  // since 0 - 1 in unsigned numbers would be 4294967295.
  if (mode >= 1 && mode <= kLvsxModeCount) GetMeetingApp().Call(&IMeetingApp::SetLvsxMode, mode - 1);
}

bool VexaConfAppDelegate::RespondLvsxAppRequest(uint32_t ownerIndex, const Text& appId, uint32_t appFeatureOptions,
                                                uint32_t answer) {
  return GetMeetingApp().Call(&IMeetingApp::AnswerLvsxRequest, ownerIndex, appId, appFeatureOptions, answer);
}

uint32_t VexaConfAppDelegate::RequestLvsxPermission(const Text& appId, uint32_t appFeatureOptions) {
  return GetMeetingApp().Call(&IMeetingApp::RequestLvsxApproval, appId, appFeatureOptions);
}

uint32_t VexaConfAppDelegate::GetLvsxMeetingOption() { return Info().hostPresence; }
uint32_t VexaConfAppDelegate::GetLvsxMeetingFlag() { return Info().hostAcceptsApproval; }
uint32_t VexaConfAppDelegate::GetMyLvsxUserValue() { return GetCurrentUsers().Call(&IConfUserList::MyLvsxValue); }

uint32_t VexaConfAppDelegate::GetMyNodeIdInActiveMeeting() { return Identity().nodeId; }

// Asks the active meeting, whereas GetMainMeetingNodeIdByUserId always asks the main one. When the
// active meeting is not the main one, the two answers belong to different meetings and can't be
// exchanged.
uint32_t VexaConfAppDelegate::GetUserNodeIdInActiveMeeting(uint32_t userId) {
  return GetMeetingInfo().Call(&IMeetingInfo::NodeIdOf, userId);
}

uint32_t VexaConfAppDelegate::GetMainMeetingNodeIdByUserId(uint32_t userId) {
  return Next(GetMeetingByConfInstType(kConfInstMain), &IMeeting::Info).Call(&IMeetingInfo::NodeIdOf, userId);
}

// Who is in my breakout room of the new kind has a state there, not in the main meeting.
uint32_t VexaConfAppDelegate::GetUserLvsxOwnerState(uint32_t nodeId) {
  // The node id is good for the current list only. For the room's list the search goes by UUID,
  // which is the key that both lists share.
  const ConfUser user = FindUserInList(GetCurrentUsers(), {.nodeId = nodeId});
  if (!user.inNewBreakoutRoom) return user.lvsxOwnerState;
  HostPtr usersThere = Next(GetNewBOConfInst(), &IConfInst::Users);
  return FindUserInList(usersThere, {.participantUUID = user.participantUUID}).lvsxOwnerState;
}

bool VexaConfAppDelegate::IsAANSummaryAvailable() {
  return Next(GetConfMgrAPI(), &IKorConfMgrAPI::ContentAccess).Call(&IContentAccess::IsSummaryAvailable);
}

uint32_t VexaConfAppDelegate::GetAANState() {
  return Next(GetConfMgrAPI(), &IKorConfMgrAPI::ContentAccess).Call(&IContentAccess::ContentState);
}

// Hands back the number that SetContentState returns; it is not a bool, so callers must not read
// it as plain success or failure.
uint32_t VexaConfAppDelegate::SetAANState(uint32_t value) {
  return Next(GetConfMgrAPI(), &IKorConfMgrAPI::ContentAccess).Call(&IContentAccess::SetContentState, value);
}

}  // namespace quol_apps
