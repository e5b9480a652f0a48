// The client's own views, as far as an app's view needs them: views within views, and web views that show in one of them.
// Used on the main thread.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

#include "platform/KorString.h"

struct NSPoint {
  double x = 0;
  double y = 0;
};

class NSView : public std::enable_shared_from_this<NSView> {
 public:
  void addSubview(const std::shared_ptr<NSView>& view);  // takes it from the view that it was in
  const std::vector<std::shared_ptr<NSView>>& subviews() const { return subviews_; }
  std::shared_ptr<NSView> superview() const { return superview_.lock(); }

  bool fillsSuperview = false;

 private:
  std::vector<std::shared_ptr<NSView>> subviews_;
  std::weak_ptr<NSView> superview_;
};

// Keeps all four edges of a view at those of the view that it is in.
void qx_makeConstraints(NSView& view);

struct QXTolvaWebViewConfiguration {
  bool asyncClipboardEnabled = false;
  bool mediaDevicesEnabled = false;
  int32_t moduleType = 0;
  std::optional<Text> cacheAndCookieIdentify;  // web views with the same one share their cache and cookies
};

class QXTolvaWebViewDelegate {
 public:
  virtual bool onCustomButtonInDownloadViewClicked(const Text& button) = 0;

 protected:
  ~QXTolvaWebViewDelegate() = default;
};

class QXTolvaWebViewProtocol {
 public:
  virtual ~QXTolvaWebViewProtocol() = default;
  virtual void setDelegate(QXTolvaWebViewDelegate* delegate) = 0;  // not kept alive; null takes it away
  virtual void setParentView(const std::shared_ptr<NSView>& view) = 0;
  virtual Text getGuid() = 0;
  virtual NSPoint convertWebViewPointToScreen(NSPoint point) = 0;
  virtual void addCustomButtonInDownloadView(const Text& button) = 0;
};

class QXTolvaWebViewService {
 public:
  static QXTolvaWebViewService& shareInstance();
  std::shared_ptr<QXTolvaWebViewProtocol> createTolvaWebView(const QXTolvaWebViewConfiguration& configuration);
  void destroyTolvaWebView(const std::shared_ptr<QXTolvaWebViewProtocol>& webview);
};

namespace platform {

// What the in-process form of a web view's place in the client knows.
struct ShownWebView : QXTolvaWebViewProtocol {
  explicit ShownWebView(const QXTolvaWebViewConfiguration& configuration);

  void setDelegate(QXTolvaWebViewDelegate* newDelegate) override { delegate = newDelegate; }
  void setParentView(const std::shared_ptr<NSView>& view) override { parent = view; }
  Text getGuid() override { return guid; }
  NSPoint convertWebViewPointToScreen(NSPoint point) override { return {origin.x + point.x, origin.y + point.y}; }
  void addCustomButtonInDownloadView(const Text& button) override { buttons.push_back(button); }

  const QXTolvaWebViewConfiguration configuration;
  const Text guid;
  QXTolvaWebViewDelegate* delegate = nullptr;
  std::weak_ptr<NSView> parent;
  NSPoint origin;  // on the screen
  std::vector<Text> buttons;
};

}  // namespace platform
