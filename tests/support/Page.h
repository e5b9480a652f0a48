// A page of an app, as a test plays it: it posts calls and reads what the module ran in it.
#pragma once

#include <json/json.h>

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "platform/WebViews.h"

namespace tests {

Json::Value Parse(const std::string& text);  // fails the test when it is no JSON

// What a page has been told so far. Everything that reads it first lets the client do all that is due.
class Inbox {
 public:
  struct Event {
    std::string name;
    Json::Value data;
  };

  explicit Inbox(platform::WebView* view) : mView(view) {}
  void Collect();

  std::map<std::string, std::vector<Json::Value>> replies;  // by the page's id of the call
  std::vector<Event> events;
  std::vector<Text> otherScripts;

 private:
  platform::WebView* mView;
};

// The answer to one call, which is there when somebody asks for it.
class Reply {
 public:
  Reply(std::shared_ptr<Inbox> inbox, std::string id) : mInbox(std::move(inbox)), mId(std::move(id)) {}

  size_t count() const;  // 1, when all is well
  bool arrived() const { return count() > 0; }
  std::string error() const;    // "10016"; empty for a success
  std::string message() const;  // of an error
  Json::Value result() const;   // null for an error
  const std::string& id() const { return mId; }

 private:
  Json::Value Data() const;

  std::shared_ptr<Inbox> mInbox;
  std::string mId;
};

class Page {
 public:
  explicit Page(platform::WebView* view) : mView(view), mInbox(std::make_shared<Inbox>(view)) {}

  Reply Call(const std::string& api, const Json::Value& data = Json::objectValue, const std::string& module = "");
  void Post(const Text& message) { mView->OnMessage(message); }
  Reply Answer(const std::string& jsCallId) const { return {mInbox, jsCallId}; }  // to a message that was posted

  std::vector<Json::Value> Events(const std::string& name) const;  // their data, in order
  std::vector<Text> Scripts() const;                               // all that are neither a reply nor an event
  Text url() const;
  Text id() const { return mView->GetWebviewId(); }
  platform::WebView& view() const { return *mView; }
  platform::RecordingPage& recorded() const;
  void PressReload() const { mView->SendEvent(4001); }  // the client's own button
  void FailLoad() const;                                // and the engine shows its page for errors

 private:
  platform::WebView* mView;
  std::shared_ptr<Inbox> mInbox;
};

}  // namespace tests
