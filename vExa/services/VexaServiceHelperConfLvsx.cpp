// The apps that stream the meeting's media, or read its content, for the meeting's window and the rest of the module.
#include "platform/Guid.h"
#include "vExa/core/ModuleParts.h"
#include "vExa/services/AutoOpenStore.h"
#include "vExa/services/VexaServiceHelperConf.h"
#include "vExa/webservice/MarketplaceRecords.h"

namespace quol_apps {

// --- Documents that participants share

CollaborateEntry VexaServiceHelperConf::GetMeetingRecordByKind(uint32_t userId) {
  // The user's id is not the key of the map: it is first turned into the source of that user's
  // first share, and the entry is looked up by that source. Without a meeting, or when the map has
  // no such source, the caller gets an empty entry, so there is no separate sign of failure.
  ModuleLock::Hold hold;
  if (!Meeting()) return {};
  const uint32_t source = Meeting()->GetFirstShareSourceOfUser(userId);
  // This takes the module lock a second time on the same thread, so the lock has to stay
  // recursive.
  const std::map<uint32_t, CollaborateEntry> documents = GetMeetingRecordMap();
  const auto found = documents.find(source);
  return found == documents.end() ? CollaborateEntry() : found->second;
}

std::map<uint32_t, CollaborateEntry> VexaServiceHelperConf::GetMeetingRecordMap() {
  ModuleLock::Hold hold;
  return Meeting() ? Meeting()->GetMeetingAppOwnerMap() : std::map<uint32_t, CollaborateEntry>();
}

uint32_t VexaServiceHelperConf::QueryMeetingIntValue(uint32_t userId) {
  ModuleLock::Hold hold;
  return Meeting() ? Meeting()->NotifyMeetingAppUser(userId) : 0;
}

// --- Apps that open by themselves

void VexaServiceHelperConf::AutoOpenForLvsxApp() {
  ModuleLock::Hold hold;
  IConfAppDelegate* meeting = Meeting();
  if (!meeting) return;
  // These conditions hold back the opening of apps and nothing else. OnArrival below runs whenever
  // there is a meeting, even for a webinar attendee or in a breakout room.
  if (meeting->IsUserMeetingTokenEnabled() && !meeting->IsInBreakoutRoom() && !IsWebinarAttendee() &&
      !meeting->IsAutoOpenBlocked())
    OpenAppsOfMeetingOrUser(*meeting);
  mStreams.OnArrival();
}

// Those that the meeting names open for a guest, and those of the user's own list for everybody else.
void VexaServiceHelperConf::OpenAppsOfMeetingOrUser(IConfAppDelegate& meeting) {
  const uint32_t state = meeting.GetMeetingAppServiceState();
  const bool isEnabled = state == VexaEnableState::kEnable;
  // Somebody served by another account counts as a guest even when logged in; with kEnable, being
  // logged out makes the guest. In any state other than these two, neither branch runs and nothing
  // opens.
  if (state == VexaEnableState::kServedByAnotherAccount || (isEnabled && !meeting.IsLoggedIn())) {
    for (const Text& appId : meeting.GetLvsxInstanceInfoList()) OpenLvsxApp(appId);
  } else if (isEnabled) {
    // A list that is already here is used at once. Without one it is asked for by message, and
    // this method returns with nothing opened yet.
    if (mAutoOpenInfos) return OpenLvsxApps(ConvertAutoOpenAppInfos(*mAutoOpenInfos));
    const Text requestId = Kor::KorGUID().ToText();
    // The id is noted before the message leaves, so that an answer carrying it can be recognised
    // however soon it comes.
    mLvsxAutoOpenRequests.insert(requestId);
    SendToPt(ProcessMessage::GetUserData,
             ComposeVexaUserDataJson({requestId, UserData::kGetAutoOpenAppsInfo, {}, mSettingsUserId}));
  }
}

void VexaServiceHelperConf::OpenLvsxApp(const Text& appId) {
  OpenAppUnasked(OpenAppParam(appId, kOpenAutomatically, Env()));
}

void VexaServiceHelperConf::OpenLvsxApps(const std::vector<AutoOpenAppEntry>& apps) {
  // Exactly one of the two conditional types matches at a time. While the meeting allows automatic
  // opening, an app with kAutoOpenWhenAllowed opens and one with kAutoOpenWhenNotAllowed does not;
  // kAutoOpenAlways opens in both cases. Without a meeting the answer counts as not allowed. Apps
  // that are not from the web are passed over whatever their type.
  const int32_t now = Meeting() && Meeting()->IsLvsxAutoOpenAllowed() ? kAutoOpenWhenAllowed : kAutoOpenWhenNotAllowed;
  for (const AutoOpenAppEntry& app : apps)
    if (app.isFromWeb && (app.openType == kAutoOpenAlways || app.openType == now)) OpenLvsxApp(app.appId);
}

// --- What the meeting's window asks. It works on the same rules as its own service, with another book.

ILvsxService* VexaServiceHelperConf::GetLvsxService() { return &mStreams.WindowService(); }

bool VexaServiceHelperConf::GetLvsxAANListInfo(std::vector<LvsxAANAppInfo>& apps) {
  ModuleLock::Hold hold;
  if (!Meeting()) return false;
  mStreams.Records().List(mContentApps.List(), apps);
  return true;
}

// Without a meeting, or with the feature off, `apps` stays as the caller passed it, and no result
// tells of that.
void VexaServiceHelperConf::UpdateLvsxAANInfoForOwner(uint32_t owner, std::vector<LvsxAANAppInfo>& apps) {
  ModuleLock::Hold hold;
  if (Meeting() && Meeting()->IsLvsxFeatureEnabled()) mStreams.Records().ListOwner(owner, apps);
}

uint32_t VexaServiceHelperConf::UpdateLvsxAppState(uint32_t owner, const Text& appId, uint32_t action) {
  ModuleLock::Hold hold;
  return mStreams.Records().UpdateLvsxAppState(owner, appId, action);
}

void VexaServiceHelperConf::RespondLvsxPermissionRequests(const std::vector<Text>& appIds, uint32_t owner, bool allow) {
  ModuleLock::Hold hold;
  mStreams.Records().RespondLvsxPermissionRequests(appIds, owner, allow);
}

void VexaServiceHelperConf::GetLvsxAppList(std::vector<Text>& appIds) { mStreams.WindowService().GetLvsxAppList(appIds); }
uint32_t VexaServiceHelperConf::GetLvsxMode() { return mStreams.WindowService().GetLvsxMode(); }
void VexaServiceHelperConf::SetLvsxMode(uint32_t mode) { mStreams.WindowService().SetLvsxMode(mode); }
uint32_t VexaServiceHelperConf::GetLvsxAppAccessState() { return mStreams.WindowService().GetLvsxAppAccessState(); }
bool VexaServiceHelperConf::IsLvsxFeatureEnabled() { return mStreams.WindowService().IsLvsxFeatureEnabled(); }
uint32_t VexaServiceHelperConf::SetAANState(uint32_t value) { return mStreams.WindowService().SetAANState(value); }

// In the green room the state reads as 0, whatever the service holds. Without a meeting the first
// test fails and the service is asked as usual.
uint32_t VexaServiceHelperConf::GetAANState() {
  ModuleLock::Hold hold;
  return Meeting() && Meeting()->IsInGreenRoom() ? 0 : mStreams.WindowService().GetAANState();
}

Text VexaServiceHelperConf::GetLvsxUserText() {
  ModuleLock::Hold hold;
  return Cache()->GetUserRecord(Env())->userText;
}

// The meeting's flag is turned round: true means that there is a meeting and its flag is not set.
// No meeting gives false, the same as a set flag.
bool VexaServiceHelperConf::QueryLvsxFlag() {
  ModuleLock::Hold hold;
  return Meeting() && !Meeting()->GetMeetingModeFlag();
}

// --- What pages and the window do

bool VexaServiceHelperConf::StartLvsx(const Text& appId) {
  ModuleLock::Hold hold;
  return mStreams.StartLvsx(appId);
}

bool VexaServiceHelperConf::StopLvsx(const Text& appId) {
  ModuleLock::Hold hold;
  return mStreams.StopLvsx(appId);
}

// Without a meeting `code` is not written, so the caller has to give it a value beforehand. The
// same goes for ResumeLvsx.
void VexaServiceHelperConf::PauseLvsx(const Text& appId, int32_t& code) {
  ModuleLock::Hold hold;
  if (Meeting()) code = mStreams.PauseLvsx(appId);
}

void VexaServiceHelperConf::ResumeLvsx(const Text& appId, int32_t& code) {
  ModuleLock::Hold hold;
  if (Meeting()) code = mStreams.ResumeLvsx(appId);
}

bool VexaServiceHelperConf::RequestLvsxAppsInfo(const std::vector<Text>& appIds) {
  ModuleLock::Hold hold;
  return mStreams.RequestLvsxAppsInfo(appIds);
}

void VexaServiceHelperConf::OnGetVexaLvsxInfo(bool success, const Text& requestId,
                                              const std::vector<VexaLvsxAppInfo>& apps) {
  ModuleLock::Hold hold;
  mStreams.OnGetVexaLvsxInfo(success, requestId, apps);
}

}  // namespace quol_apps
