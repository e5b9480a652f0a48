#pragma once

#include <memory>
#include <mutex>

#include "vExa/hosting/IVexaSink.h"
#include "vExa/hosting/QXVExaDelegate.h"

namespace quol_apps {

// The sink of an app view: hands everything to the delegate that the view has at that moment, on the calling thread.
class QXVExaSink : public IVexaSink {
 public:
  void SetDelegate(std::shared_ptr<const QXVExaDelegate> delegate);  // null takes it away

  int32_t OnJ2cSendAppToBackground(const Text& webviewId, bool& handled) override;
  int32_t OnJ2cSendAppToForeground(const Text& webviewId, bool& handled) override;
  int32_t OnJ2cCloseApp(const Text& webviewId, bool& handled) override;
  void OnRequestInstallApp(const Text&, const InstallRequest&, bool&, Text&) override {}
  void OnAuthorizeResult(const Text&, const AuthorizeNotice&, bool&) override {}
  void OnAppOpen(const Text& webviewId, const OpenAppResult& result) override;
  void OnLauncherOpen(const Text& webviewId, const OpenLauncherResult& result) override;
  void GetExtraRequestHeader(const Text& webviewId, std::map<Text, Text>& headers) override;
  void OnProductTokenExpired(int32_t type) override;
  void OnChatAppStatusChange(const ChatAppStatus& status) override;
  void GetDocumentCreatedScript(const Text&, Text&) override {}

 private:
  // False when there is no delegate, or it lacks the method.
  template <class Method, class... A>
  bool Tell(Method QXVExaDelegate::*method, const A&... arguments) const;
  std::shared_ptr<const QXVExaDelegate> Delegate() const;

  mutable std::mutex mMutex;
  std::shared_ptr<const QXVExaDelegate> mDelegate;
};

}  // namespace quol_apps
