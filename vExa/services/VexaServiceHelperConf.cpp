/*
 * Runs the app service for the length of a meeting, on top of the common helper whose methods it
 * extends. InitVexaService loads the meeting's bridge and then brings streams and picture size up
 * to date, ResetMeetingEnvData drops what belonged to a former meeting, and Retire takes
 * everything down once. Much of the rest passes questions to the meeting's delegate, requests to
 * the main client and the host's answers back to the pages that called. The delegate can go away
 * before this object does, so methods look for Meeting() anew and fall back to an empty, zero or
 * false answer.
 */
#include "vExa/services/VexaServiceHelperConf.h"

#include <algorithm>

#include "platform/Convert.h"
#include "platform/meeting/ConfManager.h"
#include "vExa/core/EndRecord.h"
#include "vExa/core/Log.h"
#include "vExa/core/ModuleParts.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/hosting/DesktopLinkNames.h"
#include "vExa/hosting/VexaInterfaceImplV2.h"
#include "vExa/jssdk/EmojiCatalogue.h"
#include "vExa/jssdk/JsError.h"
#include "vExa/jssdk/MeetingJsSdkHandler.h"
#include "vExa/jssdk/QuolAppJsSdkHandler.h"
#include "vExa/meeting/VexaMeetingBridgeMgr.h"
#include "vExa/services/IVexaServiceUISink.h"
#include "vExa/webservice/IWebServiceDelegate.h"
#include "vExa/webservice/QuolAppWebService.h"

