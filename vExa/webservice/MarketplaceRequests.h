// The 25 marketplace requests. The web service knows them by their type numbers; what all of them carry stands in
// platform/WebService.h, what one type carries besides stands here.
#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <set>
#include <vector>

#include "platform/KorString.h"
#include "platform/WebService.h"
#include "vExa/webservice/VexaContext.h"
#include "vExa/webservice/VexaWebApiAccessor.h"

namespace KX_webservice {

template <uint32_t kRequestType>
struct MarketplaceVexaRequest : quol_apps::MarketplaceRequest {
  static constexpr uint32_t kType = kRequestType;
  MarketplaceVexaRequest() : quol_apps::MarketplaceRequest(kRequestType) {}
};

struct MarketplaceVexaGetAppContext : MarketplaceVexaRequest<3502> {
  Text context_;
  Text hostAppText_;
  Text idSet_;  // the API ids that this client knows
  Text type_;
  Text meetingNumber_;
  Text targetURL_;
  uint32_t openPurpose_ = 0;
  Text invitationUUID_;
  Text meetingToken_;
  Text tokenRequestId_;
  Text launchTrackingId_;
  Text themeMode_;
  Text sessionId_;  // this one to chatText8_: where in a chat the app was opened
  Text messageId_;
  Text threadId_;
  Text openSrc_;
  Text actionId_;
  Text triggerId_;
  Text chatText7_;
  Text chatText8_;
  Text roomUserId_;  // of a room system, for a transferred app
  std::map<Text, Text> roomHeaders_;
  uint32_t isTransferredApp_ = 0;
  uint32_t isInRoomMeeting_ = 0;
  Text passThroughText1_;
  Text smsSessionInfo_;
  Text launchSourceWord_;
  Text passThroughText3_;
  Text unfurlingExt_;
  Text routingUrl_;
  Text modalWord_;  // "Enforce", "Disable" or none
};

struct MarketplaceVexaGetVexaInfo : MarketplaceVexaRequest<3503> {};

struct MarketplaceVexaJsSdkConfig : MarketplaceVexaRequest<3504> {
  Text currentUrl_;
  std::set<Text> apiList_;
  Text idSet_;
  int32_t width_ = -1;
  int32_t height_ = -1;
  Text webviewId_;
  Text sdkVersion_;
};

struct MarketplaceVexaJsSdkCheck : MarketplaceVexaRequest<3505> {
  Text currentUrl_;
  Text apiName_;
  Text params_;
  Text idSet_;
  int32_t reserved_ = 0;
};

struct MarketplaceVexaJsSdkOpenExternal : MarketplaceVexaRequest<3506> {
  Text currentUrl_;
  Text url_;
  Text idSet_;
  int32_t sessionFlag_ = 0;
};

struct MarketplaceVexaJsSdkGetSupportedApis : MarketplaceVexaRequest<3507> {
  Text currentUrl_;
  Text idSet_;
};

struct MarketplaceVexaCheckDomain : MarketplaceVexaRequest<3508> {
  Text url_;
  Text webviewId_;
};

struct MarketplaceVexaStartAuth : MarketplaceVexaRequest<3509> {
  Text currentUrl_;
  Text idSet_;
  Text state_;
  Text codeChallenge_;
  Text reserved_;
  Text codeChallengeMethod_;
  Text webviewId_;
};

struct MarketplaceVexaLauncherToken : MarketplaceVexaRequest<3510> {
  Text launcherContext_;
  Text meetingToken_;
  uint32_t isSignedInUser_ = 0;
  Text authFeatureOption_;
  Text lobbyToken_;
  Text roomSystemToken_;
  Text userMeetingToken_;
};

struct MarketplaceVexaLaunchCollaborateOrPushApp : MarketplaceVexaRequest<3511> {
  Text meetingToken_;
  Text tokenRequestId_;  // the launch is known by this id, or by the request's own when it is empty
  int32_t launchType_ = 0;
  Text mainMeetingUUID_;  // in a breakout room only
  Text action_;
  Text idSet_;
};

struct MarketplaceVexaMeetingAttr : MarketplaceVexaRequest<3512> {
  Text meetingToken_;
  uint32_t attrKind_ = 0;
  Text text2_;  // the second to fifth texts of the MeetingAttrToServerStruct
  Text text3_;
  Text text4_;
  Text text5_;
};

struct MarketplaceVexaCheckInstalled : MarketplaceVexaRequest<3513> {
  Text meetingToken_;
  Text callerKey_;  // the state is reported under this key, or under the request's own id when it is empty
};

struct MarketplaceVexaStartContextCheck : MarketplaceVexaRequest<3514> {
  Text idSet_;
};

struct MarketplaceVexaJsSdkComposeCard : MarketplaceVexaRequest<3515> {
  Text currentUrl_;
  Text message_;
  Text signature_;
  Text timestamp_;
  Text type_;
  Text previewCard_;
  Text idSet_;
};

struct MarketplaceVexaGetInstallAppsListInfo : MarketplaceVexaRequest<3516> {
  Text pageToken_;
};

struct MarketplaceVexaGetCollaborativeAppsListInfo : MarketplaceVexaRequest<3517> {
  Text pageToken_;
};

struct MarketplaceVexaGetWPXAppsListInfoInQueue : MarketplaceVexaRequest<3518> {
  Text queue_;  // the caller's reference text goes into refText_
};

struct MarketplaceVexaReportShareMyEmailResult : MarketplaceVexaRequest<3519> {
  Text meetingToken_;
  uint32_t requestorId_ = 0;
  Text answerText_;
  Text userMeetingToken_;
};

struct MarketplaceVexaGetParticipantSharedEmail : MarketplaceVexaRequest<3520> {
  uint32_t userId_ = 0;
  Text identity_;  // of that participant, in hexadecimal
};

struct MarketplaceVexaGetInstalledAppsMetadata : MarketplaceVexaRequest<3521> {};

struct MarketplaceVexaGetToast : MarketplaceVexaRequest<3522> {
  int32_t flag_ = 1;
  Text mainMeetingUUID_;  // in a breakout room only
};

struct MarketplaceVexaUpgradeRequestMeta : MarketplaceVexaRequest<3523> {};

struct MarketplaceVexaUpgradeRequest : MarketplaceVexaRequest<3524> {
  Text text_;
  Text word_ = "UPGRADE";
};

struct MarketplaceVexaGetVexaLvsxInfo : MarketplaceVexaRequest<3525> {
  Text query_;
};

struct MarketplaceVexaGetGlobalNavAppsListInfo : MarketplaceVexaRequest<3526> {
  Text pageToken_;
  std::vector<quol_apps::VexaNavAppItem> earlierItems_;
};

}  // namespace KX_webservice

