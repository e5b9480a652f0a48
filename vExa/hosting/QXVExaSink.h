// The sink of an app view: hands everything to the delegate that the view has at that moment, on the calling thread.
// Objective-C++.
#pragma once

#include <map>
#include <memory>

#include "platform/AppView.h"
#include "platform/Locked.h"
#include "platform/Objects.h"
#include "vExa/hosting/IVexaSink.h"

namespace quol_apps {

class QXVExaSink final : public IVexaSink {
 public:
  // It lives until it is released, and then until the module's calls to it have returned.
  static QXVExaSink* Create();
  void Release();

  void SetDelegate(id<QXVExaDelegate> delegate);  // nil takes it away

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
  class Recipient;
  using Delegate = platform::Strong<id>;

  std::shared_ptr<QXVExaSink> mSelf;  // the view's share
  platform::Locked<Delegate> mDelegate;
};

}  // namespace quol_apps
