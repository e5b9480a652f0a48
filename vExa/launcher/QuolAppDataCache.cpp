/*
 * Stores what is known per app and running environment, and drops it in groups when a user, a
 * meeting or its pages end. Lookups mostly hand out copies or empty values, so callers need not
 * tell a missing entry from an empty one. Records of opens are shared pointers instead, and serial
 * numbers show when such a record has outlived its user or meeting. Some methods call the host in
 * between; they look up or compare again afterwards, because the stored state may have changed
 * meanwhile.
 */
#include "vExa/launcher/QuolAppDataCache.h"

#include <algorithm>

#include "vExa/core/EndRecord.h"
#include "vExa/core/Log.h"
#include "vExa/core/ModuleParts.h"
#include "vExa/hosting/VexaInterfaceImplV2.h"
#include "vExa/jssdk/ApiRecords.h"
#include "vExa/services/IVexaServiceUISink.h"
#include "vExa/services/VexaServiceHelper.h"

namespace quol_apps {
namespace {

constexpr size_t kDeliveredImages = 100;

bool IsOfMeeting(const VexaAppEnvKey& key) { return key.isMeetingEnv; }
bool IsNotOfMeeting(const VexaAppEnvKey& key) { return !key.isMeetingEnv; }

// A record that is over reads like a missing one. The empty record made here is not stored
// anywhere, so changes to it are lost.
OpenDataPtr OrEmpty(const OpenDataPtr& data) { return data && !data->IsOver() ? data : std::make_shared<OpenData>(); }

}  // namespace

// The marketplace's `expiry` goes before the token's own time whenever it is set. The comparison
// is strict: a token that ends in exactly 180 seconds is refused, one that ends in 181 is
// accepted. A token with neither time is refused, too.
bool IsAppTokenValid(const VexaAppTokenInfo& info) {
  constexpr auto kLeast = Kor::TimeDelta::FromSeconds(180);
  const Kor::Time end = info.expiry.IsZero() ? info.expireTime : info.expiry;
  return !info.token.IsEmpty() && !end.IsZero() && end > Kor::Time::Now() + kLeast;
}

QuolAppDataCache* QuolAppDataCache::GetInstance() {
  ModuleLock::Expect();
  static auto* cache = new QuolAppDataCache;  // lives as long as the process
  return cache;
}

// A launcher app in an environment without a launcher token of its own shares the main client's
// entry. Reading and storing both go through here, so that they meet at the same key.
VExaRunningEnv QuolAppDataCache::EnvOfToken(const Text& appId, VExaRunningEnv env) const {
  return !HasOwnLauncherToken(env) && IsKnownLauncherApp(appId, env) ? kMainClientEnv : env;
}

bool QuolAppDataCache::GetCachedVexaToken(const Text& appId, VExaRunningEnv env, Text& token) const {
  env = EnvOfToken(appId, env);
  const VexaAppTokenInfo* info = mAppTokens.Find(appId, env);
  // The text is copied out even when the token is no longer good, so a caller has to go by the
  // return value.
  if (info) token = info->token;
  if (info && IsAppTokenValid(*info)) return true;
  Log(kLogInfo, "GetCachedVexaToken") << ", appId:" << appId << ", runningEnv:" << env << "appToken:" << kMasked;
  return false;
}

void QuolAppDataCache::SetCachedVexaToken(const Text& appId, const VexaAppTokenInfo& info, VExaRunningEnv env) {
  // The serial is taken before the client is asked and compared afterwards. If the user has
  // changed in between, the token is dropped and not stored for the next one.
  const uint64_t user = VexaInterfaceImpl::UserSerial();
  env = EnvOfToken(appId, env);  // asks the client
  if (IsAppTokenValid(info) && user == VexaInterfaceImpl::UserSerial()) mAppTokens.Set(appId, env, info);
}

void QuolAppDataCache::RemoveCachedVexaToken(const Text& appId, VExaRunningEnv env) { mAppTokens.Erase(appId, env); }

void QuolAppDataCache::ClearMeetingEnvTokens() {
  mMeetingTokenSerial = ModuleLock::NewSerial();
  mAppTokens.EraseIf(IsOfMeeting);
}

uint32_t QuolAppDataCache::IsPushAppEnabled(const Text& appId, VExaRunningEnv env) const {
  return mAppFeatures.Get(appId, env).enablePushApp;
}

bool QuolAppDataCache::HasCollaborateFeatureOption2(const Text& appId, VExaRunningEnv env) const {
  return (mAppFeatures.Get(appId, env).collaborateFeatureOption & kCollaborateOption2) != 0;
}

Text QuolAppDataCache::GetLaunchTrackingId(const Text& appId, VExaRunningEnv env) const {
  return appId.IsEmpty() ? Text() : mLaunchTrackingIds.Get(appId, env);
}

void QuolAppDataCache::SetShareLink(VExaRunningEnv env, const Text& appId, const Text& link) {
  mShareLinks.Set(appId, env, link);
}

OpenDataPtr QuolAppDataCache::GetOpenData(const Text& appId, VExaRunningEnv env, const Text& webviewId) const {
  const auto instance = VexaInterfaceImplV2::GetInstance().GetAppCommonInst(webviewId);
  if (!instance) return GetLatestOpen(appId, env);
  // A web view with an instance does not fall back to the latest open: when its page belongs to
  // another app, the answer is an empty record.
  const auto page = instance->ShownPage();
  return OrEmpty(page->AppId() == appId ? page->Context().openData : nullptr);
}

OpenDataPtr QuolAppDataCache::GetLatestOpen(const Text& appId, VExaRunningEnv env) const {
  return OrEmpty(mLatestOpens.Get(appId, env));
}

// An open that has failed leaves the record as it was. One whose app has to be installed first is taken up again after that.
void QuolAppDataCache::SetLatestOpen(VExaRunningEnv env, const VexaContext& context, bool isTaken, bool isGivenUp) {
  if (!context.openData) return;
  // Without a page and without an address to install from, the open counts as failed.
  if (isGivenUp || (!context.HasPage() && context.installUrl.IsEmpty())) return;
  // Only a refresh is merged with the former record; any other open replaces it. The result is
  // copied once more because RefreshedOpenData may return the context's own record, and the reset
  // below must not take the configuration away from the page that shares it.
  const auto latest = std::make_shared<OpenData>(*RefreshedOpenData(
      IsContextRefresh(context.openPurpose) ? mLatestOpens.Get(context.appId, env) : nullptr, context.openData));
  if (isTaken) latest->config.reset();
  mLatestOpens.Set(context.appId, env, latest);
}

void QuolAppDataCache::ClearOpenData(const Text& appId, VExaRunningEnv env, const Text& webviewId) {
  const VexaInterfaceImplV2& facade = VexaInterfaceImplV2::GetInstance();
  const auto instance = facade.GetAppCommonInst(webviewId);
  // Without an instance the latest open is the page's only record here. It stays while another
  // page of the app in that environment may still need it.
  if (!instance && !facade.HasOtherPage(appId, env, webviewId)) mLatestOpens.Erase(appId, env);
  if (!instance) return;
  const auto page = instance->ShownPage();
  if (page->AppId() != appId || page->RunningEnv() != env || !page->Context().openData) return;
  OpenData& data = *page->Context().openData;
  // The record is changed in place, so all who share the pointer see it. The serials stay so that
  // it still ends with its user or meeting; the launch, the conversation, the contact center text
  // and the configuration go.
  data = {.userSerial = data.userSerial,
          .meetingSerial = data.meetingSerial,
          .openParamText = data.openParamText,
          .rights = data.rights};
}

// The first report about an app is stored as it comes. Later ones are merged: an empty text keeps
// the former value, so a report with only a target id leaves the source and the address alone.
// State 0 then removes the entry together with its `sources`, which other updates do not touch.
void QuolAppDataCache::UpdateConnectedAppStatus(VExaRunningEnv env, const Text& appId, const Text& sourceId,
                                                const Text& targetId, const Text& currentUrl, int32_t state) {
  Log(kLogInfo, "UpdateConnectedAppStatus")
      << "runEnv:" << env << ",appId:" << appId << ",srdId:" << sourceId << ",targetId:" << targetId
      << ",curUrlSize:" << currentUrl.GetLength() << ",state:" << state;
  if (appId.IsEmpty()) return;
  if (!mConnectStatus.Find(appId, env))
    return mConnectStatus.Set(appId, env, {appId, sourceId, targetId, currentUrl, state});
  if (state == 0) return mConnectStatus.Erase(appId, env);
  VexaConnectStatus& status = mConnectStatus.At(appId, env);
  if (!sourceId.IsEmpty()) status.sourceId = sourceId;
  if (!targetId.IsEmpty()) status.targetId = targetId;
  if (!currentUrl.IsEmpty()) status.currentUrl = currentUrl;
  status.state = state;
}

// Any state but 0 counts, so a pending connection (2) passes here as well.
bool QuolAppDataCache::IsAppConnected(VExaRunningEnv env, const Text& appId) const {
  return IsRunningEnvReady(env) && GetConnectedAppState(env, appId) != 0;
}

int32_t QuolAppDataCache::GetConnectedAppState(VExaRunningEnv env, const Text& appId) const {
  return mConnectStatus.Get(appId, env).state;
}

// `status` is left untouched when the answer is false.
bool QuolAppDataCache::GetConnectedAppStatus(VExaRunningEnv env, const Text& appId, VexaConnectStatus& status) const {
  const VexaConnectStatus* found = appId.IsEmpty() ? nullptr : mConnectStatus.Find(appId, env);
  if (found) status = *found;
  return found != nullptr;
}

// One entry is kept per event name, so a later event replaces an earlier one of that name that
// still waits.
void QuolAppDataCache::SavePendingJsEvent(const Text& appId, VExaRunningEnv env, const Text& eventName,
                                          const Text& eventData) {
  if (!appId.IsEmpty() && !eventName.IsEmpty() && !VexaInterfaceImpl::HasUserLeft())
    mPendingJsEvents.At(appId, env)[eventName] = eventData;
}

// Hands out a copy; the events stay stored after this.
std::map<Text, Text> QuolAppDataCache::GetPendingJsEvents(const Text& appId, VExaRunningEnv env) const {
  return mPendingJsEvents.Get(appId, env);
}

int32_t QuolAppDataCache::GetJsConfigVerifyRetryCount(const Text& appId) const {
  const auto found = mJsConfigVerifyRetries.find(appId);
  return found == mJsConfigVerifyRetries.end() ? 0 : found->second;
}

void QuolAppDataCache::SetJsConfigVerifyRetryCount(const Text& appId, int32_t count) {
  mJsConfigVerifyRetries[appId] = count;
}

// May change the stored mode. The host is asked only if the app has a record and no app is known
// as immersive.
RenderedAppRecord QuolAppDataCache::GetRenderingContext(const Text& appId) {
  RenderedAppRecord record;
  if (!GetRenderedAppRecord(appId, record) || !GetImmersiveAppId().IsEmpty()) return record;
  // The host may have switched to the immersive view by itself.
  const bool isShown = GetServiceUISink(kMeetingEnv).Call(&IVexaServiceUISink::IsImmersiveSceneShown);
  // The record is looked up again because it may have been removed during the host call. Without
  // this test, the next line would create a new record for an app that no longer draws.
  if (!isShown || !GetRenderedAppRecord(appId, record)) return record;
  mRenderedApps[appId].mode = record.mode = RenderingMode::Immersive;
  return record;
}

bool QuolAppDataCache::GetRenderedAppRecord(const Text& appId, RenderedAppRecord& record) const {
  const auto found = mRenderedApps.find(appId);
  if (found == mRenderedApps.end()) return false;
  record = found->second;
  return true;
}

// Replaces the whole record, so the id of the drawing page is empty again until it is set anew.
void QuolAppDataCache::SetRenderedAppState(const Text& appId, const Text& view, const Text& webviewId, uint32_t cutout) {
  mRenderedApps[appId] = {webviewId, {}, ParseRenderingContextMode(view), cutout};
}

// Should several apps have the mode, the first in the order of the app ids is returned.
Text QuolAppDataCache::FindRenderedApp(RenderingMode mode) const {
  const auto found = std::ranges::find_if(mRenderedApps, [&](const auto& entry) { return entry.second.mode == mode; });
  return found == mRenderedApps.end() ? Text() : found->first;
}

Text QuolAppDataCache::GetImmersiveAppId() const { return FindRenderedApp(RenderingMode::Immersive); }
Text QuolAppDataCache::GetCameraModeAppId() const { return FindRenderedApp(RenderingMode::Camera); }

Text QuolAppDataCache::GetRenderedAppView(const Text& appId) {
  const RenderingMode mode = GetRenderingContext(appId).mode;
  return mode == RenderingMode::Immersive ? "immersive" : mode == RenderingMode::Camera ? "camera" : "";
}

// A meeting environment does not fall back to the main client's helper, so the result is null
// there while the meeting has none.
VexaServiceHelper* QuolAppDataCache::GetServiceHelperByEnv(VExaRunningEnv env) const {
  const bool inMeeting = IsMeetingEnv(env);
  auto found = mServiceHelpers.find(inMeeting ? kMeetingEnv : env);
  if (found == mServiceHelpers.end() && !inMeeting) found = mServiceHelpers.find(kMainClientEnv);
  if (found == mServiceHelpers.end() && env == kWaitingRoomEnv) found = mServiceHelpers.find(kMeetingEnv);
  return found == mServiceHelpers.end() ? nullptr : found->second;
}

HostPtr<IVexaServiceUISink> QuolAppDataCache::GetServiceUISink(VExaRunningEnv env) const {
  VexaServiceHelper* helper = GetServiceHelperByEnv(env);
  return helper ? helper->GetVexaUISink() : nullptr;
}

void QuolAppDataCache::AddGenerateImageRequest(const Text& requestId, const GenerateImageRequestInfo& request) {
  if (!requestId.IsEmpty()) mGenerateImageRequests[requestId] = request;
}

bool QuolAppDataCache::GetGenerateImageRequest(const Text& requestId, GenerateImageRequestInfo& request) const {
  const auto found = mGenerateImageRequests.find(requestId);
  if (found == mGenerateImageRequests.end()) return false;
  request = found->second;
  return true;
}

// Walks all waiting requests, as they are keyed by request and not by download. `request` stays
// untouched when none matches.
Text QuolAppDataCache::FindGenerateImageRequest(const Text& downloadId, GenerateImageRequestInfo& request) const {
  for (const auto& [requestId, waiting] : mGenerateImageRequests) {
    if (!waiting.pendingDownloads.contains(downloadId)) continue;
    request = waiting;
    return requestId;
  }
  return {};
}

void QuolAppDataCache::AddDeliveredImageId(const Text& sha256) {
  // A repeated id keeps its old place in the queue, so it is not saved from being dropped as the
  // oldest.
  if (std::ranges::find(mDeliveredImageIds, sha256) != mDeliveredImageIds.end()) return;
  if (mDeliveredImageIds.size() >= kDeliveredImages) mDeliveredImageIds.pop_front();
  mDeliveredImageIds.push_back(sha256);
}

void QuolAppDataCache::SignOff() {
  EndRecord<DataOfUser>(*this);
  EndRecord<DataOfPages>(*this);
  EndRecord<DataOfUserAndMeeting>(*this);
  // A meeting goes on without a signed-in user, but not with what he has begun there.
  DataOfApps::EraseIf(IsNotOfMeeting);
  // These two go for the meeting's environments as well, while the meeting's tokens, features,
  // share links and latest opens stay.
  mHostAppTexts.Clear();
  mLaunchTrackingIds.Clear();
}

void QuolAppDataCache::ResetMeetingEnvData() {
  // With the new serial, records of the former meeting that pages still hold are over at once,
  // though only the cache's own entries are erased here.
  mMeetingSerial = ModuleLock::NewSerial();
  ClearMeetingEnvTokens();
  DataOfApps::EraseIf(IsOfMeeting);
  EndRecord<DataOfMeeting>(*this);
  EndRecord<DataOfUserAndMeeting>(*this);
}

void QuolAppDataCache::EndPagesOfMeeting() {
  mConnectStatus.EraseIf(IsOfMeeting);
  mPendingJsEvents.EraseIf(IsOfMeeting);
  // This map is keyed by app id alone and holds only what draws into the meeting's picture, so it
  // is cleared whole; the two above keep their entries from outside the meeting.
  mRenderedApps.clear();
  mAuthFeatureOptionCount = 0;
}

// Only the verdicts go in any case, and the tokens on request; the other data of the meeting's
// apps stays.
void QuolAppDataCache::ClearMeetingEnvState(bool withTokens) {
  if (withTokens) ClearMeetingEnvTokens();
  Core()->GetRunningApps().ForgetMeetingVerdicts();
}

}  // namespace quol_apps
