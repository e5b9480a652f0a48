/*
 * Turns the JSON replies of the web service into the records that the rest of the module works
 * with. Each public parser of a reply first passes the body to ParseReply and gives up if that
 * fails; after that most members are optional, and what was found goes into the caller's output
 * parameters. The app context is the largest reply and may carry a whole JS configuration, so
 * ParseJsConfig serves both it and the separate configuration reply. ParseRatelimit is shared in
 * the same way, also with the URL check. Nothing is kept between calls.
 */
#include "vExa/webservice/VexaApiParser.h"

#include <algorithm>

#include "platform/UrlTools.h"
#include "vExa/core/Log.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/hosting/OpenParams.h"
#include "vExa/launcher/QuolAppDataCache.h"

namespace quol_apps {
namespace {

// Single bits of app_capacities, which can be set together: 0x4200 means an internal app that
// cannot be opened.
constexpr int64_t kInternalAppCapacity = 0x200;
constexpr int64_t kCannotOpenCapacity = 0x4000;

// An absent member comes back as a null value, so callers can go on without testing a pointer. The
// reference points into the object and must not outlive it.
const Json::Value& MemberOf(const Json::Value& object, const char* key) {
  const Json::Value* member = FindMember(object, key);
  return member ? *member : Json::Value::nullSingleton();
}

// A member may be absent. One of another type is skipped too, but leaves a line.
bool IsObject(const char* parser, const Json::Value& member) {
  // Null stays silent because that is what MemberOf returns for an absent member.
  if (!member.isObject() && !member.isNull()) Log(kLogFailure, parser) << "fail to parse json data:" << kMasked;
  return member.isObject();
}

// Each limit is taken over by itself: a window with just valid_count keeps the validFor it had.
void ReadWindow(const Json::Value& object, JsApiControl::Window& window) {
  int64_t milliseconds;
  if (Read(object, "valid_for", milliseconds)) window.validFor = Kor::Time::FromTimeTInMS(milliseconds);
  int32_t count;  // -1 stands for "any number"
  // The cast turns -1 into 4294967295, the largest count there is, so "any number" needs no case
  // of its own.
  if (Read(object, "valid_count", count)) window.validCount = static_cast<uint32_t>(count);
}

// The result tells whether there was an object at all; an empty one counts too.
// ParseBatchRatelimit skips an entry without one, and ParseRatelimit does not care.
bool ParseRatelimitReq(const Json::Value& object, JsApiControl::Window& window) {
  if (!IsObject("ParseRatelimitReq", object)) return false;
  ReadWindow(object, window);
  return true;
}

bool ParseCacheControl(const Json::Value& object, JsApiControl::Window& window) {
  using Window = JsApiControl::Window;
  if (!IsObject("ParseCacheControl", object)) return false;
  ReadWindow(object, window);
  // Any number but 0 throttles. Without the member the window keeps its default.
  if (int32_t throttles; Read(object, "on_valid_count_exceeded", throttles))
    window.onValidCountExceeded = throttles ? Window::ClientRateLimitType_Throttle : Window::kAskAgain;
  return true;
}

// One of the APIs that a window is for.
struct JsApiCheckParam {
  Text api;
  bool popup = false;
  bool showAan = false;
};

JsApiCheckParam ParseJsApiCheckParam(const Json::Value& object) {
  JsApiCheckParam param;
  Read(object, "api", param.api);
  Read(object, "popup", param.popup);
  Read(object, "showAan", param.showAan);
  return param;
}

// The windows of single APIs. The first cache control of an API stays, the last rate limit does.
void ParseBatchRatelimit(const Json::Value& root, std::map<Text, JsApiControl>& controls) {
  const Json::Value& info = MemberOf(root, "cache_info");
  if (!IsObject("ParseBatchRatelimit", info)) return;
  ForEachObject(info, "cache_controls", [&](const Json::Value& entry) {
    JsApiControl::Window window;
    if (!ParseCacheControl(MemberOf(entry, "cache_control"), window)) return;
    ForEachObject(entry, "apis", [&](const Json::Value& api) {
      const JsApiCheckParam param = ParseJsApiCheckParam(api);
      // emplace leaves an existing entry alone, which is why the first cache control of an API
      // stays.
      controls.emplace(param.api, JsApiControl{.cacheControl = window, .popup = param.popup, .showAan = param.showAan});
    });
  });
  ForEachObject(info, "rate_limits", [&](const Json::Value& entry) {
    JsApiControl::Window window;
    if (!ParseRatelimitReq(MemberOf(entry, "rate_limit"), window)) return;
    ForEachObject(entry, "apis", [&](const Json::Value& api) {
      const JsApiCheckParam param = ParseJsApiCheckParam(api);
      // emplace returns the entry from the cache controls if there is one, so the rate limit is
      // added to it and its popup and showAan stay. An API that had popup true above keeps it even
      // if popup is false here. The cache controls therefore have to be read first.
      const auto control = controls.emplace(param.api, JsApiControl{.popup = param.popup, .showAan = param.showAan}).first;
      control->second.rateLimit = window;
    });
  });
}

void ParseJsConfig(const Json::Value& root, VexaJsConfigResult& out) {
  ForEachObject(root, "not_support", [&](const Json::Value& api) {
    VexaJsApiEntry entry;
    entry.kind = VexaJsApiEntry::kNotSupported;
    // The method is the key of the map, so an entry without one is of no use. If a method comes
    // twice, the later entry replaces the earlier.
    if (!Read(api, "method", entry.name)) return;
    Read(api, "code", entry.code);
    Read(api, "reason", entry.reason);
    out.notSupportApis[entry.name] = entry;
  });
  std::vector<Text> skipped;
  Read(root, "skip_sdk_api_check", skipped);
  for (const Text& name : skipped) {
    VexaJsApiEntry entry;
    entry.name = name;
    entry.skipCheck = 1;
    out.skipSdkApiCheckApis[name] = entry;
  }
  Read(root, "launch_origin", out.launchOrigin);
  Read(root, "unfurling_url", out.unfurlingUrl);
  Read(root, "routing_url", out.routingUrl);
  Read(root, "feature_option", out.featureOption);
  Read(root, "status", out.status);
  Read(root, "upgradable", out.upgradable);
  Read(root, "product", out.product);
  // defaultControl comes from the top level of the reply, apiControls from the lists for single
  // APIs.
  VexaApiParser::ParseRatelimit(root, out.defaultControl);
  ParseBatchRatelimit(root, out.apiControls);
}

// By their numbers.
constexpr const char* kLaunchModes[] = {"launch", "basic",          "install",    "in_client_install", "code",
                                        "detail", "browser_detail", "error_page", "session_install"};

// The domains of a list that an app may be given: no address and nothing on this machine.
template <class Take>
void ForEachDomain(const Json::Value& root, const char* key, const char* complaint, Take&& take) {
  std::vector<Text> domains;
  Read(root, key, domains);
  for (Text& domain : domains) {
    // The trimmed text is both what is checked and what take receives, so spaces in the reply do
    // not end up in a domain list.
    domain.Trim();
    UrlInfo info;
    info.ParseUrl(domain);
    if (info.IsLocalHost() || info.IsIpAddress())
      Log(kLogInfo, "ParseAppContext") << complaint << info.GetHost();
    else
      take(domain);
  }
}

// The reset clears flags from an earlier reply that this one does not mention.
void ParseFeatures(const Json::Value& features, VexaAppFeatureInfo& out) {
  out = {};
  ReadFlag(features, "enable_push_app", out.enablePushApp);
  ReadFlag(features, "webinar", out.webinar);
  // A flag of its own wins over the common collaborateV2, even when it is off: with collaborateV2
  // on and endCollaborateV2 off, starting is on and ending is off.
  if (!ReadFlag(features, "startCollaborateV2", out.startCollaborateV2))
    ReadFlag(features, "collaborateV2", out.startCollaborateV2);
  if (!ReadFlag(features, "endCollaborateV2", out.endCollaborateV2))
    ReadFlag(features, "collaborateV2", out.endCollaborateV2);
  Read(features, "collaborate_feature_option", out.collaborateFeatureOption);
  Read(features, "feature_option", out.featureOption);
}

}  // namespace

bool ParseReply(const char* parser, const Text& body, Json::Value& root) {
  if (VexaUtil::ParseJsonData(body, root, true)) return true;
  root = {};  // what came before the fault counts for nothing
  Log(kLogFailure, parser) << "fail to parse json data";
  return false;
}

// A missing part leaves its window as the caller passed it. The key is "ratelimit" here, but
// "rate_limit" in the lists for single APIs.
void VexaApiParser::ParseRatelimit(const Json::Value& root, JsApiControl& out) {
  ParseCacheControl(MemberOf(root, "cache_control"), out.cacheControl);
  ParseRatelimitReq(MemberOf(root, "ratelimit"), out.rateLimit);
}

// True means that the body could be parsed, not that the configuration was accepted; that is in
// out.result, which stays untouched if the reply has no result.
bool VexaApiParser::ParseVerifyJsSdkConfigResult(const Text& body, VexaJsConfigResult& out) {
  Json::Value root;
  if (!ParseReply("ParseVerifyJsSdkConfigResult", body, root)) return false;
  bool allowed;
  if (!Read(root, "result", allowed)) return true;
  out.result = allowed;
  if (allowed)
    ParseJsConfig(root, out);
  else
    Read(root, "message", out.errorMsg);
  return true;
}

// The number of a word is its place in kLaunchModes: "launch" is 0, "detail" is 5. A word put in
// between would shift all that follow.
int32_t VexaApiParser::LaunchModeFromString(const Text& word) {
  const auto found = std::ranges::find(kLaunchModes, word);
  return found == std::end(kLaunchModes) ? kLaunchModeUnknown : static_cast<int32_t>(found - kLaunchModes);
}

// Negative numbers are ruled out before the cast to size_t, which would make them huge. A number
// outside the table gives an empty word.
const char* VexaApiParser::LaunchModeWord(int32_t mode) {
  return mode >= 0 && size_t(mode) < std::size(kLaunchModes) ? kLaunchModes[mode] : "";
}

// False means a body that cannot be parsed, a home_url missing where it is needed, or a launch
// without its signed context. What was read up to then stays in the outputs, so a caller must not
// take them as untouched. True can also mean that the app has to be installed first, with just the
// first few members read.
bool VexaApiParser::ParseAppContext(const Text& body, VexaAppListItem& item, VexaContext& context, VexaAppTokenInfo& token,
                                    VexaAppFeatureInfo& features, AppContextExtras& extras) {
  Json::Value root;
  if (!ParseReply("ParseAppContext", body, root)) return false;

  // This comes first because the error page and the signed context below depend on the mode.
  // Without the member, the mode that the caller set counts.
  if (Text word; Read(root, "launch_mode", word)) context.launchMode = LaunchModeFromString(word);
  if (context.launchMode == kLaunchModeErrorPage) Read(root, "error_page", context.errorPage);
  if (Read(root, "share_link", extras.shareLink)) context.shareLink = extras.shareLink;
  Read(root, "cid", extras.cid);
  Read(root, "auth_status", item.authStatus);
  Log(kLogInfo, "ParseAppContext") << "appId:" << item.appId << ", auth_status(from app_context):" << item.authStatus;

  // An app that has to be installed first has nothing else to tell.
  if (Read(root, "install_url", context.installUrl)) {
    Log(kLogInfo, "ParseAppContext") << ", installUrl:" << LengthForLog(context.installUrl);
    Log(kLogInfo, "Refused") << ", the user has to install the app first, appId:" << item.appId;
    return true;
  }

  // The three refreshing or repeated purposes may do without home_url; parsing then goes on with
  // the homeUrl that the context holds. For any other purpose there would be nothing to open.
  const int32_t purpose = context.openPurpose;
  if (!Read(root, "home_url", context.homeUrl) && purpose != kOpenToRefreshToken && purpose != kOpenToRefresh &&
      purpose != kOpenAgain) {
    Log(kLogFailure, "Refused") << ", the app's context has no home_url, appId:" << item.appId;
    return false;
  }
  item.homeUrl = context.homeUrl;
  Log(kLogInfo, "ParseAppContext") << ", homeUrl:" << LengthForLog(context.homeUrl);
  if (Text host; VexaUtil::GetHttpsHostAndPort(context.homeUrl, host)) item.allowedDomains.push_back(host);

  Text signedContext;
  if (!Read(root, "context", signedContext) && context.launchMode == kLaunchModeLaunch) {
    context.homeUrl = Text();  // the app does not open without it
    Log(kLogFailure, "Refused") << ", the app's context has no signed \"context\", appId:" << item.appId;
    return false;
  }
  context.headers["x-quol-app-context"] = signedContext;
  ForEachObject(root, "external_headers", [&](const Json::Value& header) {
    Text name, value;
    // A header needs both a name and a value; one with either of them empty is dropped.
    if (Read(header, "key", name) && Read(header, "value", value) && !name.IsEmpty() && !value.IsEmpty())
      context.headers[name] = value;
  });
  if (Text nonce; Read(root, "device_nonce", nonce)) context.headers["x-quol-app-device-nonce"] = nonce;

  ForEachDomain(root, "allowed_domain_list", "invalid domain:", [&](const Text& domain) {
    // The home page's host is already in the list, and case does not matter, so a domain that
    // repeats it in capitals is not added again.
    const auto same = [&](const Text& known) { return known.CompareNoCase(domain) == 0; };
    if (std::none_of(item.allowedDomains.begin(), item.allowedDomains.end(), same)) item.allowedDomains.push_back(domain);
  });
  ForEachDomain(root, "global_whitelist_domain",
                "invalid owasp domain:", [&](const Text& domain) { item.globalWhitelistDomains.insert(domain); });

  // The item's name changes only if the reply has one; isBetaApp below works the same way.
  if (Read(root, "display_name", context.displayName)) item.displayName = context.displayName;
  Read(root, "company_name", item.companyName);
  Read(root, "icon", item.icon);
  ReadFlag(root, "is_draft", context.isDraft);
  if (ReadFlag(root, "isBetaApp", context.isBetaApp)) item.isBetaApp = context.isBetaApp;
  // A word other than these two counts as unknown, while an absent member leaves the state as it
  // was.
  if (Text state; Read(root, "approval_state", state))
    context.approvalState = state == "approval" ? kApproved : state == "not_approval" ? kNotApproved : kApprovalUnknown;
  // With 0x200 the app is internal and can open; with 0x4000 it is neither. Without the member
  // both fields keep their values.
  if (int64_t capacities; Read(root, "app_capacities", capacities)) {
    item.isInternalApp = capacities & kInternalAppCapacity;
    context.canOpen = !(capacities & kCannotOpenCapacity);
  }
  Read(root, "launch_tracking_id", context.launchTrackingId);
  const Json::Value& given = MemberOf(root, "features");
  // hasFeatures lets the caller tell a reply without features from one whose flags are all off. In
  // the first case features is not reset, and its featureOption is still used below.
  extras.hasFeatures = given.isObject();
  if (extras.hasFeatures) ParseFeatures(given, features);
  context.featureOption = features.featureOption;
  Read(root, "blackWhiteIcon", context.blackWhiteIcon);

  if (Text text; Read(root, "app_token", text)) VexaUtil::DecodeAppToken(text, token);
  // The time is relative: 3600 means an hour after this reply was parsed. It is read after the
  // token, so it has the last word on the expiry.
  if (int32_t seconds; Read(root, "expire_time", seconds))
    token.expiry = Kor::Time::Now() + Kor::TimeDelta::FromSeconds(seconds);

  if (const Json::Value& config = MemberOf(root, "config"); config.isObject()) {
    ParseJsConfig(config, extras.jsConfig);
    // ParseJsConfig may have read a feature option and a status from the config itself; those of
    // the app context replace them. It does not set result, so that is done here.
    extras.jsConfig.featureOption = features.featureOption;
    extras.jsConfig.status = item.authStatus;
    extras.jsConfig.fromAppContext = 1;
    extras.jsConfig.result = true;
  }
  return true;
}

// Items are added to the vector without clearing it, so the pages of a list can be gathered in
// one. The return value speaks for the body alone; isList, which may be null, receives what
// ForEachObject reports about items.
bool VexaApiParser::ParseGetInstallAppsListInfo(const Text& body, Text& nextPageToken, std::vector<VexaAppListItem>& items,
                                                bool* isList) {
  Json::Value root;
  if (!ParseReply("ParseGetInstallAppsListInfo", body, root)) return false;
  Read(root, "nextPageToken", nextPageToken);
  const bool hasItems = ForEachObject(root, "items", [&](const Json::Value& entry) {
    VexaAppListItem item;
    if (!ReadAppItem(entry, "displayName", item)) return;
    Read(entry, "locations", item.locations);
    items.push_back(std::move(item));
  });
  if (isList) *isList = hasItems;
  return true;
}

// The id is the one member an app cannot do without, and callers drop an entry that has none. The
// key of the name is a parameter because it is not the same in every reply: the app list says
// displayName, the app context display_name.
bool ReadAppItem(const Json::Value& entry, const char* nameKey, VexaHead& head) {
  if (!Read(entry, "id", head.appId) || head.appId.IsEmpty()) return false;
  Read(entry, nameKey, head.displayName);
  Read(entry, "icon", head.icon);
  Read(entry, "darkModeIcon", head.darkModeIcon);
  Read(entry, "blackWhiteIcon", head.blackWhiteIcon);
  return true;
}

}  // namespace quol_apps
