/*
 * Plays a web page: it posts calls to the module as JSON and sorts the scripts that the module ran
 * in answer. Reading a reply, an event or a script first collects what is new into the inbox,
 * which a page shares with its replies. A Reply is thus only an id to look up, and can be held
 * before its answer exists.
 */
#include "tests/support/Page.h"

#include <atomic>
#include <stdexcept>

#include "platform/Control.h"

namespace tests {
namespace {

const std::string kOpening = "window.quolSdk.native2js(";

std::string Write(const Json::Value& value) {
  static const Json::StreamWriterBuilder builder = [] {
    Json::StreamWriterBuilder compact;
    compact["indentation"] = "";
    return compact;
  }();
  return Json::writeString(builder, value);
}

}  // namespace

Json::Value Parse(const std::string& text) {
  static const Json::CharReaderBuilder builder;
  const std::unique_ptr<Json::CharReader> reader(builder.newCharReader());
  Json::Value value;
  std::string errors;
  if (!reader->parse(text.data(), text.data() + text.size(), &value, &errors))
    throw std::runtime_error("no JSON: " + text.substr(0, 200) + "\n" + errors);
  return value;
}

// Scripts are taken from the page once, so whatever is not stored here is lost to later reads.
void Inbox::Collect() {
  platform::WaitUntilIdle();
  auto* page = dynamic_cast<platform::RecordingPage*>(mView->GetPage().get());
  if (!page) return;
  for (const Text& script : page->TakeScripts()) {
    const std::string& text = script.Str();
    // An empty script fails the first test, so back() is never called on it.
    if (text.rfind(kOpening, 0) != 0 || text.back() != ')') {
      otherScripts.push_back(script);
      continue;
    }
    // The opening has 25 characters: of a script of 40, the 14 from position 25 on are JSON,
    // without the closing parenthesis.
    const Json::Value message = Parse(text.substr(kOpening.size(), text.size() - kOpening.size() - 1))["data"];
    if (message["type"] == "event") {
      events.push_back({message["name"].asString(), message["data"]});
    } else {
      // Repeated answers are kept, so count() shows 2 when a call was answered twice.
      replies[message["data"]["jsCallId"].asString()].push_back(message["data"]);
    }
  }
}

size_t Reply::count() const {
  mInbox->Collect();
  const auto found = mInbox->replies.find(mId);
  return found == mInbox->replies.end() ? 0 : found->second.size();
}

// arrived() collects first and proves that the entry exists, so front() has something to return.
Json::Value Reply::Data() const { return arrived() ? mInbox->replies[mId].front() : Json::Value(); }

std::string Reply::error() const {
  const Json::Value data = Data();
  return data.isNull() ? "no reply" : data.get("errorCode", "").asString();
}

std::string Reply::message() const { return Data().get("errorMessage", "").asString(); }
Json::Value Reply::result() const { return Data().get("result", Json::Value()); }

// The counter is shared by all pages, so ids never repeat between them. Nothing is awaited here.
Reply Page::Call(const std::string& api, const Json::Value& data, const std::string& module) {
  static std::atomic<int> calls = 0;
  const std::string id = "call-" + std::to_string(++calls);
  Json::Value message;
  message["jsCallId"] = id;
  message["apiName"] = api;
  message["moduleName"] = module;
  message["data"] = data;
  Post(Text(Write(message)));
  return {mInbox, id};
}

std::vector<Json::Value> Page::Events(const std::string& name) const {
  mInbox->Collect();
  std::vector<Json::Value> found;
  for (const Inbox::Event& event : mInbox->events)
    if (event.name == name) found.push_back(event.data);
  return found;
}

std::vector<Text> Page::Scripts() const {
  mInbox->Collect();
  return mInbox->otherScripts;
}

Text Page::url() const {
  platform::WaitUntilIdle();
  return mView->GetUrl();
}

platform::RecordingPage& Page::recorded() const {
  platform::WaitUntilIdle();
  return dynamic_cast<platform::RecordingPage&>(*mView->GetPage());
}

// recorded() waits until the client is idle, so the loss of the document is dealt with before the
// load fails.
void Page::FailLoad() const {
  mView->OnDocumentGone();
  recorded().EndLoad(-1);
}

}  // namespace tests
