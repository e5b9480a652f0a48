// An app in a tab of the client, held through the module's app view, QXVExa. Used on the main thread.
#pragma once

#include <cstdint>
#include <memory>

#include "platform/KorString.h"

namespace host {

class AppTab {
 public:
  class Listener {
   public:
    virtual void OnAppOpen(const Text& appId, bool success) = 0;  // on any thread

   protected:
    ~Listener() = default;
  };

  // Makes the web view. The bundle has to be loaded.
  AppTab(const Text& appId, int32_t env, Listener& listener);
  ~AppTab();  // ends the app's page
  AppTab(const AppTab&) = delete;

  void Open(int32_t purpose);
  Text WebviewId() const;

 private:
  struct View;  // keeps Objective-C out of the rest of the client
  std::unique_ptr<View> mView;
};

}  // namespace host
