/*
 * Keeps what meeting calls leave waiting, until it is taken, times out or is cleaned up. The
 * spotlight timer and the invitation timers all report to OnTimer, which tells them apart by their
 * ids. Waiting spotlight calls are answered with a failure, whereas an expired invitation is
 * closed and reported through the UI sink. Collaboration wishes are handed over only once their
 * call is no longer undecided.
 */
#include "vExa/jssdk/MeetingJsSdkHandler.h"

#include <algorithm>
#include <utility>

#include "vExa/core/Log.h"
#include "vExa/core/VexaInterfaceImpl.h"
#include "vExa/jssdk/QuolAppJsSdkHandler.h"
#include "vExa/services/IVexaServiceUISink.h"
#include "vExa/webservice/QuolAppWebService.h"

namespace quol_apps {
namespace {

constexpr unsigned kInvitationTimeout = 120000;  // ms
constexpr size_t kMostThumbnails = 10;           // of one app; the latest may still be on their way into the chat

}  // namespace

MeetingJsSdkHandler::~MeetingJsSdkHandler() {
  mSpotlightRequests.clear();  // the core is going, and carries no answer any more
  Cleanup();
}

void MeetingJsSdkHandler::Cleanup() {
  if (VexaWebApiAccessor* accessor = QuolAppWebService::GetInstance()->GetAccessor())
    accessor->ClearPendingRequests(/*meetingOnly=*/true);
  ClearPendingSpotlightRequests();
  mCollaborateWishes.clear();
  mInvitationTimers.clear();
  mInvitationThumbnails.clear();
}

void MeetingJsSdkHandler::OnTimer(uint64_t, uint64_t, void* timer, uint64_t) {
  if (timer == mSpotlightTimer.Id()) return ClearPendingSpotlightRequests();

  auto expired = std::find_if(mInvitationTimers.begin(), mInvitationTimers.end(),
                              [&](const auto& entry) { return entry.second.Id() == timer; });
  if (expired == mInvitationTimers.end()) return;
  // Copied before the erase, which destroys the key that both sink calls still need.
  const Text appId = expired->first;
  mInvitationTimers.erase(expired);
  QuolAppJsSdkHandler* sdk = GetQuolAppJsSdkHandler();
  HostPtr<IVexaServiceUISink> sink = sdk ? sdk->GetVexaServiceUISink(kMeetingEnv) : nullptr;
  sink.Call(&IVexaServiceUISink::CloseCollaborateRequest, Text(), appId, 0);
  sink.Call(&IVexaServiceUISink::OnCollaborateRequestTimeout, appId);
}

void MeetingJsSdkHandler::ClearPendingSpotlightRequests() {
  mSpotlightTimer.Stop();
  // The queue is emptied before the first answer goes out, so a delivery that leads back into this
  // handler neither disturbs the loop nor answers a request twice.
  for (const PendingSpotlightRequest& request : std::exchange(mSpotlightRequests, {}))
    DeliverJsSdkCallResult(request.requestId, JsError::Failed);
}

CollaborateRequest MeetingJsSdkHandler::TakeCollaborateRequest(const Text& appId) {
  mInvitationTimers.erase(appId);
  CollaborateRequest taken;
  const QuolAppJsSdkHandler* sdk = GetQuolAppJsSdkHandler();
  // An undecided call keeps its wishes. If several others of the app match, all are removed and
  // the last in the queue wins; if none does, the defaults are returned.
  std::erase_if(mCollaborateWishes, [&](const CollaborateWishes& wishes) {
    if (wishes.appId != appId || (sdk && sdk->IsUndecided(wishes.requestId))) return false;
    taken = wishes.request;
    return true;
  });
  return taken;
}

void MeetingJsSdkHandler::AddCollaborateInvitationTimer(const Text& appId) {
  // A running timer is left alone, so a second invitation of the app does not prolong the first
  // one's time.
  auto [timer, isNew] = mInvitationTimers.try_emplace(appId);
  if (isNew) timer->second.Start(kInvitationTimeout, this);
}

void MeetingJsSdkHandler::RemoveCollaborateInvitationTimer(const Text& appId) { mInvitationTimers.erase(appId); }

bool MeetingJsSdkHandler::HasCollaborateInvitationTimer(const Text& appId) const {
  return mInvitationTimers.count(appId) != 0;
}

void MeetingJsSdkHandler::AddInvitationThumbnail(const Text& appId, TempFilePtr picture) {
  std::deque<TempFilePtr>& pictures = mInvitationThumbnails[appId];
  pictures.push_back(std::move(picture));
  // An eleventh picture of an app pushes out its oldest, so ten remain.
  if (pictures.size() > kMostThumbnails) pictures.pop_front();
}

Answered RefuseCall(ApiCall& call, const char* method, int32_t code, const char* reason, std::source_location from) {
  Log(kLogFailure, method, from) << reason << ", errType = " << code;
  return call.Fail(code);
}

}  // namespace quol_apps
