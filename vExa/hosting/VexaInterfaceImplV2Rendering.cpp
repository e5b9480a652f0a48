// Rendering contexts: apps that draw into the meeting's picture. For "camera" the app runs in an off-screen web view whose
// frames go to the meeting in shared memory; everything else the client's user interface draws itself.
#include "platform/Guid.h"
#include "vExa/core/Log.h"
#include "vExa/core/ModuleParts.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/hosting/VexaInterfaceImplV2.h"
#include "vExa/hosting/WebViews.h"
#include "vExa/jssdk/JsError.h"
#include "vExa/meeting/IConfAppDelegate.h"
#include "vExa/services/IVexaServiceUISink.h"
#include "vExa/services/VexaServiceHelper.h"

namespace quol_apps {
namespace {

constexpr int32_t kNoOffScreenWebViews = 30;

bool IsCamera(const Text& view) { return view == "camera"; }

// The web view's own report of its creation is no help: it may come before anybody listens to that web view.
void AnnounceRenderedApp(const Text& appId, const Text& renderingWebviewId, VExaRunningEnv env) {
  Core()->PostTask([=] {
    VexaServiceHelper* helper = Cache()->GetServiceHelperByEnv(env);
    if (helper && VexaInterfaceImplV2::GetInstance().IsRenderingWebView(renderingWebviewId))
      helper->TriggerJsEventOnRenderedAppOpened(appId, renderingWebviewId, false);
  });
}

// The camera's answer is there at once.
bool Answer(bool done, int32_t& code) {
  if (done) code = JsError::Ok;
  return true;
}

// The client's user interface answers later; without one the preset failure stands.
template <class Operation, class... A>
bool LeaveToHost(HostPtr<IVexaServiceUISink> host, Operation operation, const A&... arguments) {
  if (!host) return true;
  host.Call(operation, arguments...);
  return false;
}

uint32_t UserIdOf(const Text& participant) { return std::strtoul(participant.c_str(), nullptr, 0); }

Rect64 PlaceOf(int32_t x, int32_t y, int32_t width, int32_t height) {
  return {x, y, int64_t{x} + width, int64_t{y} + height};
}

}  // namespace

HostPtr<IVexaServiceUISink> VexaInterfaceImplV2::GetRenderingContextHandler(VExaRunningEnv env) const {
  return Cache()->GetServiceUISink(env);
}

Text VexaInterfaceImplV2::GetRenderingWebviewId(const Text& appWebviewId) const {
  const auto found = mRenderingContexts.find(appWebviewId);
  return found == mRenderingContexts.end() ? Text() : found->second;
}

Text VexaInterfaceImplV2::GetLayersCefWebviewId(const Text& webviewId) const {
  if (webviewId.IsEmpty()) return {};
  for (const auto& [appWebviewId, renderingWebviewId] : mRenderingContexts)
    if (appWebviewId == webviewId || renderingWebviewId == webviewId) return renderingWebviewId;
  return {};
}

bool VexaInterfaceImplV2::IsRenderingWebView(const Text& webviewId) const {
  return !webviewId.IsEmpty() &&
         std::ranges::any_of(mRenderingContexts, [&](const auto& context) { return context.second == webviewId; });
}

void VexaInterfaceImplV2::ClearRenderingContext(Text appWebviewId) {
  const Text renderingWebviewId = GetRenderingWebviewId(appWebviewId);
  mRenderingContexts.erase(appWebviewId);
  mVideoSender.reset();
  Cache()->RemoveAppsRenderedFrom(appWebviewId);

  if (IConfAppDelegate* meeting = Meeting()) meeting->StopRenderingContextForControllerMode();
  const HostPtr<ITolvaWebView> webview = GetTolvaWebViewById(renderingWebviewId);
  if (webview)
    HostPtr(Kor::GetTolvaWebViewPrivService()).Call(&ITolvaWebViewPrivService::CloseChildTolvaWebView, webview.Get(), 1, 1);
  GetRenderingContextHandler(kMeetingEnv).Call(&IVexaServiceUISink::NotifyVirtualBackgroundChange, kStateRenderingContext);
}

bool VexaInterfaceImplV2::EndRenderingContextOfRenderingWebView(const Text& webviewId) {
  const auto found = std::ranges::find_if(
      mRenderingContexts, [&](const auto& context) { return context.first == webviewId || context.second == webviewId; });
  if (found == mRenderingContexts.end()) return false;
  ClearRenderingContext(found->first);
  return true;
}

void VexaInterfaceImplV2::ClearAllRenderingContexts() {
  const std::map<Text, Text> contexts = mRenderingContexts;
  for (const auto& [appWebviewId, renderingWebviewId] : contexts)
    if (!renderingWebviewId.IsEmpty()) ClearRenderingContext(appWebviewId);
}

bool VexaInterfaceImplV2::OnJ2cRunRenderingContextForControllerMode(const Text& requestId, const J2CAPIInfo& call,
                                                                    const Text& view, int32_t cutout,
                                                                    const Text& parentWebviewId, VExaRunningEnv env,
                                                                    bool hiRes, bool is1080p, int32_t frameRate,
                                                                    int32_t& code) {
  code = JsError::Failed;
  const auto leaveToHost = [&] {
    return LeaveToHost(GetRenderingContextHandler(env), &IVexaServiceUISink::RunRenderingContext, requestId, call, view,
                       cutout, parentWebviewId);
  };
  if (!IsCamera(view)) return leaveToHost();

  if (IConfAppDelegate* meeting = Meeting()) meeting->RunRenderingContextForControllerMode(hiRes);
  TolvaChildWebViewResult child;
  child.webviewId = GetRenderingWebviewId(parentWebviewId);
  if (!GetTolvaWebViewById(child.webviewId)) child = CreateRenderingWebview(parentWebviewId, is1080p, frameRate);
  Log(kLogInfo, "OnJ2cRunRenderingContextForControllerMode")
      << " cef webviewId:" << child.webviewId << ", parent webviewId:" << parentWebviewId
      << ", errorCode:" << child.errorCode;
  if (child.errorCode == kNoOffScreenWebViews) return leaveToHost();
  if (child.errorCode != 0 || child.webviewId.IsEmpty()) return true;

  // The off-screen page may ask what it is as soon as it opens.
  Cache()->mRenderedApps[call.appId] = {parentWebviewId, child.webviewId, RenderingMode::Camera,
                                        static_cast<uint32_t>(cutout)};
  const bool opens = OpenApp(child.webviewId, OpenAppParam(call.appId, kOpenByHost, env), nullptr);
  // Either page may have ended during the calls out.
  if (!opens || !IsRenderingWebView(child.webviewId) || Core()->IsGone(call.Page())) {
    Log(kLogInfo, "OnJ2cRunRenderingContextForControllerMode") << " not started, opens:" << opens;
    ClearRenderingContext(parentWebviewId);
    return true;
  }

  if (IConfAppDelegate* meeting = Meeting()) meeting->StartControllerModeRendering();
  AnnounceRenderedApp(call.appId, child.webviewId, env);
  GetRenderingContextHandler(env).Call(&IVexaServiceUISink::NotifyVirtualBackgroundChange, kStateRenderingContext);
  return Answer(true, code);
}

TolvaChildWebViewResult VexaInterfaceImplV2::CreateRenderingWebview(const Text& parentWebviewId, bool is1080p,
                                                                    int32_t frameRate) {
  TolvaChildWebViewResult child;
  const HostPtr<ITolvaWebViewPrivService> service = Kor::GetTolvaWebViewPrivService();
  if (!service) return child;
  if (!mVideoSender) {
    mVideoSender = std::make_shared<VideoTransferSender>("video_buffer_shmem");
    mVideoSender->InitSharedMemoryBuffers();
  }
  TolvaChildWebViewParam param;
  param.parentWebviewId = parentWebviewId;
  param.frameRate = std::max(frameRate, 0);
  param.is1080p = is1080p;
  service.Call(&ITolvaWebViewPrivService::CreateChildTolvaWebView, param, child, param.frameRate);
  if (!child.webviewId.IsEmpty()) mRenderingContexts[parentWebviewId] = child.webviewId;
  return child;
}

bool VexaInterfaceImplV2::OnJ2cClearRenderingContext(const Text& requestId, const J2CAPIInfo& call, const Text& view,
                                                     const Text& webviewId, VExaRunningEnv env, int32_t& code) {
  code = JsError::Failed;
  if (IsCamera(view)) {
    const bool hasEnded = EndRenderingContextOfRenderingWebView(webviewId);
    Log(kLogInfo, "OnJ2cClearRenderingContext") << ", bNewLayersCefWebview:" << hasEnded;
    if (hasEnded) return Answer(true, code);
  }
  return LeaveToHost(GetRenderingContextHandler(env), &IVexaServiceUISink::CloseRenderingContext, requestId, call, view,
                     webviewId);
}

bool VexaInterfaceImplV2::OnJ2cDrawImage(const Text& requestId, const J2CAPIInfo& call, const Rect64& rect, int32_t zIndex,
                                         const VexaImageParas& image, const Text& view, Text& imageId, int32_t& code) {
  code = JsError::Failed;
  const HostPtr<IVexaServiceUISink> host = GetRenderingContextHandler(call.runningEnv);
  if (!IsCamera(view))
    return LeaveToHost(host, &IVexaServiceUISink::DrawImage, requestId, call, rect, zIndex, image, view, call.webviewId);
  CameraImageDescriptor descriptor{};
  if (!host.Call(&IVexaServiceUISink::PrepareCameraImage, rect, image, descriptor)) return true;
  imageId = Kor::KorGUID().ToText();
  IConfAppDelegate* meeting = Meeting();
  return Answer(meeting && meeting->DrawImage(descriptor, sizeof(descriptor), zIndex, imageId), code);
}

bool VexaInterfaceImplV2::OnJ2cClearImage(const Text& requestId, const J2CAPIInfo& call, const Text& imageId,
                                          const Text& view, int32_t& code) {
  code = JsError::Failed;
  if (!IsCamera(view))
    return LeaveToHost(GetRenderingContextHandler(call.runningEnv), &IVexaServiceUISink::ClearImage, requestId, call,
                       imageId, view, call.webviewId);
  IConfAppDelegate* meeting = Meeting();
  return Answer(meeting && meeting->ClearImage(imageId), code);
}

bool VexaInterfaceImplV2::OnJ2cDrawParticipant(const Text& requestId, const J2CAPIInfo& call,
                                               const ParticipantDrawRecord& participant, const Text& view, int32_t& code) {
  code = JsError::Failed;
  if (!IsCamera(view))
    return LeaveToHost(GetRenderingContextHandler(call.runningEnv), &IVexaServiceUISink::DrawParticipant, requestId, call,
                       participant, view, call.webviewId);
  IConfAppDelegate* meeting = Meeting();
  const Rect64 place = PlaceOf(participant.x, participant.y, participant.width, participant.height);
  return Answer(meeting && meeting->DrawParticipant(UserIdOf(participant.participant), participant.zIndex,
                                                    participant.cameraModeMirroring, place),
                code);
}

bool VexaInterfaceImplV2::OnJ2cClearParticipant(const Text& requestId, const J2CAPIInfo& call,
                                                const ParticipantDrawRecord& participant, const Text& view, int32_t& code) {
  code = JsError::Failed;
  if (!IsCamera(view))
    return LeaveToHost(GetRenderingContextHandler(call.runningEnv), &IVexaServiceUISink::ClearParticipant, requestId, call,
                       participant, view, call.webviewId);
  IConfAppDelegate* meeting = Meeting();
  return Answer(meeting && meeting->ClearParticipant(UserIdOf(participant.participant)), code);
}

bool VexaInterfaceImplV2::OnJ2cDrawWebView(const Text& requestId, const J2CAPIInfo& call, const WebViewDrawRecord& webview,
                                           int32_t& code) {
  code = JsError::Failed;
  const Text renderingWebviewId = GetLayersCefWebviewId(call.webviewId);
  if (renderingWebviewId.IsEmpty())
    return LeaveToHost(GetRenderingContextHandler(call.runningEnv), &IVexaServiceUISink::DrawWebView, requestId, call,
                       webview.webviewId, Text("camera"));
  IConfAppDelegate* meeting = Meeting();
  const Rect64 place = PlaceOf(webview.x, webview.y, webview.width, webview.height);
  if (!meeting || !meeting->DrawWebView(webview.zIndex, place)) return true;
  constexpr int32_t kPaintNow = 1002;
  GetTolvaWebViewById(renderingWebviewId).Call(&ITolvaWebView::SendCommand, kPaintNow, Text());
  return Answer(true, code);
}

}  // namespace quol_apps
