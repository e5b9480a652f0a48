// Where the engine's web processes ask before a page's main frame sends a request, and learn which headers it has.
// host/webprocess/AskForHeaders.cpp asks; the web process waits until it is answered.
#pragma once

#include <gio/gio.h>

#include <functional>
#include <map>
#include <memory>
#include <set>
#include <string>
#include <utility>

#include "platform/KorString.h"

namespace host {

// A request that waits. One that goes unanswered is not sent.
class PageRequest {
 public:
  PageRequest(GSocketConnection* asker, std::string method)
      : method(std::move(method)), mAsker(G_SOCKET_CONNECTION(g_object_ref(asker))) {}
  ~PageRequest() { g_object_unref(mAsker); }
  PageRequest(const PageRequest&) = delete;

  // `formerHeaders` were given to the request that led here by a redirect, which keeps them unless it is told otherwise.
  void Go(const std::map<Text, Text>& headers, const std::set<Text>& formerHeaders);

  const std::string method;  // "GET"

 private:
  GSocketConnection* mAsker;
};

// `isRedirect`: a server has sent the load on to `url`.
using RequestHandler = std::function<void(std::unique_ptr<PageRequest> request, const Text& url, bool isRedirect)>;

void ServePageRequests();  // before the first page is made

// On the main thread. `pageId` is the engine's.
void HandleRequestsOf(uint64_t pageId, RequestHandler handler);
void IgnoreRequestsOf(uint64_t pageId);

}  // namespace host
