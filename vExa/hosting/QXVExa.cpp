/*
 * Holds one app view together: a container view, a sink and, from the first open on, a web view
 * whose storage is named by the configuration. An open first makes sure of the web view, then goes
 * through the adapter with the web view's id and the sink, and the results come back through the
 * sink to the delegate. cleanUp drops all of these, and as the configuration is gone after it, no
 * later open makes a web view again.
 */
#include "vExa/hosting/QXVExa.h"

#include <string>
#include <utility>

#include "vExa/hosting/QXVExaSink.h"

namespace quol_apps {
namespace {

// An app has one storage wherever it shows; the launcher has one for each running environment.
std::optional<Text> StorageOf(const QXVExaConfiguration& configuration, bool isLauncher) {
  // Without an app id there is nothing to name the storage by, and the web view is made without a
  // name.
  if (configuration.appId.IsEmpty()) return std::nullopt;
  if (!isLauncher) return configuration.appId;
  // App id "abc" in running environment 2 gives "abc-2".
  return configuration.appId + "-" + std::to_string(configuration.appRunningEnv).c_str();
}

}  // namespace

QXVExa::QXVExa(std::shared_ptr<QXVExaConfiguration> configuration)
    : configuration_(std::move(configuration)),
      sink_(std::make_shared<QXVExaSink>()),
      container_(std::make_shared<NSView>()) {}

void QXVExa::configDelegate(std::shared_ptr<const QXVExaDelegate> delegate) {
  delegate_ = delegate;
  if (sink_) sink_->SetDelegate(std::move(delegate));
}

void QXVExa::setParentView(const std::shared_ptr<NSView>& parent) {
  if (!parent || !container_) return;
  parent->addSubview(container_);
  qx_makeConstraints(*container_);
}

void QXVExa::createTolvaWebView(bool isLauncher) {
  // A later open keeps the web view, and with it the storage that the first open's isLauncher has
  // chosen.
  if (webview_ || !configuration_) return;
  configuration_->cacheAndCookieIdentify = StorageOf(*configuration_, isLauncher);
  webview_ = QXTolvaWebViewService::shareInstance().createTolvaWebView(*configuration_);
  webview_->setDelegate(this);
  webview_->setParentView(container_);
}

void QXVExa::openApp(const QXVExaOpenParam* param) {
  createTolvaWebView(false);
  if (configuration_)
    QXVExaAPIAdapter::sharedInstance().openApp(configuration_->appId, configuration_->appRunningEnv, webViewId(),
                                               configuration_->appLocation, param, sink_.get());
}

void QXVExa::openAppLauncher(const QXVExaOpenLauncherParam& param) {
  createTolvaWebView(true);
  if (configuration_)
    QXVExaAPIAdapter::sharedInstance().openAppLauncher(param, configuration_->appRunningEnv, webViewId(), sink_.get());
}

void QXVExa::refreshApp(int32_t type) { QXVExaAPIAdapter::sharedInstance().refreshApp(type, webViewId()); }

NSPoint QXVExa::convertWebViewPointToScreen(NSPoint point) const {
  return webview_ ? webview_->convertWebViewPointToScreen(point) : NSPoint();
}

void QXVExa::addCustomButtonInDownloadView(const Text& button) {
  if (webview_) webview_->addCustomButtonInDownloadView(button);
}

bool QXVExa::onCustomButtonInDownloadViewClicked(const Text& button) {
  // The local share keeps the delegate alive through the call, also when the handler sets another
  // one.
  const auto delegate = delegate_;
  return delegate && delegate->onCustomButtonInDownloadViewClicked && delegate->onCustomButtonInDownloadViewClicked(button);
}

void QXVExa::cleanUp() {
  if (sink_) {
    // The module got the sink as a plain pointer, so it has to give it up before the view lets go
    // of its share.
    QXVExaAPIAdapter::sharedInstance().updateAppSink(nullptr, webViewId());
    sink_->SetDelegate(nullptr);
    sink_.reset();
  }
  container_.reset();
  // The member is emptied before the service destroys the web view, so a call that comes back here
  // meanwhile finds none.
  QXTolvaWebViewService::shareInstance().destroyTolvaWebView(std::exchange(webview_, nullptr));
  configuration_.reset();
}

}  // namespace quol_apps
