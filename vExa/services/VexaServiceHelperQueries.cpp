// Small questions, and services of the host.
#include <unistd.h>

#include "platform/FileName.h"
#include "platform/Guid.h"
#include "platform/HostContext.h"
#include "vExa/core/ModuleParts.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/hosting/AppCommonInst.h"
#include "vExa/hosting/VexaInterfaceImplV2.h"
#include "vExa/services/IVexaServiceUISink.h"
#include "vExa/services/VexaServiceHelper.h"
#include "vExa/webservice/QuolAppWebService.h"

namespace quol_apps {
namespace {

constexpr const char* kAppContextSection = "QuolSDKChat";
constexpr const char* kLifetimeNames[] = {"LIFETIME_MEETING", "LIFETIME_APP", "LIFETIME_FOREVER", "LIFETIME_NONE",
                                          "LIFETIME_INVALID"};

}  // namespace

// --- What the marketplace said of an app

uint32_t VexaServiceHelper::GetAppWebinarValue(const Text& appId) {
  ModuleLock::Hold hold;
  return Cache()->mAppFeatures.Get(appId, mRunningEnv).webinar;
}

uint32_t VexaServiceHelper::HasAppFeatureOption8(const Text& appId) {
  ModuleLock::Hold hold;
  return Cache()->mAppFeatures.Get(appId, mRunningEnv).featureOption & 8;
}

bool VexaServiceHelper::HasAppFeatureOption16(const Text& appId) {
  ModuleLock::Hold hold;
  return Cache()->mAppFeatures.Get(appId, mRunningEnv).featureOption & 16;
}

bool VexaServiceHelper::CanUseAppFeatureOption4(const Text& appId) {
  ModuleLock::Hold hold;
  const Text app = appId;
  if (mVexaServiceEnv == kMeetingService) {
    IConfAppDelegate* meeting = Meeting();
    if (!meeting || meeting->GetMeetingAppServiceState() != VexaEnableState::kEnable || !meeting->IsLoggedIn() ||
        (meeting->HasMyAuthFlag() && !meeting->HasMeetingAuthFlag()) || meeting->IsWebinar() || meeting->IsInBreakoutRoom())
      return false;
  }
  return Cache()->mAppFeatures.Get(app, mRunningEnv).featureOption & 4;
}

uint32_t VexaServiceHelper::HasCollaborateFeatureOption2(const Text& appId) {
  ModuleLock::Hold hold;
  const Text app = appId;
  VexaCollaborationData data;
  if (GetCollaborationData(kCollaborationHere, data) && data.appId == app) return data.feature & kCollaborationAppOption;
  return Cache()->HasCollaborateFeatureOption2(app, mRunningEnv);
}

Text VexaServiceHelper::GetLaunchTrackingId(const Text& appId) {
  ModuleLock::Hold hold;
  return Cache()->GetLaunchTrackingId(appId, mRunningEnv);
}

Text VexaServiceHelper::GetShareLink(const Text& appId) {
  ModuleLock::Hold hold;
  return appId.IsEmpty() ? Text() : Cache()->mShareLinks.Get(appId, mRunningEnv);
}

int32_t VexaServiceHelper::GetCachedAppFlag(const Text& appId) {
  ModuleLock::Hold hold;
  VexaAppListItem item;  // an unknown app is taken to support touch
  QuolAppWebService::GetInstance()->GetCachedAppListItem(appId, item);
  return item.supportTouchDevice;
}

bool VexaServiceHelper::GetRunningAppNumberForWebview(const Text& webviewId, int64_t& number) {
  ModuleLock::Hold hold;
  const std::shared_ptr<AppCommonInst> app = VexaInterfaceImplV2::GetInstance().GetAppCommonInst(webviewId);
  if (!app) return false;
  uint64_t size = 0;
  Core()->GetRunningAppSize(app->AppId(), webviewId, app->RunningEnv(), size);
  number = static_cast<int64_t>(size);
  return size != 0;
}

// --- The user, and the client's own apps

bool VexaServiceHelper::IsGuestAccessAvailable() {
  ModuleLock::Hold hold;
  return Cache()->IsGuestLauncherEnabled(mRunningEnv);
}

bool VexaServiceHelper::IsMeetingGuest(VExaRunningEnv runningEnv) {
  ModuleLock::Hold hold;
  return Cache()->IsMeetingGuestUser(runningEnv);
}

Text VexaServiceHelper::GetEnvUserRecordText() {
  ModuleLock::Hold hold;
  return Cache()->GetUserRecord(mRunningEnv)->userText;
}

bool VexaServiceHelper::GetEnvRecordText20(Text& appId) {
  ModuleLock::Hold hold;
  const VexaUserRecordPtr record = Cache()->GetUserRecord(mRunningEnv);
  const auto app = record->labApps.find(kNotifiedLabApp);
  if (app == record->labApps.end() || !app->second.enable) return false;
  appId = app->second.appId;
  return true;
}

bool VexaServiceHelper::IsLabAppAt24(const Text& appId) {
  ModuleLock::Hold hold;
  uint32_t enabled = 0;
  return !appId.IsEmpty() && GetLabAppIdByIndex(Cache(), mRunningEnv, 24, enabled) == appId;
}

uint32_t VexaServiceHelper::IsUserFeatureFlagSet(uint32_t kind) {
  constexpr uint32_t kAllowedInWebinars = 12;
  ModuleLock::Hold hold;
  if (mRunningEnv == kMeetingEnv && kind != kAllowedInWebinars) {
    IConfAppDelegate* meeting = Meeting();
    if (meeting && meeting->IsWebinar()) return 0;
  }
  const VexaUserRecordPtr record = Cache()->GetUserRecord(mRunningEnv);
  switch (kind) {
    case 6:
    case 9:
      return record->Has(VexaUserRecord::kCloudFiles1);
    case 7:
    case 10:
      return record->Has(VexaUserRecord::kCloudFiles2);
    case 8:
    case 11:
      return record->Has(VexaUserRecord::kCloudFiles3);
    case 12:
    case 13:
    case 14:
      return record->Has(VexaUserRecord::kCloudFiles4);
  }
  return 0;
}

// --- Services of the host

bool VexaServiceHelper::IsGuestModeTestingEnabled() {
  ModuleLock::Hold hold;
  bool isOn = false;
  HostPtr<Kor::AppContext> context = Kor::GetAppContext();
  return context.Call(&Kor::AppContext::ReadBool, "enableGuestModeTesting", kAppContextSection, isOn) && isOn;
}

bool VexaServiceHelper::SetPersistentVirtualForeground(bool persistent) {
  ModuleLock::Hold hold;
  HostPtr<Kor::AppContext> context = Kor::GetAppContext();
  return context.Call(&Kor::AppContext::WriteInt, "persistent_virtual_foreground", kAppContextSection, persistent);
}

bool VexaServiceHelper::DeleteVirtualForegroundCustomFile(const Text& name) {
  ModuleLock::Hold hold;
  const Kor::CFileName file(Kor::GetQuolVideoForegroundCustomFilePath(name));
  if (!file.IsExists()) return true;
  return kor_safe_path(file.c_str()) && unlink(file.c_str()) == 0;
}

uint32_t VexaServiceHelper::GetPersistenceLifetime(const Text& word) {
  static constexpr const char* kWords[] = {"meeting", "app", "save"};  // by VexaImageParas::Lifetime
  const size_t lifetime = VexaUtil::IndexOfWord(word, kWords);
  return lifetime < std::size(kWords) ? static_cast<uint32_t>(lifetime) : uint32_t{VexaImageParas::kInvalid};
}

Text VexaServiceHelper::GetLifetimeName(uint32_t lifetime) {
  return lifetime < std::size(kLifetimeNames) ? kLifetimeNames[lifetime] : Text();
}

Text VexaServiceHelper::GenerateUuid() {
  ModuleLock::Hold hold;
  const Kor::KorGUID guid;
  Text encoded;
  if (IsRunningEnvReady())
    VexaUtil::Base64Encode(reinterpret_cast<const char*>(guid.Bytes().data()), guid.Bytes().size(), encoded);
  return encoded;
}

bool VexaServiceHelper::RegisterAppMessageHandler(int32_t actionId, IAppMessageHandler* handler) {
  ModuleLock::Hold hold;
  return Core()->RegisterAppMessageHandler(actionId, handler);
}

bool VexaServiceHelper::UnRegisterAppMessageHandler(IAppMessageHandler* handler) {
  ModuleLock::Hold hold;
  Core()->UnRegisterAppMessageHandler(handler);
  return true;
}

void VexaServiceHelper::SendAppBridgeEvent(int32_t eventId, const Text& payload) {
  ModuleLock::Hold hold;
  Core()->SendAppBridgeEvent(eventId, payload);
}

void VexaServiceHelper::GetMeetingViewStates(std::set<int32_t>& states) {
  ModuleLock::Hold hold;
  Sink().Call(&IVexaServiceUISink::GetMeetingViewStates, states);
}

}  // namespace quol_apps
