#include "platform/AppView.h"

#include "platform/WebViews.h"

void NSView::addSubview(const std::shared_ptr<NSView>& view) {
  if (!view || view.get() == this) return;
  if (const std::shared_ptr<NSView> former = view->superview()) std::erase(former->subviews_, view);
  subviews_.push_back(view);
  view->superview_ = weak_from_this();
}

void qx_makeConstraints(NSView& view) { view.fillsSuperview = true; }

QXTolvaWebViewService& QXTolvaWebViewService::shareInstance() {
  static QXTolvaWebViewService service;
  return service;
}

std::shared_ptr<QXTolvaWebViewProtocol> QXTolvaWebViewService::createTolvaWebView(
    const QXTolvaWebViewConfiguration& configuration) {
  return std::make_shared<platform::ShownWebView>(configuration);
}

void QXTolvaWebViewService::destroyTolvaWebView(const std::shared_ptr<QXTolvaWebViewProtocol>& webview) {
  if (!webview) return;
  webview->setDelegate(nullptr);
  if (platform::WebView* view = platform::WebView::Find(webview->getGuid())) view->Close();
}

platform::ShownWebView::ShownWebView(const QXTolvaWebViewConfiguration& configuration)
    : configuration(configuration), guid(WebView::Create()->GetWebviewId()) {}
