// Sends marketplace requests and takes their replies: with the app's token, parked while that is renewed, and each answered
// exactly once.
#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <ostream>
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
  explicit MarketplaceRequest(uint32_t requestType);
  void OnResponse() final;
  virtual void Handle(VexaWebApiAccessor& accessor) = 0;
  virtual std::unique_ptr<MarketplaceRequest> Clone() const = 0;

  // It was made before the meeting's tokens were cleared. The one that it brings belongs with them.
  bool BringsFormerToken() const;

  const uint64_t mUserSerial;  // for whom it was made: nobody else gets the reply
  const uint64_t mMeetingTokenSerial;
};

// The app as the sender knows it, whatever went to the marketplace.
inline const Text& AskedAppId(const KX_webservice::VexaMarketplaceBaseRequest& request) {
  return request.mFromAppId.IsEmpty() ? request.mAppId : request.mFromAppId;
}
// What the log says of every reply, under its handler's name.
struct ReplyForLog {
  const KX_webservice::VexaMarketplaceBaseRequest& request;
};
std::ostream& operator<<(std::ostream& out, ReplyForLog reply);
// What a page reads of a failure: the marketplace's own word, or the codes on the way to it.
Text ComposeWebErrorText(const Text& message, const KX_webservice::VexaMarketplaceBaseRequest& request);
// The code for a page's call: too many requests have one of their own.
int32_t JsErrorCode(const KX_webservice::VexaMarketplaceBaseRequest& request, int32_t code);

class WebRequestCollector {
 public:
  virtual ~WebRequestCollector();

  // Sends the request under the id `guid` (a new one when it is empty), or parks it until the app's token is renewed.
  // Whoever waits for the reply writes that id down before this call: the reply may be handled before it returns. False:
  // nothing was sent and no reply comes.
  bool SendMarketplaceRequest(std::unique_ptr<MarketplaceRequest> request, const Text& guid);

  // The renewal of the token of (appId, env) has ended well, or has failed.
  void ResendPendingRequests(const Text& appId, VExaRunningEnv env);
  void FailPendingRequests(const Text& appId, const Text& trackingId, int32_t httpRetCode, int32_t clientErrorCode,
                           VExaRunningEnv env);
  // It has brought a token that is of no use any more. Who waits gets another one.
  void RenewForPendingRequests(const Text& appId, VExaRunningEnv env);
  // Nobody renews the tokens of the meeting, or those of the main client, any more: what waits for them fails, in a later
  // task.
  void DropPendingRequests(bool ofMeeting);
  // The core's housekeeping calls it once a minute: a request whose reply the web service has lost fails.
  void FailLostRequests();

 protected:
  friend class MarketplaceRequest;
  void ForgetRequests();  // without an answer to anybody
  virtual void HandleReply(std::unique_ptr<MarketplaceRequest> request) = 0;
  // True: the reply is expected and the handler may use it. False: it came twice or too late, or the request was parked
  // again because its token was refused.
  bool CheckRequest(std::unique_ptr<MarketplaceRequest>& request);

 private:
  using Requests = std::vector<std::unique_ptr<MarketplaceRequest>>;
  struct InFlight {
    Kor::Time sentAt;                          // monotonic
    std::unique_ptr<MarketplaceRequest> copy;  // answers the waiters if the web service never does
  };

  bool ProcessMarketplaceRequest(std::unique_ptr<MarketplaceRequest>& request);
  bool DoRefreshVexaToken(std::unique_ptr<MarketplaceRequest>& request);
  void SendParkedRequest(std::unique_ptr<MarketplaceRequest> request);
  void DeliverAsFailed(std::unique_ptr<MarketplaceRequest> request);
  Requests TakePendingRequests(const VexaAppEnvKey& key);

  std::map<Text, InFlight> inFlightIds;
  std::map<VexaAppEnvKey, Requests> pendingRequests;  // an entry stands for a renewal that is under way
};

}  // namespace quol_apps
