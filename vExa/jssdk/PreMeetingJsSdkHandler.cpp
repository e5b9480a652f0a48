#include "vExa/jssdk/PreMeetingJsSdkHandler.h"

#include "platform/AppBridge.h"
#include "vExa/core/ModuleParts.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/hosting/VexaInterfaceImplV2.h"
#include "vExa/services/IPtAppDelegate.h"
#include "vExa/services/IVexaServiceUISink.h"
#include "vExa/services/VexaServiceHelperPt.h"

namespace quol_apps {
namespace {

constexpr int kChatTabOfPage = 5;  // shows a web page

// The conversation in which the user picked something to add: the calling page's own one, if it was opened from such a
// picker, else that of another page of its app.
Text FindPickerSession(const ApiCall& call) {
  const auto sessionOf = [](const OpenData& opened) {
    return opened.chat && opened.chat->action_id == "open_picker" ? opened.chat->session_id : Text();
  };
  if (Text session = sessionOf(*call.OpenedWith()); !session.IsEmpty()) return session;
  for (const auto& instance : VexaInterfaceImplV2::GetInstance().GetAppCommonInsts()) {
    const auto opened = Cache()->GetOpenData(call.appId, instance->RunningEnv(), instance->WebviewId());
    if (Text session = sessionOf(*opened); !session.IsEmpty()) return session;
  }
  return {};
}

}  // namespace

Answered PreMeetingJsSdkHandler::j2cLaunchAppInMeeting(ApiCall& call) {
  if (call.runningEnv == kMeetingEnv) return call.Fail(JsError::OnlyInMainClient);
  if (!call.args.IsObject()) return call.Fail(JsError::BadArguments);
  Text joinUrl;
  call.args.Read("joinURL", joinUrl);
  IPtAppDelegate* client = call.MainClient();
  if (!client) return call.Fail(JsError::Failed);
  const bool here = client->IsInMeeting() && (joinUrl.IsEmpty() || client->IsCurrentMeeting(joinUrl));
  return AskConsent(call, here ? ConsentItem::LaunchInCurrentMeeting : ConsentItem::LaunchInNewMeeting);
}

Answered PreMeetingJsSdkHandler::j2cQxGetLabAppList(ApiCall& call) {
  Json::Value answer;
  answer["labAppList"] = Json::arrayValue;
  const VexaUserRecordPtr user = Cache()->GetUserRecord(call.runningEnv);
  for (const auto& [index, app] : user->labApps)
    if (app.enable && (app.options & VexaLabAppInfo::kListed))
      answer["labAppList"].append(Json::objectValue)["appId"] = ToJson(app.appId);
  return call.Ok(answer);
}

Answered PreMeetingJsSdkHandler::j2cAddTab(ApiCall& call) {
  QuolAppDataCache* cache = Cache();
  if (cache->GetRunningContextName(call.runningEnv, call.appId, call.webviewId) != "inChat")
    return call.Fail(JsError::Failed);
  Text url, title;
  if (!call.args.ReadNonEmpty("url", url)) return call.Fail(JsError::BadArguments);
  call.args.Read("title", title);
  const Text session = FindPickerSession(call);
  if (session.IsEmpty()) return call.Fail(JsError::NoSuchChannel);

  Json::Value request;
  request["jsCallId"] = ToJson(call.requestId);
  request["action"] = "DLAct_AddToTab";
  Json::Value& tab = request["params"];
  tab["session_id"] = ToJson(session);
  tab["tab_type"] = kChatTabOfPage;
  tab["tab_name"] = ToJson(title);
  tab["tab_link"] = ToJson(url);
  tab["isApp"] = true;
  tab["applicationId"] = ToJson(call.appId);
  JsSdkApiResult taken(JsError::Failed, {}, {});
  HostPtr<IAppBridge> bridge = Kor::GetAppBridge();
  const AppBridgeActionRecord action{AppBridgeActionRecord::ToMainClient, {}, VexaUtil::JsonToString(request)};
  const bool sent = bridge.Call(&IAppBridge::SendAppBridgeRequest, action, call.requestId, taken);
  return sent && taken.errCode == JsError::Ok ? call.Ok() : call.Fail(JsError::Failed);
}

bool PreMeetingJsSdkHandler::JoinMeetingFor(const Text& appId, const Text& joinUrl) {
  TimeOut unlessItBegins(kAnswerIsLostAfterMs, [this] { mPendingLaunch = {}; });
  IPtAppDelegate* client = MainClient();
  const bool isInAnother = client && client->GetMeetingState() == PtMeetingState::kInMeeting;
  if (VexaInterfaceImpl::HasUserLeft()) return false;
  // First, because the meeting may be there before the call returns.
  mPendingLaunch = {appId, isInAnother, std::move(unlessItBegins), isInAnother ? joinUrl : Text()};
  if (client && client->JoinMeeting(joinUrl)) return true;
  mPendingLaunch = {};
  return false;
}

Text PreMeetingJsSdkHandler::TakePendingLaunchAppId() {
  if (mPendingLaunch.leavesAnother) return {};
  const Text onlyIn = mPendingLaunch.onlyIn;
  IPtAppDelegate* client = MainClient();
  const bool isThere = onlyIn.IsEmpty() || (client && client->IsCurrentMeeting(onlyIn));
  const Text appId = std::exchange(mPendingLaunch, {}).appId;  // last: the user may have signed off meanwhile
  return isThere ? appId : Text();
}

void PreMeetingJsSdkHandler::OnMeetingStatus(uint32_t status) {
  if (mPendingLaunch.leavesAnother && status == PtMeetingState::kInMeeting) return;  // still that one
  const bool leavesAnother = std::exchange(mPendingLaunch.leavesAnother, false);
  if (status != PtMeetingState::kNoMeeting)
    mPendingLaunch.unlessItBegins = {};
  else if (!leavesAnother)
    mPendingLaunch = {};
}

Answered PreMeetingJsSdkHandler::FinishLaunchAppInMeeting(ApiCall& call) {
  IPtAppDelegate* client = call.MainClient();
  if (!client) return call.Fail(JsError::LaunchInMeetingFailed);
  Text joinUrl;
  call.args.Read("joinURL", joinUrl);

  const int32_t state = client->GetMeetingState();
  const bool elsewhere = state == PtMeetingState::kInMeeting && !joinUrl.IsEmpty() && !client->IsCurrentMeeting(joinUrl);
  if (VexaInterfaceImpl::HasUserLeft()) return call.Fail(JsError::LaunchInMeetingFailed);
  if (state == PtMeetingState::kNoMeeting || elsewhere) {
    // A meeting that has ended while the user was asked about it is no reason to begin another.
    const bool isForThis = call.consent.consentItem == ConsentItem::LaunchInCurrentMeeting;
    const bool joins = !isForThis && JoinMeetingFor(call.appId, joinUrl);
    return joins ? call.Ok() : call.Fail(JsError::LaunchInMeetingFailed);
  }
  if (state == PtMeetingState::kOnTheWay) mPendingLaunch = {.appId = call.appId, .onlyIn = joinUrl};
  if (state == PtMeetingState::kInMeeting) call.Sink().Call(&IVexaServiceUISink::OpenAppInCurrentMeeting, call.appId, false);
  return call.Ok();
}

}  // namespace quol_apps
