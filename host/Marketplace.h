// The marketplace as the client's web service finds it: a few apps, and an answer for each kind of request.
#pragma once

#include <json/json.h>

#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <set>
#include <vector>

#include "platform/WebServer.h"
#include "vExa/webservice/MarketplaceRequests.h"

namespace host {

// An app, as the marketplace knows it. `context` and `config` are added to its app context and its page configuration.
struct MarketplaceApp {
  Text id;
  Text name;
  Text homeUrl;
  std::vector<Text> domains;
  Json::Value context = Json::objectValue;
  Json::Value config = Json::objectValue;
};

class Marketplace {
 public:
  using Answer = std::function<platform::WebReply(const quol_apps::MarketplaceRequest& request)>;

  Marketplace();   // answers the requests of the in-process web service
  ~Marketplace();  // leaves them unanswered
  Marketplace(const Marketplace&) = delete;

  void Add(const MarketplaceApp& app);
  void AddFolder(const Text& folder);  // one app in each file *.json: {"id", "name", "homeUrl", "domains", ...}

  std::vector<MarketplaceApp> Apps() const;

  // --- For the tests

  // Another answer to a kind of request. An app that was never added is answered with 404 by default.
  void On(uint32_t type, Answer answer);
  void On(uint32_t type, const Json::Value& body);
  void On(uint32_t type, int32_t status);

  // Requests of this kind wait until they are let go; `Waiting` may be answered in any order, on any thread.
  void Hold(uint32_t type);
  void LetGo(uint32_t type);
  std::vector<platform::WebRequest> Waiting(uint32_t type) const;

  // Copies of the requests that came, with all their fields.
  template <class Request>
  std::vector<std::shared_ptr<const Request>> Sent() const {
    std::vector<std::shared_ptr<const Request>> sent;
    for (const auto& request : SentOf(Request::kType)) sent.push_back(std::static_pointer_cast<const Request>(request));
    return sent;
  }
  std::vector<uint32_t> SentTypes() const;  // of all requests, in order

 private:
  using Copy = std::shared_ptr<const quol_apps::MarketplaceRequest>;

  void Receive(const platform::WebRequest& request);
  platform::WebReply AnswerTo(const quol_apps::MarketplaceRequest& request) const;
  std::vector<Copy> SentOf(uint32_t type) const;

  mutable std::mutex mMutex;
  std::map<Text, MarketplaceApp> mApps;
  std::map<uint32_t, Answer> mAnswers;
  std::set<uint32_t> mHeld;
  std::vector<platform::WebRequest> mWaiting;
  std::vector<Copy> mSent;
};

// A token as the marketplace signs them; nobody here checks the signature.
Text MakeAppToken(int64_t validSeconds = 3600);

}  // namespace host
