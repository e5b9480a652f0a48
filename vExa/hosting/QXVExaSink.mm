#include "vExa/hosting/QXVExaSink.h"

#include <utility>

#include "vExa/core/Log.h"
#include "vExa/hosting/QXVExaValues.h"
#include "vExa/jssdk/JsError.h"

namespace quol_apps {
namespace {

using platform::ToString;
using platform::ToText;

QXVExaOpenAppResultExtraInfo* ExtraInfoOf(const OpenAppResult& result) {
  QXVExaOpenAppResultExtraInfo* info = [[QXVExaOpenAppResultExtraInfo new] autorelease];
  [info setInstallUrl:ToString(result.installUrl)];
  [info setInvitationUUID:ToString(result.invitationUUID)];
  [info setLaunchTrackingId:ToString(result.launchTrackingId)];
  [info setIsDraftApp:result.isDraftApp == 1];
  [info setIsDisabled:result.isDisabled == 1];
  [info setIsBetaApp:result.isBetaApp == 1];
  [info setOpenPurpose:result.openPurpose];
  [info setLaunchMode:result.launchMode];
  [info setApprovalState:result.approvalState];
  return info;
}

QXVExaOpenAppResult* ObjectOf(const OpenAppResult& result) {
  QXVExaOpenAppResult* told = [[QXVExaOpenAppResult new] autorelease];
  [told setAppID:ToString(result.appId)];
  [told setAppName:ToString(result.appName)];
  [told setTrackingID:ToString(result.trackingId)];
  [told setBSuccess:result.bSuccess == 1];
  [told setVExaErrorCode:result.errorCode];
  [told setHttpRetCode:result.httpRetCode];
  [told setExtraInfo:ExtraInfoOf(result)];
  [told setLocalLoadFailed:result.localLoadFailed == 1];
  [told setCanOpenApp:result.canOpenApp == 1];
  [told setMarketplaceErrorMsg:ToString(result.marketplaceErrorMsg)];
  return told;
}

QXVExaOpenLauncherResult* ObjectOf(const OpenLauncherResult& result) {
  QXVExaOpenLauncherParam* param = [[QXVExaOpenLauncherParam new] autorelease];
  [param setIsNeedNavigate:result.launcherParam.isNeedNavigate];
  [param setAppID:ToString(result.launcherParam.appId)];
  [param setInClientOauthUrl:ToString(result.launcherParam.inClientOauthUrl)];
  [param setChannelId:ToString(result.launcherParam.channelId)];
  [param setPurpose:result.launcherParam.purpose];
  QXVExaOpenLauncherResult* told = [[QXVExaOpenLauncherResult new] autorelease];
  [told setBSuccess:result.bSuccess == 1];
  [told setLocalLoadFailed:result.localLoadFailed == 1];
  [told setLauncerParam:param];
  return told;
}

}  // namespace

// The delegate for the length of one message; nil when there is none, or it lacks the method. The worker's thread has no
// pool of its own, and the view may let go of the delegate meanwhile.
class QXVExaSink::Recipient {
 public:
  Recipient(QXVExaSink& sink, SEL method) : mDelegate(sink.mDelegate.Copy()) {
    if (![mDelegate.Get() respondsToSelector:method]) mDelegate = Delegate();
  }

  explicit operator bool() const { return mDelegate.Get() != nil; }
  id<QXVExaDelegate> Get() const { return mDelegate.Get(); }

 private:
  const platform::AutoreleasePool mPool;  // ends last: the delegate may be deallocated here
  Delegate mDelegate;
};

QXVExaSink* QXVExaSink::Create() {
  const auto sink = std::make_shared<QXVExaSink>();
  sink->mSelf = sink;
  return sink.get();
}

void QXVExaSink::Release() {
  const std::shared_ptr<QXVExaSink> share = std::move(mSelf);
  SetDelegate(nil);
}

void QXVExaSink::SetDelegate(id<QXVExaDelegate> delegate) {
  // Released when the lock is free: its deallocation is the client's code.
  const Delegate former = std::exchange(*mDelegate.Lock(), Delegate::Retain(delegate));
}

// Not handled: the caller has another way to the app's window.
int32_t QXVExaSink::OnJ2cSendAppToBackground(const Text&, bool& handled) {
  const Recipient delegate(*this, @selector(onJ2cSendAppToBackground));
  handled = static_cast<bool>(delegate);
  [delegate.Get() onJ2cSendAppToBackground];
  return handled ? JsError::Ok : JsError::Failed;
}

int32_t QXVExaSink::OnJ2cSendAppToForeground(const Text&, bool& handled) {
  const Recipient delegate(*this, @selector(onJ2cSendAppToForeground));
  handled = static_cast<bool>(delegate);
  [delegate.Get() onJ2cSendAppToForeground];
  return handled ? JsError::Ok : JsError::Failed;
}

int32_t QXVExaSink::OnJ2cCloseApp(const Text&, bool&) { return JsError::Failed; }

void QXVExaSink::OnAppOpen(const Text&, const OpenAppResult& result) {
  const Recipient delegate(*this, @selector(onAppOpen:));
  if (delegate) [delegate.Get() onAppOpen:ObjectOf(result)];
}

void QXVExaSink::OnLauncherOpen(const Text&, const OpenLauncherResult& result) {
  const Recipient delegate(*this, @selector(onLauncherOpen:));
  if (delegate) [delegate.Get() onLauncherOpen:ObjectOf(result)];
}

void QXVExaSink::GetExtraRequestHeader(const Text&, std::map<Text, Text>& headers) {
  const Recipient delegate(*this, @selector(getExtraRequestHeader));
  NSDictionary* extra = [delegate.Get() getExtraRequestHeader];
  if (![extra isKindOfClass:[NSDictionary class]]) return;
  NSEnumerator* keys = [extra keyEnumerator];
  while (id key = [keys nextObject]) {
    const Text name = ToText(key);
    if (name.IsEmpty()) {
      Log(kLogInfo, "GetExtraRequestHeader") << " skipped, no name";
      continue;
    }
    headers[name] = ToText([extra objectForKey:key]);
  }
}

void QXVExaSink::OnProductTokenExpired(int32_t type) {
  const Recipient delegate(*this, @selector(onProductTokenExpired:));
  [delegate.Get() onProductTokenExpired:type];
}

void QXVExaSink::OnChatAppStatusChange(const ChatAppStatus& status) {
  const Recipient delegate(*this, @selector(onChatAppStatusChange:action:));
  [delegate.Get() onChatAppStatusChange:ToString(status.appId) action:status.action];
}

}  // namespace quol_apps
