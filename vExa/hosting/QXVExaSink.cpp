/*
 * Receives what the module reports about an app view and hands it to the view's delegate. The
 * delegate is fetched under the mutex but called outside it, so another thread can set a new one
 * meanwhile, and the share held for the call keeps the old one alive until it returns. On the way
 * the module's records become the client's own structs. Without a delegate, or with an empty
 * method, the message is dropped.
 */
#include "vExa/hosting/QXVExaSink.h"

#include "vExa/jssdk/JsError.h"

namespace quol_apps {

void QXVExaSink::SetDelegate(std::shared_ptr<const QXVExaDelegate> delegate) {
  std::lock_guard guard(mMutex);
  // The swap leaves the old delegate in the parameter, which outlives the guard, so its destructor
  // does not run under the mutex.
  mDelegate.swap(delegate);
}

std::shared_ptr<const QXVExaDelegate> QXVExaSink::Delegate() const {
  std::lock_guard guard(mMutex);
  return mDelegate;
}

// Calls one method of the delegate and tells whether there was one to call. The test matters
// because calling an empty std::function throws, and a single fetch serves the test and the call,
// so both concern the same delegate.
template <class Method, class... A>
bool QXVExaSink::Tell(Method QXVExaDelegate::*method, const A&... arguments) const {
  const auto delegate = Delegate();
  if (!delegate || !((*delegate).*method)) return false;
  ((*delegate).*method)(arguments...);
  return true;
}

// Not handled: the caller has another way to the app's window.
int32_t QXVExaSink::OnJ2cSendAppToBackground(const Text&, bool& handled) {
  handled = Tell(&QXVExaDelegate::onJ2cSendAppToBackground);
  return handled ? JsError::Ok : JsError::Failed;
}

int32_t QXVExaSink::OnJ2cSendAppToForeground(const Text&, bool& handled) {
  handled = Tell(&QXVExaDelegate::onJ2cSendAppToForeground);
  return handled ? JsError::Ok : JsError::Failed;
}

// The delegate has no method for closing, so this fails and leaves the caller's flag as it was.
int32_t QXVExaSink::OnJ2cCloseApp(const Text&, bool&) { return JsError::Failed; }

void QXVExaSink::OnAppOpen(const Text&, const OpenAppResult& result) {
  QXVExaOpenAppResult told;
  told.appID = result.appId;
  told.appName = result.appName;
  told.trackingID = result.trackingId;
  // The module's flags are numbers, and 1 alone counts as true: 0 and 2 both give false.
  told.bSuccess = result.bSuccess == 1;
  told.vExaErrorCode = result.errorCode;
  told.httpRetCode = result.httpRetCode;
  told.localLoadFailed = result.localLoadFailed == 1;
  told.canOpenApp = result.canOpenApp == 1;
  told.marketplaceErrorMsg = result.marketplaceErrorMsg;
  told.extraInfo.installUrl = result.installUrl;
  told.extraInfo.invitationUUID = result.invitationUUID;
  told.extraInfo.launchTrackingId = result.launchTrackingId;
  told.extraInfo.isDraftApp = result.isDraftApp == 1;
  told.extraInfo.isDisabled = result.isDisabled == 1;
  told.extraInfo.isBetaApp = result.isBetaApp == 1;
  told.extraInfo.openPurpose = result.openPurpose;
  told.extraInfo.launchMode = result.launchMode;
  told.extraInfo.approvalState = result.approvalState;
  Tell(&QXVExaDelegate::onAppOpen, told);
}

void QXVExaSink::OnLauncherOpen(const Text&, const OpenLauncherResult& result) {
  const OpenLauncherParam& param = result.launcherParam;
  Tell(&QXVExaDelegate::onLauncherOpen,
       QXVExaOpenLauncherResult{
           result.bSuccess == 1,
           result.localLoadFailed == 1,
           {param.isNeedNavigate, param.appId, param.inClientOauthUrl, param.channelId, param.purpose}});
}

void QXVExaSink::GetExtraRequestHeader(const Text&, std::map<Text, Text>& headers) {
  // Tell gives back only whether it has called, not the map, so the delegate is fetched here and
  // held until the loop has ended.
  const auto delegate = Delegate();
  if (!delegate || !delegate->getExtraRequestHeader) return;
  // Headers that are in the map already stay, unless the delegate gives one of the same name.
  for (const auto& [name, value] : delegate->getExtraRequestHeader())
    if (!name.IsEmpty()) headers[name] = value;
}

void QXVExaSink::OnProductTokenExpired(int32_t type) { Tell(&QXVExaDelegate::onProductTokenExpired, type); }

void QXVExaSink::OnChatAppStatusChange(const ChatAppStatus& status) {
  Tell(&QXVExaDelegate::onChatAppStatusChange, status.appId, status.action);
}

}  // namespace quol_apps
