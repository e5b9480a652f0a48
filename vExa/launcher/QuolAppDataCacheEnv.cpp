// What the data cache answers about a running environment: its host, its user, its launcher. Nothing is kept here; the
// delegates are asked each time.
#include <array>
#include <sstream>

#include "platform/Convert.h"
#include "vExa/core/ModuleParts.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/services/ServiceRecords.h"

namespace quol_apps {
namespace {

constexpr int32_t kLauncherIndex = 2;  // of the lab environment's own launcher, among its lab apps

}  // namespace

// Callers dereference the result without a test, so the empty record stands in when the delegate
// is absent. A meeting environment without a meeting gets that empty record, never the main
// client's.
VexaUserRecordPtr QuolAppDataCache::GetUserRecord(VExaRunningEnv env) const {
  if (IConfAppDelegate* meeting = IsMeetingEnv(env) ? Meeting() : nullptr) return meeting->GetMeetingUserRecord();
  if (IPtAppDelegate* client = IsMeetingEnv(env) ? nullptr : MainClient()) return client->GetUserRecord(env);
  return EmptyUserRecord();
}

// An absent delegate counts as ready, for the main client as for the meeting. A meeting whose
// state is not kEnable is ready only for a guest or when served without an account, and then only
// once the meeting reports its environment ready.
bool QuolAppDataCache::IsRunningEnvReady(VExaRunningEnv env) const {
  IPtAppDelegate* client = MainClient();
  if (env != kMeetingEnv)  // for another user than the one who asks, it may be ready too
    return !client || (client->GetPtAppState() == VexaEnableState::kEnable && !VexaInterfaceImpl::HasUserLeft());
  IConfAppDelegate* meeting = Meeting();
  if (!meeting) return true;
  const uint32_t state = meeting->GetMeetingAppServiceState();
  if (state == VexaEnableState::kEnable) return true;
  return (VexaEnableState::IsServedWithoutAccount(state) || IsMeetingGuestUser(kMeetingEnv)) && meeting->IsMeetingEnvReady();
}

bool QuolAppDataCache::IsWebinarAttendee() const {
  IConfAppDelegate* meeting = Meeting();
  return meeting && meeting->IsWebinar() && meeting->IsWebinarAttendee();
}

// Only kMeetingEnv can have a guest. There, a missing meeting counts as one, and so does a webinar
// attendee who is signed in.
bool QuolAppDataCache::IsMeetingGuestUser(VExaRunningEnv env) const {
  IConfAppDelegate* meeting = Meeting();
  return env == kMeetingEnv && (!meeting || IsWebinarAttendee() || meeting->GetLoginAccountId().IsEmpty());
}

// Attendees are guests to IsMeetingGuestUser, so they are taken out again here. Past that test env
// is kMeetingEnv, which is why its record can be read by name.
bool QuolAppDataCache::IsGuestLauncherEnabled(VExaRunningEnv env) const {
  if (!IsMeetingGuestUser(env) || IsWebinarAttendee()) return false;
  const VexaUserRecordPtr user = GetUserRecord(kMeetingEnv);
  return user->Has(VexaUserRecord::kGuestLauncher) && !user->launcherHomeUrl.IsEmpty();
}

// Wider than IsRunningEnvReady: the lab environment always passes, and a meeting served without an
// account passes even before it reports its environment ready.
bool QuolAppDataCache::IsLauncherContextAvailable(VExaRunningEnv env) const {
  IConfAppDelegate* meeting = Meeting();
  return IsRunningEnvReady(env) || env == kLabEnv || IsGuestLauncherEnabled(env) ||
         (env == kMeetingEnv && meeting && VexaEnableState::IsServedWithoutAccount(meeting->GetMeetingAppServiceState()));
}

Text QuolAppDataCache::GetDiscoverUrl(VExaRunningEnv env) const {
  if (!IsLauncherContextAvailable(env)) return {};
  const VexaUserRecordPtr user = GetUserRecord(env);
  // Covers two cases: a discover URL that exists is used as it is, and with both URLs empty the
  // result is empty.
  if (!user->discoverUrl.IsEmpty() || user->marketplaceUrl.IsEmpty()) return user->discoverUrl;
  // "market?a=1" becomes "market?a=1&type=discover", while "market" becomes
  // "market?type=discover".
  const bool hasQuery = user->marketplaceUrl.Str().find('?') != std::string::npos;
  return user->marketplaceUrl + (hasQuery ? "&type=discover" : "?type=discover");
}

Text QuolAppDataCache::GetChannelUrl(VExaRunningEnv env, const Text& channelId) const {
  return VexaUtil::FillUrlTemplate(GetUserRecord(env)->channelUrlTemplate, "{channelId}", channelId);
}

// Every condition must hold, the flag in the user's record included. The launcher is then told
// source "2", both in the request headers and in its JSON.
bool QuolAppDataCache::IsMeetingLauncherSource(VExaRunningEnv env) const {
  IConfAppDelegate* meeting = Meeting();
  return env == kMeetingEnv && meeting && meeting->IsUserMeetingTokenEnabled() && !meeting->IsWebinar() &&
         meeting->GetMeetingAppServiceState() == VexaEnableState::kEnable &&
         GetUserRecord(kMeetingEnv)->Has(VexaUserRecord::kMeetingLauncherSource);
}

// Needs the consent of both sides, the meeting's setting and the flag in the user record of env.
bool QuolAppDataCache::IsUserMeetingTokenEnabled(VExaRunningEnv env) const {
  IConfAppDelegate* meeting = Meeting();
  return IsMeetingEnv(env) && meeting && meeting->IsUserMeetingTokenEnabled() &&
         GetUserRecord(env)->Has(VexaUserRecord::kUserMeetingToken);
}

bool QuolAppDataCache::IsAttendeeMeetingTokenAllowed(VExaRunningEnv env) const {
  return IsMeetingEnv(env) && GetUserRecord(env)->Has(VexaUserRecord::kAttendeeMeetingToken);
}

Text QuolAppDataCache::GetLauncherAppId(VExaRunningEnv env) const {
  if (env != kLabEnv) return GetUserRecord(env)->launcherAppId;
  VexaLabAppInfo launcher;
  GetEnv14LauncherRecord(launcher);
  return launcher.appId;
}

// The lab wants the exact id. Elsewhere a prefix is enough: with launcher id "abc", the app
// "abc_1" is the launcher too.
bool QuolAppDataCache::IsLauncherApp(const Text& appId, VExaRunningEnv env) const {
  const Text launcherId = GetLauncherAppId(env);
  return env == kLabEnv ? appId == launcherId : appId.Str().starts_with(launcherId.Str());
}

// Every string starts with the empty one, so without this first test an environment that has no
// launcher id would take each app for its launcher.
bool QuolAppDataCache::IsKnownLauncherApp(const Text& appId, VExaRunningEnv env) const {
  return !GetLauncherAppId(env).IsEmpty() && IsLauncherApp(appId, env);
}

bool QuolAppDataCache::GetMeetingRenderSize(uint32_t& width, uint32_t& height) const {
  IConfAppDelegate* meeting = Meeting();
  return meeting && meeting->GetRenderSize(width, height);
}

Text QuolAppDataCache::GetShareInfoMeetingAttr() const {
  IConfAppDelegate* meeting = Meeting();
  return meeting ? meeting->GetShareInfoAttr() : Text();
}

// On false, app is left as the caller passed it; GetLauncherAppId relies on this and returns the
// id of an untouched record.
bool QuolAppDataCache::GetEnv14LauncherRecord(VexaLabAppInfo& app) const {
  const VexaUserRecordPtr user = GetUserRecord(kLabEnv);
  const auto found = user->labApps.find(kLauncherIndex);
  if (found == user->labApps.end()) return false;
  app = found->second;
  return true;
}

// Lab apps are keyed by index, so finding one by id takes a walk through them, and the first match
// wins. An empty id is refused up front, or it would match an entry that has none.
bool QuolAppDataCache::FindLabApp(const Text& appId, VexaLabAppInfo& app, VExaRunningEnv env) const {
  if (appId.IsEmpty()) return false;
  const VexaUserRecordPtr user = GetUserRecord(env);
  for (const auto& [index, labApp] : user->labApps) {
    if (labApp.appId != appId) continue;
    app = labApp;
    return true;
  }
  return false;
}

bool QuolAppDataCache::GetLabAppByIndex(int32_t index, bool inMeeting, VexaLabAppInfo& app) const {
  const VexaUserRecordPtr user = GetUserRecord(inMeeting ? kMeetingEnv : kMainClientEnv);
  const auto found = user->labApps.find(index);
  if (found == user->labApps.end()) return false;
  app = found->second;
  return true;
}

// App records are keyed by app id, so one lookup does. The entry is copied out and the caller need
// not hold on to the user record.
bool QuolAppDataCache::GetAppRecordOfEnv(const Text& appId, VExaRunningEnv env, VexaInternalAppConf& app) const {
  const VexaUserRecordPtr user = GetUserRecord(env);
  const auto found = user->appRecords.find(appId);
  if (found == user->appRecords.end()) return false;
  app = found->second;
  return true;
}

// Reads five words split by white space: "3 app 16 17 5;" gives kind 3, app id "app", pusher 16,
// closer 17 and last number 5. Only empty text is refused; true does not mean that all five were
// there.
bool ParseVexaShareInfoAttr(const Text& text, VexaShareInfoAttr& info) {
  if (text.IsEmpty()) return false;
  std::istringstream words(text.Str());
  std::array<std::string, 5> word;
  // Words that are missing stay empty, and those after the fifth are ignored.
  for (std::string& next : word) words >> next;
  const auto toNumber = [](std::string text) {
    // One closing semicolon is dropped from a number. The app id does not pass through here and
    // keeps its characters.
    if (text.ends_with(';')) text.pop_back();
    uint32_t number = 0;
    Kor::StringToUInt(text, number);
    return number;
  };
  info.kind = toNumber(word[0]);
  info.appId = word[1];
  info.pusherId = toNumber(word[2]);
  info.closerId = toNumber(word[3]);
  info.lastNumber = toNumber(word[4]);
  return true;
}

}  // namespace quol_apps
