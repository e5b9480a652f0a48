#include "platform/Page.h"

#include <utility>

namespace platform {

void RecordingPage::Load(const PageLoad& load) {
  {
    std::lock_guard guard(mutex_);
    loads_.push_back(load);
  }
  host_.OnFinish(load.url, 0, 200);
}

void RecordingPage::Run(const Text& script) {
  std::lock_guard guard(mutex_);
  scripts_.push_back(script);
}

void RecordingPage::Receive(const WebViewBridgeMessage& message) {
  std::lock_guard guard(mutex_);
  received_.push_back(message);
}

void RecordingPage::SetCookie(const PageCookie& cookie) {
  DeleteCookie(cookie);
  std::lock_guard guard(mutex_);
  cookies_.push_back(cookie);
}

void RecordingPage::DeleteCookie(const PageCookie& cookie) {
  std::lock_guard guard(mutex_);
  std::erase_if(cookies_, [&](const PageCookie& kept) {
    return kept.name == cookie.name && kept.domain == cookie.domain && kept.path == cookie.path;
  });
}

std::vector<Text> RecordingPage::TakeScripts() {
  std::lock_guard guard(mutex_);
  return std::exchange(scripts_, {});
}

std::vector<PageLoad> RecordingPage::Loads() const {
  std::lock_guard guard(mutex_);
  return loads_;
}

std::vector<WebViewBridgeMessage> RecordingPage::Received() const {
  std::lock_guard guard(mutex_);
  return received_;
}

std::vector<PageCookie> RecordingPage::Cookies() const {
  std::lock_guard guard(mutex_);
  return cookies_;
}

}  // namespace platform
