// The running apps, and what is decided before a call of theirs runs or an event goes out to them.
#include "vExa/core/ConstantTables.h"
#include "vExa/core/Log.h"
#include "vExa/core/ModuleParts.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/hosting/VexaInterfaceImplV2.h"
#include "vExa/jssdk/JsError.h"
#include "vExa/jssdk/QuolAppJsSdkHandler.h"
#include "vExa/meeting/IConfAppDelegate.h"
#include "vExa/services/IPtAppDelegate.h"
#include "vExa/services/VexaServiceHelper.h"
#include "vExa/webservice/QuolAppWebService.h"

namespace quol_apps {

VexaRunningAppInfo VexaInterfaceImpl::GetRunningAppInfo(const Text& appId, const Text& webviewId, VExaRunningEnv env) const {
  const VexaRunningAppInfo* app = mRunningApps.Find({appId, env, webviewId});
  return app ? *app : VexaRunningAppInfo();
}

void VexaInterfaceImpl::UpdateRunningAppInfo(const Text& appId, const Text& webviewId, VExaRunningEnv env,
                                             const VexaRunningAppInfo& record) {
  mRunningApps.Update({appId, env, webviewId}, record);
}

void VexaInterfaceImpl::RemoveRunningAppInfo(const Text& appId, const Text& webviewId, VExaRunningEnv env) {
  mRunningApps.Remove({appId, env, webviewId});
  mLivePages.End(appId, webviewId, env);
  DropWhatWaitsForGonePages();
}

// The page ends, or gives way to another app's, which must not hear what is still under way for this one.
void VexaInterfaceImpl::RemoveRunningAppsByWebviewId(const Text& webviewId) {
  mRunningApps.RemoveByWebviewId(webviewId);
  mLivePages.EndAllIn(webviewId);
  DropAwaitedEvents(webviewId);
  DropWhatWaitsForGonePages();
}

// Their events, and their calls that wait for the user. The other calls go on, as far as they can without a page.
void VexaInterfaceImpl::DropWhatWaitsForGonePages() {
  mPendingEvents.TakeIf([&](const J2CAPIInfo& event) { return IsGone(event.Page()); });
  if (mParts.jsSdkHandler) mParts.jsSdkHandler->EndPromptsOfGonePages();
}

void VexaInterfaceImpl::ClearMeetingRunningApps() { mRunningApps.ClearMeeting(mKeptAppId); }

int32_t VexaInterfaceImpl::CheckApiPermission(const Text& appId, const Text& webviewId, VExaRunningEnv env,
                                              const Text& name) const {
  const VexaRunningAppInfo* app = mRunningApps.Find({appId, env, webviewId});
  return app && IsNameInApiList(name, app->apiList) ? JsError::Ok : JsError::NotPermitted;
}

JsApiControl::Answer VexaInterfaceImpl::CheckJsCallVerifyCache(const Text& appId, const Text& webviewId, VExaRunningEnv env,
                                                               const Text& name) {
  JsApiControl* verdict = mRunningApps.FindCallVerdict({appId, env, webviewId}, name);
  return verdict ? verdict->Use(Kor::Time::Now(), JsApiControl::kCalls) : JsApiControl::Answer::AskAgain;
}

bool VexaInterfaceImpl::IsJsCallVerifyNeeded(const J2CAPIInfo& record, bool isEvent, int32_t& kind) const {
  kind = VexaJsApiEntry::kUsable;
  if (record.funcName == "composeCard") return true;
  if (record.appId.IsEmpty()) return false;
  const bool isAtHome = IsAtOwnAddress(record);  // anywhere else the marketplace decides about each call and event
  if (mDataCache && isAtHome) {
    if (mDataCache->IsLabAppEnabled(record.appId, record.runningEnv)) return false;
    if (mDataCache->IsLocalResourceAppAllowedJsApi(record, isEvent)) return false;
    const VexaAppFeatureInfo* features = mDataCache->mAppFeatures.Find(record.appId, record.runningEnv);
    if (features && (features->featureOption & kSkipApiCheck)) return false;
  }
  const VexaRunningAppInfo* app = mRunningApps.Find({record.appId, record.runningEnv, record.webviewId});
  if (!app) return true;
  auto entry = app->apiList.find(isEvent ? record.eventName : record.funcName);
  if (entry == app->apiList.end()) return true;
  kind = entry->second.kind;
  const bool isUnchecked = isAtHome && (entry->second.skipCheck || (app->featureOptions & kSkipApiCheck));
  return kind == VexaJsApiEntry::kUsable && !isUnchecked;
}

bool VexaInterfaceImpl::IsAtOwnAddress(const JsApiCallInfo& call) {
  return VexaInterfaceImplV2::GetInstance().IsAtOwnAddress(call.appId, call.webviewId, call.curUrl);
}

Text VexaInterfaceImpl::VerdictPlaceOf(const Text& appId, const Text& webviewId, const Text& url) {
  if (VexaInterfaceImplV2::GetInstance().IsAtOwnAddress(appId, webviewId, url)) return {};
  return "@" + VexaUtil::OriginOf(url);
}

Text VexaInterfaceImpl::VerdictNameOf(const J2CAPIInfo& call) {
  const Text& name = call.funcName.IsEmpty() ? ConfiguredNameOf(call.eventName) : call.funcName;
  return name + VerdictPlaceOf(call.appId, call.webviewId, call.curUrl);
}

bool VexaInterfaceImpl::IsAppConnectedAfterMeeting(const Text& appId, VExaRunningEnv env, Text& webviewId) const {
  VexaConnectStatus connection;
  if (!mDataCache || !mDataCache->GetConnectedAppStatus(kMainClientEnv, appId, connection)) return false;
  if (connection.state != VexaConnectStatus::kConnected || connection.targetId.IsEmpty()) return false;
  if (env == kMeetingEnv) {
    if (mConfAppDelegate && ConfStatus::HasBegun(mConfAppDelegate->GetConfStatus())) return false;
  } else {
    // The meeting's page may have moved to the main client. Elsewhere only the connected page itself counts.
    const bool mayBeConnected = env == kMainClientEnv || webviewId == connection.targetId;
    if (!mayBeConnected || !mPtAppDelegate) return false;
    if (mPtAppDelegate->GetMeetingState() != PtMeetingState::kNoMeeting) return false;
  }
  const bool hasOwnConfig = env == kMainClientEnv && mRunningApps.Find({appId, env, webviewId});
  if (!hasOwnConfig) webviewId = connection.targetId;
  return true;
}

VexaInterfaceImpl::CheckScope VexaInterfaceImpl::ScopeOf(const Text& appId, VExaRunningEnv env,
                                                         const Text& webviewId) const {
  CheckScope scope{env, webviewId, false};
  scope.connected = IsAppConnectedAfterMeeting(appId, env, scope.webviewId);
  if (scope.connected) scope.env = VexaServiceHelper::EnvOfPage(appId, scope.webviewId, kMainClientEnv);
  return scope;
}

int32_t VexaInterfaceImpl::VerifyWithMarketplace(const J2CAPIInfo& record, const CheckScope& scope, const Text& name,
                                                 const Text& requestId) {
  if (!mWebServiceFacade) return JsError::Failed;
  return mWebServiceFacade->GetAccessor()->VerifyJsCall(record.appId, scope.env, record.curUrl, name, record.params,
                                                        record.jsCallId, requestId);
}

bool IsConfInBreakoutRoom() {
  IConfAppDelegate* meeting = Meeting();
  return meeting && meeting->IsInBreakoutRoom();
}

Text GetMyBreakoutRoomUUID() {
  IConfAppDelegate* meeting = Meeting();
  return meeting && meeting->IsInBreakoutRoom() ? meeting->GetMainMeetingUUID() : Text();
}

bool IsInRoomOfItsOwn(IConfAppDelegate& meeting) {
  return meeting.IsInBreakoutRoom() || meeting.IsMultiConfStateThree() || meeting.IsMeetingKindThree() ||
         meeting.IsInNewBreakoutRoom();
}

}  // namespace quol_apps
