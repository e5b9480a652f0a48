/*
 * Connects web views with the apps shown in them and with the core that answers for those apps.
 * Calls from outside, such as OpenApp, hold the module lock and work on the AppCommonInst that is
 * kept under the web view's id, which the first open creates. Answers come later, or even during
 * the call, so each request is recorded under its id before the core is asked: mRequests leads
 * from an id to its web view, mGlobalSinks from a sink to its early opens. mClientsPages and
 * mFormerAppWebviews remember what else a web view has shown, which decides whether a message is
 * taken as coming from the client's own page.
 */
#include "vExa/hosting/VexaInterfaceImplV2.h"

#include "platform/Guid.h"
#include "platform/HostContext.h"
#include "vExa/core/EndRecord.h"
#include "vExa/core/Log.h"
#include "vExa/core/ModuleParts.h"
#include "vExa/core/NamedTask.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/hosting/InClientBrowserHelper.h"
#include "vExa/hosting/WebViews.h"
#include "vExa/services/IPtAppDelegate.h"
#include "vExa/services/IVexaServiceGlobalSink.h"

namespace quol_apps {
namespace {

// GetInstance returns before the task has run, so a new facade has not looked at the login yet.
constexpr uint64_t kInitDelayMs = 50;

}  // namespace

// Makes the one facade on the first call, under the module lock, and does not delete it. The
// pointer is set before Init runs, so a call of GetInstance from there finds this object and does
// not make a second one.
VexaInterfaceImplV2& VexaInterfaceImplV2::GetInstance() {
  static VexaInterfaceImplV2* facade = nullptr;
  ModuleLock::Hold hold;
  if (!facade) {
    facade = new VexaInterfaceImplV2;
    facade->Init();
  }
  return *facade;
}

void VexaInterfaceImplV2::Init() {
  Log(kLogInfo, "Init");
  PostNamedTask("InitTask", kInitDelayMs, kOnce, 0, [] { GetInstance().OnInitTask(); });
}

// Does the work that needs a logged-in user: it requests the hover apps if nobody has yet and, in
// the main client's process, puts the launcher's stored token into the cache. Before a login it
// returns without marking anything as done, so a later run can still do it all.
void VexaInterfaceImplV2::OnInitTask() {
  IPtAppDelegate* mainClient = MainClient();
  if (!mainClient || !mainClient->IsLoggedIn()) return;
  Log(kLogInfo, "operator()") << "login";
  if (mHoverAppState == HoverAppState::NotRequested) RequestHoverApps(kMainClientEnv);
  // The exchange marks the token step as done on the first run with a login, in whichever process
  // and whether or not a token is found below.
  if (std::exchange(mLauncherTokenDone, true) || Kor::GetProcessType() != Kor::kMainClientProcess) return;

  QuolAppDataCache* cache = Cache();
  const VexaUserRecordPtr record = cache->GetUserRecord(kMainClientEnv);
  if (record->launcherAppId.IsEmpty() || record->launcherAppToken.IsEmpty()) return;
  VexaAppTokenInfo token;
  // The user can change while the token is decoded. The serial is read before and compared after,
  // so that a former user's token does not get into the next one's cache.
  const uint64_t user = VexaInterfaceImpl::UserSerial();
  VexaUtil::DecodeAppToken(record->launcherAppToken, token);
  if (user != VexaInterfaceImpl::UserSerial()) return;  // the client has decoded it
  cache->SetCachedVexaToken(record->launcherAppId, token, kMainClientEnv);
}

// Ends what belongs to the user who signs off. The instances stay, and each is told to forget the
// user. The navigations that still wait for a verdict are read from the ended record and each is
// continued with a refusal, so that no web view goes on waiting.
void VexaInterfaceImplV2::OnSignOff() {
  FacadeDataOfUser ended = EndRecord<FacadeDataOfUser>(*this);
  for (const auto& [webviewId, instance] : mAppInsts) instance->ForgetUser();
  // The verdicts that these navigations wait for have nowhere to go any more.
  for (const auto& [requestId, webviewId] : ended.mRequests[RequestType::UrlCheck])
    GetTolvaWebViewById(webviewId).Call(&ITolvaWebView::ContinuePendingNavigation, requestId, Text(), false);
}

// --- app instances

std::shared_ptr<AppCommonInst> VexaInterfaceImplV2::GetAppCommonInst(const Text& webviewId) const {
  auto found = mAppInsts.find(webviewId);
  return found == mAppInsts.end() ? nullptr : found->second;
}

// The list holds shares of its own, so a caller can walk through it while instances are added or
// removed.
std::vector<std::shared_ptr<AppCommonInst>> VexaInterfaceImplV2::GetAppCommonInsts() const {
  std::vector<std::shared_ptr<AppCommonInst>> instances;
  for (const auto& [webviewId, instance] : mAppInsts) instances.push_back(instance);
  return instances;
}

bool VexaInterfaceImplV2::HasAppCommonInst(const Text& webviewId) {
  ModuleLock::Hold hold;
  return mAppInsts.contains(webviewId);
}

// An answer may come before the open returns, so the instance has to be in its place first.
template <class Open>
bool VexaInterfaceImplV2::OpenInNewInst(HostPtr<ITolvaWebView> webview, const Text& webviewId, IVexaSink* sink,
                                        Open&& open) {
  // Asked before the new instance is entered, because from then on ShowsClientsOwnPage would judge
  // by that instance.
  const bool isClientsOwn = ShowsClientsOwnPage(webviewId);
  // This share keeps the instance alive through the open, even if an answer takes it out of the
  // map meanwhile.
  const auto instance = std::make_shared<AppCommonInst>(webview.Get(), webviewId, sink);
  mAppInsts[webviewId] = instance;
  webview.Call(&ITolvaWebView::AddWebViewInstSink, this);
  SetTolvaWebViewAppStage(webview, kStageInstance);
  // The client's page may be there already, or on its way, and speak for the first time after an open that has failed.
  if (isClientsOwn && !IsBlank(webview.Call(&ITolvaWebView::GetCurrentUrl))) mClientsPages.try_emplace(webviewId);
  // A web view that was closed until now will not tell us any more.
  if (GetTolvaWebViewById(webviewId) && open(*instance)) return true;
  // Another open for the same web view may have put its own instance here during the calls above,
  // and that one has to stay.
  if (GetAppCommonInst(webviewId) == instance) RemoveAppCommonInst(webviewId);
  return false;
}

// The facade goes on listening while a page stays that it has to know.
void VexaInterfaceImplV2::RemoveAppCommonInst(const Text& webviewId) {
  // The entry leaves the map before the calls below, so whatever they set off no longer finds this
  // instance.
  auto removed = mAppInsts.extract(webviewId);
  if (removed.empty()) return;
  const HostPtr<ITolvaWebView> webview = removed.mapped()->Webview();
  removed.mapped()->Detach();
  if (!mClientsPages.contains(webviewId) && !mFormerAppWebviews.contains(webviewId))
    webview.Call(&ITolvaWebView::RemoveWebViewInstSink, this);
}

bool VexaInterfaceImplV2::OpenApp(const Text& webviewId, const OpenAppParam& param, IVexaSink* sink) {
  ModuleLock::Hold hold;
  Log(kLogInfo, "OpenApp") << ", webviewId=" << webviewId << ", appId=" << param.appId << ", env=" << param.runningEnv
                           << ", appSink=" << sink;
  const HostPtr<ITolvaWebView> webview = GetTolvaWebViewById(webviewId);
  if (!webview) {
    Log(kLogFailure, "OpenApp") << ", cannot get webview";
    return false;
  }
  Json::Value payload;
  // The payload is parsed only to refuse a broken one before anything is opened; the instance gets
  // the text itself in the parameters. An empty payload is fine.
  if (!param.openAppPayloadJson.IsEmpty() && !VexaUtil::ParseJsonData(param.openAppPayloadJson, payload, true)) {
    Log(kLogFailure, "OpenApp") << " parse fail, openAppPayloadJson:" << LengthForLog(param.openAppPayloadJson);
    return false;
  }
  // An instance that exists is used again; the sink of this call goes only to a new one.
  if (auto instance = GetAppCommonInst(webviewId)) return instance->OpenApp(param);
  return OpenInNewInst(webview, webviewId, sink, [&](AppCommonInst& instance) { return instance.OpenApp(param); });
}

bool VexaInterfaceImplV2::OpenAppLauncher(const Text& webviewId, const OpenLauncherParam& param, IVexaSink* sink) {
  ModuleLock::Hold hold;
  Log(kLogInfo, "OpenAppLauncher") << ", webviewId=" << webviewId << ", purpose=" << param.purpose
                                   << ", env=" << param.runningEnv << ", appSink=" << sink;
  const HostPtr<ITolvaWebView> webview = GetTolvaWebViewById(webviewId);
  if (!webview) {
    Log(kLogFailure, "OpenAppLauncher") << ", cannot get webview";
    return false;
  }
  if (auto instance = GetAppCommonInst(webviewId)) return instance->OpenLauncher(param);
  return OpenInNewInst(webview, webviewId, sink, [&](AppCommonInst& instance) { return instance.OpenLauncher(param); });
}

// Opens an app whose context is at hand already. Without a web view id, or when the context has
// nothing to show, it does nothing. Otherwise it uses the instance of the web view or makes one,
// as OpenApp does.
void VexaInterfaceImplV2::OpenAppByContext(const Text& webviewId, const OpenAppParam& param, const VexaContext& context,
                                           IVexaSink* sink) {
  Log(kLogInfo, "OpenAppByContext") << ", webviewGuid:" << webviewId << ", runningEnv:" << param.runningEnv
                                    << ", appId:" << param.appId;
  if (webviewId.IsEmpty() || !context.HasSomethingToShow()) return;
  if (auto instance = GetAppCommonInst(webviewId)) {
    Log(kLogInfo, "OpenAppByContext") << ", appInst already existed";
    if (sink) instance->SetSink(sink);  // first: the host may take it back while the page is loaded
    instance->OpenAppByContext(param, context);
    return;
  }
  // The host has given the sink already, and may take it back while it is asked for the web view.
  const auto coming = mComingSinks.emplace(webviewId, sink);
  const HostPtr<ITolvaWebView> webview = GetTolvaWebViewById(webviewId);
  // Takes the sink as UpdateAppSink has left it, perhaps null, and drops the entry even if no web
  // view was found. Extracting by iterator removes just this call's entry, should another open for
  // the same web view be waiting too.
  sink = mComingSinks.extract(coming).mapped();
  if (!webview) {
    Log(kLogFailure, "OpenAppByContext") << ", cannot get webview";
    return;
  }
  OpenInNewInst(webview, webviewId, sink,
                [&](AppCommonInst& instance) { return instance.OpenAppByContext(param, context); });
}

bool VexaInterfaceImplV2::RefreshApp(const Text& webviewId, int32_t type, const Text& openParamJson) {
  ModuleLock::Hold hold;
  Log(kLogInfo, "RefreshApp") << ", webviewGuid:" << webviewId << ", type:" << type;
  auto instance = GetAppCommonInst(webviewId);
  return instance && instance->RefreshApp(type, openParamJson);
}

void VexaInterfaceImplV2::UpdateAppSink(const Text& webviewId, IVexaSink* sink) {
  ModuleLock::Hold hold;
  // An open that still waits for its web view has no instance to hold the sink, so its entry is
  // changed here and read again when the web view has come.
  for (auto& [comingWebviewId, comingSink] : mComingSinks)
    if (comingWebviewId == webviewId) comingSink = sink;
  if (auto instance = GetAppCommonInst(webviewId)) return instance->SetSink(sink);
  SinkSlot<IVexaSink>::AwaitRemoved();
}

void VexaInterfaceImplV2::ClearAppCommonInst(const Text& webviewId) {
  ModuleLock::Hold hold;
  Log(kLogInfo, "ClearAppCommonInst") << ", webviewGuid:" << webviewId;
  auto instance = GetAppCommonInst(webviewId);
  if (!instance) return;
  instance->NoticeNextPage();  // or that it was refused
  // This and the next question are asked before Close, while the instance still has its pages.
  const bool isClientsOwn = IsClientsOwn(*instance->ShownPage(), webviewId);
  // The client's own page counts as one of the pages, so only a second one shows that there was an
  // app too: one page leaves no mark, two do. The mark has to be set before RemoveAppCommonInst,
  // which goes on listening to the web view because of it.
  if (isClientsOwn ? instance->Pages().size() > 1 : instance->HasApp()) mFormerAppWebviews.insert(webviewId);
  instance->Close();
  instance->Webview().Call(&ITolvaWebView::CloseHybridApp);
  // Closing calls out to the web view, and by now the instance may have been removed or replaced.
  if (GetAppCommonInst(webviewId) == instance) RemoveAppCommonInst(webviewId);
}

Text VexaInterfaceImplV2::GetOpenAppPayloadJson(const Text& webviewId) {
  ModuleLock::Hold hold;
  auto instance = GetAppCommonInst(webviewId);
  const Text payload = instance ? instance->OpenedPage()->Open().param.openAppPayloadJson : Text();
  Log(kLogInfo, "GetOpenAppPayloadJson") << " webviewId:" << webviewId << " payload:" << LengthForLog(payload);
  return payload;
}

// --- opens before there is a web view

bool VexaInterfaceImplV2::PreOpenApp(const OpenAppParam& param, IVexaServiceGlobalSink* sink, Text& requestId) {
  ModuleLock::Hold hold;
  VexaInterfaceImpl* core = Core();
  const VExaRunningEnv env = param.runningEnv;
  const Text id = Kor::KorGUID().ToText();
  // The host may hear of the answer before this call returns, so it has to know the id.
  requestId = id;
  mGivenGlobalSinks.Add(sink);
  // The sink and the parameters are recorded before the core is asked, so that an answer which
  // comes at once finds both.
  mGlobalSinks[sink].insert(id);
  mPreOpenParams[id] = param;

  bool isOpening;
  if (param.appId == GetLauncherAppId(env)) {
    VexaContext context;
    const LauncherContextAnswer answer = core->GetLauncherContextForEnv(env, context, id, true);
    // The context is here already, so the answer is posted under the same id as if it had come
    // from the core. The task holds copies, because the locals are gone when it runs.
    if (answer == LauncherContextAnswer::AtHand)
      core->PostTask([id, env, context] { GetInstance().OnGetAppContextDone(id, env, context); });
    isOpening = answer != LauncherContextAnswer::None;
  } else {
    isOpening = core->UpdateLobbyContext(param, id);
  }
  // When nothing was started no answer will come to clear the records, so they are taken back
  // here. The caller's requestId keeps the unused id.
  if (!isOpening) ForgetPreOpen(id);
  return isOpening;
}

// Takes an early open out of both records. Its sink is not known here, so every sink's set is
// searched, and a sink without requests loses its entry. It stays among the given sinks until
// RemoveVexaGlobalSink.
void VexaInterfaceImplV2::ForgetPreOpen(const Text& requestId) {
  mPreOpenParams.erase(requestId);
  for (auto& [sink, requestIds] : mGlobalSinks) requestIds.erase(requestId);
  std::erase_if(mGlobalSinks, [](const auto& entry) { return entry.second.empty(); });
}

// After this no request leads to the sink any more, and the parameters of its early opens go with
// it. It leaves the given sinks first, which is needed also when none of its requests is open.
void VexaInterfaceImplV2::RemoveVexaGlobalSink(IVexaServiceGlobalSink* sink) {
  ModuleLock::Hold hold;
  mGivenGlobalSinks.Remove(sink);
  auto removed = mGlobalSinks.extract(sink);
  if (removed.empty()) return;
  for (const Text& requestId : removed.mapped()) mPreOpenParams.erase(requestId);
}

// Gives null for an unknown request, for one that was forgotten and for one whose sink was
// removed.
IVexaServiceGlobalSink* VexaInterfaceImplV2::FindGlobalSinkByReqId(const Text& requestId) const {
  for (const auto& [sink, requestIds] : mGlobalSinks)
    if (requestIds.contains(requestId)) return sink;
  return nullptr;
}

// --- who waits for which answer

void VexaInterfaceImplV2::RecordReqId(RequestType type, const Text& requestId, const Text& webviewId) {
  Log(kLogInfo, "RecordReqId") << ", type:" << static_cast<uint32_t>(type) << ", reqId:" << requestId
                               << ", webviewId:" << webviewId;
  // An empty id is not recorded, as it could not tell one request from another. An id that is
  // recorded again moves to the new web view.
  if (!requestId.IsEmpty()) mRequests[type][requestId] = webviewId;
}

// Finds the web view that waits for an answer, or gives an empty text. With `erase` the request is
// used up: a second call with the same id finds nothing, so an answer is not delivered twice.
Text VexaInterfaceImplV2::GetWebviewIdByReqId(RequestType type, const Text& requestId, bool erase) {
  Text webviewId;
  auto& requests = mRequests[type];
  if (auto found = requests.find(requestId); found != requests.end()) {
    webviewId = found->second;
    if (erase) requests.erase(found);
  }
  Log(kLogInfo, "GetWebviewIdByReqId") << ", type:" << static_cast<uint32_t>(type) << ", reqId:" << requestId
                                       << ", webviewId:" << webviewId << ", bEraseReqIdFromMap:" << erase;
  return webviewId;
}

void VexaInterfaceImplV2::ForgetJsCalls(const Text& webviewId) {
  std::erase_if(mRequests[RequestType::JsCall], [&](const auto& request) { return request.second == webviewId; });
}

// The kind of the call is not known here, so the id is erased under both; where it is absent
// nothing happens.
void VexaInterfaceImplV2::ForgetJsCall(const Text& requestId) {
  for (const RequestType type : {RequestType::JsCall, RequestType::BridgeJsCall}) mRequests[type].erase(requestId);
  mBridgeCallAppIds.erase(requestId);
}

// The request is recorded under one of the two kinds, and the lookup for the other gives an empty
// id. Each entry is erased before its instance is told, so a call that comes back meanwhile no
// longer finds the request.
void VexaInterfaceImplV2::EndOpen(const Text& requestId) {
  for (const RequestType type : {RequestType::AppOpen, RequestType::LauncherOpen})
    if (auto instance = GetAppCommonInst(GetWebviewIdByReqId(type, requestId, true))) instance->EndAsked(requestId);
}

// Knows app opens in a web view and early opens with a sink. It uses find because operator[] would
// add an entry for the kind, which a const method cannot do.
bool VexaInterfaceImplV2::IsOwnRequest(const Text& requestId) const {
  auto opens = mRequests.find(RequestType::AppOpen);
  return (opens != mRequests.end() && opens->second.contains(requestId)) || FindGlobalSinkByReqId(requestId);
}

// True for an app open that is still recorded while its instance is gone or no longer awaits it.
// An id that is not recorded gives false, which means unknown and not given up. The lookup erases
// nothing, so the answer can still be delivered afterwards.
bool VexaInterfaceImplV2::IsGivenUp(const Text& requestId) {
  const Text webviewId = GetWebviewIdByReqId(RequestType::AppOpen, requestId, false);
  const auto instance = GetAppCommonInst(webviewId);
  return !webviewId.IsEmpty() && !(instance && instance->Awaits(requestId));
}

// --- calls of pages

bool VexaInterfaceImplV2::CallFromPage(const JsSdkCallParam& call, RequestType type, const Text& requestId) {
  // Recorded first, because the answer may come while JsSdkCall is still running. If the core
  // refuses the call, the record is taken back.
  RecordReqId(type, requestId, call.webviewId);
  if (Core()->JsSdkCall(call, requestId)) return true;
  ForgetJsCall(requestId);
  return false;
}

// Until an app's page is shown, one that is opened there changes nothing.
bool VexaInterfaceImplV2::ShowsClientsOwnPage(const Text& webviewId) const {
  if (mFormerAppWebviews.contains(webviewId) || InClientBrowserHelper::GetInstance().IsSessionWindow(webviewId))
    return false;
  const auto instance = GetAppCommonInst(webviewId);
  // Without an instance no app is open here, so the page is taken to be the client's.
  return !instance || IsClientsOwn(*instance->ShownPage(), webviewId);
}

// Tells whether the web view has moved away from the client's page. Without a recorded address
// there is nothing to compare, and the answer is false. Another path of the same origin still
// counts as the client's page; another host does not.
bool VexaInterfaceImplV2::HasClientsPageLeft(const Text& webviewId, const Text& url) const {
  const auto own = mClientsPages.find(webviewId);
  if (own == mClientsPages.end() || own->second.IsEmpty() || !ShowsClientsOwnPage(webviewId)) return false;
  return url != own->second && !VexaUtil::SameOrigin(url, own->second);
}

// A page that belongs to nobody is the client's only in a web view that mClientsPages knows,
// either from NoteClientsPage or from an open over a page that was there already.
bool VexaInterfaceImplV2::IsClientsOwn(const AppPage& page, const Text& webviewId) const {
  return page.IsNobodys() && mClientsPages.contains(webviewId);
}

// Passes a message of the client's own page on to the core. False means that it was not taken: an
// app's page is shown, the web view is gone or the core has refused the call.
bool VexaInterfaceImplV2::HandleNonAppWebMessage(const Text& webviewId, const Text& message, VExaRunningEnv env) {
  ModuleLock::Hold hold;
  Log(kLogInfo, "HandleNonAppWebMessage") << ", webviewGuid:" << webviewId << ", message:" << LengthForLog(message)
                                          << ", runningEnv:" << env;
  Text url;
  // Should an app's page be speaking for the first time, it is the shown one from now on.
  if (const auto instance = GetAppCommonInst(webviewId)) instance->SpeakingPage(url);
  if (!ShowsClientsOwnPage(webviewId)) {
    Log(kLogInfo, "HandleNonAppWebMessage") << ", app inst exist";
    return false;
  }
  const HostPtr<ITolvaWebView> webview = GetTolvaWebViewById(webviewId);
  if (!webview) return false;
  url = webview.Call(&ITolvaWebView::GetUrl);
  NoteClientsPage(webviewId, url);  // first: what waits for the page comes with its "config"
  const Text requestId = Kor::KorGUID().ToText();
  if (!CallFromPage({{}, url, message, {}, webviewId, env}, RequestType::JsCall, requestId)) return false;
  Log(kLogInfo, "HandleNonAppWebMessage") << ", jsReqId:" << requestId;
  return true;
}

// Keeps the latest address of the client's page. insert_or_assign reports true only for a new
// entry, so the facade adds itself as a listener the first time and later just replaces the
// address.
void VexaInterfaceImplV2::NoteClientsPage(const Text& webviewId, const Text& url) {
  const HostPtr<ITolvaWebView> webview = GetTolvaWebViewById(webviewId);
  if (webview && mClientsPages.insert_or_assign(webviewId, url).second)
    webview.Call(&ITolvaWebView::AddWebViewInstSink, this);
}

bool VexaInterfaceImplV2::JsSdkCall(const JsSdkCallParam& call, Text& requestId) {
  ModuleLock::Hold hold;
  if (call.appId.IsEmpty() || call.webviewId.IsEmpty()) return false;
  const Text webviewId = call.webviewId, id = Kor::KorGUID().ToText();
  // The app may stand in a frame of the client's page.
  if (ShowsClientsOwnPage(webviewId))
    NoteClientsPage(webviewId, GetTolvaWebViewById(webviewId).Call(&ITolvaWebView::GetUrl));
  // Recorded before the call, for an answer that comes during it. When the core refuses,
  // ForgetJsCall removes this entry together with the request.
  mBridgeCallAppIds[id] = call.appId;
  if (!CallFromPage(call, RequestType::BridgeJsCall, id)) return false;
  // The caller's id is written only after the core has accepted the call, so after a failure it
  // holds what it held before.
  requestId = id;
  return true;
}

// --- what the core answers for the host

bool VexaInterfaceImplV2::ExtractVexaMtgParam(const std::map<Text, Text>& params, int32_t linkKind) {
  ModuleLock::Hold hold;
  // The core answers with a number, and anything but 0 counts as a yes.
  return Core()->ExtractVexaMtgParam(params, linkKind) != 0;
}

void VexaInterfaceImplV2::OnGetMyMeetingUserToken(const Text& token, int32_t result, uint32_t tokenRequestNumber) {
  ModuleLock::Hold hold;
  Core()->OnGetMyMeetingUserToken(token, result, tokenRequestNumber);
}

// The list may be empty, as when the adapter found no usable path; it is passed on all the same.
void VexaInterfaceImplV2::OnFileSelected(const Text& jsCallId, const std::vector<SelectedFileInfo>& files) {
  ModuleLock::Hold hold;
  Core()->OnFileSelected(jsCallId, files);
}

void VexaInterfaceImplV2::GetSelectedFilesByIds(const std::set<Text>& fileIds, std::map<Text, SelectedFileInfo>& files) {
  ModuleLock::Hold hold;
  Core()->GetSelectedFilesByIds(fileIds, files);
}

bool VexaInterfaceImplV2::IsUrlAllowedWithoutOWASP(const Text& appId, VExaRunningEnv env, const Text& url) {
  ModuleLock::Hold hold;
  return Core()->IsUrlAllowedWithoutOWASP(appId, env, url);
}

// Unlike the check above this one names no running environment, so the answer rests on the app and
// the address alone.
bool VexaInterfaceImplV2::CheckUrlByAllowedDomains(const Text& appId, const Text& url) {
  ModuleLock::Hold hold;
  return Core()->IsUrlAllowedForApp(appId, url);
}

// The app id alone would not do, since the same app can be open in several web views and
// environments.
void VexaInterfaceImplV2::RemoveRunningAppInfo(const Text& appId, const Text& webviewId, VExaRunningEnv env) {
  ModuleLock::Hold hold;
  Core()->RemoveRunningAppInfo(appId, webviewId, env);
}

}  // namespace quol_apps