namespace quol_apps {
namespace {

// The pointer leads into the record, so the caller has to hold the record for as long as it uses
// the result. An unknown index and an app that is switched off both give null.
const VexaLabAppInfo* FindEnabledLabApp(const VexaUserRecordPtr& record, int32_t index) {
  const auto found = record->labApps.find(index);
  return found != record->labApps.end() && found->second.enable ? &found->second : nullptr;
}

// 0, or why no participant can be told.
int32_t FindParticipant(const Text& participantUUID, ConfUser& user) {
  IConfAppDelegate* meeting = Meeting();
  if (!meeting) return JsError::Failed;
  constexpr int32_t kNoParticipantList = 10170;
  // A webinar attendee gets the same code as a meeting without a list. A page can thus tell 10170,
  // where there is no list to search, from BadArguments, where the list doesn't have this UUID.
  if (meeting->IsWebinar() && meeting->IsWebinarAttendee()) return kNoParticipantList;
  const HostPtr<IConfUserList> users = meeting->GetUserList();
  if (!users) return kNoParticipantList;
  user = users.Call(&IConfUserList::ByUUID, participantUUID);
  return user ? JsError::Ok : JsError::BadArguments;
}

}  // namespace

// --- Its life

VexaServiceHelperConf::VexaServiceHelperConf()
    : VexaServiceHelper(kMeetingService), mPendingMeetingRequests(kAnswerIsLostAfterMs, JsError::Failed) {}

VexaServiceHelperConf::~VexaServiceHelperConf() { Retire(); }

void VexaServiceHelperConf::Start() {
  VexaServiceHelper::Start();
  mStreams.SyncLvsxAppInstances();
}

void VexaServiceHelperConf::Retire() {
  ModuleLock::Hold hold;
  // Sets the mark and learns whether it was set before. Removing the stream sink and the base's
  // own Retire run on each call; everything after the check runs once, even though the destructor
  // calls Retire again.
  const bool wasRetired = std::exchange(mIsRetired, true);
  mStreams.WindowService().RemoveLvsxUISink();
  VexaServiceHelper::Retire();
  if (wasRetired) return;
  OnOtherProcessGone();
  if (IWebServiceDelegate* webService = VexaInterfaceImpl::GetWebServiceDelegate())
    webService->GetSideService(true).Call(&KX_webservice::ISideService::Stop);
  // Waiting requests go before the cache is reset, so that a late answer can't fill it with the
  // old meeting's data again.
  if (VexaWebApiAccessor* accessor = QuolAppWebService::GetInstance()->GetAccessor()) accessor->ClearPendingRequests(true);
  Cache()->ResetMeetingEnvData();
  Cache()->EndPagesOfMeeting();
  Core()->SetKeptAppId({});
  Core()->SetBoReady(false);
  mPhotos.Close();
  if (Meeting())
    Meeting()->UnloadMeetingBridgeModule();
  else
    VexaMeetingBridgeMgr::GetInstance().UnloadMeetingBridgeModule();  // the client has taken its delegate away first
  mBackgrounds.Close();
  // Whoever still waits for the meeting gets a failure now, as no answer can come any more.
  mPendingMeetingRequests.FinishAll(JsError::Failed);
  if (MeetingJsSdkHandler* handler = GetMeetingJsSdkHandler()) handler->Cleanup();
  if (QuolAppJsSdkHandler* dispatcher = GetQuolAppJsSdkHandler()) dispatcher->EndCallsInMeeting();
  Core()->EndMeetingTokenRequests();
}

uint32_t VexaServiceHelperConf::InitVexaService() {
  ModuleLock::Hold hold;
  const uint32_t result = VexaServiceHelper::InitVexaService();
  if (mIsRetired || !Meeting()) return result;  // the meeting may have ended meanwhile
  // From here on the result says whether the bridge was loaded, no longer what the base returned.
  const bool isLoaded = Meeting()->LoadMeetingBridgeModule();
  Log(kLogInfo, "InitVexaService") << ", LoadMeetingBridgeModule: " << isLoaded;
  if (isLoaded) {  // without the bridge the meeting shows neither its streams nor the size of my picture
    if (uint32_t width = 0, height = 0; Cache()->GetMeetingRenderSize(width, height)) SetMyVideoSize(width, height);
    mStreams.SyncLvsxAppInstances();
  }
  return isLoaded;
}

void VexaServiceHelperConf::SetVexaUISink(IVexaServiceUISink* sink) {
  ModuleLock::Hold hold;
  // Worked out before the base stores the sink, because afterwards the two would be equal. Setting
  // the same sink again refreshes the app list but doesn't count as a new window for the streams.
  const bool isNew = sink && sink != GetVexaUISink();
  VexaServiceHelper::SetVexaUISink(sink);
  if (isNew) mStreams.OnNewWindow();
  if (sink) Sink().Call(&IVexaServiceUISink::RefreshAppList);
}

bool VexaServiceHelperConf::IsConfService() { return true; }

void VexaServiceHelperConf::ReloadEnvData() {
  ModuleLock::Hold hold;
  if (!mVexaServiceInited) return;
  PushEnvRecordToWebService();
  ResetMeetingEnvData();
}

void VexaServiceHelperConf::ResetMeetingEnvData() {
  ModuleLock::Hold hold;
  if (!Meeting() || !IsRunningEnvReady() || !ConfStatus::HasBegun(Meeting()->GetConfStatus())) return;
  // A breakout room of the new kind is the same meeting.
  if (!Meeting()->IsNewBreakoutRoomEnabled()) {
    const uint32_t state = Meeting()->GetMeetingStateCode();
    // Moving to or from a room of the older kind ends the meeting's data if the meeting has no
    // state flag, or if its state code says so. Otherwise the running apps and the cache are left
    // alone.
    if (!Meeting()->HasMeetingStateFlag() || MeetingStateCode::EndsMeetingData(state)) {
      Cache()->ResetMeetingEnvData();
      Core()->ClearMeetingRunningApps();
      EndRecord<ServiceDataOfMeeting>(*this);
      mPendingChatFileShares.Forget();  // whom they are for has other numbers now, or is not here
      mBackgrounds.ForgetUploads();
      if (QuolAppJsSdkHandler* dispatcher = GetQuolAppJsSdkHandler()) dispatcher->EndCallsInMeeting();
    }
  }
  // These two go in either case, even on a move between rooms of the new kind that keeps all the
  // rest.
  if (MeetingJsSdkHandler* handler = GetMeetingJsSdkHandler()) handler->ClearPendingSpotlightRequests();
  mEmailShareRequests.Forget();
}

void VexaServiceHelperConf::UpdateMainMeetingUUID() {
  ModuleLock::Hold hold;
  // The meeting may say late that I left a room, and names the place where I am by then.
  Cache()->mBoMeetingConfId = IsConfInBreakoutRoom() ? Meeting()->GetMainMeetingUUID() : Text();
}

void VexaServiceHelperConf::OnRoomLeft(uint32_t confInstType) {
  mDeferredTimerUpdates.Forget(confInstType);
  mStreams.OnRoomLeft(confInstType);
}

void VexaServiceHelperConf::SetBoReady() {
  ModuleLock::Hold hold;
  Core()->SetBoReady(true);
}

// --- The meeting and its people

uint32_t VexaServiceHelperConf::QueryMeetingFlag(uint32_t value) {
  ModuleLock::Hold hold;
  return Meeting() ? Meeting()->QueryMeetingAppFlag(value) : 0;
}

bool VexaServiceHelperConf::IsMyselfHost() {
  ModuleLock::Hold hold;
  return Meeting() && Meeting()->IsMyselfHost();
}

bool VexaServiceHelperConf::IsPushAppEnabledInWebinar(const Text& appId) {
  ModuleLock::Hold hold;
  const Text app = appId;
  return Meeting() && Meeting()->IsWebinar() && Meeting()->HasHostPrivilege() && Cache()->IsPushAppEnabled(app, Env());
}

int32_t VexaServiceHelperConf::GetParticipantAccountIdByUUID(const Text& participantUUID, Text& accountId) {
  ModuleLock::Hold hold;
  ConfUser user;
  const int32_t code = FindParticipant(participantUUID, user);
  // Written only on success, so the caller's value stands when the participant can't be found.
  if (code == JsError::Ok) accountId = user.accountUserId;
  return code;
}

int32_t VexaServiceHelperConf::GetParticipantUserIdByUUID(const Text& participantUUID, uint32_t& userId) {
  ModuleLock::Hold hold;
  ConfUser user;
  const int32_t code = FindParticipant(participantUUID, user);
  if (code == JsError::Ok) userId = user.userId;
  return code;
}

Text VexaServiceHelperConf::GetCurrentUserId() {
  ModuleLock::Hold hold;
  return Meeting() ? Meeting()->GetLoginAccountId() : Text();
}

uint32_t VexaServiceHelperConf::GetMyUserId() { return Meeting() ? Meeting()->GetMyUserId() : 0; }
bool VexaServiceHelperConf::IsWebinarAttendee() { return Cache()->IsWebinarAttendee(); }

bool IsUnauthenticatedUser() {
  return Meeting() && Meeting()->HasMyAuthFlag() && Meeting()->IsLoggedIn() && !Meeting()->HasMeetingAuthFlag();
}

bool GetConfInstUserAttr(uint32_t confInstType, uint32_t kind, uint32_t userId, uint32_t& converted) {
  return Meeting() && Meeting()->ConvertUserIdForConfInst(confInstType, kind, userId, converted);
}

Text VexaServiceHelperConf::GetAuthStatus(const Text& appId) {
  ModuleLock::Hold hold;
  if (!IsLauncherApp(appId)) {
    VexaAppListItem item;
    QuolAppWebService::GetInstance()->GetCachedAppListItem(appId, item);
    return item.authStatus;
  }
  bool isAuthorized = !IsUnauthenticatedUser();
  // Without a meeting, or with user tokens off, it is enough not to be a guest. With tokens on, a
  // login or my own flag is needed: a user with neither passes the first check above but ends up
  // "unauthenticated" here.
  if (!Meeting() || !Cache()->IsUserMeetingTokenEnabled(Env()))
    isAuthorized = isAuthorized && !IsMeetingGuest(Env());
  else
    isAuthorized = isAuthorized && (Meeting()->IsLoggedIn() || Meeting()->HasMyAuthFlag());
  return isAuthorized ? "authorized" : "unauthenticated";
}

// --- The launcher and the client's own apps

bool VexaServiceHelperConf::IsMeetingLauncherSource() {
  ModuleLock::Hold hold;
  return Cache()->IsMeetingLauncherSource(kMeetingEnv);
}

Text VexaServiceHelperConf::GetMeetingLauncherUrl() {
  ModuleLock::Hold hold;
  return quol_apps::GetMeetingLauncherUrl(Core()->GetDataCache(), kMeetingEnv);
}

bool VexaServiceHelperConf::GetEnvRecordText20(Text& appId) {
  ModuleLock::Hold hold;
  PushEnvRecordToWebService();
  Text found;
  // The base's answer goes first, and the lab app in the meeting's record is only a substitute.
  // appId is written only when one of them gave something, so it keeps its old value on false.
  if (!VexaServiceHelper::GetEnvRecordText20(found) && Meeting()) {
    const VexaUserRecordPtr record = Meeting()->GetMeetingAppRecord();
    if (const VexaLabAppInfo* app = FindEnabledLabApp(record, kNotifiedLabApp)) found = app->appId;
  }
  if (!found.IsEmpty()) appId = found;
  return !found.IsEmpty();
}

MeetingLabAppInfo VexaServiceHelperConf::GetMeetingLabAppInfo(uint32_t kind) {
  ModuleLock::Hold hold;
  // kind is an index into this list: 0 looks for lab app 13, 1 for lab app 21, and 2 or more gives
  // an empty answer.
  constexpr int32_t kLabApps[] = {13, 21};
  if (!Meeting() || kind >= std::size(kLabApps)) return {};
  // The first app needs the meeting's user token and a service that is enabled at least in part.
  // The second needs only a user who is logged in and not unauthenticated.
  if (kind == 0) {
    if (!Meeting()->IsUserMeetingTokenEnabled()) return {};
    const uint32_t state = Meeting()->GetMeetingAppServiceState();
    if (state != VexaEnableState::kEnable && !VexaEnableState::IsServedInPart(state)) return {};
  } else if (IsUnauthenticatedUser() || !Meeting()->IsLoggedIn()) {
    return {};
  }
  // Kept in a local because app points into this record until the return.
  const VexaUserRecordPtr record = Cache()->GetUserRecord(Env());
  const VexaLabAppInfo* app = FindEnabledLabApp(record, kLabApps[kind]);
  if (!app) return {};

  QuolAppWebService* webService = QuolAppWebService::GetInstance();
  VexaHead head;
  webService->GetCachedVexaHead(app->appId, head, true);
  // The item is added only while no icon address is cached, so repeated calls don't add it again.
  // head was read before that, so the path returned by the first call may still be empty.
  if (!app->picUrl.IsEmpty() && webService->GetCachedIconUrl(app->appId).IsEmpty()) {
    VexaAppListItem item;  // its icon is fetched now
    item.appId = app->appId;
    item.displayName = app->name;
    item.icon = app->picUrl;
    webService->AddCachedAppHead(item);
  }
  return {app->name, app->appId, head.iconDownloadPath};
}

void VexaServiceHelperConf::ClearMeetingEnvTokens() {
  ModuleLock::Hold hold;
  Cache()->ClearMeetingEnvTokens();
}

void VexaServiceHelperConf::OnGetVexaHead(const Text& requestId, const VexaHead& head) {
  ModuleLock::Hold hold;
  VexaServiceHelper::OnGetVexaHead(requestId, head);
  // The base passes the head to the host first, so the host knows the app by the time the waiting
  // stream states for it are played.
  mStreams.ReplayPendingLvsxStatus(head);
}

// --- Apps that draw into the meeting's picture

void VexaServiceHelperConf::SetRenderedAppState(const Text& appId, const Text& view, const Text& webviewId,
                                                uint32_t cutout) {
  ModuleLock::Hold hold;
  Cache()->SetRenderedAppState(appId, view, webviewId, cutout);
}

void VexaServiceHelperConf::RemoveRenderedAppState(const Text& appId) {
  ModuleLock::Hold hold;
  Cache()->RemoveRenderedAppRecord(appId);
}

Text VexaServiceHelperConf::GetRenderedAppView(const Text& appId) {
  ModuleLock::Hold hold;
  return Cache()->GetRenderedAppView(appId);
}

// One page closes. The app's other pages go on, and with them what the app has in the meeting.
void VexaServiceHelperConf::RemoveRunningAppRecord(const Text& appId, const Text& webviewId) {
  ModuleLock::Hold hold;
  // Copies, because the arguments may refer to texts in the very record that the base is about to
  // remove.
  const Text app = appId, webview = webviewId;
  const RenderedAppRecord drawing = Cache()->GetRenderingContext(app);
  VexaServiceHelper::RemoveRunningAppRecord(app, webview);
  // Drawing ends when either of its two web views closes. Another page of the same app closing
  // leaves the picture as it is.
  if (drawing.webviewId == webview || drawing.renderingWebviewId == webview) {
    Cache()->RemoveRenderedAppRecord(app);
    VexaInterfaceImplV2::GetInstance().EndRenderingContextOfRenderingWebView(webview);
  }
  if (MeetingJsSdkHandler* handler = GetMeetingJsSdkHandler()) handler->RemovePendingSpotlightRequests(app, webview);
}

void VexaServiceHelperConf::EndApp(Text appId, VExaRunningEnv env) {
  VexaServiceHelper::EndApp(appId, env);
  if (!IsMeetingEnv(env)) return;  // the waiting room's page, which this helper serves too, has nothing in the meeting
  Cache()->RemoveRenderedAppRecord(appId);
  Cache()->SetJsConfigVerifyRetryCount(appId, 0);
  if (MeetingJsSdkHandler* handler = GetMeetingJsSdkHandler()) handler->RemoveCollaborateInvitationTimer(appId);
  // Its indicator would stay in front of everybody with nobody to change it.
  DynamicIndicatorInfo indicator;
  // Only an indicator of my own is withdrawn, by sending an empty one; if another participant set
  // it, it stays.
  if (FindDynamicIndicator(appId, indicator) && Meeting() && Meeting()->IsMyself(indicator.userId))
    SendDynamicIndicatorRequest(appId, {});
}

// --- To the meeting's window, its bridge and the main client

uint32_t VexaServiceHelperConf::ForwardToMeetingUI(uint32_t request, const Text& arguments) {
  ModuleLock::Hold hold;
  return Sink().Call(&IVexaServiceUISink::HandleMeetingUIRequest, request, arguments);
}

void VexaServiceHelperConf::OnChatMessage(const Text& message) {
  ModuleLock::Hold hold;
  Core()->SendAppBridgeEvent(kEvOnChatMessage, message);
}

void VexaServiceHelperConf::AddMeetingBridgeEventSink(IKorConfUIAPI* sink) {
  ModuleLock::Hold hold;
  if (Meeting()) Meeting()->AddMeetingBridgeEventSink(sink);
}

void VexaServiceHelperConf::RemoveMeetingBridgeEventSink(IKorConfUIAPI* sink) {
  ModuleLock::Hold hold;
  if (Meeting()) Meeting()->RemoveMeetingBridgeEventSink(sink);
  VexaMeetingBridgeMgr::GetInstance().RemoveMeetingBridgeEventSink(sink);  // it may have come through an earlier delegate
}

bool VexaServiceHelperConf::ClearJoinMeetingAndOpenAppInfo() {
  ModuleLock::Hold hold;
  return SendToPt(ProcessMessage::ClearJoinMeetingInfo, Text());
}

void VexaServiceHelperConf::GetVexaStaticResource(const Text& appId, uint32_t kind) {
  ModuleLock::Hold hold;
  Json::Value json;
  json["appId"] = ToJson(appId);
  SendToPt(ProcessMessage::GetStaticResource, json);
}

void VexaServiceHelperConf::ClearVexaConnectProp(const Text& appId) {
  ModuleLock::Hold hold;
  // An empty id names no app, so neither the state here nor the main client is touched.
  if (appId.IsEmpty()) return;
  Json::Value json;
  json["appId"] = ToJson(appId);
  // The state here changes first, so the app already counts as not connected while the main client
  // clears its part.
  UpdateConnectedAppStatus(appId, {}, {}, {}, VexaConnectStatus::kNotConnected);
  SendToPt(ProcessMessage::ClearConnectProp, json);
}

bool VexaServiceHelperConf::PostMessageToConnectApp(const Text& appId, const Text& payloadJson) {
  ModuleLock::Hold hold;
  return SendToPt(ProcessMessage::PostMessageToConnectApp, ComposeConnectAppMessage(appId, payloadJson));
}

void VexaServiceHelperConf::GetEmojiCategoryList(Text& json) { json = VexaUtil::JsonToString(ListEmojiCategories()); }
bool VexaServiceHelperConf::IsKnownEmoji(const Text& text) { return IsReactionEmoji(text); }

// --- What the host answers to pages' calls

bool VexaServiceHelperConf::CanSendAppInvitation(const Text& appId) {
  ModuleLock::Hold hold;
  MeetingJsSdkHandler* handler = GetMeetingJsSdkHandler();
  // Without a handler for the meeting's calls no invitation can be sent, so the answer is no.
  return handler && handler->CanSendAppInvitation(appId);
}

void VexaServiceHelperConf::OnJsSdkCallReturnFromUI(const Text& requestId, int32_t errorType, const Text& text,
                                                    const JsCallUIResult& result) {
  ModuleLock::Hold hold;
  // The id may belong to a request that came from the main client's process. If so it is finished
  // there and no page hears of it; every other id is taken for a page's call.
  if (FinishVBRequestFromPt(requestId, errorType)) return;
  if (QuolAppJsSdkHandler* dispatcher = GetQuolAppJsSdkHandler())
    dispatcher->OnJsSdkCallReturnFromUI(requestId, errorType, text, result);
}

void VexaServiceHelperConf::OnJsSdkCallConsentResultFromUI(const Text& requestId, int32_t errorType,
                                                           const JsCallConsentRequest& request) {
  ModuleLock::Hold hold;
  // The same order as for plain results: a request from the main client ends here, and only the
  // others go on to the page that awaits consent.
  if (FinishVBRequestFromPt(requestId, errorType)) return;
  if (QuolAppJsSdkHandler* dispatcher = GetQuolAppJsSdkHandler())
    dispatcher->OnJsSdkCallConsentResultFromUI(requestId, errorType, request);
}

}  // namespace quol_apps
