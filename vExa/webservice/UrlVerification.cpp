// May a page go to this URL? Decided here where that is possible, else by the marketplace.
#include <algorithm>

#include "vExa/core/CoreRecords.h"
#include "vExa/core/JsonRead.h"
#include "vExa/core/Log.h"
#include "vExa/core/ModuleParts.h"
#include "vExa/core/NamedTask.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/hosting/IVexaCommonUISink.h"
#include "vExa/hosting/VexaInterfaceImplV2.h"
#include "vExa/webservice/MarketplaceRequests.h"
#include "vExa/webservice/QuolAppWebService.h"
#include "vExa/webservice/VexaApiParser.h"

namespace quol_apps {
namespace {

bool StartsWithNoCase(const Text& text, const char* prefix) {
  const size_t length = std::char_traits<char>::length(prefix);
  return text.GetLength() > length && Text(text.Left(length)).CompareNoCase(prefix) == 0;
}

// Host and port are compared as a whole and without regard to case, so a subdomain is another
// domain. Two URLs that both lack a host are not the same either.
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

}  // namespace

// The checks run from the cheapest to the dearest: blob URLs of internal apps, the scheme, the
// domains known here, the control, and last the marketplace. If state comes back as kUrlPending,
// the verdict follows through OnUrlVerified under requestId.
void QuolAppWebService::VerifyUrl(const VerifyUrlInfo& info, uint32_t& state, JsApiControl& control, const Text& requestId) {
  Log(kLogInfo, "VerifyUrl") << ", currentAppId: " << info.appId << ", currentUrl: " << kMasked
                             << ", redirectUrl: " << kMasked;
  // Each return below that sets no state is a refusal.
  state = kUrlRefused;
  const VexaInterfaceImplV2& facade = VexaInterfaceImplV2::GetInstance();
  const auto instance = facade.GetAppCommonInst(info.webviewId);
  // This has to come before the scheme check, which a blob URL cannot pass.
  if (StartsWithNoCase(info.redirectUrl, "blob:") &&
      GetPageRights(info.appId, instance ? &instance->Context() : nullptr).isInternalApp) {
    Log(kLogInfo, "VerifyUrl") << ", internal app blob url";
    state = kUrlAllowed;
    return;
  }
  if (!StartsWithNoCase(info.redirectUrl, "https://")) {
    Log(kLogInfo, "VerifyUrl") << ", Check url scheme failed";
    return;
  }

  // A page's home is that of its own load: a later open may have brought the app another one. While the app's page is still
  // on its way it has none here, because the shown page is another's, and at home everywhere if it is the client's own.
  const auto isHome = [&] {
    if (instance)
      return instance->ShownPage()->AppId() == info.appId &&
             facade.IsAtOwnAddress(info.appId, info.webviewId, info.redirectUrl);
    // Without an instance, a cached app is judged by its cached home alone. The launcher's context
    // counts only for an app that is not cached.
    if (const VexaAppListItem* cached = FindCachedApp(info.appId, false))
      return IsSameDomain(info.appId, cached->homeUrl, info.redirectUrl);
    QuolAppDataCache* cache = Cache();
    return cache->IsKnownLauncherApp(info.appId, info.runningEnv) &&
           IsSameDomain(info.appId, cache->GetEnvLauncherContext(info.runningEnv).homeUrl, info.redirectUrl);
  };
  if (info.redirectUrl == info.currentUrl || IsSameDomain(info.appId, info.currentUrl, info.redirectUrl) || isHome()) {
    Log(kLogInfo, "VerifyUrl") << ", have same domain";
    state = kUrlAllowed;
    return;
  }

  using enum JsApiControl::Answer;
  // Allowed and Refused settle the matter without a request; AskAgain is the one answer that leads
  // to the marketplace.
  const JsApiControl::Answer verdict = control.Use(Kor::Time::Now(), JsApiControl::kNavigations);
  if (verdict == Refused) Log(kLogInfo, "VerifyUrl") << ", tempType is ClientRateLimitType_Throttle";
  if (verdict != AskAgain) {
    state = verdict == Allowed ? kUrlAllowed : kUrlRefused;
    return;
  }
  state = mAccessor->CheckDomain(info, requestId);
}

uint32_t VexaWebApiAccessor::CheckDomain(const VerifyUrlInfo& info, const Text& requestId) {
  Log(kLogInfo, "CheckDomain", MemoryLabel{"2D5xEY7hu9e"}) << ",appId:" << info.appId;
  if (info.appId.IsEmpty()) return kUrlRefused;
  constexpr size_t kMostInAWebView = 100;
  size_t waiting = 0;
  bool isAsked = false;  // that answer serves this navigation too
  // The limit counts the waiting navigations of one web view, while a shared answer needs just the
  // same app and URL, whichever web view asked. With 99 waiting, one more may join; with 100 it is
  // refused.
  for (const PendingDomainCheck& check : mPendingDomainChecks) {
    waiting += check.webviewId == info.webviewId;
    isAsked |= check.appId == info.appId && check.url == info.redirectUrl;
  }
  if (waiting >= kMostInAWebView) {
    Log(kLogFailure, "CheckDomain") << ", too many navigations wait, appId:" << info.appId;
    return kUrlRefused;
  }
  // The verdict is shared with the pending entry because the answer may come before the send
  // returns. AnswerDomainChecks then has removed the entry, but has written the result here, and
  // the caller gets that instead of an outdated kUrlPending.
  const auto verdict = std::make_shared<uint32_t>(kUrlPending);
  // The entry goes in before the request is sent, or a quick answer would find nobody waiting.
  mPendingDomainChecks.push_back({requestId, info.appId, info.redirectUrl, info.runningEnv, info.webviewId, verdict});
  if (isAsked) {
    Log(kLogInfo, "CheckDomain") << ", Url is in checking";
    return kUrlPending;
  }

  auto request =
      NewRequest<MyMarketplaceVexaCheckDomain>(info.appId, info.runningEnv, TokenKindOf(info.appId, info.runningEnv));
  request->mWebviewVersion = GetWebviewVersionInUse(info.webviewId, info.runningEnv);
  request->mUrl = info.redirectUrl;
  request->mWebviewId = info.webviewId;
  if (SendMarketplaceRequest(std::move(request), requestId)) return *verdict;

  // Whoever joined meanwhile was told that an answer comes.
  std::erase_if(mPendingDomainChecks, [&](const PendingDomainCheck& check) { return check.requestId == requestId; });
  // This navigation's entry is already out, because it learns of the refusal from the return
  // value; the others hear it through OnUrlVerified. The empty redirect URL means that no verdict
  // is kept, so a failed send does not count for later navigations.
  AnswerDomainChecks(info.appId, info.redirectUrl, {}, false, {});
  return kUrlRefused;
}

void VexaWebApiAccessor::OnDomainChecked(KX_webservice::MarketplaceVexaCheckDomain& request) {
  Log(kLogInfo, "OnDomainChecked") << ReplyForLog{request};
  bool allowed = false;
  Text redirectUrl;
  JsApiControl control;
  Json::Value root;
  // A reply that fails to parse or has no result leaves allowed false. The redirect URL and the
  // control are read for a permission alone, so a refusal is never kept by KeepUrlVerdict.
  if (request.mSuccess && ParseReply("ParseCheckDomain", request.mResponseBody, root) && Read(root, "result", allowed) &&
      allowed && Read(root, "redirect_url", redirectUrl))
    VexaApiParser::ParseRatelimit(root, control);
  AnswerDomainChecks(AskedAppId(request), request.mUrl, redirectUrl, allowed, control);
  Log(kLogInfo, "OnDomainChecked") << ", isVerified:" << allowed;
}

// On the main runner, as the web views' own events are: a web view knows by which id a navigation waits only when that event
// has returned, and a verdict can be quicker.
void VexaWebApiAccessor::AnswerDomainChecks(const Text& appId, const Text& url, const Text& redirectUrl, bool allowed,
                                            const JsApiControl& control) {
  // Everything is captured by value, because the task may run after the caller's arguments are
  // gone.
  const auto answer = [=, this] {
    // Those who are answered leave the list before the sink is called, since the sink may start
    // new checks that change it. For the waiting A/u, B/v, A/u, an answer to A/u leaves B/v and
    // serves the other two in their order of arrival.
    const auto others = std::stable_partition(mPendingDomainChecks.begin(), mPendingDomainChecks.end(),
                                              [&](const auto& check) { return check.appId != appId || check.url != url; });
    const std::vector<PendingDomainCheck> answered(others, mPendingDomainChecks.end());
    mPendingDomainChecks.erase(others, mPendingDomainChecks.end());
    Text host;
    VexaUtil::GetHttpsHostAndPort(redirectUrl, host);
    host.MakeLower();
    RunningApps& apps = Core()->GetRunningApps();
    for (const PendingDomainCheck& check : answered) {
      *check.verdict = allowed ? kUrlAllowed : kUrlRefused;
      if (!host.IsEmpty()) apps.KeepUrlVerdict({appId, check.runningEnv, check.webviewId}, host, control);
      Log(kLogInfo, "OnDomainChecked") << ",Js Api Call response done, reqId: " << check.requestId << ",verified " << allowed
                                       << ", appId:" << appId;
      if (!allowed)
        Log(kLogInfo, "OnDomainChecked", MemoryLabel{"2D5xEY7QJ1O"}) << ",reqId: " << check.requestId << ", appId:" << appId;
      if (IVexaCommonUISink* sink = Core()->GetUISink())
        sink->OnUrlVerified(check.requestId, appId, check.url, redirectUrl, allowed);
    }
  };
  // If the task cannot be posted, the waiters are answered on this thread rather than left
  // pending.
  if (!PostNamedTask("UrlVerifiedOnce", 0, kOnce, 0, answer)) answer();
}

}  // namespace quol_apps
