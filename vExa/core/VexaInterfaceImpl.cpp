// The core's life, its parts, and its worker loop.
#include "vExa/core/VexaInterfaceImpl.h"

#include <atomic>
#include <utility>

#include "platform/HostContext.h"
#include "platform/WebView.h"
#include "vExa/core/EndRecord.h"
#include "vExa/core/JsSdkHandlerRegister.h"
#include "vExa/core/Log.h"
#include "vExa/core/ModuleParts.h"
#include "vExa/core/NamedTask.h"
#include "vExa/core/TaskLoop.h"
#include "vExa/hosting/AppMessageHandler.h"
#include "vExa/hosting/InClientBrowserHelper.h"
#include "vExa/hosting/VexaInterfaceImplV2.h"
#include "vExa/jssdk/QuolAppJsSdkHandler.h"
#include "vExa/meeting/VexaConfAppDelegate.h"
#include "vExa/services/ProcessMessages.h"
#include "vExa/services/VexaPtAppDelegate.h"
#include "vExa/services/VexaServiceHelperConf.h"
#include "vExa/services/VexaServiceHelperPt.h"
#include "vExa/webservice/QuolAppWebService.h"
#include "vExa/webservice/VexaWebServiceDelegate.h"

namespace quol_apps {
namespace {

constexpr uint64_t kHeartBeatMs = 60000;
constexpr int32_t kAppInitOption = 3;  // of the private web-view service

std::atomic<VexaInterfaceImpl*> g_core = nullptr;
thread_local VexaInterfaceImpl* t_coreInTheMaking = nullptr;
uint64_t g_userSerial = 1;  // with the lock; outlasts a core that is closed

}  // namespace

VexaInterfaceImpl* VexaInterfaceImpl::GetInstance() {
  if (VexaInterfaceImpl* core = g_core.load(std::memory_order_acquire)) return core;
  if (t_coreInTheMaking) return t_coreInTheMaking;

  // Whoever is building the core needs the module lock, so nobody may wait for the core with it.
  static std::mutex* creation = new std::mutex;
  ModuleLock::Release away;
  std::lock_guard guard(*creation);
  if (!g_core) {
    ModuleLock::Hold hold;
    t_coreInTheMaking = new VexaInterfaceImpl;
    t_coreInTheMaking->Build();
    g_core.store(std::exchange(t_coreInTheMaking, nullptr), std::memory_order_release);
  }
  return g_core;
}

uint64_t VexaInterfaceImpl::UserSerial() { return g_userSerial; }

VexaInterfaceImpl::VexaInterfaceImpl() = default;
VexaInterfaceImpl::~VexaInterfaceImpl() = default;

// The order matters: handlers enter their APIs in the registry, and the sink has to be there before a task can answer.
void VexaInterfaceImpl::Build() {
  Log(kLogTrace, "VexaInterfaceImpl");
  mLoop = std::make_unique<TaskLoop>();
  mDataCache = Cache();
  mRegister = std::make_unique<JsSdkHandlerRegister>();
  mParts.jsSdkHandler = std::make_unique<QuolAppJsSdkHandler>();
  mParts.appMessageHandler = std::make_unique<AppMessageHandler>(this);
  mParts.confAppDelegate = std::make_unique<VexaConfAppDelegate>();
  mConfAppDelegate.SetOwn(mParts.confAppDelegate.get());
  mParts.webServiceDelegate = std::make_unique<VexaWebServiceDelegate>();
  mParts.ptAppDelegate = std::make_unique<VexaPtAppDelegate>();
  mPtAppDelegate.SetOwn(mParts.ptAppDelegate.get());
  mWebServiceFacade = QuolAppWebService::GetInstance();
  mWebServiceFacade->GetAccessor()->InitCheckJsApiRateLimiter();
  mParts.jsSdkHandler->RegisterJsAPI();
  mParts.appMessageHandler->Register();
  mUISink = &VexaInterfaceImplV2::GetInstance();
  Begin();
}

// What each start of the module begins, and each end of it stops, also where the core outlasts that.
void VexaInterfaceImpl::Begin() {
  mParts.webServiceDelegate->Init();
  PumpMsg_AppInit();
  InitHeartBeatTask();
  if (Kor::GetProcessType() == Kor::kMeetingProcess) PostTask([this] { RequestMetadataFromPt(); });
}

void VexaInterfaceImpl::PumpMsg_AppInit() {
  PostTask([] {
    HostPtr<ITolvaWebViewPrivService> service = Kor::GetTolvaWebViewPrivService();
    service.Call(&ITolvaWebViewPrivService::SetPrivServiceOption, kAppInitOption, nullptr);
  });
}

void VexaInterfaceImpl::InitHeartBeatTask() {
  mParts.heartBeat = PostNamedTask("HeartBeatTask", kHeartBeatMs, kForever, kHeartBeatMs, [this] { HeartBeat(); });
}

void VexaInterfaceImpl::RequestMetadataFromPt() {
  if (!mConfAppDelegate) return;
  const bool sent = mConfAppDelegate->SendIpcToPt(static_cast<int32_t>(ProcessMessage::GetMetadataConfToPt), {});
  Log(kLogInfo, "operator()") << ", send IPC CUSTOM_IPC_TYPE_VEXA_GET_METADATA_CONF_TO_PT to PT ret:" << sent;
}

void VexaInterfaceImpl::Start() {
  static auto* closed = new std::vector<VexaInterfaceImpl*>;
  ModuleLock::Hold hold;
  VexaInterfaceImpl* core = g_core;
  if (!core) return;
  core->EndSession();  // somebody may have come after the last end
  if (!core->mClosed) return core->Begin();
  closed->push_back(core);
  g_core = nullptr;
}

void VexaInterfaceImpl::ShutDown() {
  VexaInterfaceImpl* core = GetInstance();
  std::unique_ptr<Parts> parts;
  {
    ModuleLock::Hold hold;
    // Elsewhere the last answers still go out, and a start that comes sooner ends the session itself.
    if (Kor::GetProcessType() != Kor::kEmbeddedProcess) return core->PostCall([core] { core->EndSession(); });
    if (std::exchange(core->mClosed, true)) return;
    core->EndSession();
    Log(kLogTrace, "~VexaInterfaceImpl");
    parts = core->TakeParts();
  }
  if (parts->heartBeat) parts->heartBeat->Stop(0);
  if (!ModuleLock::IsInside() && ModuleLock::WaitForOthers()) {
    core->mLoop->Stop();
    ModuleLock::Hold hold;
    parts.reset();
  } else {  // who does not leave waits for this very thread, or is this thread, and may go on with the parts
    Log(kLogFailure, "~VexaInterfaceImpl") << " the host is still in a call of the module";
    static auto* kept = new std::vector<std::unique_ptr<Parts>>;
    kept->push_back(std::move(parts));
  }
}

// Leaves an empty core that does nothing.
std::unique_ptr<VexaInterfaceImpl::Parts> VexaInterfaceImpl::TakeParts() {
  mLoop->Close();
  mConfAppDelegate.Set(nullptr);
  mPtAppDelegate.Set(nullptr);
  return std::make_unique<Parts>(std::exchange(mParts, {}));
}

void VexaInterfaceImpl::EndSession() {
  mKeptAppId = {};
  SignOff();
  mWebServiceFacade->EndDownloads();
  mRunningApps = {};
  mDataCache->ResetMeetingEnvData();
}

// All at once: no call out may lie between its steps, or something of this user would come back for the next one.
void VexaInterfaceImpl::SignOff() {
  ModuleLock::Hold hold;
  g_userSerial = ModuleLock::NewSerial();
  const std::vector<VexaConnectStatus> connections = VexaServiceHelperPt::TakeConnections();
  QuolAppLauncher::SignOff();
  mWebServiceFacade->SignOff();
  mDataCache->SignOff();
  if (mParts.jsSdkHandler) mParts.jsSdkHandler->OnSignOff();
  mRunningApps.SignOff(mKeptAppId);
  InClientBrowserHelper::GetInstance().OnSignOff();
  mLoop->Clear();
  EndRecord<CoreDataOfUser>(*this);
  VexaInterfaceImplV2::GetInstance().OnSignOff();  // tells the web views
  // Without the main client's service the meeting knows already: that service's end has told it.
  if (mDataCache->mServiceHelpers.contains(kMainClientEnv)) VexaServiceHelperPt::TellConfOfSignOff(connections);
}

void VexaInterfaceImpl::ForgetUserOfMeeting() {
  mSelectedFiles.clear();
  if (mParts.jsSdkHandler) mParts.jsSdkHandler->ForgetMeetingConsents();
}

void VexaInterfaceImpl::SetServiceGlobalSink(IVexaCommonUISink* sink) {
  ModuleLock::Hold hold;
  VexaInterfaceImplV2::GetInstance().SetLegacyCommonUISink(sink);
}

void VexaInterfaceImpl::PostTask(std::function<void()> task) { mLoop->EnqueueTask(std::move(task)); }

IConfAppDelegate* VexaInterfaceImpl::GetConfAppDelegate() { return GetInstance()->mConfAppDelegate.Get(); }
IPtAppDelegate* VexaInterfaceImpl::GetPtAppDelegate() { return GetInstance()->mPtAppDelegate.Get(); }
IWebServiceDelegate* VexaInterfaceImpl::GetWebServiceDelegate() { return GetInstance()->mParts.webServiceDelegate.get(); }
IVexaJSRegister* VexaInterfaceImpl::GetJSRegister() const { return mRegister.get(); }

VexaServiceHelperConf* VexaInterfaceImpl::GetMeetingHelper() {
  QuolAppDataCache* dataCache = GetInstance()->mDataCache;
  return dataCache ? dynamic_cast<VexaServiceHelperConf*>(dataCache->GetServiceHelperByEnv(kMeetingEnv)) : nullptr;
}

// The module's own delegates stay, unused: another thread may be in a call of theirs. A closed core has lost them.
void VexaInterfaceImpl::SetConfAppDelegate(IConfAppDelegate* delegate) {
  if (!mClosed) mConfAppDelegate.Set(delegate);
}

void VexaInterfaceImpl::SetPtAppDelegate(IPtAppDelegate* delegate) {
  if (!mClosed) mPtAppDelegate.Set(delegate);
}

}  // namespace quol_apps
