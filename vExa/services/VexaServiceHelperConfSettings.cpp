// Settings that the main client keeps, and those of the meeting process itself.
#include <algorithm>

#include "platform/Convert.h"
#include "platform/Guid.h"
#include "platform/Settings.h"
#include "vExa/core/EndRecord.h"
#include "vExa/core/ModuleParts.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/hosting/VexaInterfaceImplV2.h"
#include "vExa/jssdk/ApiCall.h"
#include "vExa/jssdk/QuolAppJsSdkHandler.h"
#include "vExa/services/AutoOpenStore.h"
#include "vExa/services/IVexaServiceUISink.h"
#include "vExa/services/VexaServiceHelperConf.h"
#include "vExa/webservice/MarketplaceRequests.h"
#include "vExa/webservice/QuolAppWebService.h"

namespace quol_apps {
namespace {

constexpr const char* kSection = "QuolApps";
constexpr const char* kCollapsePrompt = "com.quol.client.vexa.meeting.collapse.toolTipPromptState";
constexpr const char* kCollaboratePrompt = "com.quol.client.vexa.meeting.collaborate.toolTipPromptState";

HostPtr<Kor::PropDataApi> Settings() { return Kor::GetQuolAppPropDataApi(); }

// The one format for this wish, shared by SetAutoOpenAppInfo and SetAutoOpenState, so that the
// main client reads both alike.
Text ComposeAutoOpenWish(const Text& appId, int32_t openType) {
  Json::Value json;
  json["targetType"] = openType;
  json["appId"] = ToJson(appId);
  return VexaUtil::JsonToString(json);
}

}  // namespace

// The answer comes to HandleSetUserDataResult or HandleGetUserDataResult under the new id.
bool VexaServiceHelperConf::AskUserData(ProcessMessage message, const char* type, const Text& value, Text& requestId) {
  // True says only that the question was sent. On failure the id is emptied again, so the caller
  // is not left waiting for an answer that cannot come.
  requestId = Kor::KorGUID().ToText();
  if (SendToPt(message, ComposeVexaUserDataJson({requestId, type, value, mSettingsUserId}))) return true;
  requestId = {};
  return false;
}

int64_t VexaServiceHelperConf::GetClearCacheTime(Text& requestId) {
  ModuleLock::Hold hold;
  // In spite of the wide return type this is 1 or 0, for sent or not sent. The time itself arrives
  // later under requestId.
  return AskUserData(ProcessMessage::GetUserData, UserData::kGetClearCacheTime, {}, requestId);
}

int64_t VexaServiceHelperConf::SetClearCacheTime(Text& requestId) {
  ModuleLock::Hold hold;
  return AskUserData(ProcessMessage::SetUserData, UserData::kSetClearCacheTime, {}, requestId);
}

// True has two meanings, told apart by the id: with an empty id the address is already in url,
// with a filled one it comes later.
bool VexaServiceHelperConf::GetManageUrl(Text& url, Text& requestId) {
  ModuleLock::Hold hold;
  // The cached address is used only while the meeting can be managed; in other cases the main
  // client is asked, even if an address is known.
  if (Meeting() && Meeting()->IsMeetingManageable()) {
    const Text known = Cache()->GetUserRecord(Env())->manageUrl;
    if (!known.IsEmpty()) {
      url = known;
      requestId = {};
      return true;
    }
  }
  return AskUserData(ProcessMessage::GetUserData, UserData::kGetManageUrl, {}, requestId);
}

bool VexaServiceHelperConf::GetKeepAppsOpen(Text& requestId) {
  ModuleLock::Hold hold;
  return AskUserData(ProcessMessage::GetUserData, UserData::kGetKeepAppsOpen, {}, requestId);
}

bool VexaServiceHelperConf::SetKeepAppsOpen(bool keep, Text& requestId) {
  ModuleLock::Hold hold;
  return AskUserData(ProcessMessage::SetUserData, UserData::kSetKeepAppsOpen, Kor::BoolToString(keep), requestId);
}

bool VexaServiceHelperConf::GetAutoOpenAppsFeature(Text& requestId) {
  ModuleLock::Hold hold;
  return AskUserData(ProcessMessage::GetUserData, UserData::kGetAutoOpenAppsFeature, {}, requestId);
}

void VexaServiceHelperConf::SignOff() {
  ModuleLock::Hold hold;
  VexaServiceHelper::SignOff();
  ForgetUser();
  mToastRequestsInFlight.clear();  // their answers are dropped
}

// The meeting goes on. What it knows of the next user's settings and apps is asked for again.
void VexaServiceHelperConf::ForgetUser() {
  EndRecord<SettingsFromPt>(*this);
  QuolAppWebService::GetInstance()->ForgetUsersLists();
  Core()->ForgetUserOfMeeting();
  ForgetTokens();
}

// Tokens are kept in two places, the cache and the launcher headers of each app instance. Both
// must go, or an open app would keep the headers made for the former user. Instances outside the
// meeting environment are left alone.
void VexaServiceHelperConf::ForgetTokens() {
  Cache()->ClearMeetingEnvTokens();
  for (const std::shared_ptr<AppCommonInst>& app : VexaInterfaceImplV2::GetInstance().GetAppCommonInsts())
    if (IsMeetingEnv(app->RunningEnv())) app->ForgetLauncherHeaders();
}

// --- The apps that open by themselves

bool VexaServiceHelperConf::SetAutoOpenedInMeeting(const Text& appId, bool opens, Text& requestId) {
  ModuleLock::Hold hold;
  const bool isAllowed = IsAutoOpenListChangeAllowed(mAutoOpenInMeeting, appId, opens) ||
                         (!opens && mAutoOpenInfos && IsOpening(*mAutoOpenInfos, appId));  // it goes off in both lists
  // A refusal here needs a list that has arrived and is not empty. Otherwise the wish goes to the
  // main client, whatever the check says.
  if (mAutoOpenInMeetingReceived && !mAutoOpenInMeeting.empty() && !isAllowed) {
    requestId = {};
    return false;
  }
  // The value is one text: the app id, a space, then the flag as a word.
  return AskUserData(ProcessMessage::SetUserData, UserData::kSetAutoOpenedInMeeting, appId + " " + Kor::BoolToString(opens),
                     requestId);
}

bool VexaServiceHelperConf::GetAutoOpenedInMeeting(std::vector<Text>& appIds, Text& requestId) {
  ModuleLock::Hold hold;
  // The flag, not the list, tells whether an answer has come, since an empty list is a valid
  // answer. An empty requestId tells the caller that appIds is already filled.
  if (mAutoOpenInMeetingReceived) {
    appIds = mAutoOpenInMeeting;
    requestId = {};
    return true;
  }
  return AskUserData(ProcessMessage::GetUserData, UserData::kGetAutoOpenedInMeeting, {}, requestId);
}

bool VexaServiceHelperConf::SetAutoOpenAppInfo(const Text& appId, int32_t openType, Text& requestId) {
  ModuleLock::Hold hold;
  return AskUserData(ProcessMessage::SetUserData, UserData::kSetAutoOpenAppInfo, ComposeAutoOpenWish(appId, openType),
                     requestId);
}

// Never asks the main client. False means that the infos have not arrived yet, and records is then
// left as it was.
bool VexaServiceHelperConf::GetAutoOpenRecords(std::vector<AutoOpenAppInfo>& records) {
  ModuleLock::Hold hold;
  if (mAutoOpenInfos) records = *mAutoOpenInfos;
  return mAutoOpenInfos.has_value();
}

bool VexaServiceHelperConf::GetAutoOpenAppsInfo(std::vector<AutoOpenAppEntry>& apps, Text& requestId) {
  ModuleLock::Hold hold;
  // The optional keeps an empty list apart from one that was never received; only the latter leads
  // to a question.
  if (mAutoOpenInfos) {
    apps = ConvertAutoOpenAppInfos(*mAutoOpenInfos);
    requestId = {};
    return true;
  }
  return AskUserData(ProcessMessage::GetUserData, UserData::kGetAutoOpenAppsInfo, {}, requestId);
}

// The calls of pages. What they ask the main client goes under their own ids, so that nothing has to be kept for them here.
void VexaServiceHelperConf::QueueAutoOpenStateCall(const J2CAPIInfo&, const Text& requestId) {
  ModuleLock::Hold hold;
  // Copied because finishing the call may destroy the text that the reference points to.
  const Text id = requestId;
  // With the infos at hand the call is finished at once. Otherwise they are requested under the
  // call's own id, and the page is told of a failure only if that request cannot be sent.
  if (mAutoOpenInfos) return ContinueAutoOpenCall(id);
  if (!AskPt(id, ProcessMessage::GetUserData, ComposeVexaUserDataJson({id, UserData::kGetAutoOpenAppsInfo, {}})))
    DeliverJsSdkCallResult(id, JsError::Failed);
}

// May run twice for one call. Without the infos it can only ask for them under the call's id;
// ContinueAutoOpenCall runs it again from the pending call, and then the wish itself is checked
// and sent.
Answered VexaServiceHelperConf::SetAutoOpenState(ApiCall& call, int32_t type) {
  const auto ask = [&](ProcessMessage message, const char* subject, const Text& value) {
    const Text question = ComposeVexaUserDataJson({call.requestId, subject, value, mSettingsUserId});
    const bool isAsked = AskPt(call.requestId, message, question);
    return isAsked ? call.Later() : call.Fail(JsError::AutoOpenFailed);
  };
  if (!mAutoOpenInfos) return ask(ProcessMessage::GetUserData, UserData::kGetAutoOpenAppsInfo, {});
  // Only the main client knows whether the older list still has the app.
  if (type != kAutoOpenOff && !MaySetAutoOpen(*mAutoOpenInfos, call.appId, type)) return call.Fail(JsError::AutoOpenRefused);
  return ask(ProcessMessage::SetUserData, UserData::kSetAutoOpenAppInfo, ComposeAutoOpenWish(call.appId, type));
}

void VexaServiceHelperConf::ContinueAutoOpenCall(const Text& requestId) {
  J2CAPIInfo waiting;
  QuolAppJsSdkHandler* dispatcher = GetQuolAppJsSdkHandler();
  // The call is rebuilt from its pending record. If the page's call is no longer pending, there is
  // nobody to answer.
  if (!dispatcher || !Core()->GetPendingJsCall(requestId, waiting)) return;
  ApiCall call(*dispatcher, requestId, waiting);
  // The flag has no value until Read fills it, so the read must stay in the condition, ahead of
  // its use. Every other call continues below and gets the present state.
  if (bool opens; call.funcName == "setAutoOpenState" && call.args.Read("autoOpen", opens))
    return call.Finish(SetAutoOpenState(call, opens ? kAutoOpenAlways : kAutoOpenOff));
  std::vector<AutoOpenAppInfo> records;
  GetAutoOpenRecords(records);
  Json::Value json;
  // Only kAutoOpenAlways counts as on. An app listed with another open type is reported as false,
  // just like one that is not listed.
  json["autoOpen"] = std::ranges::any_of(ConvertAutoOpenAppInfos(records), [&](const AutoOpenAppEntry& app) {
    return app.appId == call.appId && app.openType == kAutoOpenAlways;
  });
  call.Finish(call.Ok(json));
}

// --- Lists of apps

bool VexaServiceHelperConf::GetInstallAppsListInfo(std::vector<VexaHead>& known) {
  ModuleLock::Hold hold;
  // Once the delegate is ready the base class answers. Until then the cached heads are appended to
  // known, behind whatever it already holds, and the main client is asked for the list.
  if (IsDelegateStateReady(kMeetingEnv)) return VexaServiceHelper::GetInstallAppsListInfo(known);
  const std::vector<VexaHead> installed = QuolAppWebService::GetInstance()->GetInstalledAppHeads();
  known.insert(known.end(), installed.begin(), installed.end());
  // The request id is left empty, as the caller gets none to wait for. The result says whether the
  // question was sent, not whether known is complete.
  return SendToPt(ProcessMessage::GetUserData, ComposeVexaUserDataJson({{}, UserData::kGetInstallList, {}}));
}

void VexaServiceHelperConf::GetSyncedAppIdList(std::vector<Text>& appIds) {
  ModuleLock::Hold hold;
  // In a webinar, or without a meeting, appIds stays untouched. The same holds below while the
  // list has not been received.
  if (!Meeting() || Meeting()->IsWebinar()) return;
  if (mSyncedAppIdListReceived) {
    appIds = Cache()->mSyncedAppIdList;
    return;
  }
  // Asking lowers this flag and SetSyncedAppIdList raises it, so it tells whether the local list
  // was set after the latest request.
  mIsSyncedAppIdListNewer = false;
  SendToPt(ProcessMessage::GetSyncedAppIdList, Text());
}

void VexaServiceHelperConf::SetSyncedAppIdList(const std::vector<Text>& appIds) {
  ModuleLock::Hold hold;
  const std::vector<Text> list = appIds;
  if (!Meeting() || Meeting()->IsWebinar()) return;
  Cache()->mSyncedAppIdList = list;
  mIsSyncedAppIdListNewer = true;
  SendToPt(ProcessMessage::SetSyncedAppIdList, JoinStringList(list));
}

void VexaServiceHelperConf::ContinueLaunchAppInMeeting() {
  ModuleLock::Hold hold;
  if (Meeting() && !Meeting()->IsInWaitingRoom()) SendToPt(ProcessMessage::ContinueLaunchAppInMeeting, Text());
}

// --- An app's note for those who use it together

bool VexaServiceHelperConf::GetToastInfo(const Text& appId, Text& toast, Text& requestId) {
  ModuleLock::Hold hold;
  const Text app = appId, id = Kor::KorGUID().ToText();
  requestId = {};
  uint32_t kind = 0;
  VexaCollaborationData data;
  // There is a note only for the app of the current collaboration, and only if that collaboration
  // has the message feature.
  if (!GetAnyCollaborationData(kind, data) || data.appId != app || !(data.feature & kCollaborationHasMessage)) return false;
  // One request per app at a time. A caller who comes while it is under way gets false and an
  // empty id.
  if (mToastRequestsInFlight.contains(app)) return false;
  if (const auto known = mToastInfos.find(app); known != mToastInfos.end()) {
    toast = known->second;
    return true;
  }

  VexaWebApiAccessor* accessor = QuolAppWebService::GetInstance()->GetAccessor();
  if (!accessor) return false;
  auto request = VexaWebApiAccessor::NewRequest<MyMarketplaceVexaToast>(app, 1, kTokenOfLauncher);
  // In a breakout room the request also names the main meeting.
  if (Meeting() && Meeting()->IsInBreakoutRoom()) request->mMainMeetingUUID = Meeting()->GetMainMeetingUUID();
  // Marked before sending, because OnToastInfo accepts only awaited answers and one might come
  // before the send returns. If sending fails the mark is removed, or the app could never ask
  // again.
  mToastRequestsInFlight.insert(app);
  if (accessor->SendMarketplaceRequest(std::move(request), id)) {
    requestId = id;
    return true;
  }
  mToastRequestsInFlight.erase(app);
  return false;
}

void VexaServiceHelperConf::OnToastInfo(const Text& appId, const Text& message) {
  const bool isAwaited = mToastRequestsInFlight.erase(appId) > 0;
  // An answer whose mark was cleared meanwhile, by SignOff or ForgetToastInfo, is dropped. An
  // empty note is not kept, so the next GetToastInfo asks the marketplace again.
  if (isAwaited && !message.IsEmpty()) mToastInfos[appId] = message;
}

void VexaServiceHelperConf::ForgetToastInfo(const Text& appId) {
  mToastInfos.erase(appId);
  // Clearing the mark also keeps an answer that is still on its way from refilling the note just
  // forgotten.
  mToastRequestsInFlight.erase(appId);
}

// --- The meeting's own

uint32_t VexaServiceHelperConf::GetPromptState(const char* key, bool& state) {
  // While the environment is not ready the answer is 1, as if the prompt had been shown, so that
  // it does not appear too early. A true state is final and spares the read; a false one is looked
  // up each time.
  if (!IsRunningEnvReady() || state) return 1;
  bool isShown = false;
  Settings().Call(&Kor::PropDataApi::ReadBool, key, isShown, kSection, 0, 0);
  state = isShown;
  return isShown;
}

void VexaServiceHelperConf::SetPromptState(const char* key, bool& state) {
  if (!IsRunningEnvReady() || state) return;
  // Set before the write and whatever its outcome, so this process counts the prompt as shown even
  // if the setting could not be stored.
  state = true;
  Settings().Call(&Kor::PropDataApi::WriteBool, key, true, kSection, 0, Text());
}

uint32_t VexaServiceHelperConf::GetCollapseToolTipPromptState() {
  ModuleLock::Hold hold;
  return GetPromptState(kCollapsePrompt, mCollapseToolTipPromptState);
}

void VexaServiceHelperConf::SetCollapseToolTipPromptState() {
  ModuleLock::Hold hold;
  SetPromptState(kCollapsePrompt, mCollapseToolTipPromptState);
}

uint32_t VexaServiceHelperConf::GetCollaborateToolTipPromptState() {
  ModuleLock::Hold hold;
  return GetPromptState(kCollaboratePrompt, mCollaborateToolTipPromptState);
}

void VexaServiceHelperConf::SetCollaborateToolTipPromptState() {
  ModuleLock::Hold hold;
  SetPromptState(kCollaboratePrompt, mCollaborateToolTipPromptState);
}

uint32_t VexaServiceHelperConf::GetBulletChecked() {
  ModuleLock::Hold hold;
  // Read anew on each call, unlike the prompt states. It starts as false, so a setting that cannot
  // be read counts as unchecked.
  bool isChecked = false;
  Settings().Call(&Kor::PropDataApi::ReadBool, "BulletChecked", isChecked, kSection, 1, 0);
  return isChecked;
}

bool VexaServiceHelperConf::SetBulletChecked(bool checked) {
  ModuleLock::Hold hold;
  return Settings().Call(&Kor::PropDataApi::WriteBool, "BulletChecked", checked, kSection, 1, Text());
}

}  // namespace quol_apps
