// What is asked and reported from inside a meeting.
#include <string>

#include "platform/Convert.h"
#include "vExa/core/JsonRead.h"
#include "vExa/core/Log.h"
#include "vExa/core/VexaInterfaceImpl.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/hosting/OpenParams.h"
#include "vExa/services/IVexaServiceUISink.h"
#include "vExa/services/JsEvents.h"
#include "vExa/services/VexaServiceHelperConf.h"
#include "vExa/webservice/MarketplaceRequests.h"
#include "vExa/webservice/QuolAppWebService.h"
#include "vExa/webservice/VexaApiParser.h"

namespace quol_apps {
namespace {

// The marketplace's option bits and ours. Two of them cross over.
uint32_t LvsxFeatureBits(uint32_t options) {
  static constexpr struct { uint32_t option, feature; } kBits[] = {{8, 1}, {16, 2}, {32, 8}, {64, 4}, {128, 16}};
  uint32_t features = 0;
  for (const auto& bit : kBits)
    if (options & bit.option) features |= bit.feature;
  return features;
}

}  // namespace

void VexaWebApiAccessor::OnLaunchCollaborateOrPushApp(KX_webservice::MarketplaceVexaLaunchCollaborateOrPushApp& request) {
  Log(kLogInfo, "OnLaunchCollaborateOrPushApp") << ReplyForLog{request} << ", type:" << request.launchType_;
  VexaAppListItem item;
  item.appId = request.appId_;
  VexaContext context = NewContext(request);
  if (request.launchType_ == kAttrCollaborate) context.openPurpose = kOpenForCollaboration;
  if (request.launchType_ == kAttrPushed) context.openPurpose = kOpenForPush;
  if (request.success_) ParseAppContext(request.runningEnv_, request.responseBody_, request.appId_, item, context);

  const Text& openKey = request.tokenRequestId_.IsEmpty() ? request.vexaGuid_ : request.tokenRequestId_;
  const bool disabled = !request.success_ && request.appStatusError_;
  VexaInterfaceImpl::GetInstance()->OnGetAppContextDone(openKey, request.runningEnv_, context, disabled,
                                                        request.meetingToken_);
  if (disabled && !CheckConfOpenAppResultCode(openKey, context))
    QuolAppWebService::GetInstance()->ReportAppStatusError(request.appId_, request.runningEnv_, request.webErrorCode_);
  if (VexaServiceHelperConf* meeting = VexaInterfaceImpl::GetMeetingHelper()) meeting->ForgetOpenResult(openKey);
}

void VexaWebApiAccessor::OnMeetingAttr(KX_webservice::MarketplaceVexaMeetingAttr& request) {
  Log(kLogInfo, "OnMeetingAttr") << ReplyForLog{request};
  if (VexaServiceHelperConf* meeting = VexaInterfaceImpl::GetMeetingHelper())
    meeting->HandleMeetingAttr(request.appId_, request.text3_, request.text2_, request.success_, request.webErrorCode_,
                               request.attrKind_);
}

void VexaWebApiAccessor::OnReportShareMyEmailRequestResult(KX_webservice::MarketplaceVexaReportShareMyEmailResult& request) {
  Log(kLogInfo, "OnReportShareMyEmailRequestResult") << ReplyForLog{request} << ", requestorId:" << kMasked;
  VexaServiceHelperConf* meeting = VexaInterfaceImpl::GetMeetingHelper();
  if (!meeting || !request.success_ || !request.requestorId_ || request.appId_.IsEmpty()) return;
  Json::Value payload;
  payload["result"] = 0;
  meeting->SendVexaCmdMessage(request.requestorId_, request.appId_, VexaServiceHelperConf::kEmailResult,
                              VexaUtil::JsonToString(payload));
}

void VexaWebApiAccessor::OnGetParticipantSharedEmail(KX_webservice::MarketplaceVexaGetParticipantSharedEmail& request) {
  Log(kLogInfo, "OnGetParticipantSharedEmail") << ReplyForLog{request};
  Text email;
  Json::Value root;
  if (request.success_ && ParseReply("ParseGetParticipantSharedEmail", request.responseBody_, root))
    Read(root, "email", email);
  VexaServiceHelperConf* meeting = VexaInterfaceImpl::GetMeetingHelper();
  if (!meeting) return;
  Log(kLogInfo, "OnGetParticipantSharedEmail")
      << ", appId:" << request.appId_ << ", userId:" << request.userId_ << ", email.IsEmpty:" << email.IsEmpty();
  for (const VexaAppInstanceInfo& instance : ListAppInstances(meeting->GetVexaUISink())) {
    if (!(instance.appId == request.appId_) || instance.webviewId.IsEmpty()) continue;
    if (!IsApiListedByRunningApp(request.appId_, "onParticipantEmail")) return;
    const Text data = VexaServiceHelperConf::ComposeParticipantEmailResult(request.userId_, 0, email);
    if (!data.IsEmpty()) TriggerJsEventToApp(instance, "onParticipantEmail", data);
    return;
  }
}

void VexaWebApiAccessor::OnGetToastInfo(KX_webservice::MarketplaceVexaGetToast& request) {
  Log(kLogInfo, "OnGetToastInfo") << ReplyForLog{request};
  Text message;
  Json::Value root;
  if (request.success_ && ParseReply("ParseGetToastInfo", request.responseBody_, root))
    if (const Json::Value* data = FindMember(root, "data")) Read(*data, "message_text", message);
  VexaServiceHelperConf* meeting = VexaInterfaceImpl::GetMeetingHelper();
  if (!meeting) return;
  meeting->OnToastInfo(AskedAppId(request), message);
  HostPtr<IVexaServiceUISink>(meeting->GetVexaUISink())
      .Call(&IVexaServiceUISink::OnGetToastInfo, request.vexaGuid_, message);
}

bool VexaWebApiAccessor::GetVexaLvsxInfo(const std::vector<Text>& appIds, const Text& guid) {
  if (appIds.empty()) return false;
  std::string query;
  for (const Text& appId : appIds) {
    query += query.empty() ? "ids=" : ",";
    query += VexaUtil::EscapeUrlPart(appId).Str();
  }
  auto request = NewRequest<MyMarketplaceVexaGetVexaLvsxInfo>({}, kMeetingEnv, kTokenOfLauncher);
  request->query_ = query;
  return SendMarketplaceRequest(std::move(request), guid);
}

void VexaWebApiAccessor::OnGetVexaLvsxInfo(KX_webservice::MarketplaceVexaGetVexaLvsxInfo& request) {
  Log(kLogInfo, "OnGetVexaLvsxInfo") << ReplyForLog{request};
  std::vector<VexaLvsxAppInfo> apps;
  bool complete = false;
  Json::Value root;
  if (request.success_) {
    complete = VexaUtil::ParseJsonData(request.responseBody_, root, false) && root.isArray();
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
    if (Text text; Read(root[i], "appFeatureOptions", text)) Kor::StringToUInt(text, options);
    app.featureBits = LvsxFeatureBits(options);
    apps.push_back(std::move(app));
  }
  if (VexaServiceHelperConf* meeting = VexaInterfaceImpl::GetMeetingHelper())
    meeting->OnGetVexaLvsxInfo(complete, request.vexaGuid_, apps);
}

}  // namespace quol_apps
