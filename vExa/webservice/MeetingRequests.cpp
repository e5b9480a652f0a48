// What is asked and reported from inside a meeting.
#include <string>

#include "platform/Convert.h"
#include "vExa/core/JsonRead.h"
#include "vExa/core/Log.h"
#include "vExa/core/ModuleParts.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/hosting/OpenParams.h"
#include "vExa/services/IVexaServiceUISink.h"
#include "vExa/services/VexaServiceHelperConf.h"
#include "vExa/webservice/MarketplaceRequests.h"
#include "vExa/webservice/QuolAppWebService.h"
#include "vExa/webservice/VexaApiParser.h"

namespace quol_apps {
namespace {

// The marketplace's option bits and ours. Two of them cross over.
uint32_t LvsxFeatureBits(uint32_t options) {
  // Options 96, that is 32 and 64, give 8 | 4 = 12, and options 136 give 1 | 16 = 17. An option
  // that is not in the table leaves no trace in the features.
  static constexpr struct { uint32_t option, feature; } kBits[] = {{8, 1}, {16, 2}, {32, 8}, {64, 4}, {128, 16}};
  uint32_t features = 0;
  for (const auto& bit : kBits)
    if (options & bit.option) features |= bit.feature;
  return features;
}

}  // namespace

// The context is built for a failed reply as well, since whoever waits for the launch has to hear
// of its end; only a success goes through ParseAppContext. A launch type other than the two tested
// here keeps the purpose that NewContext gave.
void VexaWebApiAccessor::OnLaunchCollaborateOrPushApp(KX_webservice::MarketplaceVexaLaunchCollaborateOrPushApp& request) {
  Log(kLogInfo, "OnLaunchCollaborateOrPushApp") << ReplyForLog{request} << ", type:" << request.mLaunchType;
  VexaAppListItem item;
  item.appId = request.mAppId;
  VexaContext context = NewContext(request);
  context.openData = request.mOpenData;
  if (request.mLaunchType == kAttrCollaborate) context.openPurpose = kOpenForCollaboration;
  if (request.mLaunchType == kAttrPushed) context.openPurpose = kOpenForPush;
  if (request.mSuccess) ParseAppContext(request, item, context);
  // The user serial has changed since the request was made, so neither the context nor an error is
  // passed on.
  if (request.mUserSerial != VexaInterfaceImpl::UserSerial()) return;

  const Text& openKey = request.mTokenRequestId.IsEmpty() ? request.mVexaGuid : request.mTokenRequestId;
  const bool disabled = !request.mSuccess && request.mAppStatusError;
  // The check is made only for a disabled app and before the context is handed on, while the
  // report itself follows after that. When the check returns true, the report is left out.
  const bool isReported = disabled && !CheckConfOpenAppResultCode(openKey, context);
  Core()->OnGetAppContextDone(openKey, request.mRunningEnv, context, disabled, request.mMeetingToken);
  if (isReported)
    QuolAppWebService::GetInstance()->ReportAppStatusError(request.mAppId, request.mRunningEnv, request.mWebErrorCode);
}

void VexaWebApiAccessor::OnMeetingAttr(KX_webservice::MarketplaceVexaMeetingAttr& request) {
  Log(kLogInfo, "OnMeetingAttr") << ReplyForLog{request};
  const Text roomNow = GetMyBreakoutRoomUUID();
  const Text& roomThatAsked = request.mText4;
  // The user has gone to another room meanwhile, whose people did not ask for it.
  const bool isElsewhere = request.mAttrKind == kAttrCollaborate && roomThatAsked != roomNow;
  // A reply for a room that the user has left is passed on as a failure with code -1, even if the
  // marketplace agreed: asked in room A and answered in room B, a success arrives as false and -1.
  // Other kinds of attribute keep their own result. Note that mText3 goes ahead of mText2.
  if (VexaServiceHelperConf* meeting = VexaInterfaceImpl::GetMeetingHelper())
    meeting->HandleMeetingAttr(request.mAppId, request.mText3, request.mText2, request.mSuccess && !isElsewhere,
                               isElsewhere ? -1 : request.mWebErrorCode, request.mAttrKind);
}

// The requestor hears of a success only, which is why the result in the message is a fixed 0. A
// requestor id of 0 or an empty app id leaves nobody to address, and nothing is sent.
void VexaWebApiAccessor::OnReportShareMyEmailRequestResult(KX_webservice::MarketplaceVexaReportShareMyEmailResult& request) {
  Log(kLogInfo, "OnReportShareMyEmailRequestResult") << ReplyForLog{request} << ", requestorId:" << kMasked;
  VexaServiceHelperConf* meeting = VexaInterfaceImpl::GetMeetingHelper();
  if (!meeting || !request.mSuccess || !request.mRequestorId || request.mAppId.IsEmpty()) return;
  Json::Value payload;
  payload["result"] = 0;
  meeting->SendVexaCmdMessage(request.mRequestorId, request.mAppId, VexaServiceHelperConf::kEmailResult,
                              VexaUtil::JsonToString(payload));
}

void VexaWebApiAccessor::OnGetParticipantSharedEmail(KX_webservice::MarketplaceVexaGetParticipantSharedEmail& request) {
  Log(kLogInfo, "OnGetParticipantSharedEmail") << ReplyForLog{request};
  // Stays empty when the request failed or its body could not be parsed. The meeting is told all
  // the same, under the request's id, so that the question gets an end.
  Text email;
  Json::Value root;
  if (request.mSuccess && ParseReply("ParseGetParticipantSharedEmail", request.mResponseBody, root))
    Read(root, "email", email);
  VexaServiceHelperConf* meeting = VexaInterfaceImpl::GetMeetingHelper();
  if (!meeting) return;
  Log(kLogInfo, "OnGetParticipantSharedEmail")
      << ", appId:" << request.mAppId << ", userId:" << request.mUserId << ", email.IsEmpty:" << email.IsEmpty();
  meeting->OnParticipantSharedEmail(request.mVexaGuid, request.mUserId, email);
}

void VexaWebApiAccessor::OnGetToastInfo(KX_webservice::MarketplaceVexaGetToast& request) {
  Log(kLogInfo, "OnGetToastInfo") << ReplyForLog{request};
  Text message;
  Json::Value root;
  if (request.mSuccess && ParseReply("ParseGetToastInfo", request.mResponseBody, root))
    if (const Json::Value* data = FindMember(root, "data")) Read(*data, "message_text", message);
  VexaServiceHelperConf* meeting = VexaInterfaceImpl::GetMeetingHelper();
  if (!meeting) return;
  // The helper gets the message under the app id that was asked for, the UI sink under the
  // request's id. After a failure both get an empty message.
  meeting->OnToastInfo(AskedAppId(request), message);
  HostPtr<IVexaServiceUISink>(meeting->GetVexaUISink())
      .Call(&IVexaServiceUISink::OnGetToastInfo, request.mVexaGuid, message);
}

bool VexaWebApiAccessor::GetVexaLvsxInfo(const std::vector<Text>& appIds, const Text& guid) {
  if (appIds.empty()) return false;
  // The ids "a" and "b" become "ids=a,b". Each id is escaped by itself, so that a comma inside one
  // cannot be taken for a separator.
  std::string query;
  for (const Text& appId : appIds) {
    query += query.empty() ? "ids=" : ",";
    query += VexaUtil::EscapeUrlPart(appId).Str();
  }
  auto request = NewRequest<MyMarketplaceVexaGetVexaLvsxInfo>({}, kMeetingEnv, kTokenOfLauncher);
  request->mQuery = query;
  return SendMarketplaceRequest(std::move(request), guid);
}

void VexaWebApiAccessor::OnGetVexaLvsxInfo(KX_webservice::MarketplaceVexaGetVexaLvsxInfo& request) {
  Log(kLogInfo, "OnGetVexaLvsxInfo") << ReplyForLog{request};
  std::vector<VexaLvsxAppInfo> apps;
  // Goes to the meeting together with the apps, also after a failure. An entry without id or name
  // clears it and ends the loop, but the apps read before stay in the list; an entry that is no
  // object is merely skipped. So a good entry, a number and a nameless entry give one app and
  // false.
  bool complete = false;
  Json::Value root;
  if (request.mSuccess) {
    complete = VexaUtil::ParseJsonData(request.mResponseBody, root, false) && root.isArray();
    if (!complete) Log(kLogFailure, "ParseGetVexaLvsxInfo") << "fail to parse json data";
  }
  for (Json::ArrayIndex i = 0; complete && i < root.size(); ++i) {
    if (!root[i].isObject()) continue;
    VexaLvsxAppInfo app;
    Read(root[i], "id", app.id);
    Read(root[i], "displayName", app.displayName);
    if (app.id.IsEmpty() || app.displayName.IsEmpty()) {
      complete = false;
      break;
    }
    uint32_t options = 0;
    // The options come as text. Without that member they stay 0, and the app is listed with no
    // features.
    if (Text text; Read(root[i], "appFeatureOptions", text)) Kor::StringToUInt(text, options);
    app.featureBits = LvsxFeatureBits(options);
    apps.push_back(std::move(app));
  }
  if (VexaServiceHelperConf* meeting = VexaInterfaceImpl::GetMeetingHelper())
    meeting->OnGetVexaLvsxInfo(complete, request.mVexaGuid, apps);
}

}  // namespace quol_apps
