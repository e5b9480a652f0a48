// What web views report: navigations to decide, messages of pages, headers and scripts to give.
#include <algorithm>

#include "platform/Guid.h"
#include "vExa/core/JsonRead.h"
#include "vExa/core/Log.h"
#include "vExa/core/ModuleParts.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/hosting/VexaInterfaceImplV2.h"
#include "vExa/hosting/WebViews.h"
#include "vExa/meeting/IConfAppDelegate.h"
#include "vExa/services/IPtAppDelegate.h"
#include "vExa/services/ProcessMessages.h"
#include "vExa/services/VexaServiceHelper.h"
#include "vExa/webservice/VexaWebServiceDelegate.h"

namespace quol_apps {
namespace {

// Answers what web views report: it decides navigations and iframes, passes the messages of pages
// to the core, and composes request headers and the scripts of new documents. A callback takes the
// module lock, finds the instance by the web view's id, and leaves its results as they were when
// there is none to ask. The instance then names the page concerned, which may be the shown one,
// the next one or the one that speaks. Pages of the client itself are left alone where
// navigations, headers and scripts are decided. A navigation that the marketplace has yet to judge
// stays pending under a request id recorded with the core.
Text IdOf(ITolvaWebView* webview, const char* event) {
  if (!webview) Log(kLogInfo, event) << ", nullptr!";
  return IdOfReportingWebView(webview);
}

// How the web view has opened the page by itself. It may tell of another app, whose page has not come.
int32_t HybridStateOf(const AppPage& page, HostPtr<ITolvaWebView> webview) {
  TolvaHybridAppInfo info;
  webview.Call(&ITolvaWebView::GetHybridAppInfo, info);
  return info.appId == page.AppId() ? info.state : int32_t(TolvaHybridAppInfo::kNoHybridApp);
}

// A link into a meeting goes to the main client, which joins.
bool HandOverJoinMeetingLink(const Text& url, VExaRunningEnv env) {
  if (IsMeetingEnv(env)) {
    IConfAppDelegate* meeting = Meeting();
    IWebServiceDelegate* webService = VexaInterfaceImpl::GetWebServiceDelegate();
    // The meeting delegate must be there, while the web service is optional and merely gets the
    // first say. A link that neither of them knows returns false and goes through the ordinary
    // navigation rules.
    if (!meeting || !((webService && webService->IsValidJoinMeetingLink(url)) || meeting->IsValidJoinMeetingLink(url)))
      return false;
    // The link goes out as a message to the other process, so true means that it was sent, not
    // that the meeting was joined.
    SendToPt(ProcessMessage::JoinMeetingLink, url);
    return true;
  }
  // Outside a meeting the main client can be called directly, and its answer tells whether it took
  // the link. Without a main client the link is treated like any other.
  IPtAppDelegate* mainClient = MainClient();
  return mainClient && mainClient->JoinMeetingByLink(url);
}

// The domains as elements of a script's list. What no host pattern holds could end the quotes, so it is left out.
Text QuotedDomains(const std::vector<Text>& domains) {
  // The hosts a.example and b.example give 'a.example','b.example'. The brackets are left to the
  // script that takes the list, and nothing usable gives an empty text.
  Text list;
  for (const Text& domain : domains) {
    if (!VexaUtil::IsHostPattern(domain)) continue;
    // Looks at the list and not at the position, so that a left-out first domain leaves no comma
    // at the start.
    if (!list.IsEmpty()) list += ",";
    list += "'" + domain + "'";
  }
  return list;
}

constexpr const char* kSecurityPolicyListener =
    "\nwindow.addEventListener(\"securitypolicyviolation\", (e) => {\n"
    "  console.error(\"Quol App:\" + \" Content Security Policy Violation - Check app's domain allow list in the"
    " Marketplace Build Flow: \" +\n"
    "    e.blockedURI + \" violated the \" + e.violatedDirective + \" directive for \" + e.documentURI);\n"
    "})\n";

}  // namespace

void VexaInterfaceImplV2::OnTolvaWebViewInstCreated(ITolvaWebView* webview, bool success) {
  ModuleLock::Hold hold;
  const Text webviewId = IdOf(webview, "OnTolvaWebViewInstCreated");
  auto instance = GetAppCommonInst(webviewId);
  if (!instance) return;
  Log(kLogInfo, "OnTolvaWebViewInstCreated") << ", success:" << success;
}

void VexaInterfaceImplV2::OnTolvaWebViewInstDestroyed(ITolvaWebView* webview) {
  ModuleLock::Hold hold;
  const Text webviewId = IdOf(webview, "OnTolvaWebViewInstDestroyed");
  if (webviewId.IsEmpty()) return;
  Log(kLogInfo, "OnTolvaWebViewInstDestroyed") << ",webviewId:" << webviewId;
  mFormerAppWebviews.erase(webviewId);
  if (auto instance = GetAppCommonInst(webviewId)) {
    // First of all, so that nothing is loaded or reported here any more.
    instance->Detach();
    // The entry goes before Close, while the rest of the block works with the local instance. Code
    // that Close sets off should not count on finding this web view in the map.
    mAppInsts.erase(webviewId);
    VexaServiceHelper* meeting = Cache()->GetServiceHelperByEnv(kMeetingEnv);
    if (instance->FirstOpen().openPurpose == kOpenSidecar && meeting)
      meeting->TriggerJsEventOnCollaborateChange(instance->AppId(), kCollaborateEndSidecar);
    instance->Close();
  } else {
    // A web view without an instance may still have a page to end, which is then known by the web
    // view's id alone.
    EndPage(webviewId, {});
  }
}

// --- navigation

void VexaInterfaceImplV2::OnNavigateStart(ITolvaWebView* webview, const Text& url, int32_t& allowState, Text& requestId,
                                          bool& handled) {
  ModuleLock::Hold hold;
  const Text webviewId = IdOf(webview, "OnNavigateStart");
  auto instance = GetAppCommonInst(webviewId);
  if (!instance || instance->AppId().IsEmpty()) return;
  // Tells which page the address belongs to, whether that page is still to come, and where the
  // navigation starts from. The rules below judge by this page, which need not be the one on show.
  const AppCommonInst::Navigation navigation = instance->NavigationTo(url);
  const AppPage& page = *navigation.page;
  // No app's page is there or coming, so this is the client's own.
  if (!navigation.isNext && instance->IsEmpty()) mClientsPages.try_emplace(webviewId);
  if (IsClientsOwn(page, webviewId)) return;  // the client's own page goes where it likes
  // Set before the decision, so that refusing, allowing and waiting all count as handled here.
  handled = true;
  // Asked before the domain rules, so a link into a meeting does not load here even if its host is
  // allowed. A page that is nobody's has no environment to go by, so the instance's own is used.
  if (HandOverJoinMeetingLink(url, page.IsNobodys() ? instance->RunningEnv() : page.RunningEnv())) {
    Log(kLogInfo, "OnNavigateStart") << ", IsValidJoinMeetingLink";
    allowState = kNavigateRefuse;
  } else {
    allowState = DecideNavigation(*instance, navigation, url, requestId);
  }
  // A link handed over to the client passes through here too. A replaced launcher navigation does
  // not: it turns to refused in the other branch, after this test, and so is neither reported as a
  // refusal nor written to the console.
  if (allowState == kNavigateRefuse) {
    instance->OnNavigationRefused(url);
    instance->Log403ErrorToDevToolsConsole(url);
  } else if (allowState == kNavigateAllow && ReplaceLauncherNavigation(*instance, page, url)) {
    allowState = kNavigateRefuse;
  }
  Log(kLogInfo, "OnNavigateStart") << ", url:" << kMasked << ", reqId:" << requestId << ", allowNavigateState:" << allowState
                                   << ", handled:" << handled;
}

// Tries the answers that are known here first and asks the marketplace last; the first rule that
// applies decides. requestId is written for a pending answer and is otherwise left as it came.
int32_t VexaInterfaceImplV2::DecideNavigation(AppCommonInst& instance, const AppCommonInst::Navigation& navigation,
                                              const Text& url, Text& requestId) {
  const AppPage& page = *navigation.page;
  const VexaContext& context = page.Context();
  const VExaRunningEnv env = page.RunningEnv();
  // Stands before the host test on purpose: from an error page even the app's own host is refused,
  // and nothing but the error page itself may load.
  if (context.IsErrorPage())
    return url.CompareNoCase(context.errorPage) == 0 || AppPage::IsSameDocument(url, context.errorPage) ? kNavigateAllow
                                                                                                        : kNavigateRefuse;
  if (page.IsSameHostAsApp(url)) return kNavigateAllow;
  // This app's links to other hosts leave the web view: the system browser opens them, and the
  // refusal keeps the page where it is.
  if (page.IsLabApp18()) {
    Log(kLogInfo, "OnNavigateStart") << ", appId:" << page.AppId() << ", opens in the system browser";
    OpenUrlInSystemBrowser(url, env);
    return kNavigateRefuse;
  }
  const HostPtr<ITolvaWebView> webview = instance.Webview();
  if (!webview) return kNavigateRefuse;
  // The framework's state describes what is on show, so it is not asked about a page that is still
  // to come. For an app loaded from local resources the decision ends here, without the
  // marketplace.
  if (&page == instance.ShownPage().get() && HybridStateOf(page, webview) == TolvaHybridAppInfo::kFromLocalResources) {
    if (AppPage::IsSameDocument(url, page.LocalUrl())) return kNavigateAllow;  // a reload
    Log(kLogInfo, "VerifyUrl") << "load load app not verify domain to marketplace.";
    return kNavigateRefuse;
  }

  // The marketplace decides. Its verdict may come before VerifyUrl returns. What counts is where the page comes from:
  // GetCurrentUrl may be the very URL that is to be checked.
  const VerifyUrlInfo info{page.AppId(), navigation.from, url, instance.WebviewId(), env};
  const Text checkId = Kor::KorGUID().ToText();
  // Must come before VerifyUrl, because a verdict that arrives during the call has to find its web
  // view under this id.
  RecordReqId(RequestType::UrlCheck, checkId, info.webviewId);
  // Starts as refused, so a check that sets no state does not open the way.
  uint32_t state = kUrlRefused;
  Core()->VerifyUrl(info, state, checkId);
  if (state == kUrlPending && IsRenderingWebView(info.webviewId)) {
    // The page draws the meeting's picture and cannot wait.
    if (VexaUtil::IsUrlHostInDomainList(page.GetAllowedDomainsForApp(), url))
      state = kUrlAllowed;
    else
      instance.Log403ErrorToDevToolsConsole(url);
  }
  // The caller gets the same id that was recorded, which ties the later verdict to this
  // navigation. The record therefore stays.
  if (state == kUrlPending) {
    requestId = checkId;
    return kNavigatePending;
  }
  // The returned id is dropped; the call is here to take back the record of a check that is
  // already settled.
  GetWebviewIdByReqId(RequestType::UrlCheck, checkId, true);
  return state == kUrlRefused ? kNavigateRefuse : kNavigateAllow;
}

// The launcher's pages load with fresh headers only. True: this navigation is dropped, and another one takes its place.
bool VexaInterfaceImplV2::ReplaceLauncherNavigation(AppCommonInst& instance, const AppPage& page, const Text& url) {
  // Applies to a launcher that comes from the network and is going to its own address. Headers
  // play no part in replacing the navigation of a launcher loaded from local resources.
  if (!page.IsLauncherApp() || page.Context().IsLocalResource() || !page.IsOwnAddress(url)) return false;
  Text newUrl = url;
  bool wantsNewToken = false;
  if (UrlStructure parts; VexaUtil::GetUrlStructure(url, parts)) {
    // The count of removed items becomes the flag. With a=1&RefreshToken=True, a=1 stays and the
    // flag is true; refreshtoken=false stays in the query and asks for nothing. Taking the item
    // out also keeps the new navigation from asking for a token once more.
    wantsNewToken = std::erase_if(parts.query, [](const auto& item) {
      return item.name.CompareNoCase("refreshtoken") == 0 && item.value.CompareNoCase("true") == 0;
    });
    IWebServiceDelegate* webService = VexaInterfaceImpl::GetWebServiceDelegate();
    if (wantsNewToken) newUrl = webService ? webService->GetUrl(parts) : Text();
  }
  // Headers that are there and no wish for a new token let the navigation go on. If the headers
  // are missing, it is replaced although newUrl is still the same as url.
  if (!wantsNewToken && !page.Context().headers.empty()) return false;
  Log(kLogInfo, "OnNavigateStart") << ", url:" << LengthForLog(url) << ", newUrl:" << LengthForLog(newUrl);
  // The instance has the last word: on false the caller leaves the navigation allowed.
  return instance.ReplaceLauncherNavigation(url, newUrl);
}

void VexaInterfaceImplV2::OnIframeNavigateStart(ITolvaWebView* webview, const Text& url, int32_t& allowState,
                                                Text& requestId, bool& handled) {
  ModuleLock::Hold hold;
  const Text webviewId = IdOf(webview, "OnIframeNavigateStart");
  auto instance = GetAppCommonInst(webviewId);
  if (!instance || !instance->Webview() || url.IsEmpty()) return;
  Text pageUrl;
  // Fills pageUrl with the address of the page that is speaking, which the launcher's rule
  // compares with the iframe's address.
  const auto page = instance->SpeakingPage(pageUrl);
  if (IsClientsOwn(*page, webviewId)) return;  // the client's own page shows what it likes
  handled = true;
  // Settled at once from what is known here. An iframe is not left pending, so requestId stays as
  // it came.
  allowState = MayShowIframe(*instance, *page, pageUrl, url) ? kNavigateAllow : kNavigateRefuse;
  Log(kLogInfo, "OnIframeNavigateStart") << ", url:" << LengthForLog(url) << ", reqId:" << requestId
                                         << ", allowNavigateState:" << allowState << ", handled:" << handled;
}

bool VexaInterfaceImplV2::MayShowIframe(AppCommonInst& instance, const AppPage& page, const Text& pageUrl, const Text& url) {
  // An address such as about:blank names no host and would fail the host test below.
  if (url.Str().starts_with("about:")) return true;
  bool allowed;
  // For the launcher one of three grounds is enough: the web view service allows the address, it
  // is on the app's host, or it shares an https host with the speaking page.
  if (page.IsLauncherApp()) {
    allowed = HostPtr(Kor::GetTolvaWebViewService()).Call(&ITolvaWebViewService::IsUrlAllowedByService, url) ||
              page.IsSameHostAsApp(url) || VexaUtil::SameHttpsHost(url, pageUrl);
  } else {
    UrlInfo parsed;
    // Must come before the lists: an address without a host matches no entry, and under a block
    // list that would let it in. These refusals return directly and write nothing to the console.
    if (!parsed.ParseUrl(url) || parsed.GetHost().IsEmpty() || parsed.IsLocalHost()) return false;
    std::vector<Text> domains;
    bool isAllowList;
    page.ComposeNavigationDomainList(instance.WebviewId(), domains, isAllowList);
    // What is on a block list stays out under every scheme and port.
    allowed = isAllowList ? VexaUtil::IsUrlHostInDomainList(domains, url)
                          : !VexaUtil::IsUrlHostInDomainList(domains, "https://" + parsed.GetHost());
  }
  if (!allowed) instance.Log403ErrorToDevToolsConsole(url);
  return allowed;
}

void VexaInterfaceImplV2::OnNavigateFinish(ITolvaWebView* webview, const Text& url, int32_t errorCode, int32_t httpStatus) {
  ModuleLock::Hold hold;
  auto instance = GetAppCommonInst(IdOf(webview, "OnNavigateFinish"));
  if (!instance) return;
  Log(kLogInfo, "OnNavigateFinish") << ", url=" << kMasked << ", errCode=" << errorCode << ", httpstatus=" << httpStatus;
  // The error code alone decides whether the load failed. A 404 that comes with error code 0 is
  // passed on as a load without error, since httpStatus is just logged.
  instance->OnLoadEnds(url, errorCode != 0);
}

// --- pages

void VexaInterfaceImplV2::OnRecvWebMessage(ITolvaWebView* webview, const Text& message, bool& handled) {
  ModuleLock::Hold hold;
  const Text webviewId = IdOf(webview, "OnRecvWebMessage");
  auto instance = GetAppCommonInst(webviewId);
  if (!instance || !instance->Webview() || message.IsEmpty()) return;
  Text url;
  const auto page = instance->SpeakingPage(url);
  if (page->IsNobodys()) {  // a call without an app id would pass every check
    Log(kLogInfo, "OnRecvWebMessage") << ", dropped, the page is no app's";
    return;
  }
  const Text requestId = Kor::KorGUID().ToText();
  // The app id, address and environment come from the instance and not from the message, so a page
  // cannot name another app as the caller.
  handled = CallFromPage({page->AppId(), url, message, {}, webviewId, page->RunningEnv()}, RequestType::JsCall, requestId);
  Log(kLogInfo, "OnRecvWebMessage") << ", message:" << LengthForLog(message) << ", jsReqId:" << requestId
                                    << ", handled:" << handled;
}

void VexaInterfaceImplV2::OnGetRequestHeaderMap(ITolvaWebView* webview, const Text& url, std::map<Text, Text>& headers,
                                                bool& handled) {
  ModuleLock::Hold hold;
  const Text webviewId = IdOf(webview, "OnGetRequestHeaderMap");
  auto instance = GetAppCommonInst(webviewId);
  if (!instance) return;
  // The second argument tells the instance whether the client brought headers of its own, so it
  // has to be read before the map is replaced below.
  const auto page = instance->OnLoadBegins(url, !headers.empty());
  if (IsClientsOwn(*page, webviewId)) return;  // the client has given its own page's
  // Replaces the whole map: for an app's page, what the client had put in does not remain.
  headers = instance->ComposeHttpRequestHeaderMap(page, url);
  // No navigation tells that the launcher loads itself again, so that nobody has fetched fresh ones. The host that serves
  // its package gets none.
  const bool isFromPackage = page->Context().IsLocalResource() && page->IsSameHostAsApp(url);
  // Looks at the headers kept with the page's context, not at the composed map, which may hold
  // others.
  const bool lacksHeaders = page->Context().headers.empty() && !isFromPackage;
  // merge adds the names that the map lacks, so a header composed above wins over a fresh one of
  // the same name.
  if (lacksHeaders && page->IsLauncherApp() && page->IsOwnAddress(url))
    headers.merge(Cache()->ComposeLauncherContextWithToken(page->RunningEnv(), page->AppId(), {}).headers);
  handled = true;
  Log(kLogInfo, "OnGetRequestHeaderMap") << ", url" << LengthForLog(url) << ", headers size:" << headers.size();
}

void VexaInterfaceImplV2::OnGetDocumentCreatedRunScript(ITolvaWebView* webview, Text& script, bool& handled) {
  ModuleLock::Hold hold;
  const Text webviewId = IdOf(webview, "OnGetDocumentCreatedRunScript");
  auto instance = GetAppCommonInst(webviewId);
  if (!instance || !instance->Webview()) return;
  VexaInterfaceImpl* core = Core();
  // This moves the instance on to its next document, so call it once for a created document and
  // use the page it returns for everything below.
  const auto page = instance->BeginNextDocument();
  if (IsClientsOwn(*page, webviewId)) return;  // the client's own page needs no guard
  const Text appId = page->AppId();

  // What the caller had in script is dropped, but not before it is clear that the page is not the
  // client's own.
  script = Text();
  // The semicolon after a piece keeps it from running into the next one; an empty piece adds
  // nothing.
  const auto add = [&](const Text& piece) {
    if (!piece.IsEmpty()) script += piece + ";";
  };
  add(core->GetWebSocketAllowListScript(QuotedDomains(page->GetAllowedDomainsForApp()), appId, webviewId,
                                        page->RunningEnv()));
  Text noServiceWorkers;
  core->GetUnregisterServiceWorkersScript(appId, &page->Context(), noServiceWorkers);
  add(noServiceWorkers);
  Text ofHost;
  // The host's sink may add a script of its own. For a page that is nobody's it is not asked, and
  // ofHost stays empty.
  if (!page->IsNobodys()) instance->TellSink(page, &IVexaSink::GetDocumentCreatedScript, ofHost);
  add(ofHost);
  // Tells the page's scripts that the app was loaded locally. The framework is asked just for
  // pages opened as hybrid, since a local context settles it already.
  if (page->Context().IsLocalResource() ||
      (page->Open().isHybrid && HybridStateOf(*page, instance->Webview()) == TolvaHybridAppInfo::kFromLocalResources))
    script += "window.vexa_local_load = \"yes\";";
  add(kSecurityPolicyListener);
  handled = true;
}

void VexaInterfaceImplV2::OnWindowOpenRequested(ITolvaWebView* webview, const TolvaWindowOpenRequest& request,
                                                TolvaWindowOpenResult& result) {
  ModuleLock::Hold hold;
  auto instance = GetAppCommonInst(IdOf(webview, "OnWindowOpenRequested"));
  if (!instance) return;
  Text url;
  const auto page = instance->SpeakingPage(url);
  // Leave to open windows holds while the page speaks from its own address. After moving elsewhere
  // it is treated like a page without that leave.
  const bool opensWindows = page->IsWindowOpenAllowed() && page->IsOwnAddress(url);
  if (opensWindows) {
    result.handled = true;
    result.action = request.newTab ? 3 : 4;
    if (!request.newTab) result.domains = {"*"};
  }
  // With leave, a new tab is both handled here and reported as an event, while a window is handled
  // without one. Without leave the event is sent in both cases, and result stays as it came.
  if (request.newTab || !opensWindows) instance->TriggerOpenLinkEvent(request.url, "newTab");
}

void VexaInterfaceImplV2::OnWebviewRecycled(ITolvaWebView* webview) {
  ModuleLock::Hold hold;
  const Text webviewId = IdOf(webview, "OnWebviewRecycled");
  if (webviewId.IsEmpty()) return;
  auto instance = GetAppCommonInst(webviewId);
  // The core may still list apps as running in a web view that has no instance, so they are
  // removed by id.
  if (!instance) return Core()->RemoveRunningAppsByWebviewId(webviewId);
  instance->OnRecycled();
  Log(kLogInfo, "OnWebviewRecycled") << ", webviewId:" << webviewId;
}

void VexaInterfaceImplV2::OnWebViewRestoreStart(ITolvaWebView* webview, bool& handled) {
  ModuleLock::Hold hold;
  const Text webviewId = IdOf(webview, "OnWebViewRestoreStart");
  auto instance = GetAppCommonInst(webviewId);
  if (!instance) return;
  // Comes before the shown page is read, so that the decision below is made after the instance has
  // taken note of its next page.
  instance->NoticeNextPage();
  const auto page = instance->ShownPage();
  // An app that stays and was opened by the framework as hybrid is not reloaded here, and handled
  // is left as it came.
  if (instance->Stays(page->AppId()) && HybridStateOf(*page, instance->Webview()) != TolvaHybridAppInfo::kNoHybridApp) {
    Log(kLogInfo, "OnWebViewRestoreStart") << ", OnWebViewRestoreStart skipped for hybrid app.";
  } else if (instance->ReloadApp(kRefreshReload)) {
    Log(kLogInfo, "OnWebViewRestoreStart") << ", OnWebViewRestoreStart handled by vexa common.";
    handled = true;
  }
}

void VexaInterfaceImplV2::OnWebViewEvent(ITolvaWebView* webview, int32_t eventId, const void* argument, bool& handled) {
  enum { kReloadPressed = 4001, kReloadFromMenu = 4009 };
  // Tested before the lock is taken, so other events pass without waiting for the module.
  if (eventId != kReloadPressed && eventId != kReloadFromMenu) return;
  ModuleLock::Hold hold;
  auto instance = GetAppCommonInst(IdOf(webview, "OnWebViewEvent"));
  // A reload that the instance does not carry out leaves handled untouched. Unlike a restore,
  // which asks for kRefreshReload, the user's reload asks for kRefreshHome.
  if (!instance || !instance->ReloadApp(kRefreshHome)) return;
  Log(kLogInfo, "OnWebViewEvent") << ",refresh handled by vexa common.";
  handled = true;
}

void VexaInterfaceImplV2::OnOpenHybridApp(ITolvaWebView* webview, const TolvaHybridOpenResult& opened) {
  ModuleLock::Hold hold;
  if (auto instance = GetAppCommonInst(IdOf(webview, "OnOpenHybridApp"))) instance->OnOpenHybridApp(opened);
}

void VexaInterfaceImplV2::OnOsrPaint(ITolvaWebView* webview, const void* pixels, const TolvaViewSize& size, bool& handled) {
  ModuleLock::Hold hold;
  // Set first, so that a return before the picture has been copied reports it as not handled.
  handled = false;
  const Text webviewId = IdOf(webview, "OnOsrPaint");
  if (!IsRenderingWebView(webviewId)) {
    Log(kLogInfo, "OnOsrPaint") << " not layers osr browser:" << webviewId;
    return;
  }
  // The copy keeps the sender alive while the lock is released below, even if mVideoSender is
  // replaced or cleared in the meantime.
  const std::shared_ptr<VideoTransferSender> sender = mVideoSender;
  if (!sender || sender->IsQuitting()) return;
  const int32_t width = static_cast<int32_t>(size.width);
  const int32_t height = static_cast<int32_t>(size.height);
  // Gives up the lock until the end of the method, so that copying a picture does not hold up the
  // module. From here on use the local values and not the members.
  ModuleLock::Release copying;
  // The sender is set up with the first picture that reaches it; if that fails, the picture is
  // dropped and the next one tries again.
  if (!sender->IsInited() && !sender->Init()) return;
  // The one rectangle covers the whole picture: a view of 1280 by 720 gives 0, 0, 1280, 720.
  sender->SaveToSharedMemory({{0, 0, width, height}}, pixels, width, height);
  handled = true;
}

void VexaInterfaceImplV2::OnWebViewVisibilityChange(ITolvaWebView* webview, bool visible) {
  ModuleLock::Hold hold;
  const Text webviewId = IdOf(webview, "OnWebViewVisibilityChange");
  auto instance = GetAppCommonInst(webviewId);
  if (!instance) return;
  const Text appId = instance->AppId();
  Log(kLogInfo, "OnWebViewVisibilityChange") << ", appId:" << appId << ", isVisible:" << visible;
  if (!instance->Webview()) return;
  // In this context the mail side sends the event itself, and sending it here too would tell the
  // app twice.
  if (Cache()->GetRunningContextName(instance->RunningEnv(), appId, webviewId) == "inMail") {
    Log(kLogInfo, "OnWebViewVisibilityChange") << ", will trigger visibility event by mail itself.";
    return;
  }
  Json::Value data;
  data["visible"] = visible;
  Core()->TriggerJsEventByWebviewId(webviewId, "onAppVisibilityChange", VexaUtil::JsonToString(data));
}

}  // namespace quol_apps
