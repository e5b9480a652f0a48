#include "vExa/jssdk/MeetingJsSdkHandler.h"

#include <algorithm>
#include <utility>

#include "vExa/core/Log.h"
#include "vExa/core/VexaInterfaceImpl.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/jssdk/QuolAppJsSdkHandler.h"
#include "vExa/services/IVexaServiceUISink.h"
#include "vExa/webservice/QuolAppWebService.h"

namespace quol_apps {
namespace {

constexpr unsigned kInvitationTimeout = 120000;  // ms

}  // namespace

MeetingJsSdkHandler::~MeetingJsSdkHandler() {
  mSpotlightRequests.clear();  // the core is going, and carries no answer any more
  Cleanup();
}

void MeetingJsSdkHandler::Cleanup() {
  if (VexaWebApiAccessor* accessor = QuolAppWebService::GetInstance()->GetAccessor())
    accessor->ClearPendingRequests(/*meetingOnly=*/true);
  ClearPendingSpotlightRequests();
  mCollaborateRequests.clear();
  mInvitationTimers.clear();
  for (const Text& path : std::exchange(mInvitationThumbnails, {})) RemoveFile(path);
}

void MeetingJsSdkHandler::OnTimer(uint64_t, uint64_t, void* timer, uint64_t) {
  if (timer == mSpotlightTimer.Id()) return ClearPendingSpotlightRequests();

  auto expired = std::find_if(mInvitationTimers.begin(), mInvitationTimers.end(),
                              [&](const auto& entry) { return entry.second.Id() == timer; });
  if (expired == mInvitationTimers.end()) return;
  const Text appId = expired->first;
  mInvitationTimers.erase(expired);
  QuolAppJsSdkHandler* sdk = GetQuolAppJsSdkHandler();
  HostPtr<IVexaServiceUISink> sink = sdk ? sdk->GetVexaServiceUISink(kMeetingEnv) : nullptr;
  sink.Call(&IVexaServiceUISink::CloseCollaborateRequest, Text(), appId, 0);
  sink.Call(&IVexaServiceUISink::OnCollaborateRequestTimeout, appId);
}

void MeetingJsSdkHandler::ClearPendingSpotlightRequests() {
  mSpotlightTimer.Stop();
  for (const PendingSpotlightRequest& request : std::exchange(mSpotlightRequests, {}))
    DeliverJsSdkCallResult(request.requestId, JsError::Failed);
}

void MeetingJsSdkHandler::SetCollaborateRequest(const Text& appId, const CollaborateRequest& request) {
  mCollaborateRequests[appId] = request;
}

CollaborateRequest MeetingJsSdkHandler::TakeCollaborateRequest(const Text& appId) {
  auto waiting = mCollaborateRequests.extract(appId);
  return waiting ? std::move(waiting.mapped()) : CollaborateRequest();
}

void MeetingJsSdkHandler::AddCollaborateInvitationTimer(const Text& appId) {
  auto [timer, isNew] = mInvitationTimers.try_emplace(appId);
  if (isNew) timer->second.Start(kInvitationTimeout, this);
}

void MeetingJsSdkHandler::RemoveCollaborateInvitationTimer(const Text& appId) { mInvitationTimers.erase(appId); }

bool MeetingJsSdkHandler::HasCollaborateInvitationTimer(const Text& appId) const {
  return mInvitationTimers.count(appId) != 0;
}

int RefuseCall(ApiCall& call, const char* method, int32_t code, const char* reason, std::source_location from) {
  Log(kLogFailure, method, from) << reason << ", errType = " << code;
  return call.Fail(code);
}

}  // namespace quol_apps
