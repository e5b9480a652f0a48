/*
 * Carries a service helper through its life: creation, start, initialisation, sign-off and
 * retirement. InitVexaService, called directly or by the first sink, enters the helper in the
 * shared cache under its environment, pushes the lobby domain to the web service and registers for
 * policy changes. The module lock guards the shared state, yet other threads may get in during
 * calls to the host, so mIsRetired is read again after them. SignOff leaves a helper that can be
 * initialised again; Retire is final.
 */
#include "vExa/services/VexaServiceHelper.h"

#include "platform/Policy.h"
#include "vExa/core/EndRecord.h"
#include "vExa/core/Log.h"
#include "vExa/core/ModuleParts.h"
#include "vExa/hosting/VexaInterfaceImplV2.h"
#include "vExa/jssdk/QuolAppJsSdkHandler.h"
#include "vExa/meeting/IConfAppDelegate.h"
#include "vExa/services/IPtAppDelegate.h"
#include "vExa/services/IVexaServiceUISink.h"
#include "vExa/services/MediaPolicies.h"
#include "vExa/services/ProcessMessages.h"
#include "vExa/webservice/IWebServiceDelegate.h"
#include "vExa/webservice/QuolAppWebService.h"

namespace quol_apps {
namespace {

// The selected camera belongs to neither.
const std::set<int32_t> kAudioPolicies = {kAudioProfilePolicy,      kSecondAudioProfilePolicy, kStereoPolicy,
                                          kHighFidelityMusicPolicy, kEchoCancellationPolicy,   kNoiseSuppressionPolicy,
                                          kSpeakerPolicy,           kMicrophonePolicy};
// This set and the one above serve both the IsAudioSettingsPolicy and IsVideoSettingsPolicy
// questions and the list that InitVexaService listens for, so an id added here takes effect in
// both places.
const std::set<int32_t> kVideoPolicies = {kHDVideoPolicy, kHideNonVideoPolicy, kMirrorVideoPolicy, kParticipantNamesPolicy,
                                          kOriginalRatioPolicy};

// Policies and the client's own events concern a whole process: one helper in each listens.
bool ListensForProcess(uint32_t serviceType) { return serviceType == kMainClientService || serviceType == kMeetingService; }

// An unknown type falls back to the main client's environment. ListensForProcess looks at the raw
// type, though, so such a helper does not listen for the process.
VExaRunningEnv EnvOfServiceType(uint32_t serviceType) {
  switch (serviceType) {
    case kMainClientService:
      return kMainClientEnv;
    case kMeetingService:
      return kMeetingEnv;
    case kPhoneService:
      return kPhoneEnv;
    case kContactCenterService:
      return kContactCenterEnv;
  }
  Log(kLogFailure, "GetVExaRunningEnv") << ", unknown service type! type=" << serviceType;
  return kMainClientEnv;
}

}  // namespace

// What the policy provider knows of a helper.
class VexaServiceHelper::PolicyDoor final : public qpref::IPolicyUpdateObserver {
 public:
  explicit PolicyDoor(VexaServiceHelper* target) : target(target) {}
  void OnPolicyUpdated(const std::set<int32_t>& changed) override {
    // Taken before target is read, because Retire clears target under the same lock.
    ModuleLock::Hold hold;
    if (target) target->OnPolicyUpdated(changed);
  }
  // Not owned, and null once the helper has retired; a notice that arrives later then ends here.
  VexaServiceHelper* target;
};

VexaServiceHelper::VexaServiceHelper(uint32_t serviceType)
    : mVexaServiceEnv(serviceType),
      mRunningEnv(EnvOfServiceType(serviceType)),
      mFirstMeeting(Cache()->MeetingSerial()),
      mAppBridgeEventHandler(serviceType == kMeetingService),
      mPolicyDoor(std::make_shared<PolicyDoor>(this)) {
  Log(kLogInfo, "VexaServiceHelper") << ", vexaServiceEnv:" << serviceType;
}

VexaServiceHelper::~VexaServiceHelper() {
  Log(kLogInfo, "~VexaServiceHelper") << ", mVexaServiceEnv:" << mVexaServiceEnv;
  // Within a destructor a virtual call reaches this class's version and not a derived one, which
  // is why derived classes have to call their own.
  Retire();
}

void VexaServiceHelper::Start() {
  if (ListensForProcess(mVexaServiceEnv)) mAppBridgeEventHandler.Subscribe();
}

void VexaServiceHelper::Retire() {
  ModuleLock::Hold hold;
  // Set first, so that an InitVexaService that is waiting in a call to the host sees it on return
  // and takes its observer back.
  mIsRetired = true;
  std::map<VExaRunningEnv, VexaServiceHelper*>& helpers = Cache()->mServiceHelpers;
  // Several helpers may share an environment while the map holds one. If A is entered and B
  // retires, A's entry must stay.
  if (const auto own = helpers.find(mRunningEnv); own != helpers.end() && own->second == this) helpers.erase(own);
  mUISink = nullptr;
  mWPXAppsListCallback = nullptr;
  // Cleared before the observer is removed, so that a notice during the removal no longer reaches
  // this helper.
  mPolicyDoor->target = nullptr;
  // The qualified name calls this version even where a derived class overrides it.
  VexaServiceHelper::RemovePolicyObserver();
  mAppBridgeEventHandler.Unsubscribe();
}

uint32_t VexaServiceHelper::InitVexaService() {
  ModuleLock::Hold hold;
  if (mIsRetired) return 0;
  mVexaServiceInited = true;  // before the first call out, during which another thread may bring its sink
  Log(kLogInfo, "InitVexaService");
  if (VexaWebApiAccessor* accessor = QuolAppWebService::GetInstance()->GetAccessor()) accessor->InitCheckJsApiRateLimiter();
  // Keeps a helper that is already entered for this environment; the newcomer does not displace
  // it.
  Cache()->mServiceHelpers.try_emplace(mRunningEnv, this);
  PushEnvRecordToWebService();
  ResetMeetingEnvData();
  if (ListensForProcess(mVexaServiceEnv)) {
    RemovePolicyObserver();  // a second start must not hear everything twice
    std::set<int32_t> policies = {kCameraPolicy};
    policies.insert(kAudioPolicies.begin(), kAudioPolicies.end());
    policies.insert(kVideoPolicies.begin(), kVideoPolicies.end());
    HostPtr<qpref::PolicyProvider> provider = qpref::GetPolicyProvider();
    // The provider gets a bare pointer; this second reference keeps the door alive during the
    // call.
    const std::shared_ptr<PolicyDoor> door = mPolicyDoor;
    if (!mIsRetired) provider.Call(&qpref::PolicyProvider::AddObserver, door.get(), policies, 0, 0);
    if (mIsRetired) RemovePolicyObserver();  // its end has come too early to find this observer
  }
  // 1 when the helper is in service, 0 when it retired in the meantime.
  return !mIsRetired;
}

void VexaServiceHelper::PushEnvRecordToWebService() {
  IWebServiceDelegate* webService = VexaInterfaceImpl::GetWebServiceDelegate();
  const Text domain = Cache()->GetUserRecord(mRunningEnv)->lobbyDomain;
  // An empty domain is not pushed, so it cannot replace one that was set earlier.
  if (!webService || domain.IsEmpty()) return;
  webService->GetSideService(IsConfService()).Call(&KX_webservice::ISideService::SetDomain, domain, 0);
}

void VexaServiceHelper::SetVexaUISink(IVexaServiceUISink* sink) {
  ModuleLock::Hold hold;
  Log(kLogInfo, "SetVexaUISink") << ", pUISink:" << sink << ", mVexaServiceEnv:" << mVexaServiceEnv
                                 << " mVexaServiceInited:" << mVexaServiceInited;
  // A null sink is ignored and the present one stays; RemoveVexaUISink is the way to clear it.
  if (sink) mUISink = sink;
  // The first sink starts the service. After SignOff the flag is false again, so the next sink
  // starts it anew.
  if (mUISink && !mVexaServiceInited) InitVexaService();
}

void VexaServiceHelper::RemoveVexaUISink() {
  ModuleLock::Hold hold;
  Log(kLogInfo, "RemoveVexaUISink") << ", mVexaServiceEnv:" << mVexaServiceEnv;
  mUISink = nullptr;
}

IVexaServiceUISink* VexaServiceHelper::GetVexaUISink() {
  ModuleLock::Hold hold;
  return mUISink.Get();
}

void VexaServiceHelper::RemovePolicyObserver() {
  ModuleLock::Hold hold;
  // Other service types register no observer in InitVexaService, so they have none to remove.
  if (!ListensForProcess(mVexaServiceEnv)) return;
  HostPtr<qpref::PolicyProvider> provider = qpref::GetPolicyProvider();
  const std::shared_ptr<PolicyDoor> door = mPolicyDoor;
  provider.Call(&qpref::PolicyProvider::RemoveObserver, door.get());
}

bool VexaServiceHelper::IsAudioSettingsPolicy(int32_t policyId) { return kAudioPolicies.contains(policyId); }
bool VexaServiceHelper::IsVideoSettingsPolicy(int32_t policyId) { return kVideoPolicies.contains(policyId); }

VExaRunningEnv VexaServiceHelper::GetVExaRunningEnv() { return mRunningEnv; }

bool VexaServiceHelper::IsRunningEnvReady() {
  ModuleLock::Hold hold;
  return Cache()->IsRunningEnvReady(mRunningEnv);
}

void VexaServiceHelper::SignOff() {
  ModuleLock::Hold hold;
  Log(kLogInfo, "SignOff") << " VexaServiceEnv:" << mVexaServiceEnv;
  RemovePolicyObserver();
  Core()->SignOff();
  ForgetAwaitedAnswers();
  // Ends the part that holds pending opens and invitations, which belong to the user who leaves.
  EndRecord<ServiceDataOfUser>(*this);
  mWPXAppsListCallback = nullptr;
  mUISink = nullptr;
  mVexaServiceInited = false;
}

// --- For the rest of the module

IVexaService* GetVexaServiceHelper(VExaRunningEnv runningEnv) { return Cache()->GetServiceHelperByEnv(runningEnv); }

// A missing delegate counts as not ready. Environments other than the meeting's, such as
// kPhoneEnv, depend on the main client's meeting, and there kOnTheWay is not enough.
bool IsDelegateStateReady(VExaRunningEnv runningEnv) {
  if (runningEnv == kMeetingEnv) {
    IConfAppDelegate* meeting = Meeting();
    return meeting && ConfStatus::IsInProgress(meeting->GetConfStatus());
  }
  IPtAppDelegate* mainClient = MainClient();
  return mainClient && mainClient->GetMeetingState() == PtMeetingState::kInMeeting;
}

}  // namespace quol_apps
