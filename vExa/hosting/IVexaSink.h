// What the host hands in with each open request: where its results go, and what the module asks of the app's window.
// Its operations are called on any thread, and on several at once. UpdateAppSink takes it back, by the rules at the top of
// IVexaServiceUISink.h: no call begins afterwards, and the calls of other threads are waited for, two seconds at most.
#pragma once

#include <cstdint>
#include <map>
#include <memory>

#include "platform/KorString.h"
#include "vExa/hosting/OpenParams.h"

namespace quol_apps {

struct InstallRequest {
  Text appId;
  Text installUrl;
};

struct AuthorizeNotice {
  bool result = false;
  Text clientId;
  Text webviewId;  // where the authorisation ran
};

struct ChatAppStatus {
  Text appId;
  int32_t action = 0;  // 1: refresh
};

// Window actions that a page asks for. The code counts when `handled` was set; else the service helper's sink is asked.
class IAppJsAPISink {
 public:
  virtual ~IAppJsAPISink() = default;
  virtual int32_t OnJ2cSendAppToBackground(const Text& webviewId, bool& handled) = 0;
  virtual int32_t OnJ2cSendAppToForeground(const Text& webviewId, bool& handled) = 0;
  virtual int32_t OnJ2cCloseApp(const Text& webviewId, bool& handled) = 0;
};

// A sink that a shared pointer owns stays alive while it is being called, whoever lets go of it meanwhile. Its removal
// therefore does not wait, and its destructor may run on the thread of that call.
class IVexaSink : public IAppJsAPISink, public std::enable_shared_from_this<IVexaSink> {
 public:
  // `newWebviewId` names the web view that the host opened for the install.
  virtual void OnRequestInstallApp(const Text& webviewId, const InstallRequest& request, bool& handled,
                                   Text& newWebviewId) = 0;
  virtual void OnAuthorizeResult(const Text& webviewId, const AuthorizeNotice& notice, bool& handled) = 0;
  virtual void OnAppOpen(const Text& webviewId, const OpenAppResult& result) = 0;
  virtual void OnLauncherOpen(const Text& webviewId, const OpenLauncherResult& result) = 0;
  virtual void GetExtraRequestHeader(const Text& webviewId, std::map<Text, Text>& headers) = 0;
  virtual void OnProductTokenExpired(int32_t type) = 0;
  virtual void OnChatAppStatusChange(const ChatAppStatus& status) = 0;
  virtual void GetDocumentCreatedScript(const Text& webviewId, Text& script) = 0;
};

}  // namespace quol_apps
