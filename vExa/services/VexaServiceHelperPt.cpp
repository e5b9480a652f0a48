/*
 * Serves the main client's side of the app service: it answers from the signed-in user's data,
 * keeps that side's connections between pages of an app, and passes changes on to the meeting's
 * process. The overrides let the base class do the common work and add a JSON message to the
 * meeting, through SendToConf for news and AskConf for requests with an id. A pending connection
 * becomes connected in HandleConnectJsApi and ends through ResetConnectedAppStatus, and both tell
 * the meeting. The connections lie in the shared cache, so what a message needs from them is
 * copied before they are cleared.
 */
#include "vExa/services/VexaServiceHelperPt.h"

#include <algorithm>

#include "platform/Convert.h"
#include "platform/WebView.h"
#include "vExa/core/EndRecord.h"
#include "vExa/core/Log.h"
#include "vExa/core/ModuleParts.h"
#include "vExa/core/RunningApps.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/hosting/VexaInterfaceImplV2.h"
#include "vExa/hosting/WebViews.h"
#include "vExa/jssdk/EmojiCatalogue.h"
#include "vExa/jssdk/JsError.h"
#include "vExa/jssdk/PreMeetingJsSdkHandler.h"
#include "vExa/jssdk/QuolAppJsSdkHandler.h"
#include "vExa/services/AutoOpenStore.h"
#include "vExa/services/IVexaServiceUISink.h"
#include "vExa/services/MediaPolicies.h"
#include "vExa/webservice/QuolAppWebService.h"

namespace quol_apps {
namespace {

constexpr int64_t kMicrosecondsPerSecond = 1000000;
constexpr int32_t kStaticResourceRequest = 10;  // of the web-view framework's private service

// A page that was opened for a connection tells the meeting itself: when it is ready, or when it closes before that.
bool IsLoadingToConnect(const Text& appId) {
  // Looks through the pages of each hosted instance. A page counts while it was opened for a
  // connection, has something to show and has no running record yet; once the record exists, the
  // page is past loading.
  return std::ranges::any_of(VexaInterfaceImplV2::GetInstance().GetAppCommonInsts(), [&](const auto& instance) {
    return std::ranges::any_of(instance->Pages(), [&](const auto& page) {
      return page->AppId() == appId && page->Context().openPurpose == kOpenByConnect && page->Context().HasPage() &&
             !Core()->GetRunningApps().Find({appId, page->RunningEnv(), instance->WebviewId()});
    });
  });
}

// As the marketplace writes it: a list that isn't whole has a token for its next page.
Text ComposeInstallList(const std::vector<VexaHead>& apps, bool isWhole) {
  Json::Value json;
  // Present only when more pages are to come. A reader tells by this member whether the list is
  // complete.
  if (!isWhole) json["nextPageToken"] = "more";
  // Set to an array up front, so that no installed apps means an empty list and not a missing one.
  Json::Value& items = json["items"] = Json::arrayValue;
  for (const VexaHead& app : apps) {
    Json::Value& item = items.append(Json::objectValue);
    item["id"] = ToJson(app.appId);
    item["displayName"] = ToJson(app.displayName);
    item["icon"] = ToJson(app.icon);
    item["darkModeIcon"] = ToJson(app.darkModeIcon);
    item["blackWhiteIcon"] = ToJson(app.blackWhiteIcon);
  }
  return VexaUtil::JsonToString(json);
}

// The client offers an app that is not installed in a web view that has no page of ours yet. With it ends the hope of those
// who want to be connected to the app.
class InstallationWatch final : public ITolvaWebViewInstSink {
 public:
  // False when the web view is gone already.
  static bool Begin(const Text& webviewId) {
    // One watch serves all these web views and is never deleted, because a web view may hold on to
    // the pointer until it is destroyed.
    static auto* watch = new InstallationWatch;
    GetTolvaWebViewById(webviewId).Call(&ITolvaWebView::AddWebViewInstSink, watch);
    // The web view is looked up afresh after the sink was added, so one that went away in the
    // meantime gives false and the caller can end the wait at once.
    return static_cast<bool>(GetTolvaWebViewById(webviewId));
  }

