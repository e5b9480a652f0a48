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
  Text mContext;
  Text mHostAppText;
  Text mIdSet;  // the API ids that this client knows
  Text mType;
  Text mMeetingNumber;
  Text mTargetURL;
  uint32_t mOpenPurpose = 0;
  Text mInvitationUUID;
  Text mMeetingToken;
  Text mTokenRequestId;
  Text mLaunchTrackingId;
  Text mThemeMode;
  Text mSessionId;  // this one to mChatText8: where in a chat the app was opened
  Text mMessageId;
  Text mThreadId;
  Text mOpenSrc;
  Text mActionId;
  Text mTriggerId;
  Text mChatText7;
  Text mChatText8;
  Text mRoomUserId;  // of a room system, for a transferred app
  std::map<Text, Text> mRoomHeaders;
  uint32_t mIsTransferredApp = 0;
  uint32_t mIsInRoomMeeting = 0;
  Text mPassThroughText1;
  Text mSmsSessionInfo;
  Text mLaunchSourceWord;
  Text mPassThroughText3;
  Text mUnfurlingExt;
  Text mRoutingUrl;
  Text mModalWord;                                 // "Enforce", "Disable" or none
  std::shared_ptr<quol_apps::OpenData> mOpenData;  // goes to the page, not to the marketplace
};

struct MarketplaceVexaGetVexaInfo : MarketplaceVexaRequest<3503> {};

struct MarketplaceVexaJsSdkConfig : MarketplaceVexaRequest<3504> {
  Text mCurrentUrl;
  std::set<Text> mApiList;
  Text mIdSet;
  int32_t mWidth = -1;
  int32_t mHeight = -1;
  Text mWebviewId;
  Text mSdkVersion;
};

struct MarketplaceVexaJsSdkCheck : MarketplaceVexaRequest<3505> {
  Text mCurrentUrl;
  Text mApiName;
  Text mParams;
  Text mIdSet;
  int32_t mReserved = 0;
};

struct MarketplaceVexaJsSdkOpenExternal : MarketplaceVexaRequest<3506> {
  Text mCurrentUrl;
  Text mUrl;
  Text mIdSet;
  int32_t mSessionFlag = 0;
};

struct MarketplaceVexaJsSdkGetSupportedApis : MarketplaceVexaRequest<3507> {
  Text mCurrentUrl;
  Text mIdSet;
};

struct MarketplaceVexaCheckDomain : MarketplaceVexaRequest<3508> {
  Text mUrl;
  Text mWebviewId;
};

struct MarketplaceVexaStartAuth : MarketplaceVexaRequest<3509> {
  Text mCurrentUrl;
  Text mIdSet;
  Text mState;
  Text mCodeChallenge;
  Text mReserved;
  Text mCodeChallengeMethod;
  Text mWebviewId;
};

struct MarketplaceVexaLauncherToken : MarketplaceVexaRequest<3510> {
  Text mLauncherContext;
  Text mMeetingToken;
  uint32_t mIsSignedInUser = 0;
  Text mAuthFeatureOption;
  Text mLobbyToken;
  Text mRoomSystemToken;
  Text mUserMeetingToken;
};

struct MarketplaceVexaLaunchCollaborateOrPushApp : MarketplaceVexaRequest<3511> {
  Text mMeetingToken;
  Text mTokenRequestId;  // the launch is known by this id, or by the request's own when it is empty
  int32_t mLaunchType = 0;
  Text mMainMeetingUUID;  // in a breakout room: the room's own UUID; else empty
  Text mAction;
  Text mIdSet;
  std::shared_ptr<quol_apps::OpenData> mOpenData;  // goes to the page, not to the marketplace
};

struct MarketplaceVexaMeetingAttr : MarketplaceVexaRequest<3512> {
  Text mMeetingToken;
  uint32_t mAttrKind = 0;
  Text mText2;  // the second to fifth texts of the MeetingAttrToServerStruct
  Text mText3;
  Text mText4;
  Text mText5;
};

