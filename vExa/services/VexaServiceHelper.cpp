#include "vExa/services/VexaServiceHelper.h"

#include "platform/Policy.h"
#include "vExa/core/Log.h"
#include "vExa/core/VexaInterfaceImpl.h"
#include "vExa/hosting/VexaInterfaceImplV2.h"
#include "vExa/jssdk/QuolAppJsSdkHandler.h"
#include "vExa/meeting/IConfAppDelegate.h"
#include "vExa/services/AutoOpenStore.h"
#include "vExa/services/IPtAppDelegate.h"
#include "vExa/services/IVexaServiceUISink.h"
#include "vExa/services/ProcessMessages.h"
#include "vExa/webservice/IWebServiceDelegate.h"
#include "vExa/webservice/QuolAppWebService.h"

namespace quol_apps {
namespace {

// 461, the selected camera, belongs to neither.
const std::set<int32_t> kAudioPolicies = {279, 355, 390, 391, 419, 422, 453, 457};
const std::set<int32_t> kVideoPolicies = {211, 221, 241, 346, 378};
constexpr int32_t kCameraPolicy = 461;

VExaRunningEnv EnvOfServiceType(uint32_t serviceType) {
  switch (serviceType) {
    case kMainClientService: return 0;
    case kMeetingService: return 1;
    case kPhoneService: return 2;
    case kContactCenterService: return 30;
  }
  Log(kLogFailure, "GetVExaRunningEnv") << ", unknown service type! type=" << serviceType;
  return 0;
}

}  // namespace

// What the policy provider knows of a helper.
class VexaServiceHelper::PolicyDoor : public qpref::IPolicyUpdateObserver {
 public:
  explicit PolicyDoor(VexaServiceHelper* target) : target(target) {}
  void OnPolicyUpdated(const std::set<int32_t>& changed) override {
    ModuleLock::Hold hold;
    if (target) target->OnPolicyUpdated(changed);
  }
  VexaServiceHelper* target;
};

VexaServiceHelper::VexaServiceHelper(uint32_t serviceType)
    : mServiceType(serviceType),
      mRunningEnv(EnvOfServiceType(serviceType)),
      mAppBridgeEventHandler(serviceType == kMeetingService),
      mPolicyDoor(std::make_shared<PolicyDoor>(this)) {
  if (serviceType == kMainClientService || serviceType == kMeetingService) mAppBridgeEventHandler.Subscribe();
  Log(kLogInfo, "VexaServiceHelper") << ", vexaServiceEnv:" << serviceType;
}

VexaServiceHelper::~VexaServiceHelper() {
  Log(kLogInfo, "~VexaServiceHelper") << ", mVexaServiceEnv:" << mServiceType;
  Retire();
}

void VexaServiceHelper::Retire() {
  std::map<VExaRunningEnv, VexaServiceHelper*>& helpers = QuolAppDataCache::GetInstance()->mServiceHelpers;
  if (const auto own = helpers.find(mRunningEnv); own != helpers.end() && own->second == this) helpers.erase(own);
  mUISink = nullptr;
  mPolicyDoor->target = nullptr;
  VexaServiceHelper::RemovePolicyObserver();
}

uint32_t VexaServiceHelper::InitVexaService() {
  ModuleLock::Hold hold;
  Log(kLogInfo, "InitVexaService");
  if (VexaWebApiAccessor* accessor = QuolAppWebService::GetInstance()->GetAccessor()) accessor->InitCheckJsApiRateLimiter();
  QuolAppDataCache::GetInstance()->mServiceHelpers.try_emplace(mRunningEnv, this);
  PushEnvRecordToWebService();
  ResetMeetingEnvData();
  if (mServiceType == kMainClientService || mServiceType == kMeetingService) {
    RemovePolicyObserver();  // a second start must not hear everything twice
    std::set<int32_t> policies = {kCameraPolicy};
    policies.insert(kAudioPolicies.begin(), kAudioPolicies.end());
    policies.insert(kVideoPolicies.begin(), kVideoPolicies.end());
    HostPtr<qpref::PolicyProvider> provider = qpref::GetPolicyProvider();
    provider.Call(&qpref::PolicyProvider::AddObserver, mPolicyDoor.get(), policies, 0, 0);
  }
  mVexaServiceInited = true;
  return 1;
}

void VexaServiceHelper::PushEnvRecordToWebService() {
  IWebServiceDelegate* webService = VexaInterfaceImpl::GetWebServiceDelegate();
  const Text domain = QuolAppDataCache::GetInstance()->GetUserRecord(mRunningEnv)->lobbyDomain;
  if (!webService || domain.IsEmpty()) return;
  webService->GetSideService(IsConfService()).Call(&KX_webservice::ISideService::SetDomain, domain, 0);
}

void VexaServiceHelper::SetVexaUISink(IVexaServiceUISink* sink) {
  ModuleLock::Hold hold;
  Log(kLogInfo, "SetVexaUISink") << ", pUISink:" << sink << ", mVexaServiceEnv:" << mServiceType
                                 << " mVexaServiceInited:" << mVexaServiceInited;
  if (sink) mUISink = sink;
  if (mUISink && !mVexaServiceInited) InitVexaService();
}

void VexaServiceHelper::RemoveVexaUISink() {
  ModuleLock::Hold hold;
  Log(kLogInfo, "RemoveVexaUISink") << ", mVexaServiceEnv:" << mServiceType;
  mUISink = nullptr;
}

IVexaServiceUISink* VexaServiceHelper::GetVexaUISink() {
  ModuleLock::Hold hold;
  return mUISink;
}

void VexaServiceHelper::RemovePolicyObserver() {
  ModuleLock::Hold hold;
  HostPtr<qpref::PolicyProvider> provider = qpref::GetPolicyProvider();
  const std::shared_ptr<PolicyDoor> door = mPolicyDoor;
  provider.Call(&qpref::PolicyProvider::RemoveObserver, door.get());
}

bool VexaServiceHelper::IsAudioSettingsPolicy(int32_t policyId) { return kAudioPolicies.contains(policyId); }
bool VexaServiceHelper::IsVideoSettingsPolicy(int32_t policyId) { return kVideoPolicies.contains(policyId); }

VExaRunningEnv VexaServiceHelper::GetVExaRunningEnv() { return mRunningEnv; }

bool VexaServiceHelper::IsRunningEnvReady() {
  ModuleLock::Hold hold;
  return QuolAppDataCache::GetInstance()->IsRunningEnvReady(mRunningEnv);
}

void VexaServiceHelper::SignOff() {
  ModuleLock::Hold hold;
  Log(kLogInfo, "SignOff") << " VexaServiceEnv:" << mServiceType;
  OnOtherProcessGone();
  AutoOpenStore::GetInstance().SignOff();
  RemovePolicyObserver();
  QuolAppWebService::GetInstance()->SignOff();
  VexaInterfaceImplV2::GetInstance().OnSignOff();
  VexaInterfaceImpl::GetInstance()->SignOff();
  mJudgedOpens.clear();
  mPendingOpens.clear();
  mInvitations.clear();
  mUISink = nullptr;
  mVexaServiceInited = false;
}

// --- The user's settings

bool VexaServiceHelper::GetKeepAppsOpen(Text& requestId) {
  ModuleLock::Hold hold;
  requestId = {};
  bool keep = false;
  IPtAppDelegate* mainClient = IsRunningEnvReady() ? VexaInterfaceImpl::GetPtAppDelegate() : nullptr;
  return mainClient && mainClient->GetVexaBoolSetting("keep_app_open", keep) && keep;
}

bool VexaServiceHelper::SetKeepAppsOpen(bool keep, Text& requestId) {
  ModuleLock::Hold hold;
  requestId = {};
  IPtAppDelegate* mainClient = IsRunningEnvReady() ? VexaInterfaceImpl::GetPtAppDelegate() : nullptr;
  return mainClient && mainClient->SetVexaBoolSetting(keep, "keep_app_open");
}

bool VexaServiceHelper::GetAutoOpenAppsFeature(Text& requestId) {
  ModuleLock::Hold hold;
  requestId = {};
  return IsRunningEnvReady() && QuolAppDataCache::GetInstance()->GetUserRecord(0)->Has(VexaUserRecord::kAutoOpenApps);
}

bool VexaServiceHelper::SetAutoOpenedInMeeting(const Text& appId, bool opens, Text& requestId) {
  ModuleLock::Hold hold;
  const Text app = appId;
  if (!AutoOpenStore::GetInstance().ChangeInMeetingList(app, opens)) return false;
  TriggerJsEventOnAutoOpenStateChange(app, opens);
  return true;
}

bool VexaServiceHelper::GetAutoOpenedInMeeting(std::vector<Text>& appIds, Text& requestId) {
  ModuleLock::Hold hold;
  requestId = {};
  std::vector<Text> list;
  if (!AutoOpenStore::GetInstance().GetInMeetingList(list)) return false;
  for (const Text& appId : std::vector<Text>(list)) {
    if (!IsLabAppAt24(appId)) continue;
    std::erase(list, appId);
    AutoOpenStore::GetInstance().ChangeInMeetingList(appId, false);
  }
  appIds = std::move(list);
  return true;
}

bool VexaServiceHelper::SetAutoOpenAppInfo(const Text& appId, int32_t openType, Text& requestId) {
  ModuleLock::Hold hold;
  const Text app = appId;
  const bool isSet = AutoOpenStore::GetInstance().ChangeRecords(
      [&](std::vector<AutoOpenAppInfo>& records) { return SetAutoOpenType(records, app, openType); });
  if (!isSet) return false;
  TriggerJsEventOnAutoOpenStateChange(app, openType == kAutoOpenAlways);
  Sink().Call(&IVexaServiceUISink::OnAutoOpenAppInfoChanged, app, openType, Text(), true);
  return true;
}

bool VexaServiceHelper::GetAutoOpenRecords(std::vector<AutoOpenAppInfo>& records) {
  ModuleLock::Hold hold;
  std::vector<AutoOpenAppInfo> stored;
  if (!AutoOpenStore::GetInstance().GetRecords(stored)) return false;
  const auto isLabApp = [this](const AutoOpenAppInfo& app) { return IsLabAppAt24(app.appId); };
  if (std::erase_if(stored, isLabApp))
    AutoOpenStore::GetInstance().ChangeRecords(
        [&](std::vector<AutoOpenAppInfo>& all) { return std::erase_if(all, isLabApp) > 0; });
  records = std::move(stored);
  return true;
}

bool VexaServiceHelper::GetAutoOpenAppsInfo(std::vector<AutoOpenAppEntry>& apps, Text& requestId) {
  ModuleLock::Hold hold;
  requestId = {};
  std::vector<AutoOpenAppInfo> records;
  if (!GetAutoOpenRecords(records)) return false;
  apps = ConvertAutoOpenAppInfos(records);
  return true;
}

// --- For the rest of the module

IVexaService* GetVexaServiceHelper(VExaRunningEnv runningEnv) {
  return QuolAppDataCache::GetInstance()->GetServiceHelperByEnv(runningEnv);
}

bool IsDelegateStateReady(VExaRunningEnv runningEnv) {
  if (runningEnv == 1) {
    IConfAppDelegate* meeting = VexaInterfaceImpl::GetConfAppDelegate();
    const uint32_t status = meeting ? meeting->GetConfStatus() : 0;
    return status >= 13 && status <= 15;
  }
  IPtAppDelegate* mainClient = VexaInterfaceImpl::GetPtAppDelegate();
  return mainClient && mainClient->GetMeetingState() == 2;
}

}  // namespace quol_apps