namespace quol_apps {

// A request whose reply goes to a handler of the accessor.
template <auto kOnReply>
class HandleCallback;
template <class Request, void (VexaWebApiAccessor::*kOnReply)(Request&)>
class HandleCallback<kOnReply> final : public Request {
 public:
  void Handle(VexaWebApiAccessor& accessor) override { (accessor.*kOnReply)(*this); }
  std::unique_ptr<MarketplaceRequest> Clone() const override { return std::make_unique<HandleCallback>(*this); }
};

using MyMarketplaceVexaGetAppContext = HandleCallback<&VexaWebApiAccessor::OnGetOpenAppContext>;
using MyMarketplaceVexaGetVexaInfo = HandleCallback<&VexaWebApiAccessor::OnGetVexaHead>;
using MyMarketplaceVexaJsSdkConfig = HandleCallback<&VexaWebApiAccessor::OnVerifyVexaJsConfig>;
using MyMarketplaceVexaJsSdkCheck = HandleCallback<&VexaWebApiAccessor::OnVerifyJsCall>;
using MyMarketplaceVexaJsSdkOpenExternal = HandleCallback<&VexaWebApiAccessor::OnJsOpenUrlRequest>;
using MyMarketplaceVexaJsSdkGetSupportedApis = HandleCallback<&VexaWebApiAccessor::OnJsGetSupportedApisRequest>;
using MyMarketplaceVexaCheckDomain = HandleCallback<&VexaWebApiAccessor::OnDomainChecked>;
using MyMarketplaceVexaStartAuth = HandleCallback<&VexaWebApiAccessor::OnVexaStartAuthDone>;
using MyMarketplaceVexaLauncherToken = HandleCallback<&VexaWebApiAccessor::OnGetMarketplaceLauncherToken>;
using MyMarketplaceVexaLaunchCollaborateOrPushApp = HandleCallback<&VexaWebApiAccessor::OnLaunchCollaborateOrPushApp>;
using MyMarketplaceVexaMeetingAttr = HandleCallback<&VexaWebApiAccessor::OnMeetingAttr>;
using MyMarketplaceVexaCheckInstalled = HandleCallback<&VexaWebApiAccessor::OnCheckAppInstallState>;
using MyMarketplaceVexaStartContextCheck = HandleCallback<&VexaWebApiAccessor::OnGetVexaContextCheckInfo>;
using MyMarketplaceVexaJsSdkComposeCard = HandleCallback<&VexaWebApiAccessor::OnJsComposeCardRequest>;
using MyMarketplaceVexaGetInstallAppsListInfo = HandleCallback<&VexaWebApiAccessor::OnGetInstallAppsListInfo>;
using MyMarketplaceVexaGetCollaborativeAppsListInfo =
    HandleCallback<&VexaWebApiAccessor::OnGetCollaborativeAppsListInfo>;
using MyMarketplaceVexaGetWPXAppsListInfoInQueue = HandleCallback<&VexaWebApiAccessor::OnGetWPXAppsListInfoInQueue>;
using MyMarketplaceVexaReportShareMyEmailResult =
    HandleCallback<&VexaWebApiAccessor::OnReportShareMyEmailRequestResult>;
using MyMarketplaceVexaGetParticipantSharedEmail = HandleCallback<&VexaWebApiAccessor::OnGetParticipantSharedEmail>;
using MyMarketplaceVexaGetInstalledAppsMetadata = HandleCallback<&VexaWebApiAccessor::OnGetInstallAppsMetadata>;
using MyMarketplaceVexaToast = HandleCallback<&VexaWebApiAccessor::OnGetToastInfo>;
using MyMarketplaceVexaUpgradeRequestMeta = HandleCallback<&VexaWebApiAccessor::OnUpgradeRequestMeta>;
using MyMarketplaceVexaUpgradeRequest = HandleCallback<&VexaWebApiAccessor::OnUpgradeRequest>;
using MyMarketplaceVexaGetVexaLvsxInfo = HandleCallback<&VexaWebApiAccessor::OnGetVexaLvsxInfo>;
using MyMarketplaceVexaGetGlobalNavAppsListInfo = HandleCallback<&VexaWebApiAccessor::OnFetchGlobalNavAppsList>;

}  // namespace quol_apps
