// The other end of the client's web service: who answers its requests, and what it knows of the user and the files.
//
// A request waits until it is answered, at once, later, on another thread, or never.
#pragma once

#include <atomic>
#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <vector>

#include "platform/KorString.h"
#include "platform/Locked.h"
#include "platform/Time.h"
#include "platform/WebService.h"

namespace platform {

struct WebReply {
  int32_t status = 200;  // -1: nothing came back
  Text body;
  Text trackingId;
  int32_t webErrorCode = -1;
  Text webErrorMsg;
  int32_t clientErrorCode = 0;
  bool tokenRefused = false;
  bool hostNotice = false;
  bool appStatusError = false;
  bool webviewNotice = false;
};

// One request that was emitted. Copies are the same request.
class WebRequest {
 public:
  uint32_t Type() const { return mKept->type; }
  bool IsMeetingSide() const { return mKept->isMeetingSide; }
  const Text& Id() const { return mKept->id; }
  bool IsAnswered() const;

  // The request as it was sent; gone once it is answered.
  template <class Request>
  const Request& As() const {
    return static_cast<const Request&>(*mKept->request);
  }
  const KX_webservice::VexaMarketplaceBaseRequest& Fields() const { return As<KX_webservice::VexaMarketplaceBaseRequest>(); }

  // Calls OnResponse on this thread; false when the request was answered before.
  bool Reply(const WebReply& reply) const;

 private:
  friend class WebSide;
  struct Kept {
    Text id;
    uint32_t type = 0;
    bool isMeetingSide = false;
    KX_webservice::BaseRequest* request = nullptr;
    std::atomic<bool> answered = false;
  };
  std::shared_ptr<Kept> mKept;
};

struct WebDownload {
  Text requestId;
  Text source;  // a URL, or the id of a file on the server
  Text localPath;
  bool forFileService = false;  // its result goes to the file service's sinks
};

struct WebServerState {
  // Answers each request, some time after it was emitted, on the main thread or on the server's own. None: they wait.
  std::function<void(const WebRequest&)> answer;
  bool answersOnOwnThread = false;
  bool refusesRequests = false;      // Emit answers 0
  std::vector<WebRequest> requests;  // all that were emitted, in order

  std::map<Text, std::string> files;   // by URL or id; a download of anything else fails
  bool holdsDownloads = false;         // until FinishDownload
  std::vector<WebDownload> downloads;  // under way

  std::function<bool(const Text& url)> isJoinLink;
  Text language = "en-US";
  Text clientCap = "cap";
  Text clientId = "client-id";
  Text deviceId = "device-id";
  Text clientProp = "prop";
  Text accessKey;
  Kor::Time accessKeyExpiry;
  std::function<void(bool isMeetingSide)> refreshAccessKey;  // on the main thread

  std::map<bool, std::pair<Text, int32_t>> domains;  // by side, as they were set last
  std::map<bool, bool> stopped;
  std::vector<uint32_t> launcherTokenNotices;
  std::vector<std::shared_ptr<qWebService_Biz::qGenerateVBImageRequestHandler>> imageRequests;  // not answered yet
};

// The web service of the in-process host; it is in the message queue from the start.
class WebServer {
 public:
  static Locked<WebServerState>::Access Lock();  // WebServer::Lock()->language = "de-DE";
  static void FinishDownload(const Text& requestId, int32_t result = 0);
  static void AnswerImages(const std::function<void(qWebService_Biz::qGenerateVBImageRequestHandler&)>& fill);
};

}  // namespace platform
