// Sends marketplace requests and takes their replies: with the app's token, parked while that is renewed, and each answered
// exactly once.
#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <vector>

#include "platform/KorString.h"
#include "platform/Time.h"
#include "platform/WebService.h"
#include "vExa/core/RunningEnv.h"

namespace quol_apps {

class VexaWebApiAccessor;

// Which tokens a request needs. The senders fill in the last three themselves.
enum TokenKind : int32_t {
  kTokenNone = 0,
  kTokenOfApp = 1,
  kTokenOfLauncher = 2,
  kTokenOfMeetingUser = 4,
  kTokenOfLobby = 8,
  kTokenOfRoomSystem = 16,
};

// What all marketplace requests have in common on our side. The web service calls OnResponse, on any thread.
class MarketplaceRequest : public KX_webservice::VexaMarketplaceBaseRequest {
 public:
  using VexaMarketplaceBaseRequest::VexaMarketplaceBaseRequest;
  void OnResponse() final;
  virtual void Handle(VexaWebApiAccessor& accessor) = 0;
  virtual std::unique_ptr<MarketplaceRequest> Clone() const = 0;
};

class WebRequestCollector {
 public:
  virtual ~WebRequestCollector();

  // Sends the request under the id `guid`, or parks it until the app's token is renewed. Whoever waits for the reply writes
  // that id down before this call: the reply may be handled before it returns. False: nothing was sent and no reply comes.
  bool SendMarketplaceRequest(std::unique_ptr<MarketplaceRequest> request, const Text& guid);

  // The renewal of the token of (appId, env) has ended well, or has failed.
  void ResendPendingRequests(const Text& appId, VExaRunningEnv env);
  void FailPendingRequests(const Text& appId, const Text& trackingId, int32_t httpRetCode, int32_t clientErrorCode,
                           VExaRunningEnv env);
  // Forgets the parked requests of the meeting (1) or of the main client (0).
  void DropPendingRequests(uint32_t isMeetingEnv);

 protected:
  // True: the reply is expected and the handler may use it. False: it came twice, or too late, or the request was parked
  // again because its token was refused.
  bool CheckRequest(std::unique_ptr<MarketplaceRequest>& request);

 private:
  friend class MarketplaceRequest;
  using Requests = std::vector<std::unique_ptr<MarketplaceRequest>>;
  struct InFlight {
    Kor::Time sentAt;
    std::unique_ptr<MarketplaceRequest> copy;  // answers the waiters when the web service never does
  };

  bool ProcessMarketplaceRequest(std::unique_ptr<MarketplaceRequest>& request);
  bool DoRefreshVexaToken(std::unique_ptr<MarketplaceRequest>& request);
  Requests TakePendingRequests(const Text& appId, VExaRunningEnv env);
  void DeliverAsFailed(std::unique_ptr<MarketplaceRequest> request);
  void WatchForLostReplies();

  std::map<Text, InFlight> inFlightIds;
  std::map<VexaAppEnvKey, Requests> pendingRequests;
  bool watching_ = false;
};

}  // namespace quol_apps
