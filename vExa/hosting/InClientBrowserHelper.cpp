/*
 * Gives a page a separate browser window for a web address, and tells that page once how the visit
 * ended. OpenInClientBrowser finds or creates the window, records the session under its web-view
 * id, registers this object as the window's sink and only then navigates. Messages from the window
 * pass through OnRecvWebMessage to HandleMessage, which decides by the address the sender stood at
 * what it may learn or do. A session ends by its page's call or by the window's destruction, and
 * both go through EndSession. The sink callbacks that touch the session map take the module lock
 * first.
 */
#include "vExa/hosting/InClientBrowserHelper.h"

#include <algorithm>
#include <utility>

#include "vExa/core/JsonRead.h"
#include "vExa/core/Log.h"
#include "vExa/core/ModuleLock.h"
#include "vExa/core/ModuleParts.h"
#include "vExa/core/Site.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/hosting/AppCommonInst.h"
#include "vExa/hosting/AppPage.h"
#include "vExa/hosting/VexaInterfaceImplV2.h"
#include "vExa/hosting/WebViews.h"
#include "vExa/jssdk/ApiRecords.h"
#include "vExa/jssdk/JsError.h"

namespace quol_apps {
namespace {

void LogNavigation(const char* method, ITolvaWebView* webview) {
  Log(kLogInfo, method) << "webviewId:" << IdOfReportingWebView(webview) << ", url: " << kMasked;
}

// The list is set to an empty array, so the page reads [] and not null.
Json::Value ComposeConfig() {
  Json::Value config;
  config["unsupportedApis"] = Json::arrayValue;
  config["clientVersion"] = ToJson(QuolAppDataCache::GetClientVersion());
  return config;
}

// Without a "data" member the result stays false and the message empty, so the opener's event
// carries the same three members either way.
Json::Value ComposeEndByPage(const Json::Value& call) {
  bool result = false;
  Text message;
  if (const Json::Value* data = FindMember(call, "data")) {
    Read(*data, "result", result);
    Read(*data, "message", message);
  }
  Json::Value how;
  how["endBy"] = "api";
  how["result"] = result;
  how["message"] = ToJson(message);
  return how;
}

}  // namespace

// The object is never deleted, so no destructor runs at exit while a window still holds the
// pointer that AddWebViewInstSink was given.
InClientBrowserHelper& InClientBrowserHelper::GetInstance() {
  static InClientBrowserHelper* helper = new InClientBrowserHelper;
  return *helper;
}

// One match is enough. The opener's page is used without a null check, so every entry must hold
// one, if only a page that is nobody's.
bool InClientBrowserHelper::UrlSessionEntry::IsAt(const Text& shownUrl) const {
  return VexaUtil::SameOrigin(shownUrl, url) || IsInSiteOf(shownUrl, url) || VexaUtil::SameOrigin(shownUrl, openerUrl) ||
         openerPage->IsOwnAddress(shownUrl);
}

// The pointer stays good while other sessions are added, but not after its own entry is erased.
// Null means that the window has no entry.
InClientBrowserHelper::UrlSessionEntry* InClientBrowserHelper::FindSession(const Text& webviewId) {
  const auto found = mSessions.find(webviewId);
  return found == mSessions.end() ? nullptr : &found->second;
}

bool InClientBrowserHelper::OpenInClientBrowser(const PageRef& opener, const UrlSessionInfo& info) {
  HostPtr<ITolvaWebViewService> service = Kor::GetTolvaWebViewService();
  if (!service || !VexaUtil::IsHttpOrHttps(info.url)) {
    Log(kLogFailure, "OpenInClientBrowser") << (service ? ", not http or https scheme" : ", no web views");
    return false;
  }
  const auto app = VexaInterfaceImplV2::GetInstance().GetAppCommonInst(opener.webviewId);
  const auto openerPage = app ? app->ShownPage() : std::make_shared<const AppPage>();
  const int32_t width = info.hasSize ? info.width : 0, height = info.hasSize ? info.height : 0;
  // An opener has one window at most. A session that has ended has no opener any more and never
  // matches, so the same page then gets a new window.
  const auto own = std::ranges::find_if(mSessions, [&](const auto& one) { return one.second.opener == opener; });
  // A copy, because the erase below destroys the key in the map.
  Text windowId = own == mSessions.end() ? Text() : own->first;
  HostPtr<ITolvaWebView> window = GetTolvaWebViewById(windowId);
  if (window) {
    Log(kLogInfo, "OpenInClientBrowser") << ",already exist url session window, will bring to front and navigate again";
    window.Call(&ITolvaWebView::BringToFront, width, height);
  } else {
    // With no earlier session the id is empty and nothing is erased. The warning is thus written
    // only when a session was left behind by a window that is gone.
    if (mSessions.erase(windowId))
      Log(kLogWarning, "OpenInClientBrowser") << ",cannot find webview inst:" << windowId << ", will re-create dialog.";
    // It is created empty, because its first document has to find the session.
    constexpr int32_t kSessionWindow = 64;
    const TolvaWebViewCreateParam param{{}, "jsOCHelper", kSessionWindow, width, height};
    windowId = service.Call(&ITolvaWebViewService::CreateTolvaWebView, param);
    window = GetTolvaWebViewById(windowId);
    if (!window) {
      Log(kLogFailure, "OpenInClientBrowser") << "create webview fail";
      if (!windowId.IsEmpty()) service.Call(&ITolvaWebViewService::CloseTolvaWebView, windowId);  // it would stay empty
      return false;
    }
  }

  // Replaces the whole entry when the window is reused, which also clears the mark of a waiting
  // long message. It has to come before Navigate, or the first document could ask for its context
  // and be told "null".
  mSessions[windowId] = {opener, openerPage, opener.url, info.url, VexaUtil::JsonToString(info.appRunningContext)};
  window.Call(&ITolvaWebView::AddWebViewInstSink, this);
  TolvaNavigateParam target;
  target.url = info.url;
  target.iframeDomains = {"*"};
  window.Call(&ITolvaWebView::Navigate, target);
  return true;
}

// The entries are kept because their windows are still open. Without an opener a later end is
// silent, and "null" is still valid JSON for a page that asks for its context. Clearing the mark
// lets the next long message in.
void InClientBrowserHelper::OnSignOff() {
  for (auto& [webviewId, session] : mSessions) {
    session.opener.reset();
    session.runningContext = "null";
    session.isLongUnread = false;
  }
}

void InClientBrowserHelper::EndSession(const Text& webviewId, const Json::Value& how) {
  UrlSessionEntry* session = FindSession(webviewId);
  if (!session) return;
  // The opener is taken out before it is told, so a second end finds none. When the page finishes
  // the session and its window is then destroyed, the opener hears "api" and no "user" after it.
  if (const auto opener = std::exchange(session->opener, std::nullopt))
    Core()->TriggerJsEventToPage(*opener, "onUrlSessionClosed", VexaUtil::JsonToString(how));
}

void InClientBrowserHelper::OnTolvaWebViewInstDestroyed(ITolvaWebView* webview) {
  ModuleLock::Hold hold;
  if (!webview) return;
  Json::Value how;
  how["endBy"] = "user";
  const Text webviewId = IdOfReportingWebView(webview);
  // Must precede the erase, since the opener is read from the entry.
  EndSession(webviewId, how);
  mSessions.erase(webviewId);
}

// The marketplace has allowed the window's first address; from there the user may go anywhere.
void InClientBrowserHelper::OnNavigateStart(ITolvaWebView* webview, const Text&, int32_t& allowState, Text&, bool& handled) {
  ModuleLock::Hold hold;
  if (!webview) return;
  LogNavigation("OnNavigateStart", webview);
  allowState = kNavigateAllow;
  handled = true;
}

void InClientBrowserHelper::OnIframeNavigateStart(ITolvaWebView* webview, const Text&, int32_t& allowState, Text&,
                                                  bool& handled) {
  ModuleLock::Hold hold;
  if (!webview) return;
  LogNavigation("OnIframeNavigateStart", webview);
  allowState = kNavigateAllow;
  handled = true;
}

void InClientBrowserHelper::OnNavigateFinish(ITolvaWebView* webview, const Text&, int32_t, int32_t) {
  ModuleLock::Hold hold;
  if (webview) LogNavigation("OnNavigateFinish", webview);
}

void InClientBrowserHelper::OnRecvWebMessage(ITolvaWebView* webview, const Text& message, bool& handled) {
  ModuleLock::Hold hold;
  if (!webview) return;
  // Set even for messages that are dropped below.
  handled = true;
  const Text webviewId = IdOfReportingWebView(webview);
  // Read now, because the window may show another site by the time a long message is handled.
  const Text shownUrl = GetTolvaWebViewById(webviewId).Call(&ITolvaWebView::GetUrl);
  if (message.GetLength() < VexaUtil::kLongText) return HandleMessage(webviewId, shownUrl, message);
  // Any site may be shown here, and this thread is the user interface's. All apps share the one that reads.
  constexpr size_t kLargestMessage = 512 * 1024;
  UrlSessionEntry* session = FindSession(webviewId);
  // The order matters: the mark is set only for a message that is within the limit and has a
  // session. A length of 524288 still passes, 524289 does not. While one long message waits,
  // further ones from that window are dropped.
  if (message.GetLength() > kLargestMessage || !session || std::exchange(session->isLongUnread, true)) {
    Log(kLogFailure, "OnRecvWebMessage") << "JS message size too big. size=" << message.GetLength();
    return;
  }
  Core()->PostTask([=, this] {
    // Looked up again, as the window may have gone while the task waited. The mark is cleared
    // before the message is handled, whatever comes of it.
    if (UrlSessionEntry* session = FindSession(webviewId)) session->isLongUnread = false;
    HandleMessage(webviewId, shownUrl, message);
  });
}

// From the page that stood at `shownUrl` then.
void InClientBrowserHelper::HandleMessage(const Text& webviewId, const Text& shownUrl, const Text& message) {
  Json::Value call;
  Text jsCallId, api;
  if (VexaUtil::ParseJsonData(message, call, true)) {
    Read(call, "jsCallId", jsCallId);
    Read(call, "apiName", api);
  } else {
    Log(kLogFailure, "JsSdkMessageToNativeFuncInfo") << "fail to parse json data";
  }
  // Text that fails to parse leaves both empty and ends here too. Without a call id no reply could
  // be matched to its call.
  if (jsCallId.IsEmpty() || api.IsEmpty()) {
    Log(kLogInfo, "OnRecvWebMessage") << "js msg format invalid.";
    return;
  }

  const HostPtr<ITolvaWebView> window = GetTolvaWebViewById(webviewId);
  const UrlSessionEntry* session = FindSession(webviewId);
  // Judged by the address at the time of sending, not by where the window stands now.
  const bool isItsPage = session && session->IsAt(shownUrl);
  const auto reply = [&](const Text& result) {
    const Text url = window.Call(&ITolvaWebView::GetUrl);  // reading a long message takes a while
    // The answer is dropped when the window has moved to another origin, so a context meant for
    // one site does not reach the next. A move within the same origin still gets it.
    if (url != shownUrl && !VexaUtil::SameOrigin(url, shownUrl)) return;
    RespJsResultToWebview(window, VexaUtil::ComposeJsApiRespJson(jsCallId, JsError::Ok, result, {}, {}));
  };
  // Answered for any page, since it holds nothing of the session.
  if (api == "config") {
    reply(VexaUtil::JsonToString(ComposeConfig()));
  } else if (api == "getUrlSessionRunningContext") {
    // A foreign page gets the same "null" as one whose session was cleared by a sign-off.
    reply(isItsPage ? session->runningContext : Text("null"));
  } else if (api == "notifyUrlSessionFinished" && isItsPage) {
    // The entry itself remains until the window is destroyed. This call gets no reply, and from a
    // foreign page it is ignored.
    EndSession(webviewId, ComposeEndByPage(call));  // first: the window closes by the page's wish, not by the user's
    HostPtr(Kor::GetTolvaWebViewService()).Call(&ITolvaWebViewService::CloseTolvaWebView, webviewId);
  }
}

// The script is the same for every document in the window and depends on no session, so the lock
// is not needed here.
void InClientBrowserHelper::OnGetDocumentCreatedRunScript(ITolvaWebView*, Text& script, bool& handled) {
  script = "window._qx_url_session = true;";
  handled = true;
}

}  // namespace quol_apps
