// One app view of the client's user interface, with the web view that shows the app. Used on the main thread.
#pragma once

#include <memory>

#include "platform/AppView.h"
#include "vExa/core/RunningEnv.h"
#include "vExa/hosting/QXVExaAPIAdapter.h"
#include "vExa/hosting/QXVExaDelegate.h"

namespace quol_apps {

class QXVExaSink;

struct QXVExaConfiguration : QXTolvaWebViewConfiguration {
  static constexpr int32_t kAppsModule = 8;  // whose web view it is

  QXVExaConfiguration(Text appId = {}, VExaRunningEnv env = 0, int32_t appLocation = 0)
      : appRunningEnv(env), appId(std::move(appId)), appLocation(appLocation) {
    asyncClipboardEnabled = mediaDevicesEnabled = true;
    moduleType = kAppsModule;
  }

  VExaRunningEnv appRunningEnv;
  Text appId;
  int32_t appLocation;  // where in the client the app shows
  // For the client's own use.
  bool sharedStorage = false;
  bool isLauncherApp = false;
  bool usedForAuthorize = false;
};

class QXVExa : public QXTolvaWebViewDelegate {
 public:
  explicit QXVExa(std::shared_ptr<QXVExaConfiguration> configuration);
  ~QXVExa() { cleanUp(); }
  QXVExa(const QXVExa&) = delete;

  void configDelegate(std::shared_ptr<const QXVExaDelegate> delegate);
  void setParentView(const std::shared_ptr<NSView>& parent);

  // The first open makes the web view, which stays.
  void openApp(const QXVExaOpenParam* param);
  void openAppLauncher(const QXVExaOpenLauncherParam& param);
  void refreshApp(int32_t type);

  Text webViewId() const { return webview_ ? webview_->getGuid() : Text(); }
  NSPoint convertWebViewPointToScreen(NSPoint point) const;
  void addCustomButtonInDownloadView(const Text& button);
  bool onCustomButtonInDownloadViewClicked(const Text& button) override;

  // Ends the app's page. No callback comes any more, and the view opens nothing again.
  void cleanUp();

 private:
  void createTolvaWebView(bool isLauncher);

  std::shared_ptr<QXVExaConfiguration> configuration_;
  std::shared_ptr<const QXVExaDelegate> delegate_;
  std::shared_ptr<QXVExaSink> sink_;
  std::shared_ptr<NSView> container_;
  std::shared_ptr<QXTolvaWebViewProtocol> webview_;
};

}  // namespace quol_apps
