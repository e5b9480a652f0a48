#include "vExa/hosting/WebViews.h"

#include <algorithm>
#include <deque>
#include <string>
#include <string_view>
#include <unordered_map>

#include "vExa/core/Log.h"
#include "vExa/core/SinkSlot.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/hosting/VexaInterfaceImplV2.h"

namespace quol_apps {
namespace {

// The web views that the module has used, from the first time until their end.
class UsedWebViews final : public ITolvaWebViewInstSink {
 public:
  static UsedWebViews& GetInstance() {
    static UsedWebViews* const webviews = new UsedWebViews;
    return *webviews;
  }

  HostPtr<ITolvaWebView> Find(const Text& webviewId) {
    ModuleLock::Hold hold;
    if (const auto used = mSlots.find(webviewId); used != mSlots.end()) return used->second;
    ITolvaWebView* const found = AskFramework(webviewId);
    if (!found || std::ranges::count(mEnded, webviewId) > 0) return nullptr;
    mSlots.try_emplace(webviewId, found);
    HostPtr(found).Call(&ITolvaWebView::AddWebViewInstSink, this);
    // One that ended before it had this sink has told nobody.
    if (!AskFramework(webviewId)) mSlots.erase(webviewId);
    return found;
  }

  void OnTolvaWebViewInstDestroyed(ITolvaWebView* webview) override {
    ModuleLock::Hold hold;  // which waits, as it closes, for the calls that others are making
    const Text webviewId = IdOfReportingWebView(webview);
    mSlots.erase(webviewId);
    mEnded.push_back(webviewId);
    if (mEnded.size() > kRememberedEnds) mEnded.pop_front();
  }

 private:
  // The framework may still find a web view while it reports its end to others.
  static constexpr size_t kRememberedEnds = 32;

  static ITolvaWebView* AskFramework(const Text& webviewId) {
    return HostPtr(Kor::GetTolvaWebViewService()).Call(&ITolvaWebViewService::GetTolvaWebViewById, webviewId);
  }

  std::unordered_map<Text, SinkSlot<ITolvaWebView>> mSlots;
  std::deque<Text> mEnded;
};

// The native instance is a part of the web view, and ends with it.
bool AskNativeInstance(HostPtr<ITolvaWebView> webview, uint8_t (ITolvaWebViewNativeInstMac::*question)()) {
  ModuleLock::Hold hold;
  if (!webview) return false;
  const GivenSinks::Call call(webview.Get());
  ModuleLock::Release away;
  auto* native = static_cast<ITolvaWebViewNativeInstMac*>(webview.Get()->QueryInterface(kTolvaWebViewNativeInst));
  return native && (native->*question)() != 0;
}

}  // namespace

HostPtr<ITolvaWebView> GetTolvaWebViewById(const Text& webviewId) {
  return webviewId.IsEmpty() ? nullptr : UsedWebViews::GetInstance().Find(webviewId);
}

Text IdOfReportingWebView(ITolvaWebView* webview) {
  if (!webview) return {};
  ModuleLock::Release away;
  return webview->GetWebviewId();
}

bool HasMovedAbroad(const Text& appId, const Text& webviewId, const Text& allowedUrl) {
  const Text url = GetTolvaWebViewById(webviewId).Call(&ITolvaWebView::GetUrl);
  if (url.IsEmpty() || url == allowedUrl || VexaUtil::SameHttpsHost(url, allowedUrl)) return false;
  const VexaInterfaceImplV2& facade = VexaInterfaceImplV2::GetInstance();
  return facade.HasClientsPageLeft(webviewId, url) || !facade.IsAtOwnAddress(appId, webviewId, url);
}

void SetTolvaWebViewAppStage(HostPtr<ITolvaWebView> webview, WebViewStage stage) {
  webview.Call(&ITolvaWebView::SetAppStage, stage);
}

bool IsTolvaWebViewLocalLoadConfigured(HostPtr<ITolvaWebView> webview) {
  return AskNativeInstance(webview, &ITolvaWebViewNativeInstMac::IsLocalLoadConfigured);
}

bool IsTolvaWebViewLocalLoadEnabled(HostPtr<ITolvaWebView> webview) {
  return AskNativeInstance(webview, &ITolvaWebViewNativeInstMac::IsLocalLoadEnabled);
}

bool HasLocalLoadMismatch(HostPtr<ITolvaWebView> webview) {
  return IsTolvaWebViewLocalLoadConfigured(webview) && !IsTolvaWebViewLocalLoadEnabled(webview);
}

// The core has written the message from what it had read, so whatever an app or the marketplace put into it is JSON here.
Text ScriptForSdk(const Text& message) {
  const ModuleLock::Release away(message.GetLength() >= VexaUtil::kLongText);
  constexpr std::string_view kBegin = R"(window.quolSdk.native2js({"data" : )", kEnd = "})";
  std::string script;
  script.reserve(kBegin.size() + message.GetLength() + kEnd.size());  // so that a long one is copied once
  script.append(kBegin).append(message.Str()).append(kEnd);
  return Text(std::move(script));
}

bool RespJsResultToWebview(HostPtr<ITolvaWebView> webview, const Text& message) {
  if (message.IsEmpty()) return false;
  webview.Call(&ITolvaWebView::ExecuteScript, ScriptForSdk(message));
  return true;
}

}  // namespace quol_apps
