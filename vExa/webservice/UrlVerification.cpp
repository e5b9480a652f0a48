// May a page go to this URL? Decided here where that is possible, else by the marketplace.
#include <strings.h>

#include "vExa/core/CoreRecords.h"
#include "vExa/core/JsonRead.h"
#include "vExa/core/Log.h"
#include "vExa/core/VexaInterfaceImpl.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/hosting/IVexaCommonUISink.h"
#include "vExa/hosting/VexaInterfaceImplV2.h"
#include "vExa/launcher/QuolAppDataCache.h"
#include "vExa/webservice/MarketplaceRequests.h"
#include "vExa/webservice/QuolAppWebService.h"
#include "vExa/webservice/VexaApiParser.h"

namespace quol_apps {
namespace {

bool StartsWithNoCase(const Text& text, const char* prefix) {
  const size_t length = std::char_traits<char>::length(prefix);
  return text.GetLength() > length && strncasecmp(text.c_str(), prefix, length) == 0;
}

bool IsSameDomain(const Text& appId, const Text& a, const Text& b) {
  Text hostA, hostB;
  VexaUtil::GetHttpsHostAndPort(a, hostA);
  VexaUtil::GetHttpsHostAndPort(b, hostB);
  if (!hostA.IsEmpty() && hostA.CompareNoCase(hostB) == 0) return true;
  const bool none = hostA.IsEmpty() && hostB.IsEmpty();
  Log(none ? kLogFailure : kLogInfo, "IsSameDomain", MemoryLabel{none ? "2D5xEY7hu9l" : "2D5xEY7hu9m"})
      << ",appId:" << appId << (none ? ",domain is empty" : ",domain:") << hostB;
  return false;
}

enum class Verdict { Allowed, Refused, Unknown };

// What the marketplace's last word on the host says now; this counts as one use of it. Unknown: it has to be asked again.
Verdict UseVerdict(JsApiControl& control) {
  const Kor::Time now = Kor::Time::MM_Now();
  if (auto& window = control.cacheControl; window.IsOpen(now)) {
    if (window.Use() < window.validCount) return Verdict::Allowed;
    if (window.onValidCountExceeded == JsApiControl::Window::ClientRateLimitType_Throttle) return Verdict::Refused;
  }
  if (auto& window = control.rateLimit; window.IsOpen(now) && window.Use() >= window.validCount) return Verdict::Refused;
  return Verdict::Unknown;
}

void KeepUrlVerdict(const VexaRunningAppKey& key, const Text& hostAndPort, const JsApiControl& verdict) {
  auto& verdicts = VexaInterfaceImpl::GetInstance()->GetRunningApps().urlVerdicts[key];
  const auto [entry, isNew] = verdicts.emplace(hostAndPort, verdict);
  if (isNew) return;
  if (!verdict.cacheControl.validFor.IsZero()) entry->second.cacheControl = verdict.cacheControl;
  // A limit counts to its end.
  if (!verdict.rateLimit.validFor.IsZero() && !entry->second.rateLimit.IsOpen(Kor::Time::MM_Now()))
    entry->second.rateLimit = verdict.rateLimit;
}

}  // namespace

void QuolAppWebService::VerifyUrl(const VerifyUrlInfo& info, uint32_t& state, JsApiControl& control, const Text& requestId) {
  Log(kLogInfo, "VerifyUrl") << ", currentAppId: " << info.appId << ", currentUrl: " << kMasked
                             << ", redirectUrl: " << kMasked;
  state = kUrlRefused;
  const auto page = VexaInterfaceImplV2::GetInstance().GetAppCommonInst(info.webviewId);
  if (StartsWithNoCase(info.redirectUrl, "blob:") &&
      GetPageRights(info.appId, page ? &page->Context() : nullptr).isInternalApp) {
    Log(kLogInfo, "VerifyUrl") << ", internal app blob url";
    state = kUrlAllowed;
    return;
  }
  if (!StartsWithNoCase(info.redirectUrl, "https://")) {
    Log(kLogInfo, "VerifyUrl") << ", Check url scheme failed";
    return;
  }

  const auto ownUrl = [&]() -> Text {
    if (const VexaAppListItem* cached = FindCachedApp(info.appId, false)) return cached->homeUrl;
    QuolAppDataCache* cache = QuolAppDataCache::GetInstance();
    if (!cache->IsKnownLauncherApp(info.appId, info.runningEnv)) return {};
    return cache->GetEnvLauncherContext(info.runningEnv).homeUrl;
  };
  if (info.redirectUrl == info.currentUrl || IsSameDomain(info.appId, info.currentUrl, info.redirectUrl) ||
      IsSameDomain(info.appId, ownUrl(), info.redirectUrl)) {
    Log(kLogInfo, "VerifyUrl") << ", have same domain";
    state = kUrlAllowed;
    return;
  }

  const Verdict verdict = UseVerdict(control);
  if (verdict == Verdict::Refused) Log(kLogInfo, "VerifyUrl") << ", tempType is ClientRateLimitType_Throttle";
  if (verdict != Verdict::Unknown) {
    state = verdict == Verdict::Allowed ? kUrlAllowed : kUrlRefused;
    return;
  }
  if (mAccessor->CheckDomain(info, requestId)) state = kUrlPending;
}

bool VexaWebApiAccessor::AddPendingDomainCheck(const VerifyUrlInfo& info, const Text& requestId) {
  auto& pending = mPendingDomainChecks[info.appId];
  const bool isAsked = std::any_of(pending.begin(), pending.end(),
                                   [&](const auto& check) { return check.second.url.CompareNoCase(info.redirectUrl) == 0; });
  pending[requestId] = {info.redirectUrl, info.runningEnv, info.webviewId};
  return isAsked;
}

bool VexaWebApiAccessor::CheckDomain(const VerifyUrlInfo& info, const Text& requestId) {
  Log(kLogInfo, "CheckDomain", MemoryLabel{"2D5xEY7hu9e"}) << ",appId:" << info.appId;
  if (info.appId.IsEmpty()) return false;

  if (AddPendingDomainCheck(info, requestId)) {
    Log(kLogInfo, "CheckDomain") << ", Url is in checking";
    return true;
  }

  auto request =
      NewRequest<MyMarketplaceVexaCheckDomain>(info.appId, info.runningEnv, TokenKindOf(info.appId, info.runningEnv));
  request->mWebviewVersion = GetWebviewVersionInUse(info.webviewId, info.runningEnv);
  request->mUrl = info.redirectUrl;
  request->mWebviewId = info.webviewId;
  if (SendMarketplaceRequest(std::move(request), requestId)) return true;

  // Whoever joined meanwhile was told that an answer comes.
  mPendingDomainChecks[info.appId].erase(requestId);
  AnswerDomainChecks(info.appId, info.redirectUrl, {}, false, {});
  return false;
}

void VexaWebApiAccessor::OnDomainChecked(KX_webservice::MarketplaceVexaCheckDomain& request) {
  Log(kLogInfo, "OnDomainChecked") << ReplyForLog{request};
  bool allowed = false;
  Text redirectUrl;
  JsApiControl control;
  Json::Value root;
  if (request.mSuccess && ParseReply("ParseCheckDomain", request.mResponseBody, root) && Read(root, "result", allowed) &&
      allowed && Read(root, "redirect_url", redirectUrl))
    VexaApiParser::ParseRatelimit(root, control);
  AnswerDomainChecks(AskedAppId(request), request.mUrl, redirectUrl, allowed, control);
  Log(kLogInfo, "OnDomainChecked") << ", isVerified:" << allowed;
}

void VexaWebApiAccessor::AnswerDomainChecks(const Text& appId, const Text& url, const Text& redirectUrl, bool allowed,
                                            const JsApiControl& control) {
  std::map<Text, PendingDomainCheck> answered;
  auto& pending = mPendingDomainChecks[appId];
  for (auto check = pending.begin(); check != pending.end();) {
    const auto next = std::next(check);
    if (check->second.url.CompareNoCase(url) == 0) answered.insert(pending.extract(check));
    check = next;
  }
  if (pending.empty()) mPendingDomainChecks.erase(appId);

  Text host;
  VexaUtil::GetHttpsHostAndPort(redirectUrl, host);
  host.MakeLower();
  for (const auto& [requestId, check] : answered) {
    if (!host.IsEmpty()) KeepUrlVerdict({appId, check.runningEnv, check.webviewId}, host, control);
    Log(kLogInfo, "OnDomainChecked") << ",Js Api Call response done, reqId: " << requestId << ",verified " << allowed
                                     << ", appId:" << appId;
    if (!allowed)
      Log(kLogInfo, "OnDomainChecked", MemoryLabel{"2D5xEY7QJ1O"}) << ",reqId: " << requestId << ", appId:" << appId;
    if (IVexaCommonUISink* sink = VexaInterfaceImpl::GetInstance()->GetUISink())
      sink->OnUrlVerified(requestId, appId, check.url, redirectUrl, allowed);
  }
}

}  // namespace quol_apps