struct MarketplaceVexaCheckInstalled : MarketplaceVexaRequest<3513> {
  Text mMeetingToken;
  Text mCallerKey;  // the state is reported under this key, or under the request's own id when it is empty
};

struct MarketplaceVexaStartContextCheck : MarketplaceVexaRequest<3514> {
  Text mIdSet;
};

struct MarketplaceVexaJsSdkComposeCard : MarketplaceVexaRequest<3515> {
  Text mCurrentUrl;
  Text mMessage;
  Text mSignature;
  Text mTimestamp;
  Text mType;
  Text mPreviewCard;
  Text mIdSet;
};

struct MarketplaceVexaGetInstallAppsListInfo : MarketplaceVexaRequest<3516> {
  Text mPageToken;
};

struct MarketplaceVexaGetCollaborativeAppsListInfo : MarketplaceVexaRequest<3517> {
  Text mPageToken;
};

struct MarketplaceVexaGetWPXAppsListInfoInQueue : MarketplaceVexaRequest<3518> {
  Text mQueue;  // the caller's reference text goes into mRefText
};

struct MarketplaceVexaReportShareMyEmailResult : MarketplaceVexaRequest<3519> {
  Text mMeetingToken;
  uint32_t mRequestorId = 0;
  Text mAnswerText;
  Text mUserMeetingToken;
};

struct MarketplaceVexaGetParticipantSharedEmail : MarketplaceVexaRequest<3520> {
  uint32_t mUserId = 0;
  Text mIdentity;  // of that participant, in hexadecimal
};

struct MarketplaceVexaGetInstalledAppsMetadata : MarketplaceVexaRequest<3521> {};

struct MarketplaceVexaGetToast : MarketplaceVexaRequest<3522> {
  int32_t mFlag = 1;
  Text mMainMeetingUUID;  // in a breakout room: the room's own UUID; else empty
};

struct MarketplaceVexaUpgradeRequestMeta : MarketplaceVexaRequest<3523> {};

struct MarketplaceVexaUpgradeRequest : MarketplaceVexaRequest<3524> {
  Text mText;
  Text mWord = "UPGRADE";
};

struct MarketplaceVexaGetVexaLvsxInfo : MarketplaceVexaRequest<3525> {
  Text mQuery;
};

struct MarketplaceVexaGetGlobalNavAppsListInfo : MarketplaceVexaRequest<3526> {
  Text mPageToken;
  std::shared_ptr<std::vector<quol_apps::VexaNavAppItem>> mItems;  // of the pages so far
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
using MyMarketplaceVexaGetCollaborativeAppsListInfo = HandleCallback<&VexaWebApiAccessor::OnGetCollaborativeAppsListInfo>;
using MyMarketplaceVexaGetWPXAppsListInfoInQueue = HandleCallback<&VexaWebApiAccessor::OnGetWPXAppsListInfoInQueue>;
using MyMarketplaceVexaReportShareMyEmailResult = HandleCallback<&VexaWebApiAccessor::OnReportShareMyEmailRequestResult>;
using MyMarketplaceVexaGetParticipantSharedEmail = HandleCallback<&VexaWebApiAccessor::OnGetParticipantSharedEmail>;
using MyMarketplaceVexaGetInstalledAppsMetadata = HandleCallback<&VexaWebApiAccessor::OnGetInstallAppsMetadata>;
using MyMarketplaceVexaToast = HandleCallback<&VexaWebApiAccessor::OnGetToastInfo>;
using MyMarketplaceVexaUpgradeRequestMeta = HandleCallback<&VexaWebApiAccessor::OnUpgradeRequestMeta>;
using MyMarketplaceVexaUpgradeRequest = HandleCallback<&VexaWebApiAccessor::OnUpgradeRequest>;
using MyMarketplaceVexaGetVexaLvsxInfo = HandleCallback<&VexaWebApiAccessor::OnGetVexaLvsxInfo>;
using MyMarketplaceVexaGetGlobalNavAppsListInfo = HandleCallback<&VexaWebApiAccessor::OnFetchGlobalNavAppsList>;

}  // namespace quol_apps