  void OnTolvaWebViewInstDestroyed(ITolvaWebView* webview) override {
    ModuleLock::Hold hold;
    const Text webviewId = IdOfReportingWebView(webview);
    // The ids are gathered first, because resetting a status changes the map that the loop is
    // walking. Only pending connections to this web view count; one that has been made by now is
    // left alone.
    std::vector<Text> apps;
    for (const auto& [key, connection] : Cache()->mConnectStatus)
      if (key.runningEnv == kMainClientEnv && connection.state == VexaConnectStatus::kPending &&
          connection.targetId == webviewId)
        apps.push_back(key.appId);
    for (const Text& appId : apps)
      if (VexaServiceHelper* services = Cache()->GetServiceHelperByEnv(kMainClientEnv))
        services->ResetConnectedAppStatus(appId);
  }
};

}  // namespace

VexaServiceHelperPt::VexaServiceHelperPt(uint32_t serviceType) : VexaServiceHelper(serviceType) {}

// Covers a helper that was not retired before. Retire may run twice, since mIsRetired lets only
// the first run tell the meeting.
VexaServiceHelperPt::~VexaServiceHelperPt() { Retire(); }

uint32_t VexaServiceHelperPt::InitVexaService() {
  ModuleLock::Hold hold;
  // The base class has to set up first, since the message to the meeting depends on the state of
  // the environment. Its result is returned whether or not the message was sent.
  const uint32_t result = VexaServiceHelper::InitVexaService();
  if (IsDelegateStateReady(Env())) TellConfOfUser();  // the next one signs in while a meeting goes on
  return result;
}

void VexaServiceHelperPt::SignOff() {
  ModuleLock::Hold hold;
  // The base class signs off while this class's data of the user still stands; that data is ended
  // only afterwards.
  VexaServiceHelper::SignOff();
  EndRecord<PtServiceDataOfUser>(*this);
  mAppBridgeEventHandler.OnSignOff();
}

void VexaServiceHelperPt::Retire() {
  ModuleLock::Hold hold;
  // Set before the base class runs, so that a second call finds it true even if it comes from
  // within the first. The meeting then hears of the sign-off once.
  const bool wasRetired = std::exchange(mIsRetired, true);
  VexaServiceHelper::Retire();
  if (!wasRetired && mVexaServiceEnv == kMainClientService) TellConfOfSignOff(TakeConnections());
}

// Hands over the main client's connections and removes them from the cache in one go. Entries that
// aren't connected are removed as well but not returned, as the meeting has nothing to end for
// them.
std::vector<VexaConnectStatus> VexaServiceHelperPt::TakeConnections() {
  std::vector<VexaConnectStatus> connections;
  for (const auto& [key, connection] : Cache()->mConnectStatus)
    if (!IsMeetingEnv(key.runningEnv) && connection.state != VexaConnectStatus::kNotConnected)
      connections.push_back(connection);
  Cache()->mConnectStatus.EraseIf([](const VexaAppEnvKey& key) { return !key.isMeetingEnv; });
  return connections;
}

// The meeting goes on with copies of the user's settings, and its pages count on connections that are no more.
void VexaServiceHelperPt::TellConfOfSignOff(const std::vector<VexaConnectStatus>& connections) {
  // The sign-off goes first and the ends of the connections follow, so the meeting knows that the
  // user has left before its pages react.
  SendToConf(ProcessMessage::GetUserDataResult, ComposeVexaUserDataJson({{}, UserData::kSignedOff, {}}));
  for (const VexaConnectStatus& connection : connections) TellConfOfEnd(connection);
}

// --- The user and the client

bool VexaServiceHelperPt::IsConfService() { return false; }

Text VexaServiceHelperPt::GetCurrentUserId() {
  ModuleLock::Hold hold;
  // Empty without a main client. SendUserData passes the value on as it is, so a message may name
  // no user.
  return MainClient() ? MainClient()->GetCurrentUserId() : Text();
}

bool VexaServiceHelperPt::CanShowNotification() {
  ModuleLock::Hold hold;
  return MainClient() && !MainClient()->IsNotificationSuppressed();
}

int32_t VexaServiceHelperPt::GetPtAppOption() {
  ModuleLock::Hold hold;
  return MainClient() ? MainClient()->GetPtAppOption() : 0;
}

bool VexaServiceHelperPt::GetGlobalNavAppsFeature() {
  ModuleLock::Hold hold;
  // The environment is checked first, because the user record is dereferenced without a check of
  // its own.
  return IsRunningEnvReady() && Cache()->GetUserRecord(kMainClientEnv)->Has(VexaUserRecord::kGlobalNavigation);
}

bool VexaServiceHelperPt::IsLabAppAt2Enabled() {
  ModuleLock::Hold hold;
  VexaLabAppInfo app;
  return MainClient() && Cache()->GetEnv14LauncherRecord(app) && app.enable;
}

bool VexaServiceHelperPt::GetLabAppInfo(const Text& appId, VexaLabAppInfo& app) {
  ModuleLock::Hold hold;
  // Looks in the lab's environment whatever the helper's own is. An empty id is turned down before
  // the cache is asked.
  return !appId.IsEmpty() && Cache()->FindLabApp(appId, app, kLabEnv);
}

void VexaServiceHelperPt::GetVexaStaticResource(const Text& appId, uint32_t kind) {
  ModuleLock::Hold hold;
  if (!MainClient() || !MainClient()->IsLoggedIn()) {
    Log(kLogInfo, "GetVexaStaticResource") << "ptapp null or pt not login, ignore. ptApp=" << MainClient();
    return;
  }
  HostPtr<ITolvaWebViewPrivService> service = Kor::GetTolvaWebViewPrivService();
  // The option is handed over as the address of the parameter, which is valid only until this
  // method returns.
  service.Call(&ITolvaWebViewPrivService::SetPrivServiceOption, kStaticResourceRequest, &kind);
}

// The name stands between two colons.
bool VexaServiceHelperPt::GetEmojiInfo(const Text& text, EmojiInfo& emoji, uint32_t skinTone) {
  const std::string& name = text.Str();
  // For ":smile:" the size is 7, so substr(1, 5) gives "smile". The lower limit of 3 leaves at
  // least one character between the colons and keeps the unsigned subtraction from wrapping on
  // shorter texts.
  return name.size() >= 3 && FindEmojiInfo(name.substr(1, name.size() - 2), EmojiKey::Name, skinTone, emoji);
}

// --- Meetings

bool VexaServiceHelperPt::IsMeetingEnded() {
  ModuleLock::Hold hold;
  // Without a main client the meeting doesn't count as ended, so work that waits for the end is
  // held back.
  return MainClient() && MainClient()->GetMeetingState() == PtMeetingState::kNoMeeting;
}

void VexaServiceHelperPt::OnMeetingStatusChanged(uint32_t status) {
  ModuleLock::Hold hold;
  // This handler hears of each status. What follows further down is for the end of the meeting
  // alone.
  if (QuolAppJsSdkHandler* dispatcher = GetQuolAppJsSdkHandler()) dispatcher->PreMeetingHandler().OnMeetingStatus(status);
  if (status == PtMeetingState::kInMeeting) TellConfOfUser();
  if (status != PtMeetingState::kNoMeeting) return;
  // Calls that wait for the meeting are ended first, since that process can't answer them any
  // more. The pages and the host are told after that.
  if (QuolAppJsSdkHandler* dispatcher = GetQuolAppJsSdkHandler()) dispatcher->EndCallsInMeeting();
  OnOtherProcessGone();
  // Takes its recipients from the connections, so these must not be cleared before this point.
  // ClearMeetingEnvAppStates does that separately.
  TriggerJsEventOnMeeting(status);
  AppStatusNotice notice;
  notice.meetingEnded = true;
  if (MainClient()) MainClient()->NotifyAppStatusToHost(notice);
}

void VexaServiceHelperPt::JoinMeetingAndOpenApp() {
  ModuleLock::Hold hold;
  // A copy, because the cached one is cleared below. Both the app and the request id have to be
  // set, otherwise nothing was asked for.
  const VexaJoinNewMeetingInfo info = Cache()->mJoinNewMeetingInfo;
  if (info.appId.IsEmpty() || info.reqId.IsEmpty()) return;
  Core()->PumpMsgJoinMeetingAndOpenApp(info);
  // Done after the message has been given the copy, so that one request doesn't lead to joining
  // twice.
  Cache()->ClearJoinMeetingInfo();
}

void VexaServiceHelperPt::DeliverPendingMtgParams() {
  ModuleLock::Hold hold;
  IPtAppDelegate* mainClient = MainClient();
  if (!mainClient) return;
  for (const int32_t kind : {DeepLinkInfo::kToApp, DeepLinkInfo::kToLauncher}) {
    std::map<Text, Text> params;
    mainClient->GetPendingMeetingParams(kind, params);
    // Each kind is cleared on its own, and only once its parameters were taken over. Those that
    // were not stay pending for the next call.
    if (!params.empty() && Core()->ExtractVexaMtgParam(params, kind)) mainClient->ClearPendingMeetingParams(kind);
  }
}

void VexaServiceHelperPt::ClearMeetingEnvAppStates() {
  ModuleLock::Hold hold;
  if (!IsRunningEnvReady()) return;
  // Empties the connections of each environment without a message to the meeting, unlike
  // ResetConnectedAppStatus, which handles one app and reports it.
  Cache()->mConnectStatus.Clear();
  if (QuolAppJsSdkHandler* dispatcher = GetQuolAppJsSdkHandler()) dispatcher->ForgetMeetingConsents();
}

// --- The access key

void VexaServiceHelperPt::NotifyRefreshWUXResult(uint32_t result) {
  ModuleLock::Hold hold;
  if (!MainClient()) return;
  if (MainClient()->IsInMeeting()) {
    Json::Value json;
    // The number travels as decimal text, so the receiver has to convert it back: 3 arrives as
    // "3".
    json["result"] = ToJson(Kor::UInt64ToString(result));
    SendToConf(ProcessMessage::RefreshWuxResult, json);
  }
  // The main client's own waiters are served whether or not a meeting is on; the message above is
  // an addition for the other process.
  OnRefreshWUX(result);
}

void VexaServiceHelperPt::NotifyRefreshingWUX() { OnRefreshingWUX(); }

// --- The user's settings. The meeting gets every change.

void VexaServiceHelperPt::SendUserData(ProcessMessage message, const Text& requestId, const char* type, const Text& value) {
  // Each such message names the current user, so that the meeting can tell whose settings it
  // holds.
  SendToConf(message, ComposeVexaUserDataJson({requestId, type, value, GetCurrentUserId()}));
}

// Before the meeting has asked for anything: a choice made there names the user, and may arrive after his sign-off.
void VexaServiceHelperPt::TellConfOfUser() { SendUserData(ProcessMessage::GetUserDataResult, {}, "", {}); }

int64_t VexaServiceHelperPt::GetClearCacheTime(Text& requestId) {
  ModuleLock::Hold hold;
  // The main client has the answer at hand, so there is no request to wait for and the id comes
  // back empty.
  requestId = {};
  return IsRunningEnvReady() && MainClient() ? MainClient()->GetClearCacheTime() : 0;
}

int64_t VexaServiceHelperPt::SetClearCacheTime(Text& requestId) {
  ModuleLock::Hold hold;
  requestId = {};
  int64_t seconds = 0;
  // The result is 1 or 0 for stored or not, not the time itself. That goes into the local variable
  // and is not returned.
  return IsRunningEnvReady() && StoreClearCacheTimeNow(seconds);
}

bool VexaServiceHelperPt::StoreClearCacheTimeNow(int64_t& seconds) {
  if (!MainClient()) return false;
  // Whole seconds, with the rest cut off: 2500000 microseconds give 2. The caller gets the value
  // even if storing it fails afterwards.
  seconds = Kor::Time::Now().ToMicroseconds() / kMicrosecondsPerSecond;
  return MainClient()->SetClearCacheTime(Kor::Int64ToString(seconds));
}

bool VexaServiceHelperPt::SetAutoOpenedInMeeting(const Text& appId, bool opens, Text& requestId) {
  ModuleLock::Hold hold;
  // The id that came in is set aside to answer the meeting with, and the base class starts with an
  // empty one that it may fill.
  const Text app = appId, id = std::exchange(requestId, {});
  AutoOpenStore& store = AutoOpenStore::GetInstance();
  // Noted before the change, because setting an app in one list may take it out of the other.
  // Comparing before and after shows whether that happened.
  const bool wasInRecords = store.IsOnInRecords(app);
  const bool isSet = VexaServiceHelper::SetAutoOpenedInMeeting(app, opens, requestId);
  TellConfOfOlderAutoOpen(id, app, opens, isSet);
  // The meeting asked about one list only, so the change to the other goes out as news of its own,
  // with an empty request id.
  if (wasInRecords && !store.IsOnInRecords(app)) TellConfOfAutoOpen({}, app, kAutoOpenOff, true);
  return isSet;
}

bool VexaServiceHelperPt::SetAutoOpenAppInfo(const Text& appId, int32_t openType, Text& requestId) {
  ModuleLock::Hold hold;
  const Text app = appId, id = std::exchange(requestId, {});
  AutoOpenStore& store = AutoOpenStore::GetInstance();
  // The mirror image of SetAutoOpenedInMeeting: here the records are set, and the older list is
  // watched for a side effect that the meeting must hear of.
  const bool wasInOlderList = store.IsOnInOlderList(app);
  const bool isSet = VexaServiceHelper::SetAutoOpenAppInfo(app, openType, requestId);
  TellConfOfAutoOpen(id, app, openType, isSet);
  if (wasInOlderList && !store.IsOnInOlderList(app)) TellConfOfOlderAutoOpen({}, app, false, true);
  return isSet;
}

void VexaServiceHelperPt::TellConfOfAutoOpen(const Text& requestId, const Text& appId, int32_t openType, bool isSet) {
  Json::Value json;
  // Sent for a failure as well, so that the side that asked isn't left waiting.
  json["isSuccess"] = isSet;
  json["targetType"] = openType;
  json["appId"] = ToJson(appId);
  SendUserData(ProcessMessage::SetUserDataResult, requestId, UserData::kSetAutoOpenAppInfo, VexaUtil::JsonToString(json));
}

void VexaServiceHelperPt::TellConfOfOlderAutoOpen(const Text& requestId, const Text& appId, bool opens, bool isSet) {
  // The value is three words with a space between them: app id, success, choice. Success comes
  // before the choice, although the parameters have them the other way round.
  SendUserData(ProcessMessage::SetUserDataResult, requestId, UserData::kSetAutoOpenedInMeeting,
               appId + " " + Kor::BoolToString(isSet) + " " + Kor::BoolToString(opens));
}

// --- Lists and heads of the marketplace

void VexaServiceHelperPt::OnGetInstallAppsListInfo(const std::vector<VexaHead>& apps, const Text& pageBody, bool lastPage) {
  ModuleLock::Hold hold;
  // The setters below reach the stores and the other process, so the work goes on with a copy and
  // not with the caller's list.
  const std::vector<VexaHead> list = apps;
  // Only the complete list proves that an app is gone. On an earlier page a missing app may just
  // be still to come, and its setting would be lost.
  if (lastPage) {
    const auto isInstalled = [&](const Text& appId) { return std::ranges::count(list, appId, &VexaHead::appId) > 0; };
    // The settings are read into local lists, so the stores may change while the loops switch apps
    // off. The setters are this class's own, so the meeting hears of each app.
    std::vector<AutoOpenAppEntry> records;
    std::vector<Text> olderList;
    Text requestId;
    if (GetAutoOpenAppsInfo(records, requestId))
      for (const AutoOpenAppEntry& app : records)
        if (!isInstalled(app.appId)) SetAutoOpenAppInfo(app.appId, kAutoOpenOff, requestId);
    if (GetAutoOpenedInMeeting(olderList, requestId))
      for (const Text& appId : olderList)
        if (!isInstalled(appId)) SetAutoOpenedInMeeting(appId, false, requestId);
  }
  // The list belongs to a user who has left, so neither the sink nor the meeting gets it.
  if (VexaInterfaceImpl::HasUserLeft()) return;
  Sink().Call(&IVexaServiceUISink::OnInstallAppsListUpdated, list);
  // Whole each time, because the meeting may have begun between two pages of the marketplace's list.
  Json::Value json;
  // The list is JSON text that is put into a string member, so the receiver has to parse twice.
  json["installList"] = ToJson(ComposeInstallList(list, lastPage));
  SendUserData(ProcessMessage::GetUserDataResult, {}, UserData::kGetInstallList, VexaUtil::JsonToString(json));
}

void VexaServiceHelperPt::OnUpdateGlobalNavAppsList(const std::vector<VexaNavAppItem>& apps, const Text& lastBody) {
  ModuleLock::Hold hold;
  // Kept as well as passed on, because OnGetAppContextDone checks it and extends it when an app is
  // opened that it lacks.
  mGlobalNavApps = apps;
  VexaServiceHelper::OnUpdateGlobalNavAppsList(apps, lastBody);
}

bool VexaServiceHelperPt::OnGetAppContextDone(const Text& requestId, VExaRunningEnv runningEnv, const VexaContext& context,
                                              const Text& meetingToken, int32_t code) {
  ModuleLock::Hold hold;
  const auto isListed = [&] {
    return std::any_of(mGlobalNavApps.begin(), mGlobalNavApps.end(),
                       [&](const VexaNavAppItem& app) { return app.appId == context.appId; });
  };
  // An opened app that the navigation doesn't list yet is added to it. It needs a home page and a
  // launch mode other than basic, and the check against the list keeps it from being added twice.
  if (runningEnv == kMainClientEnv && GetGlobalNavAppsFeature() && !context.homeUrl.IsEmpty() &&
      context.launchMode != kLaunchModeBasic && !isListed() && !VexaInterfaceImpl::HasUserLeft()) {
    VexaNavAppItem app;
    app.appId = context.appId;
    app.displayName = context.displayName;
    app.isBetaApp = context.isBetaApp;
    // One icon from the context fills all three places, so the entry has a picture in each mode.
    app.icon = app.darkModeIcon = app.blackWhiteIcon = context.blackWhiteIcon;
    app.options = context.featureOption & kShownInNavigation ? 1 : 0;
    mGlobalNavApps.push_back(app);
    // The base version is called directly, because the member is up to date already and the
    // override would only assign it again. It gets a copy and not the member itself.
    VexaServiceHelper::OnUpdateGlobalNavAppsList(std::vector(mGlobalNavApps), {});
  }
  // These are read before the base class runs, since context is a reference that need not outlast
  // that call. An empty connectingApp means that the page was opened for another purpose.
  const bool hasPage = context.HasPage(), needsInstall = !context.installUrl.IsEmpty();
  const Text connectingApp = context.openPurpose == kOpenByConnect ? context.appId : Text();
  const bool hasWebview = VexaServiceHelper::OnGetAppContextDone(requestId, runningEnv, context, meetingToken, code);
  if (VexaConnectStatus connection;
      GetConnectedAppStatus(connectingApp, connection) && connection.state == VexaConnectStatus::kPending) {
    // The wait goes on if there is a web view with a page, or one that offers the installation and
    // could be watched. Otherwise the connection is given up, unless another page for it is still
    // loading. The watch is begun only when the app has no page and needs installing.
    const bool isOnItsWay = hasWebview && (hasPage || (needsInstall && InstallationWatch::Begin(connection.targetId)));
    if (!isOnItsWay && !IsLoadingToConnect(connectingApp)) ResetConnectedAppStatus(connectingApp);
  }
  return hasWebview;
}

void VexaServiceHelperPt::OnGetVexaHead(const Text& requestId, const VexaHead& head) {
  ModuleLock::Hold hold;
  // Taking the entry out means that each request is answered once. An id that isn't waiting here
  // belongs to the base class; otherwise the mapped value is the request id that the meeting
  // expects.
  auto waiting = mPendingHeadRequests.extract(requestId);
  if (!waiting) return VexaServiceHelper::OnGetVexaHead(requestId, head);
  SendUserData(ProcessMessage::GetUserDataResult, waiting.mapped(), UserData::kGetHead,
               ComposeVexaHeadJson(head, QuolAppWebService::GetInstance()->GetCachedIconUrl(head.appId)));
}

// --- Apps that are open in both processes

void VexaServiceHelperPt::ResetConnectedAppStatus(const Text& appId) {
  ModuleLock::Hold hold;
  // Copied before the base class wipes the entry, because the message depends on the old state and
  // source.
  VexaConnectStatus connection = Cache()->mConnectStatus.Get(appId, Env());
  // Set by hand, since a status for an app without an entry need not carry the id. From here on
  // the copy's id is used, whatever happens to the parameter.
  connection.appId = appId;
  VexaServiceHelper::ResetConnectedAppStatus(connection.appId);
  if (!connection.appId.IsEmpty()) TellConfOfEnd(connection);
}

// One message, because the meeting's page may ask again as soon as it hears that it has waited in vain.
void VexaServiceHelperPt::TellConfOfEnd(const VexaConnectStatus& connection) {
  // A page of the meeting still waits for an answer here, so it gets a refusal and not the message
  // that ends a connection. The id sent along is that of the source, the page that asked.
  if (connection.state == VexaConnectStatus::kPending) {
    SendConnectStateToConf(connection.appId, connection.sourceId, false);
    return;
  }
  Json::Value json;
  json["appId"] = ToJson(connection.appId);
  SendToConf(ProcessMessage::ClearConnectProp, json);
}

void VexaServiceHelperPt::EndApp(Text appId, VExaRunningEnv env) {
  VexaServiceHelper::EndApp(appId, env);
  // The connection's page may be one in a chat, and while a page for it is being asked for, that answer decides.
  const VexaConnectStatus connection = Cache()->mConnectStatus.Get(appId, Env());
  // The status was read after the base class had run, so a connection that it has cleared already
  // is not ended a second time.
  if (env == Env() && connection.state != VexaConnectStatus::kNotConnected &&
      EnvOfPage(appId, connection.targetId, env) == env && !IsBeingOpened(appId, kOpenByConnect))
    ResetConnectedAppStatus(appId);
}

uint32_t VexaServiceHelperPt::HandleConnectJsApi(const Text& appId, const Text& webviewId, const Text& url) {
  ModuleLock::Hold hold;
  // Only a pending connection can be completed. A second call finds it connected and returns 0
  // without another message.
  if (GetConnectedAppState(appId) != VexaConnectStatus::kPending) return 0;
  Log(kLogInfo, "HandleConnectJsApi") << ", has been opened, appId:" << appId;
  // The state is stored before the message goes out, so an answer from the meeting meets a
  // connection that is complete on this side.
  UpdateConnectedAppStatus(appId, {}, webviewId, url, VexaConnectStatus::kConnected);
  return SendConnectStateToConf(appId, webviewId, true);
}

bool VexaServiceHelperPt::SendConnectStateToConf(const Text& appId, const Text& targetWebviewId, bool connected) {
  Json::Value json;
  json["appId"] = ToJson(appId);
  json["connected"] = connected;
  json["targetWebviewId"] = ToJson(targetWebviewId);
  return SendToConf(ProcessMessage::ConnectState, json);
}

bool VexaServiceHelperPt::PostMessageToConnectApp(const Text& appId, const Text& payloadJson) {
  ModuleLock::Hold hold;
  return SendToConf(ProcessMessage::PostMessageToConnectApp, ComposeConnectAppMessage(appId, payloadJson));
}

// --- Events for pages

void VexaServiceHelperPt::TriggerJsEventOnKvtuKWE(const Text& eventData) {
  ModuleLock::Hold hold;
  TriggerJsEventBroadcastToAll("qxOnKvtuKWE", eventData);
}

void VexaServiceHelperPt::OnAppInvitationSent(const Text& appId, const Text& invitationUUID, uint32_t invitedUserCount) {
  ModuleLock::Hold hold;
  TriggerJsEventSendAppInvitation(Sink().Get(), Text(appId), ComposeAppInvitationJson(invitationUUID, invitedUserCount, {}));
}

// --- What the meeting is told

void VexaServiceHelperPt::ForwardRedPacketToConf(const Text& json) {
  ModuleLock::Hold hold;
  if (!json.IsEmpty()) SendToConf(ProcessMessage::RedPacket, json);
}

void VexaServiceHelperPt::SendAppEventCodeToConf(const Text& appId, const Text& appName, int32_t eventCode) {
  Json::Value json;
  // The key has a capital D here, while the other messages of this class write appId. JSON keys
  // are case-sensitive, so the receiver must read it in this form.
  json["appID"] = ToJson(appId);
  json["appName"] = ToJson(appName);
  json["eventCode"] = eventCode;
  SendToConf(ProcessMessage::AppEventCode, json);
}

void VexaServiceHelperPt::OnPolicyUpdated(const std::set<int32_t>& policyIds) {
  ModuleLock::Hold hold;
  Json::Value json;
  // Each id that passes is wrapped in an object with the one member policyId. The message is sent
  // even if none concerns audio, video or the camera, with an empty list then.
  Json::Value& ids = json["policyIds"] = Json::arrayValue;
  for (const int32_t id : policyIds)
    if (IsAudioSettingsPolicy(id) || IsVideoSettingsPolicy(id) || id == kCameraPolicy)
      ids.append(Json::objectValue)["policyId"] = id;
  SendToConf(ProcessMessage::PolicyUpdated, json);
}

// --- Calls of the main client's pages that only the meeting can serve

void VexaServiceHelperPt::OnJsSdkCallReturnFromUI(const Text& requestId, int32_t errorType, const Text& text,
                                                  const JsCallUIResult& result) {
  ModuleLock::Hold hold;
  if (QuolAppJsSdkHandler* dispatcher = GetQuolAppJsSdkHandler())
    dispatcher->OnJsSdkCallReturnFromUI(requestId, errorType, text, result);
}

void VexaServiceHelperPt::OnJsSdkCallConsentResultFromUI(const Text& requestId, int32_t errorType,
                                                         const JsCallConsentRequest& request) {
  ModuleLock::Hold hold;
  QuolAppJsSdkHandler* dispatcher = GetQuolAppJsSdkHandler();
  if (!dispatcher) return;
  J2CAPIInfo call;
  // Has to happen before the dispatcher gets the verdict, because the call is looked up among the
  // pending ones and must still be undecided. That way the meeting is told of a refusal once.
  if (errorType != JsError::Ok && dispatcher->IsUndecided(requestId) && Core()->GetPendingJsCall(requestId, call))
    TellConfOfRefusal(requestId, call, request, errorType);
  dispatcher->OnJsSdkCallConsentResultFromUI(requestId, errorType, request);
}

// The meeting keeps what it was asked to set until the user has decided.
void VexaServiceHelperPt::TellConfOfRefusal(const Text& requestId, const J2CAPIInfo& call,
                                            const JsCallConsentRequest& request, int32_t code) {
  // Only calls from the main client's environment about audio or video settings leave something
  // waiting in the meeting; other refusals stay here.
  if (call.runningEnv != kMainClientEnv ||
      (request.consentItem != ConsentItem::VideoSettings && request.consentItem != ConsentItem::AudioSettings))
    return;
  Json::Value json = ComposeJsCall(requestId, call.appId, call.appDisplayName, call.funcName);
  json["action"] = static_cast<int32_t>(request.consentItem);
  // Refusals and calls share one message, and this member is what a call composed elsewhere in
  // this class doesn't have.
  json["jsError"] = code;
  SendToConf(ProcessMessage::JsCallToConf, json);
}

// The members that each JsCallToConf message has in common. The callers add their own, such as
// payload, action or jsError.
Json::Value VexaServiceHelperPt::ComposeJsCall(const Text& requestId, const Text& appId, const Text& appName,
                                               const Text& funcName) {
  Json::Value json;
  json["reqId"] = ToJson(requestId);
  json["funcName"] = ToJson(funcName);
  json["appId"] = ToJson(appId);
  json["appName"] = ToJson(appName.IsEmpty() ? appId : appName);  // the meeting drops a call without a name
  return json;
}

bool VexaServiceHelperPt::OnAudioVideoSettingsConsentResult(const Text& requestId, const Text& appId, const Text& appName,
                                                            const Text& funcName, const Text& extraData, uint32_t action,
                                                            int32_t& code) {
  Json::Value json = ComposeJsCall(requestId, appId, appName, funcName);
  json["extraData"] = ToJson(extraData);
  json["action"] = action;
  Log(kLogInfo, "OnAudioVideoSettingsConsentResult")
      << ", json: " << kMasked << ", funcName: " << funcName << ", action: " << action;
  // True means that the answer will come from the meeting, and code is left untouched. Only when
  // the message can't be sent is the failure reported right here.
  if (AskConf(requestId, ProcessMessage::JsCallToConf, json)) return true;
  if (!MainClient()) Log(kLogFailure, "OnAudioVideoSettingsConsentResult") << " Could not find pt app delegate";
  code = JsError::Failed;
  return false;
}

bool VexaServiceHelperPt::SendMessageToConf(const Text& requestId, const J2CAPIInfo& call) {
  Json::Value json = ComposeJsCall(requestId, call.appId, call.appDisplayName, call.funcName);
  // The parameters travel as one string, just as the page gave them, and are not parsed on this
  // side.
  json["payload"] = ToJson(call.params);
  Log(kLogInfo, "SendMessageToConf") << ", appId: " << call.appId << ", funcName: " << call.funcName;
  if (!MainClient()) Log(kLogFailure, "SendMessageToConf") << " Could not find pt app delegate";
  return AskConf(requestId, ProcessMessage::JsCallToConf, json);
}

bool VexaServiceHelperPt::SendIpcToConfToCheckVB(const Text& requestId, int32_t action) {
  Json::Value json;
  json["reqId"] = ToJson(requestId);
  json["action"] = action;
  return AskConf(requestId, ProcessMessage::CheckVB, json);
}

// Leaving and joining use the same message; funcName tells the receiver which check is meant, and
// joinURL is there only for joining.
bool VexaServiceHelperPt::SendIpcToCheckLeaveMeetingInfo(const Text& requestId, const Text& guid, const Text& funcName) {
  Json::Value json;
  json["reqId"] = ToJson(requestId);
  json["guid"] = ToJson(guid);
  json["funcName"] = ToJson(funcName);
  return AskConf(requestId, ProcessMessage::CheckLeaveOrJoinMeetingInfo, json);
}

bool VexaServiceHelperPt::SendIpcToCheckJoinMeetingInfo(const Text& requestId, const Text& guid, const Text& joinURL,
                                                        const Text& funcName) {
  Json::Value json;
  json["reqId"] = ToJson(requestId);
  json["guid"] = ToJson(guid);
  json["joinURL"] = ToJson(joinURL);
  json["funcName"] = ToJson(funcName);
  return AskConf(requestId, ProcessMessage::CheckLeaveOrJoinMeetingInfo, json);
}

bool VexaServiceHelperPt::SendIpcToConfToSetVB(const Text& requestId, int32_t action, const JsCallConsentRequest& request) {
  const JsCallConsentRequest::Background& background = request.background;
  Json::Value json;
  json["reqId"] = ToJson(requestId);
  json["action"] = action;
  // Just one of the two members is sent: the id if the background has one, otherwise the path of
  // its file.
  if (background.id.IsEmpty())
    json["filePath"] = ToJson(background.filePath);
  else
    json["vbId"] = ToJson(background.id);
  json["appName"] = ToJson(request.appName);
  json["vbName"] = ToJson(background.name);
  json["isAIG"] = background.isGenerated;
  return AskConf(requestId, ProcessMessage::SetVB, json);
}

// Request id and data are taken by value, so they hold through the calls to the facade and the
// sink that come before the message is built.
bool VexaServiceHelperPt::SendIpcToConfToHandleVB(Text requestId, Text jsonData, int32_t action, const Text& webviewId) {
  OpenPurposeInfo purpose;
  // The facade knows the pages it hosts itself; for another web view the sink is asked. If neither
  // fills it in, the location keeps its default.
  if (!VexaInterfaceImplV2::GetInstance().GetAppOpenPurpose(webviewId, purpose))
    Sink().Call(&IVexaServiceUISink::GetWebviewOpenPurpose, webviewId, purpose);
  Log(kLogInfo, "SendIpcToConfToHandleVB") << ", appLocation:" << purpose.appLocation;
  Json::Value json;
  json["reqId"] = ToJson(requestId);
  json["action"] = action;
  json["jsonData"] = ToJson(jsonData);
  json["location"] = purpose.appLocation;
  return AskConf(requestId, ProcessMessage::HandleVB, json);
}

}  // namespace quol_apps
