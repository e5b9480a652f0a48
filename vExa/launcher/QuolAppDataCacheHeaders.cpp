// What requests to the marketplace, and the pages of apps and of the launcher, are told about the client and its user.
#include "platform/Convert.h"
#include "platform/Tasks.h"
#include "vExa/core/JsonRead.h"
#include "vExa/core/Log.h"
#include "vExa/core/ModuleParts.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/hosting/VexaInterfaceImplV2.h"
#include "vExa/meeting/IConfAppDelegate.h"
#include "vExa/services/IPtAppDelegate.h"
#include "vExa/webservice/IWebServiceDelegate.h"
#include "vExa/webservice/QuolAppWebService.h"

namespace quol_apps {
namespace {

// Chooses the delegate as GetUserRecord does. Without one the list is empty, and AddClientHeaders
// then sends no option header.
std::vector<int64_t> GetAppOptions(VExaRunningEnv env) {
  if (IConfAppDelegate* meeting = IsMeetingEnv(env) ? Meeting() : nullptr) return meeting->GetAppFeatureOptions();
  if (IPtAppDelegate* client = IsMeetingEnv(env) ? nullptr : MainClient()) return client->GetCurrentUserHeaderList();
  return {};
}

Text GetUserMeetingToken() {
  IConfAppDelegate* meeting = Meeting();
  return meeting ? meeting->GetUserMeetingToken() : Text();
}

}  // namespace

Text QuolAppDataCache::GetFeatureOptionMask(VExaRunningEnv env) const {
  // The bits by which the marketplace knows what this client can do.
  constexpr int kAlwaysOn[] = {2, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 16, 21, 23, 26, 29, 30, 37, 40};
  constexpr int kAutoOpenBit = 27, kContactCenterBit = 32, kPhoneBit = 33, kUserOptionBit = 36, kMainClientBit = 39;
  uint64_t mask = 0;
  // The 1ull matters: options go up to 40, and shifting a 32-bit one that far is undefined.
  for (const int option : kAlwaysOn) mask |= 1ull << option;
  const VexaUserRecordPtr user = GetUserRecord(env);
  if (user->Has(VexaUserRecord::kFeatureOption36)) mask |= 1ull << kUserOptionBit;
  if (user->Has(VexaUserRecord::kAutoOpenApps)) mask |= 1ull << kAutoOpenBit;
  // env has one value, so at most one of these three bits is set.
  if (env == kContactCenterEnv) mask |= 1ull << kContactCenterBit;
  if (env == kPhoneEnv) mask |= 1ull << kPhoneBit;
  if (env == kMainClientEnv) mask |= 1ull << kMainClientBit;
  // Sent as a decimal number: bits 2 and 5 alone would be 4 + 32, the text "36".
  return Kor::UInt64ToString(mask);
}

// Not a plain getter: it can reset the refresh count, so each call may change what the next one
// returns. Outside kMeetingEnv, or without a meeting, it returns empty text and leaves the count
// alone.
Text QuolAppDataCache::GetAuthFeatureOption(VExaRunningEnv env) {
  IConfAppDelegate* meeting = Meeting();
  if (env != kMeetingEnv || !meeting) return {};
  // Bits that can be combined: both together are sent as "3", and with neither the result is empty
  // so that the header is left out.
  constexpr uint32_t kOfAnotherAccount = 1, kWantsNewTokens = 2;
  uint32_t value = 0;
  if (!IsWebinarAttendee() && meeting->GetMeetingAppServiceState() == VexaEnableState::kServedByAnotherAccount)
    value |= kOfAnotherAccount;
  // The launcher was refreshed so often that its tokens themselves must be the trouble: ask for new ones, once.
  if (IsUserMeetingTokenEnabled(kMeetingEnv) &&
      mAuthFeatureOptionCount >= static_cast<uint32_t>(GetUserRecord(kMeetingEnv)->authRefreshLimit)) {
    value |= kWantsNewTokens;
    // With a limit of 3, the call that finds the count at 3 asks for new tokens, and the next one
    // does not until the count has grown again. With a limit of 0 every call asks.
    mAuthFeatureOptionCount = 0;
  }
  return value == 0 ? Text() : Kor::UIntToString(value);
}

QuolAppDataCache::Headers QuolAppDataCache::GetLauncherHeaders(const Text& contextText, const Text& deviceNonce,
                                                               VExaRunningEnv env) {
  Headers headers;
  headers["x-quol-app-context"] = contextText;
  const Text key = QuolAppWebService::GetInstance()->GetSessionIDText();
  headers["x-quol-app-auth"] = key;
  // Logs only whether the key is empty, which keeps the key itself out of the log.
  Log(kLogInfo, "GetLauncherHeaders") << "auth is empty: " << key.IsEmpty();
  headers["x-quol-app-feature-option"] = GetFeatureOptionMask(env);
  if (!deviceNonce.IsEmpty()) headers["x-quol-app-device-nonce"] = deviceNonce;
  if (env == kMeetingEnv && IsUserMeetingTokenEnabled(kMeetingEnv))
    headers["x-quol-app-user-meeting-token"] = GetUserMeetingToken();
  if (IsMeetingLauncherSource(env)) headers["x-quol-app-launcher-source"] = "2";
  // Writes into the same map, so a header that both functions set would end up with the value from
  // AddClientHeaders.
  AddClientHeaders({}, env, headers);
  return headers;
}

// Adds to the headers already there without clearing them. It calls GetAuthFeatureOption, so
// building headers that are never sent can use up the request for new tokens.
void QuolAppDataCache::AddClientHeaders(const Text& webviewId, VExaRunningEnv env, Headers& headers) {
  const Text authOption = GetAuthFeatureOption(env);
  if (!authOption.IsEmpty()) headers["x-auth-quol-app-feature-option"] = authOption;
  headers["QX-WEBVIEW"] = GetWebviewVersionFromUISink(Core()->GetUISink(), webviewId, env);
  headers["qx-quol-app-action-cap"] = QuolAppWebService::GetInstance()->GetAccessor()->GetIdSet();
  // The header needs both the flag in the user's record and at least one option; options 3 and 8
  // are sent as "3,8".
  if (GetUserRecord(env)->Has(VexaUserRecord::kAppOptionHeader)) {
    std::vector<Text> options;
    for (const int64_t option : GetAppOptions(env)) options.push_back(Kor::Int64ToString(option));
    if (!options.empty()) headers["x-app-option"] = JoinStrings(",", options);
  }
  // Without the web service these four headers are missing, but the three after them are still
  // set.
  if (IWebServiceDelegate* webService = VexaInterfaceImpl::GetWebServiceDelegate()) {
    headers["QX-CAP"] = webService->GetClientCap();
    headers["QX-PROP"] = webService->GetClientProp();
    headers["QX-CID"] = webService->GetClientId();
    headers["QX-DID"] = webService->GetDeviceId();
  }
  headers["QX-CV"] = GetClientVersion();
  headers["QX-PRODUCT"] = GetProductName();
  headers["QX-OS"] = GetOsName();
}

// Callers get an untouched context when the launcher is not available, or when the lab's own is
// missing or disabled.
VexaContext QuolAppDataCache::GetEnvLauncherContext(VExaRunningEnv env) const {
  VexaContext context;
  if (!IsLauncherContextAvailable(env)) return context;
  if (env == kLabEnv) {
    VexaLabAppInfo launcher;
    if (!GetEnv14LauncherRecord(launcher) || !launcher.enable) return context;
    context.homeUrl = launcher.homeUrl;
    context.appId = launcher.appId;
  } else {
    const VexaUserRecordPtr user = GetUserRecord(env);
    context.homeUrl = user->launcherHomeUrl;
    context.appId = user->launcherAppId;
    context.launcherText = user->launcherContextText;
  }
  // Reached only with a launcher filled in; the early returns leave this field at its default.
  context.isAppPage = 0;
  return context;
}

// Unlike GetEnvLauncherContext, this does not check that a launcher is available. It only puts the
// app id into the URL template of the user's record.
VexaContext QuolAppDataCache::GetEnvLauncherContextForApp(const Text& appId, VExaRunningEnv env) const {
  VexaContext context;
  context.appId = appId;
  context.homeUrl = VexaUtil::FillUrlTemplate(GetUserRecord(env)->launcherUrlTemplate, "{clientId}", appId);
  return context;
}

VexaContext QuolAppDataCache::ComposeLauncherContextWithToken(VExaRunningEnv env, const Text& appId,
                                                              const Text& meetingToken) {
  VexaContext context = GetEnvLauncherContextForApp(appId, env);
  const VexaUserRecordPtr user = GetUserRecord(env);
  context.headers = GetLauncherHeaders(user->contextText, user->deviceNonce, env);
  // Other meeting environments do not get this header, even if a token is passed in.
  if (env == kMeetingEnv && !meetingToken.IsEmpty()) context.headers["x-quol-app-meeting-token"] = meetingToken;
  return context;
}

// Gives the launcher's page, as JSON, much of what GetLauncherHeaders puts into a request. The
// user meeting token goes to any meeting environment that allows it, whereas the request header is
// limited to kMeetingEnv.
Text QuolAppDataCache::ComposeLauncherInfoJson(VExaRunningEnv env, const Text& meetingToken, const Text& webviewId) {
  Json::Value info(Json::objectValue);
  OpenLauncherParam launcher;
  if (VexaInterfaceImplV2::GetInstance().GetOpenLauncherParam(webviewId, launcher))
    info["channelId"] = ToJson(launcher.channelId);
  // The key is always present, with empty text for any other source.
  info["launcherSource"] = IsMeetingLauncherSource(env) ? "2" : "";
  info["featureOption"] = ToJson(GetFeatureOptionMask(env));
  if (IsMeetingEnv(env)) {
    info["meetingToken"] = ToJson(meetingToken);
    if (IsUserMeetingTokenEnabled(env)) info["userMeetingToken"] = ToJson(GetUserMeetingToken());
  }
  Headers headers;
  // Counts as a use of the headers like a request does: if the refresh limit was reached, the page
  // gets the wish for new tokens and the next request goes without it.
  AddClientHeaders(webviewId, env, headers);
  Json::Value& object = info["launcherHeaders"] = Json::Value(Json::objectValue);
  for (const auto& [name, value] : headers) object[name.Str()] = ToJson(value);
  return VexaUtil::JsonToString(info);
}

}  // namespace quol_apps
