// Apps, the launcher and the marketplace.
#include <algorithm>

#include "platform/Guid.h"
#include "vExa/core/JsonRead.h"
#include "vExa/core/Log.h"
#include "vExa/core/ModuleParts.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/hosting/DesktopLinkNames.h"
#include "vExa/hosting/VexaInterfaceImplV2.h"
#include "vExa/services/IVexaServiceUISink.h"
#include "vExa/services/ProcessMessages.h"
#include "vExa/services/VexaServiceHelper.h"
#include "vExa/webservice/MarketplaceCodes.h"
#include "vExa/webservice/MarketplaceRequests.h"
#include "vExa/webservice/QuolAppWebService.h"

namespace quol_apps {
namespace {

constexpr int32_t kPurposeWithoutWebview = 22;  // its context alone is wanted
// OpenInPreparedWebview puts this in place of a location of 0, so a request that names no location
// reaches the web view layer with 1.
constexpr int32_t kDefaultAppLocation = 1;

// The caller knows the id before the answer comes, and gets none when there will be no answer.
template <class Ask>
bool AskUnderNewId(Text& requestId, Ask&& ask) {
  const Text id = Kor::KorGUID().ToText();  // what the variable still holds may be a request that is under way
  // Written before ask runs, so that an answer given within the call already finds the id with the
  // caller. ask works on the local copy, which stays the same whatever happens to requestId
  // meanwhile.
  requestId = id;
  if (ask(id)) return true;
  requestId = {};
  return false;
}

// The data must name this app, and the collaboration must be opened or at least not be marked
// unconfirmed. With both bits set the opened bit wins, with only kCollaborationUnconfirmed set the
// answer is no, and with neither set it is yes. Data with an empty appId matches nothing, not even
// an empty argument.
bool IsPushOrCollaborateLink(const VexaCollaborationData& data, const Text& appId) {
  return !data.appId.IsEmpty() && data.appId == appId &&
         (data.feature & kCollaborationOpened || !(data.feature & kCollaborationUnconfirmed));
}

// Where an app's context leads, by what the app is opened for.
enum class OpenRoad {
  // OnGetAppContextDone then returns false and neither shows nor opens anything.
  Nowhere,
  LauncherPage,  // a link leads to an app that isn't there yet, or can't open
  DetailPage,
  OfferedFirst,  // the host decides where it shows
  AsLinked,      // a link or the meeting has opened it
  AsAsked,
};

// isAwaited counts only for purposes that the switch doesn't name: they go AsAsked while somebody
// waits for them and Nowhere otherwise. The named purposes keep their road without a pending
// entry, which they need, as OpenAppById without an auxText leaves none.
OpenRoad RoadOf(const VexaContext& context, bool isAwaited) {
  switch (context.openPurpose) {
    case kOpenByDeepLink:
      return context.errorCode != 0 || !context.installUrl.IsEmpty() ? OpenRoad::LauncherPage : OpenRoad::AsLinked;
    case kOpenForCollaboration:
    case kOpenAfterAuthorization:
    case kOpenForPush:
      return OpenRoad::AsLinked;
    case kOpenById:
    case kOpenToRefresh:
    case kOpenAgain: {
      // Both detail modes take this road. ShowAppDetail tells them apart later, because the
      // browser mode opens no detail page inside the client.
      const bool isDetail = context.launchMode == kLaunchModeDetail || context.launchMode == kLaunchModeBrowserDetail;
      return isDetail ? OpenRoad::DetailPage : OpenRoad::OfferedFirst;
    }
    case kPurposeWithoutWebview:
      return OpenRoad::Nowhere;
    default:
      return isAwaited ? OpenRoad::AsAsked : OpenRoad::Nowhere;
  }
}

}  // namespace

// --- Opening apps

int32_t VexaServiceHelper::OpenApp(const OpenAppParam& param, Text& requestId) {
  ModuleLock::Hold hold;
  // Going through StartOpen keeps param in mPendingOpens, so everything the caller asked for is
  // still at hand when the context arrives.
  return AskUnderNewId(requestId, [&](const Text& id) { return StartOpen(param, id); });
}

// The id is handed to nobody, so no caller can follow this open. The unasked mark lets
// CheckOpenAppResultCode hold the app back when the answer shows that it can't run.
void VexaServiceHelper::OpenAppUnasked(const OpenAppParam& param) {
  StartOpen(param, Kor::KorGUID().ToText(), /*isUnasked=*/true);
}

// The entry goes in before Core is asked, so that an answer given within the call would find it.
// When Core refuses, no answer will come to take the entry out, so it is erased here; otherwise
// IsBeingOpened would go on reporting the app as being opened.
bool VexaServiceHelper::StartOpen(const OpenAppParam& param, const Text& requestId, bool isUnasked) {
  mPendingOpens.insert_or_assign(requestId, PendingOpen{param, isUnasked});
  if (Core()->OpenApp(OpenAppParam(param), requestId)) return true;
  mPendingOpens.erase(requestId);
  return false;
}

// mPendingOpens is keyed by request id, hence the scan. The purpose has to match too, so an app
// that is being opened by a link doesn't count as being opened by id. OpenAppForPurpose12, and
// OpenAppById without an auxText, ask Core directly and leave no entry to be found.
bool VexaServiceHelper::IsBeingOpened(const Text& appId, int32_t purpose) const {
  return std::ranges::any_of(mPendingOpens, [&](const auto& open) {
    return open.second.param.appId == appId && open.second.param.openPurpose == purpose;
  });
}

int32_t VexaServiceHelper::OpenAppById(const Text& appId, const Text& invitationId, Text& requestId, const Text& auxText) {
  ModuleLock::Hold hold;
  const OpenAppParam param(appId, kOpenById, mRunningEnv, invitationId, {}, {}, {}, {}, auxText);
  // The context that comes back can rebuild the app, purpose, environment and invitation, but not
  // the auxText. An open that has one therefore goes through OpenApp, which keeps the whole param
  // until the answer. OpenApp takes the module lock again, so the lock has to allow nesting.
  if (!auxText.IsEmpty()) return OpenApp(param, requestId);
  return AskUnderNewId(requestId, [&](const Text& id) { return Core()->OpenApp(param, id); });
}

int32_t VexaServiceHelper::OpenAppForPurpose12(const Text& appId, Text& requestId) {
  ModuleLock::Hold hold;
  // This refusal and the next leave requestId as the caller passed it, whereas a refusal by Core
  // empties it through AskUnderNewId. The return value is what tells whether an answer will come.
  if (!IsRunningEnvReady()) return 0;
  if (mVexaServiceEnv == kMeetingService && Cache()->IsWebinarAttendee()) return 0;
  const OpenAppParam param(appId, kOpenToRefresh, mRunningEnv);
  return AskUnderNewId(requestId, [&](const Text& id) { return Core()->OpenApp(param, id); });
}

void VexaServiceHelper::SetQHAccessInfo(const QHAccessInfo& info) {
  ModuleLock::Hold hold;
  Log(kLogInfo, "SetQHAccessInfo") << ", userId:" << kMasked << ", meetingToken:" << kMasked
                                   << ", isInMeeting:" << info.isInMeeting;
  Cache()->mQHAccessInfo = info;
}

void VexaServiceHelper::OpenTransferredAppForQH(const VexaTransferredAppInfo& app) {
  ModuleLock::Hold hold;
  // Stored before Core is called, so the cache already holds the new access info while the lobby
  // context is being updated.
  SetQHAccessInfo(app.accessInfo);
  OpenAppParam param(app.appId, app.openPurpose, app.qxcEnv);
  param.auxFlag = true;
  param.targetURL = app.targetUrl;
  // The id goes to nobody and no entry is kept in mPendingOpens, so param lives on only in what
  // Core makes of it.
  Core()->UpdateLobbyContext(param, Kor::KorGUID().ToText());
}

bool VexaServiceHelper::GetOpenLauncherParam(const Text& webviewId, OpenLauncherParam& param) {
  ModuleLock::Hold hold;
  return VexaInterfaceImplV2::GetInstance().GetOpenLauncherParam(webviewId, param);
}

bool VexaServiceHelper::GetLauncherContextForEnv(VExaRunningEnv runningEnv, VexaContext& context) {
  ModuleLock::Hold hold;
  // An answer that would only follow later counts as a no, since this call gives the caller no
  // request id to recognise it by.
  return Core()->GetLauncherContextForEnv(runningEnv, context, {}, false) == LauncherContextAnswer::AtHand;
}

// True means that the context is filled now or will follow, and requestId tells which:
// AskUnderNewId leaves the id in place for Follows and empties it for an answer at hand. Only None
// gives false.
bool VexaServiceHelper::RefreshWux(const Text& appId, VexaContext& context, Text& requestId, bool refresh) {
  ModuleLock::Hold hold;
  auto answer = LauncherContextAnswer::None;
  AskUnderNewId(requestId, [&](const Text& id) {
    answer = Core()->PrepareLauncherContext(mRunningEnv, Text(appId), context, id, refresh);
    return answer == LauncherContextAnswer::Follows;
  });
  return answer != LauncherContextAnswer::None;
}

// --- Deep links

void VexaServiceHelper::KeepInvitation(const Text& appId, const Text& invitationId) {
  // One invitation is kept for an app, and a newer one replaces it. An empty invitation is
  // ignored, so it can't wipe out one that was kept earlier.
  if (!appId.IsEmpty() && !invitationId.IsEmpty()) mInvitations[appId] = invitationId;
}

// The invitation is stored before open runs, so that open can use it, and is taken back if open
// fails. Say A was kept and B is given: when open fails and B is still there, A is put back; when
// open itself stored C, C stays; when open used B up, nothing is kept. The texts come by value, so
// they hold still while open runs.
bool VexaServiceHelper::OpenWithInvitation(Text appId, Text invitationId, const std::function<bool()>& open) {
  if (invitationId.IsEmpty()) return open();
  const Text before = TakeInvitation(appId);
  KeepInvitation(appId, invitationId);
  if (open()) return true;
  const Text kept = TakeInvitation(appId);
  KeepInvitation(appId, kept == invitationId ? before : kept);
  return false;
}

// Extracting removes the entry, so an invitation serves one open only. An app without one gives an
// empty text.
Text VexaServiceHelper::TakeInvitation(const Text& appId) {
  auto entry = mInvitations.extract(appId);
  return entry ? entry.mapped() : Text();
}

// A link goes one of three ways: a modal target changes the state of a chat app, a launcher link
// shows the launcher, and anything else opens an app. The first two return before the user id is
// compared, so that check concerns only the third.
void VexaServiceHelper::CheckUserId(const DeepLinkInfo& link) {
  if (link.target == "modal") return Core()->NotifyChatAppStatusChange(link.clientId, link.action);
  if (link.type == DeepLinkInfo::kToLauncher) {
    VexaContext context;
    const Text id = Kor::KorGUID().ToText();
    // While the access key is being refreshed the open waits; the launcher then finds here that a link asked for it.
    mPendingOpens.insert_or_assign(id, PendingOpen{OpenAppParam(link.clientId, kOpenByDeepLink, mRunningEnv)});
    const auto answer = Core()->PrepareLauncherContext(mRunningEnv, link.clientId, context, id, true);
    if (answer == LauncherContextAnswer::Follows) return;
    // The answer is at hand or there is none, so nothing waits any more. The entry goes before the
    // sink is called, or IsBeingOpened would still report the link's open during that call.
    mPendingOpens.erase(id);
    if (answer == LauncherContextAnswer::None) return;
    // This context reaches the host directly and not by way of OnGetAppContextDone, which would
    // have set the purpose. The request id is empty because no caller was given one.
    context.openPurpose = kOpenByDeepLink;
    Sink().Call(&IVexaServiceUISink::OnOpenAppContextReady, link.clientId, context, Text());
    return;
  }
  // A deeplink value other than 0 skips the comparison. With 0 the link has to name a user, and it
  // must be the current one, upper and lower case aside; a link without a user id counts as a
  // mismatch.
  if (link.deeplink == 0 && (link.userId.IsEmpty() || GetCurrentUserId().CompareNoCase(link.userId) != 0)) {
    Log(kLogFailure, "[VexaServiceHelper::CheckUserId] User id mismatch")
        << ", curr user id : " << kMasked << ", vexa user id : " << kMasked;
    Log(kLogInfo, "GetAppContextByDeepLink") << "User id mismatch";
    return;
  }
  if (Cache()->GetUserRecord(mRunningEnv) == EmptyUserRecord()) return;
  // This comes before TakeInvitation on purpose: when the meeting's own app takes over the link, a
  // kept invitation isn't used up and remains for a later open.
  if (CheckMtgFromCollaborateOrPushApp(link.clientId, link.action)) return;
  const Text invitationId = TakeInvitation(link.clientId);
  Core()->OpenApp(OpenAppParam(link.clientId, kOpenByDeepLink, mRunningEnv, invitationId, link.action),
                  Kor::KorGUID().ToText());
}

// An app that the meeting shares or uses together opens as a part of that.
bool VexaServiceHelper::CheckMtgFromCollaborateOrPushApp(const Text& appId, const Text& action) {
  VexaShareInfoAttr share;
  GetShareInfoMeetingAttr(share);
  uint32_t type = share.kind;
  VexaCollaborationData data;
  GetCollaborationData(kCollaborationHere, data);
  bool isSecond = false;
  if (IsPushOrCollaborateLink(data, appId)) {
    type = kAttrCollaborate;
  } else {
    // Cleared so that nothing from the first lookup can pass for the main meeting's data if the
    // second one fills in nothing.
    data = {};
    GetCollaborationData(kCollaborationOfMainMeeting, data);
    isSecond = IsPushOrCollaborateLink(data, appId);
    if (isSecond) type = kAttrCollaborate;
  }
  // A pushed app counts only when it is the one the link names. False from here, or from Core
  // below, sends CheckUserId on to an ordinary open.
  if (type != kAttrCollaborate && !(type == kAttrPushed && share.appId == appId)) return false;
  Log(kLogInfo, "CheckMtgFromCollaborateOrPushApp")
      << " appId:" << appId << ", action IsEmpty:" << action.IsEmpty() << ", type:" << type;
  return Core()->RequestLaunchCollaborateOrPushApp(appId, static_cast<int>(type), isSecond, action, Kor::KorGUID().ToText());
}

// --- An app's context has arrived

bool VexaServiceHelper::OnGetAppContextDone(const Text& requestId, VExaRunningEnv runningEnv, const VexaContext& context,
                                            const Text& meetingToken, int32_t code) {
  ModuleLock::Hold hold;
  // Has to run before the entry is extracted on the next line, because it finds the unasked mark
  // in mPendingOpens under the same id.
  const bool staysClosed = CheckOpenAppResultCode(requestId, context);
  // Taken out ahead of every early return, so no way through this method leaves a stale entry. The
  // extracted node also keeps the parameters alive until the end, and asked refers into it.
  const auto pending = mPendingOpens.extract(requestId);
  if (VexaInterfaceImplV2::GetInstance().IsOwnRequest(requestId)) {
    Log(kLogInfo, "IsReqFromV2") << ", req from V2:" << requestId;
    return true;
  }
  if (pending && runningEnv != mRunningEnv)
    Log(kLogWarning, "OnGetAppContextDone")
        << ", no service opens apps there, appId:" << context.appId << ", runningEnv:" << runningEnv;
  // Without a sink there is nobody to show the app, and a context for another environment or for a
  // user who has left must not open anything here.
  if (!Sink() || runningEnv != mRunningEnv || VexaInterfaceImpl::HasUserLeft()) return false;
  // Serials below mFirstMeeting belong to an earlier service. If mFirstMeeting is 5, an answer
  // with serial 4 is dropped and one with 5 goes on. Serial 0, or no open data at all, names no
  // meeting and goes on too.
  if (context.openData && context.openData->meetingSerial != 0 && context.openData->meetingSerial < mFirstMeeting) {
    Log(kLogInfo, "OnGetAppContextDone") << ", a former service has asked for it, appId:" << context.appId;
    return false;
  }
  OpenAppParam fromContext(context.appId, context.openPurpose, runningEnv, context.invitationUUID);
  // Without a pending entry the parameters rebuilt from the context have to do. They carry no more
  // than app, purpose, environment and invitation.
  const OpenAppParam& asked = pending ? pending.mapped().param : fromContext;
  switch (RoadOf(context, pending && !staysClosed)) {
    case OpenRoad::Nowhere:
      return false;
    case OpenRoad::LauncherPage: {
      // The host gets the launcher's context in place of the app's, marked as opened by a link, so
      // the launcher can lead the user on to the app.
      VexaContext launcher = Cache()->ComposeLauncherContextWithToken(runningEnv, context.appId, meetingToken);
      launcher.openPurpose = kOpenByDeepLink;
      Sink().Call(&IVexaServiceUISink::OnOpenAppContextReady, context.appId, launcher, requestId);
      return false;
    }
    case OpenRoad::DetailPage:
      ShowAppDetail(context, runningEnv);
      return false;
    case OpenRoad::OfferedFirst:
      // An open by id may have been asked for with an auxText, which only asked still has. A
      // refresh goes by the context alone.
      return OfferAppContext(requestId, context, meetingToken, context.openPurpose == kOpenById ? asked : fromContext);
    case OpenRoad::AsLinked:
      if (runningEnv == kContactCenterEnv)
        fromContext.SetExtra(OpenExtra::CcQueueId, context.openData ? context.openData->contactCenterText : Text());
      // Uses the parameters from the context even when an entry was pending, since here the link
      // or the meeting decides what opens.
      return OpenInPreparedWebview(requestId, context, fromContext);
    case OpenRoad::AsAsked:
      return OpenInPreparedWebview(requestId, context, asked);
  }
  return false;
}

// The host decides where it shows, once it knows whether the app can run already or has to be installed first.
bool VexaServiceHelper::OfferAppContext(const Text& requestId, const VexaContext& context, const Text& meetingToken,
                                        const OpenAppParam& param) {
  const bool isReady = context.installUrl.IsEmpty();
  // RoadOf sends three purposes here: an open by id, a refresh and opening again. The last two are
  // treated alike, and the host sees both as kOpenToRefresh.
  const bool isRefresh = context.openPurpose != kOpenById;
  VexaContext offered = context;
  if (isRefresh) offered.openPurpose = kOpenToRefresh;
  // Two contexts from here on: offered is the app's own and goes to the web view, shown is what
  // the host is told. They differ in substance only for an app that isn't installed, where shown
  // becomes the launcher's context.
  VexaContext shown = offered;
  if (!isReady) {
    // Installing comes between this answer and the real open. The invitation is kept for that
    // time, and CheckUserId takes it up when a link opens the app.
    KeepInvitation(context.appId, context.invitationUUID);
    constexpr int32_t kUnknownMode = -1;
    int32_t launchMode = kUnknownMode;
    if (isRefresh) Sink().Call(&IVexaServiceUISink::GetAppLaunchMode, context.appId, launchMode);
    // A sink that leaves launchMode at -1 has given no answer, and that must not pass for a
    // change. If it says 1 while the context says 2, the meeting's state in the cache is out of
    // date and is cleared before the launcher's context is composed from it.
    if (launchMode != kUnknownMode && launchMode != context.launchMode) Cache()->ClearMeetingEnvState(true);
    shown = Cache()->ComposeLauncherContextWithToken(mRunningEnv, context.appId, meetingToken);
  } else if (isRefresh) {
    NotifyMyUserContextChangeToAppInstances(context.appId);
  }
  Sink().Call(isRefresh ? &IVexaServiceUISink::OnAppContextForWebviewEx : &IVexaServiceUISink::OnAppContextForWebview,
              requestId, isReady, shown);

  // Only the web view's copy gets this. The host has already had the same answer as isReady.
  offered.canOpen = isReady;
  return OpenInPreparedWebview(requestId, offered, param);
}

bool VexaServiceHelper::OpenInPreparedWebview(const Text& requestId, const VexaContext& context, OpenAppParam param) {
  Text webviewId, text;
  // Asked before the call, so that no web view is prepared for a user who has left, and again
  // after it, because the user may leave while the host is at work.
  if (!VexaInterfaceImpl::HasUserLeft())
    Sink().Call(&IVexaServiceUISink::PrepareOpenInWebview, requestId, context, webviewId, text);
  if (webviewId.IsEmpty() || VexaInterfaceImpl::HasUserLeft()) {
    Log(kLogInfo, "OpenInPreparedWebview") << ", the client gives no web view, appId:" << context.appId;
    return false;
  }
  // The app was marked as pending before it had a web view. Now the id is known and is added,
  // while the state stays pending.
  if (context.openPurpose == kOpenByConnect && GetConnectedAppState(context.appId) == VexaConnectStatus::kPending)
    UpdateConnectedAppStatus(context.appId, {}, webviewId, {}, VexaConnectStatus::kPending);
  // A web view that shows the app already keeps its page, but for opens that lead somewhere else in the app.
  static const std::set<int32_t> kLoadsAgain = {kOpenByDeepLink, kOpenById, kOpenForCollaboration, kOpenForPush,
                                                kOpenByInvitation};
  const auto instance = VexaInterfaceImplV2::GetInstance().GetAppCommonInst(webviewId);
  const bool isShown = instance && instance->Shows(param.appId);
  param.needLoadPage = true;
  if (isShown && !kLoadsAgain.contains(context.openPurpose)) {  // and what it was opened with
    // Starts from what the page on show was opened with and takes only the environment and a
    // payload that isn't empty from the new request. A refresh without a payload thus keeps the
    // old payload, and a new target address has no effect because the page isn't loaded again.
    OpenAppParam shown = instance->ShownPage()->Open().param;
    shown.runningEnv = param.runningEnv;
    if (!param.openAppPayloadJson.IsEmpty()) shown.openAppPayloadJson = param.openAppPayloadJson;
    shown.needLoadPage = false;
    param = std::move(shown);
  }
  // Done after the parameters may have been swapped, so a location of 0 taken over from the shown
  // page is replaced as well.
  if (param.appLocation == 0) param.appLocation = kDefaultAppLocation;
  VexaInterfaceImplV2::GetInstance().OpenAppByContext(webviewId, param, context, nullptr);
  // The web view may be gone. An app that has to be installed first gets its instance later.
  return !context.HasPage() || VexaInterfaceImplV2::GetInstance().HasAppCommonInst(webviewId);
}

// Only an open marked as unasked can be held back; one that somebody asked for goes on whatever
// the code. An unasked open ends on one of the listed codes, or when there is no home address
// while another account serves the meeting's apps. Works only while the entry is still in
// mPendingOpens.
bool VexaServiceHelper::CheckOpenAppResultCode(const Text& requestId, const VexaContext& context) const {
  const auto open = mPendingOpens.find(requestId);
  if (open == mPendingOpens.end() || !open->second.isUnasked) return false;
  if (std::ranges::count(kCodesThatEndAnOpen, context.errorCode) > 0) return true;
  IConfAppDelegate* meeting = Meeting();
  return context.homeUrl.IsEmpty() && meeting &&
         meeting->GetMeetingAppServiceState() == VexaEnableState::kServedByAnotherAccount;
}

void VexaServiceHelper::ShowAppDetail(const VexaContext& context, VExaRunningEnv runningEnv) {
  // Stays kEnable when the delegate that would know the state isn't there to be asked.
  int32_t state = VexaEnableState::kEnable;
  if (IsMeetingEnv(runningEnv)) {
    if (IConfAppDelegate* meeting = Meeting()) state = meeting->GetMeetingAppServiceState();
  } else if (IPtAppDelegate* mainClient = MainClient()) {
    state = mainClient->GetPtAppState();
  }
  if (!VexaEnableState::ShowsAppDetails(state)) {
    // Where the client may not show details the browser shows the shared page instead, and without
    // a share link nothing happens.
    if (!context.shareLink.IsEmpty())
      VexaInterfaceImplV2::GetInstance().OpenUrlInSystemBrowser(context.shareLink, runningEnv);
    return;
  }
  // Checked only after the state, so an app in browser mode still reaches its share link above
  // when details are not shown.
  if (context.launchMode == kLaunchModeBrowserDetail) return;
  // The invitation remains only if the detail page could be shown; otherwise the one kept before
  // is put back.
  OpenWithInvitation(context.appId, context.invitationUUID, [&] { return GoToAppDetail(context.appId, runningEnv); });
}

bool VexaServiceHelper::GoToAppDetail(const Text& appId, VExaRunningEnv runningEnv) {
  if (!IsMeetingEnv(runningEnv) && Sink().Call(&IVexaServiceUISink::IsMarketplaceWebviewMode)) {
    // The web view is brought up before its id is asked for, as the event needs a web view to go
    // to.
    Sink().Call(&IVexaServiceUISink::ShowMarketplaceWebview, 1);
    TriggerJsEventToMarketPlaceWebview(Sink().Call(&IVexaServiceUISink::GetMarketplaceWebviewId), kGoToAppDetail, appId);
    return true;
  }
  // Without a launcher on screen the event would have no receiver, so it isn't sent, and the false
  // lets OpenWithInvitation undo its change.
  if (!Sink().Call(&IVexaServiceUISink::ShowLauncher)) return false;
  TriggerJsEventToLauncherApp({}, "onUserAction", ComposeUserActionJson(appId, FindUserActionCode(kGoToAppDetail)),
                              IsMeetingEnv(runningEnv) ? kMeetingEnv : kMainClientEnv);
  return true;
}

// --- The access key

void VexaServiceHelper::OnRefreshingWUX() {
  ModuleLock::Hold hold;
  Core()->OnRefreshingWUX();
}

void VexaServiceHelper::OnRefreshWUX(uint32_t result) {
  ModuleLock::Hold hold;
  Core()->OnRefreshWUX(result);
}

// --- Marketplace requests and replies

bool VexaServiceHelper::GetVexaHead(const Text& appId, VexaHead& head, Text& requestId) {
  ModuleLock::Hold hold;
  QuolAppWebService* webService = QuolAppWebService::GetInstance();
  bool isAtHand = false;
  // The lambda returns true only if the head is still to come. For a head at hand it returns
  // false, which empties requestId, so the caller sees from a true result with an empty id that
  // head is filled already.
  const bool comesLater = AskUnderNewId(requestId, [&](const Text& id) {
    if (mVexaServiceEnv != kMeetingService || IsDelegateStateReady(kMeetingEnv)) {
      const auto answer = webService->GetVexaHead(appId, mRunningEnv, head, id);
      isAtHand = answer == QuolAppWebService::kHeadAtHand;
      return answer == QuolAppWebService::kHeadComesLater;
    }
    // Before the meeting has begun only the main client can ask the marketplace.
    isAtHand = webService->GetCachedVexaHead(appId, head, true);
    // The main client is asked only when the cache has nothing. The id travels with the question
    // so that the reply can be matched to this request.
    return !isAtHand && SendToPt(ProcessMessage::GetUserData, ComposeVexaUserDataJson({id, UserData::kGetHead, appId}));
  });
  return isAtHand || comesLater;
}

void VexaServiceHelper::OnGetVexaHead(const Text& requestId, const VexaHead& head) {
  ModuleLock::Hold hold;
  Json::Value json;
  json["appId"] = ToJson(head.appId);
  json["displayname"] = ToJson(head.displayName);
  json["icon"] = ToJson(head.iconDownloadPath);
  Log(kLogInfo, "OnGetVexaHead") << ", OnGetVexaHead, appId: " << head.appId << ", appDisplayName: " << head.displayName
                                 << ", iconDownloadPath: " << kMasked << ", isBetaApp: " << head.isBetaApp
                                 << ", reqId: " << requestId << ", companyName: " << head.companyName;
  // The host gets the whole head under the request id, while pages get an event with just the app
  // id, name and icon path.
  Sink().Call(&IVexaServiceUISink::OnGetVexaHeadDone, requestId, head);
  Core()->SendAppBridgeEvent(kEvOnGetAppInfo, VexaUtil::JsonToString(json));
}

bool VexaServiceHelper::GetCachedVexaHead(const Text& appId, VexaHead& head) {
  ModuleLock::Hold hold;
  return IsRunningEnvReady() && QuolAppWebService::GetInstance()->GetCachedVexaHead(appId, head, false);
}

bool VexaServiceHelper::GetVexaAuthInfo(const VexaStartAuthParam& param, Text& requestId) {
  ModuleLock::Hold hold;
  return AskUnderNewId(requestId, [&](const Text& id) {
    return IsRunningEnvReady() && QuolAppWebService::GetInstance()->GetVexaAuthInfo(param, id);
  });
}

void VexaServiceHelper::DownloadVexaIcon(const VexaHead& head) {
  ModuleLock::Hold hold;
  QuolAppWebService::GetInstance()->DownloadVexaIcon(head.appId);
}

bool VexaServiceHelper::GetInstallAppsListInfo(std::vector<VexaHead>& known) {
  ModuleLock::Hold hold;
  Text requestId;
  // In a meeting the main client knows whether the feature is on; "asked" is good enough.
  if (!GetAutoOpenAppsFeature(requestId)) {
    Log(kLogInfo, "GetInstallAppsListInfo") << ", feature is disabled";
    return false;
  }
  QuolAppWebService* webService = QuolAppWebService::GetInstance();
  // The caller gets the heads that the web service has now, whatever this method returns. The
  // result only says whether a fresh list was asked for; that one reaches the host through
  // OnInstallAppsListUpdated.
  known = webService->GetInstalledAppHeads();
  return webService->GetAccessor() && webService->GetAccessor()->GetInstallAppsListInfo(mRunningEnv, {});
}

void VexaServiceHelper::OnGetInstallAppsListInfo(const std::vector<VexaHead>& apps, const Text& pageBody, bool lastPage) {
  ModuleLock::Hold hold;
  Sink().Call(&IVexaServiceUISink::OnInstallAppsListUpdated, apps);
}

bool VexaServiceHelper::FetchGlobalNavAppsList() {
  ModuleLock::Hold hold;
  if (!GetGlobalNavAppsFeature()) {
    Log(kLogInfo, "FetchGlobalNavAppsList") << ", feature is disabled";
    return false;
  }
  VexaWebApiAccessor* accessor = QuolAppWebService::GetInstance()->GetAccessor();
  return accessor && accessor->FetchGlobalNavAppsList(mRunningEnv, {}, {});
}

void VexaServiceHelper::OnUpdateGlobalNavAppsList(const std::vector<VexaNavAppItem>& apps, const Text& lastBody) {
  ModuleLock::Hold hold;
  Log(kLogInfo, "OnUpdateGlobalNavAppsList") << ", size:" << apps.size();
  Sink().Call(&IVexaServiceUISink::OnGlobalNavAppsListUpdated, apps);
}

bool VexaServiceHelper::CheckAppInstallState(const Text& appId, Text& requestId) {
  ModuleLock::Hold hold;
  // app is a copy, and the token callback copies it and id once more, because the callback may run
  // after this method has returned and the caller's text is gone.
  return AskUnderNewId(requestId, [&, app = appId](const Text& id) {
    // In a meeting the check takes two steps, first the token and then the question itself. True
    // therefore means only that the token was asked for. Elsewhere the question goes out at once
    // with an empty token.
    if (mRunningEnv == kMeetingEnv)
      return Core()->GetMyMeetingUserToken(kMeetingEnv, kTokenForInstallState, [id, app](const Text& token, uint32_t) {
        Core()->CheckAppInstallState(token, id, app, kMeetingEnv);
      });
    VexaWebApiAccessor* accessor = QuolAppWebService::GetInstance()->GetAccessor();
    return accessor && accessor->CheckAppInstallState({}, id, app, mRunningEnv, Kor::KorGUID().ToText());
  });
}

uint32_t VexaServiceHelper::GetWPXAppsListInfoInQueue(const Text& reference, const Text& queue,
                                                      IWPXAppsListCallback* callback) {
  ModuleLock::Hold hold;
  // One callback is held at a time and a later call replaces it. Answers go to whichever is held
  // when they arrive, with reference and queue alongside to tell what they belong to.
  mWPXAppsListCallback = callback;
  VexaWebApiAccessor* accessor = QuolAppWebService::GetInstance()->GetAccessor();
  if (!accessor) return 0;
  Log(kLogInfo, "GetWPXAppsListInfoInQueue") << ", queue:" << kMasked;
  auto request = VexaWebApiAccessor::NewRequest<MyMarketplaceVexaGetWPXAppsListInfoInQueue>({}, 30, kTokenOfLauncher);
  request->mRefText = reference;
  request->mQueue = queue;
  return accessor->SendMarketplaceRequest(std::move(request), Kor::KorGUID().ToText());
}

void VexaServiceHelper::OnGetWPXAppsListInfoInQueue(const Text& reference, const Text& queue,
                                                    const std::vector<VexaNavAppItem>& apps) {
  mWPXAppsListCallback.Call(&IWPXAppsListCallback::OnGetWPXAppsList, reference, queue, apps);
}

void VexaServiceHelper::OnGetMeetingTokenFail(const Text& appId, VExaRunningEnv runningEnv, uint32_t openPurpose) {
  // The failure belongs to the environment it happened in, so the sink is taken from that
  // environment's helper and not from this object. An empty app id, or no helper there, ends it.
  IVexaService* helper = appId.IsEmpty() ? nullptr : GetVexaServiceHelper(runningEnv);
  IVexaServiceUISink* sink = helper ? helper->GetVexaUISink() : nullptr;
  if (!sink) return;
  Log(kLogFailure, "OnGetMeetingTokenFail") << ", getmeetingToken fail, appId: " << appId << " purpose: " << openPurpose;
  // The host hears only of failures that stop an app from being opened, pushed or shared. For
  // other purposes, such as kTokenForInstallState, the log line is all there is.
  static const std::set<uint32_t> kReportedPurposes = {kTokenForOpen,     kTokenForPushedApp,  kTokenForCollaboration,
                                                       kTokenForPushAttr, kTokenForClosedAttr, kTokenForCollaborateAttr};
  if (kReportedPurposes.contains(openPurpose))
    HostPtr<IVexaServiceUISink>(sink).Call(&IVexaServiceUISink::OnGetMeetingTokenFail, appId, openPurpose);
}

void VexaServiceHelper::OnIconDownloaded(Text appId, Text path) {
  Log(kLogInfo, "OnIconDownloaded") << ", appId: " << appId << "iconDownloadPath: " << LengthForLog(path);
  // The sinks are collected first because a call to a host may add or remove helpers, and that
  // would upset a loop still running over mServiceHelpers.
  std::vector<IVexaServiceUISink*> sinks;
  for (const auto& [env, helper] : Cache()->mServiceHelpers) sinks.push_back(helper->GetVexaUISink());
  for (IVexaServiceUISink* sink : sinks)
    HostPtr<IVexaServiceUISink>(sink).Call(&IVexaServiceUISink::OnIconDownloaded, appId, path);
  Json::Value event;
  event["appId"] = ToJson(appId);
  event["icon"] = ToJson(path);
  Core()->SendAppBridgeEvent(kEvOnDownloadAppIcon, VexaUtil::JsonToString(event));
}

// --- Addresses of the marketplace

bool VexaServiceHelper::GetManageUrl(Text& url, Text& requestId) {
  ModuleLock::Hold hold;
  // The address is answered from the record at once, so no reply follows and the id is empty on
  // every way out.
  requestId = {};
  if (!IsRunningEnvReady()) return false;
  // Taken from the main client's record, whichever environment this helper serves.
  url = Cache()->GetUserRecord(kMainClientEnv)->manageUrl;
  return !url.IsEmpty();
}

Text VexaServiceHelper::GetUrlForChannel(const Text& channelId) {
  ModuleLock::Hold hold;
  return Cache()->GetChannelUrl(mRunningEnv, channelId);
}

Text VexaServiceHelper::GetDiscoverUrl() {
  ModuleLock::Hold hold;
  return Cache()->GetDiscoverUrl(mRunningEnv);
}

bool VexaServiceHelper::GetMarketplacePageUrl(const Text& clientId, std::map<Text, Text>& urls) {
  ModuleLock::Hold hold;
  if (mRunningEnv != kMeetingEnv) return false;
  // The client id is the same for every page, so it is filled in once and only the page name
  // changes in the loop. A template "x/{target_page}?id={clientId}" with client id 7 gives
  // "x/term?id=7" under "term".
  const Text page = VexaUtil::FillUrlTemplate(Cache()->GetUserRecord(kMeetingEnv)->pageUrlTemplate, "{clientId}", clientId);
  for (const char* word : {"permission", "term", "privacy", "detail", "guestModeLimit", "learnMoreLimitedApp", "enableVExas",
                           "disableAppHelp"}) {
    Text& url = urls[word] = page;
    url.Replace("{target_page}", word);
  }
  return true;
}

// The main client also serves the lab environment's launcher, so an app known only there counts as
// a launcher app for it.
bool VexaServiceHelper::IsLauncherApp(const Text& appId) {
  return Cache()->IsKnownLauncherApp(appId, mRunningEnv) ||
         (mRunningEnv == kMainClientEnv && Cache()->IsKnownLauncherApp(appId, kLabEnv));
}

}  // namespace quol_apps
