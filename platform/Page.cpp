#include "platform/Page.h"

#include <utility>

namespace platform {

void RecordingPage::Load(const PageLoad& load) {
  {
    std::lock_guard guard(mMutex);
    mLoads.push_back(load);
  }
  if (!mHoldsLoads) EndLoad();
}

void RecordingPage::EndLoad(int32_t errorCode) { mHost.OnFinish(Loads().back().url, errorCode, errorCode == 0 ? 200 : 0); }

void RecordingPage::Run(const Text& script) {
  std::lock_guard guard(mMutex);
  mScripts.push_back(script);
}

void RecordingPage::Receive(const WebViewBridgeMessage& message) {
  std::lock_guard guard(mMutex);
  mReceived.push_back(message);
}

void RecordingPage::SetCookie(const PageCookie& cookie) {
  DeleteCookie(cookie);
  std::lock_guard guard(mMutex);
  mCookies.push_back(cookie);
}

void RecordingPage::DeleteCookie(const PageCookie& cookie) {
  std::lock_guard guard(mMutex);
  std::erase_if(mCookies, [&](const PageCookie& kept) {
    return kept.name == cookie.name && kept.domain == cookie.domain && kept.path == cookie.path;
  });
}

std::vector<Text> RecordingPage::TakeScripts() {
  std::lock_guard guard(mMutex);
  return std::exchange(mScripts, {});
}

std::vector<PageLoad> RecordingPage::Loads() const {
  std::lock_guard guard(mMutex);
  return mLoads;
}

std::vector<WebViewBridgeMessage> RecordingPage::Received() const {
  std::lock_guard guard(mMutex);
  return mReceived;
}

std::vector<PageCookie> RecordingPage::Cookies() const {
  std::lock_guard guard(mMutex);
  return mCookies;
}

}  // namespace platform
