// What the main client sends to the meeting process.
#include <algorithm>

#include "platform/Convert.h"
#include "platform/Guid.h"
#include "platform/meeting/HostRecords.h"
#include "vExa/core/Log.h"
#include "vExa/core/ModuleParts.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/hosting/DesktopLinkNames.h"
#include "vExa/hosting/VexaInterfaceImplV2.h"
#include "vExa/jssdk/QuolAppJsSdkHandler.h"
#include "vExa/jssdk/VExaCommonJsSdkHandler.h"
#include "vExa/services/AutoOpenStore.h"
#include "vExa/services/IVexaServiceUISink.h"
#include "vExa/services/MediaPolicies.h"
#include "vExa/services/VexaServiceHelperConf.h"
#include "vExa/services/VexaServiceHelperPt.h"
#include "vExa/webservice/MarketplaceCodes.h"
#include "vExa/webservice/QuolAppWebService.h"
#include "vExa/webservice/VexaApiParser.h"

namespace quol_apps {

// Takes each message that the main client sends to the meeting process, finds its handler by type
// number in a fixed table and passes it the text unparsed. Most handlers read the text as JSON and
// return early when a field they need is missing. What they learn goes on to the UI sink, to app
// pages as JS events, or back to the main client through SendToPt and its relatives. They share
// the auto-open lists, the connection states in the cache and the calls that wait under a request
// id. An answer therefore has to carry the id its request was made with, and sign-off has to empty
// what belongs to the former user.
struct VexaServiceHelperConf::MessageHandler {
  ProcessMessage type;
  void (VexaServiceHelperConf::*handle)(const Text& text);
};

// The returned pointer refers into a static table, so it stays valid after the call. It is null
// for a type that has no row.
const VexaServiceHelperConf::MessageHandler* VexaServiceHelperConf::FindHandler(int32_t type) {
  using Self = VexaServiceHelperConf;
  using enum ProcessMessage;
  // A new message type needs a row here; without one HandleMessageFromPt drops the message and
  // logs nothing.
  static constexpr MessageHandler kHandlers[] = {
      {DeepLink, &Self::ParseDeepLinkJsonData},
      {AppEventCode, &Self::OnVexaNotifyMarketplaceSettingsFromPt},
      {SetUserDataResult, &Self::HandleSetUserDataResult},
      {GetUserDataResult, &Self::HandleGetUserDataResult},
      {ProcessMessage::PostMessageToConnectApp, &Self::HandleMessageToConnectApp},
      {ConnectState, &Self::OnNotifyAppConnectEventFromPt},
      {ClearConnectProp, &Self::HandleVexaClearConnectProp},
      {SyncedAppIdList, &Self::HandleSyncedAppIdList},
      {RefreshWuxResult, &Self::HandleRefreshWuxResult},
      {JsCallToConf, &Self::ParseMessageReceivedFromPt},
      {CheckVB, &Self::OnSendIpcToCheckVB},
      {SetVB, &Self::OnSendIpcToSetVB},
      {HandleVB, &Self::OnSendIpcToHandleVB},
      {LeaveOrJoinMeeting, &Self::OnSendIpcToLeaveOrJoinMeeting},
      {CheckLeaveOrJoinMeetingInfo, &Self::OnSendIpcToCheckLeaveOrJoinMeetingInfo},
      {ProcessMessage::TriggerJsEvent, &Self::HandleIpcTriggerJsEvent},
      {ConfigTransInfo, &Self::HandleConfigTransInfo},
      {OpenTransferredApp, &Self::OnSendIpcToOpenTransferredApp},
      {PolicyUpdated, &Self::HandlePolicyFromPt},
      {RedPacket, &Self::OnRedPacketFromPt},
      {ProcessMessage::AIGenerateVBResult, &Self::HandleAIGenerateVBResult},
      {GetEmails, &Self::HandleOnGetEmails},
      {GetDateFormat, &Self::HandleOnGetDateFormat},
      {StaticResourceUpdated, &Self::HandleStaticResourceUpdated},
      {InternalHoverApps, &Self::HandleGetVexaMetadataFromPT},
      {LabClientsUpdated, &Self::HandleLabClientsUpdated},
  };
  // The comparison is made on integers, so a number from the other process that is no
  // ProcessMessage value simply matches nothing.
  const auto found = std::find_if(std::begin(kHandlers), std::end(kHandlers),
                                  [&](const MessageHandler& handler) { return static_cast<int32_t>(handler.type) == type; });
  return found == std::end(kHandlers) ? nullptr : found;
}

void VexaServiceHelperConf::HandleMessageFromPt(int32_t type, const Text& text) {
  // Held until the function returns, so it covers both the lookup and the hand-over to
  // HandleInTurn.
  ModuleLock::Hold hold;
  // The lambda carries its own copy of the text, and the handler pointer refers to static storage.
  // Neither depends on this call's parameters if the work is run after it has returned.
  if (const MessageHandler* handler = FindHandler(type))
    HandleInTurn(this, Env(), text, [=, this, text = text] { (this->*handler->handle)(text); });
}

// --- The marketplace, and apps that open from outside

void VexaServiceHelperConf::ParseDeepLinkJsonData(const Text& text) {
  // The link data includes a user id and perhaps an invitation id, so the log gets a mask in place
  // of the text, and again in place of the user id below.
  Log(kLogInfo, "ParseDeepLinkJsonData") << " VEXA, deep link json data : " << kMasked;
  Json::Value json;
  if (!VexaUtil::ParseJsonData(text, json, true)) return;
  DeepLinkInfo link;
  Text invitationId;
  Read(json, "clientId", link.clientId);
  Read(json, "action", link.action);
  Read(json, "userId", link.userId);
  Read(json, "target", link.target);
  Read(json, "type", link.type);
  Read(json, "deeplink", link.deeplink);
  // The invitation isn't part of DeepLinkInfo. It is stored under the client id before CheckUserId
  // runs, so whatever that check leads to can already find it.
  if (Read(json, "invitationId", invitationId)) KeepInvitation(link.clientId, invitationId);
  Log(kLogInfo, "[ParseDeepLinkJsonData]")
      << " vexas, clientId : " << link.clientId << ", action : " << link.action << ", userId : " << kMasked;
  CheckUserId(link);
}

// The event code is turned into an effect, and the effect decides what is refreshed. Removal,
// Notice and HostNotice leave the switch and share the steps after it, while Change and unlisted
// effects return from inside it.
void VexaServiceHelperConf::OnVexaNotifyMarketplaceSettingsFromPt(const Text& text) {
  // Without a meeting the webinar test is false, so the message is still handled then. With one,
  // it is ignored for a webinar attendee.
  if (!Sink() || IsUnauthenticatedUser() || (Meeting() && Meeting()->IsWebinar() && Meeting()->IsWebinarAttendee())) return;
  Json::Value json;
  Text appId, appName;
  int32_t code = 0;
  // The key is spelled "appID" in this message, unlike the "appId" of the others.
  if (!ParseMessage(text, "OnVexaNotifyMarketplaceSettingsFromPt", json) || !ReadNonEmpty(json, "appID", appId)) return;
  Read(json, "appName", appName);
  Read(json, "eventCode", code);
  Log(kLogInfo, "OnVexaNotifyMarketplaceSettingsFromPt") << ", eventCode:" << code;
  QuolAppWebService* webService = QuolAppWebService::GetInstance();
  const PushEffect effect = EffectOfCode(code);
  switch (effect) {
    case PushEffect::Removal:
      webService->RemoveCachedAppHead(appId);
      // Tokens are cached per environment, so one is removed for each of kMeetingEnvs and not just
      // for the current Env().
      for (const VExaRunningEnv env : kMeetingEnvs) Cache()->RemoveCachedVexaToken(appId, env);
      webService->UpdateCollaborativeApp(appId, false, Env());
      break;
    case PushEffect::Notice:
      webService->SetNeedSyncCollaborativeApps();
      break;
    // Nothing is refreshed in the web service for this one. The sink is still told below, but the
    // pages get no onMyAppListChanged.
    case PushEffect::HostNotice:
      break;
    case PushEffect::Change:
      // An empty optional means that the records aren't known, which differs from a known list
      // without entries. Later handlers check for this before they edit the list.
      mAutoOpenInfos.reset();
      // Only the first matching instance leads to a call: if the app has two instances with flag
      // 1, OpenAppForPurpose12 runs once. The break leaves this loop, not the switch.
      for (const VexaAppInstanceInfo& instance : ListAppInstances(Sink().Get())) {
        if (instance.appId != appId || instance.flag != 1) continue;
        Text requestId;
        OpenAppForPurpose12(appId, requestId);
        break;
      }
      return;
    default:
      return;
  }
  // Dropped before the sink is called, so a sink that asks back for the records can't be given the
  // old ones.
  mAutoOpenInfos.reset();
  Sink().Call(&IVexaServiceUISink::OnMarketplaceAppEvent, appId, appName, code);
  if (effect != PushEffect::HostNotice)
    VexaServiceHelper::TriggerJsEvent("onMyAppListChanged", ComposeClientEventJson(appId, code));
}

// Builds the description of an app that moves over from the main client. A missing required field
// ends the transfer with no answer, and the app is opened only after everything has been read.
void VexaServiceHelperConf::OnSendIpcToOpenTransferredApp(const Text& text) {
  Log(kLogInfo, "OnSendIpcToOpenTransferredApp") << kMasked;
  Json::Value json;
  VexaTransferredAppInfo app;
  int32_t env = 0, isInMeeting = 0;
  if (!ParseMessage(text, "OnSendIpcToOpenTransferredApp", json) || !ReadNonEmpty(json, "appId", app.appId) ||
      !Read(json, "openPurpose", app.openPurpose) || !Read(json, "qxcEnv", env) || !Read(json, "targetUrl", app.targetUrl))
    return;
  app.qxcEnv = static_cast<VExaRunningEnv>(env);
  const Json::Value* access = FindMember(json, "accessInfo");
  // The user id must be there and not empty, while the meeting token read next may be missing.
  if (!access || !ReadNonEmpty(*access, "userId", app.accessInfo.userId)) return;
  Read(*access, "meetingToken", app.accessInfo.meetingToken);
  // Read into a number of its own first: zero or a missing value stops the transfer, and any other
  // value is stored as 1.
  if (!Read(*access, "isInMeeting", isInMeeting) || !isInMeeting) return;
  app.accessInfo.isInMeeting = 1;
  const Json::Value* headers = FindMember(*access, "requestHeaders");
  // The list of headers has to exist but may be empty, in which case the app opens without extra
  // headers.
  if (!headers || !headers->isArray()) return;
  // An entry with an empty key or value is passed over without ending the transfer. If a key comes
  // twice, the later value replaces the earlier one.
  for (const Json::Value& header : *headers)
    if (Text key, value; ReadNonEmpty(header, "key", key) && ReadNonEmpty(header, "value", value))
      app.accessInfo.headers[key] = value;
  OpenTransferredAppForQH(app);
}

void VexaServiceHelperConf::HandleRefreshWuxResult(const Text& text) {
  Json::Value json;
  Text number;
  if (!VexaUtil::ParseJsonData(text, json, true) || !Read(json, "result", number)) return;
  // The number arrives as text. Starting from 4294967295 means that a text for which StringToUInt
  // writes nothing is handed on as that value and can't be mistaken for a result of 0.
  constexpr uint32_t kUnreadable = ~0u;
  uint32_t result = kUnreadable;
  Kor::StringToUInt(number, result);
  OnRefreshWUX(result);
}

// The text goes to the meeting unparsed, and the meeting gives back the ids of the apps concerned
// through appIds. Each of them gets its own qxOnAppUpdated, so an empty list raises no event.
void VexaServiceHelperConf::HandleStaticResourceUpdated(const Text& text) {
  if (!Meeting()) return;
  std::vector<Text> appIds;
  Meeting()->HandleVexaStaticResourceFromPT(text, appIds);
  for (const Text& appId : appIds) Core()->TriggerJsEventByAppId(appId, "qxOnAppUpdated", {});
}

void VexaServiceHelperConf::HandleLabClientsUpdated(const Text& text) {
  if (Meeting()) Meeting()->HandleVexaLabClientsFromPT(text);
}

// Builds the list of hover apps anew from the message and replaces the old list as a whole at the
// end, so apps that the message doesn't name are gone afterwards.
void VexaServiceHelperConf::HandleGetVexaMetadataFromPT(const Text& text) {
  Json::Value json;
  if (!ParseMessage(text, "HandleGetVexaMetadataFromPT", json)) return;
  std::vector<HoverLinkAppInfo> apps;
  const Json::Value* data = FindMember(json, "data");
  // The conditional makes a temporary array, which the range-for keeps alive until the loop ends.
  // Missing or malformed data gives an empty array and so no rounds.
  for (const Json::Value& entry : data && data->isArray() ? *data : Json::Value(Json::arrayValue)) {
    HoverLinkAppInfo app;
    std::vector<Text> patterns;
    Read(entry, "id", app.id);
    Read(entry, "name", app.name);
    Read(entry, "view_post", app.view_post);
    Read(entry, "internal_hover_patterns", patterns);
    Read(entry, "hover_domain_list", app.hover_domain_list);
    // Patterns come in Base64. One that can't be decoded, or that decodes to nothing, is left out
    // alone: of two patterns with one broken, the app keeps the other.
    for (const Text& pattern : patterns)
      if (Text plain; VexaUtil::Base64Decode(pattern, plain, false) && !plain.IsEmpty())
        app.internal_hover_patterns.push_back(plain);
    // An app needs an id and at least one pattern or domain. With no usable pattern but one domain
    // it is still accepted.
    if (!app.id.IsEmpty() && (!app.internal_hover_patterns.empty() || !app.hover_domain_list.empty())) {
      // The entry is moved from here, so the continue is needed: the log line below reads its
      // fields.
      apps.push_back(std::move(app));
      continue;
    }
    Log(kLogFailure, "HandleGetVexaMetadataFromPT")
        << ", data format not right, appId=" << app.id << ", patterns=" << app.internal_hover_patterns.size()
        << ", domains=" << app.hover_domain_list.size();
  }
  // This also runs when no entry was accepted, and then the stored list becomes empty.
  VexaInterfaceImplV2::GetInstance().SetHoverApps(std::move(apps));
}

void VexaServiceHelperConf::OnRedPacketFromPt(const Text& text) {
  Json::Value json;
  Text name;
  if (!VexaUtil::ParseJsonData(text, json, true)) {
    Log(kLogFailure, "OnRedPacketFromPt") << "Failed to parse json data";
    return;
  }
  const Json::Value* event = FindMember(json, "event");
  // Only this one event name is passed on, and only with an object as its event. Anything else
  // that parses is ignored without a log entry.
  if (Read(json, "name", name) && name == "PushNewRedPacketReady" && event && event->isObject())
    Core()->SendAppBridgeEvent(kEvOnRedPackage, VexaUtil::JsonToString(*event));
}

void VexaServiceHelperConf::HandleAIGenerateVBResult(const Text& text) {
  quol_apps::AIGenerateVBResult result;
  if (ParseAIGenerateVB(text, result)) TriggerJsEventOnTextToImage(result);
}

// --- Apps that are open in both processes

void VexaServiceHelperConf::HandleMessageToConnectApp(const Text& text) {
  // told starts empty and is filled by the delivering call with the page that got the payload. The
  // erase further down depends on it to keep that page from hearing the message twice.
  Text appId, told;
  Json::Value payload;
  if (!Sink() || !ParseReceivedMessageFromConnectApp(text, appId, payload)) return;
  VexaConnectStatus connection;
  GetConnectedAppStatus(appId, connection);
  // Without a standing connection the message takes the other route and stops here; no further
  // pages are told.
  if (connection.state != VexaConnectStatus::kConnected) {
    DeliverMessageToConnectedApp(appId, payload, told);
    return;
  }
  TriggerJsEventOnMessageToInstance(appId, payload, told);
  // All others that have connected hear it too, and so do both pages of an app that draws into the meeting.
  RenderedAppRecord drawing;
  Cache()->GetRenderedAppRecord(appId, drawing);
  // A set, because the same page can be both a drawing page and a connected source. With drawing
  // pages A and B, sources B and C, and A already told, B and C get the event once each.
  std::set<Text> others = {drawing.webviewId, drawing.renderingWebviewId};
  for (const auto& [page, isTold] : connection.sources) others.insert(page.webviewId);
  others.erase(told);
  for (const Text& webviewId : others)
    Core()->TriggerJsEventToPage({appId, webviewId}, "onMessage", ComposeMember("payload", payload));
}

// Passes the main client's answer to a connection request on to the pages that wait for it. The
// cached state is updated and the pages are marked as told before the first event goes out.
void VexaServiceHelperConf::OnNotifyAppConnectEventFromPt(const Text& text) {
  Json::Value json;
  Text appId, webviewId;  // of the page that is connected there
  bool isConnected = false;
  if (!Sink() || !ParseMessage(text, "OnNotifyAppConnectEventFromPt", json) || !ReadNonEmpty(json, "appId", appId)) return;
  Read(json, "connected", isConnected);
  Read(json, "targetWebviewId", webviewId);
  VexaConnectStatus connection;
  GetConnectedAppStatus(appId, connection);
  // Only the local object is cut down to the waiting pages. The cached entry is changed separately
  // below.
  connection.KeepWaitingSources();
  // With nobody waiting there are three cases. A failure resets the state; a success while nothing
  // is connected here makes the other side clear its state; a success while the state is pending
  // or connected changes nothing.
  if (connection.sources.empty()) {
    Log(kLogInfo, "OnNotifyAppConnectEventFromPt") << ", no page waits for it, appId:" << appId;
    if (!isConnected) ResetConnectedAppStatus(appId);
    if (isConnected && connection.state == VexaConnectStatus::kNotConnected) ClearVexaConnectProp(appId);  // there too
    return;
  }
  // The id of the page over there is kept only on success; a failure passes an empty one.
  UpdateConnectedAppStatus(appId, {}, isConnected ? webviewId : Text(), {},
                           isConnected ? VexaConnectStatus::kConnected : VexaConnectStatus::kNotConnected);
  // Marked in the cache itself, since the local list is a separate object. Pages marked here no
  // longer count as waiting when another answer arrives.
  if (isConnected)
    for (auto& [page, isTold] : Cache()->mConnectStatus.At(appId, Env()).sources) isTold = true;
  const Text data = ComposeMember("action", isConnected ? "success" : "fail");
  // This loop goes over the local list, so a listener that changes the cached connection can't
  // disturb it.
  for (const auto& [page, isTold] : connection.sources)
    TriggerJsEventToListener(Sink().Get(), appId, "onConnect", data, page.webviewId);
}

void VexaServiceHelperConf::HandleVexaClearConnectProp(const Text& text) {
  Json::Value json;
  Text appId;
  if (!ParseMessage(text, "HandleVexaClearConnectProp", json) || !Read(json, "appId", appId)) return;
  // Looked up first, so an app without an entry is left alone and At is reached only for one that
  // exists.
  if (!Cache()->mConnectStatus.Find(appId, Env())) return;
  // A reference, so the changes below act on the cached entry directly, unlike the local object
  // used in OnNotifyAppConnectEventFromPt.
  VexaConnectStatus& connection = Cache()->mConnectStatus.At(appId, Env());
  connection.KeepWaitingSources();  // a page that has asked meanwhile is still to hear its answer
  if (connection.sources.empty()) return ResetConnectedAppStatus(appId);
  // Pages still wait, so the connection isn't reset but goes back to pending. The first page in
  // the container takes over as its source.
  connection.sourceId = connection.sources.begin()->first.webviewId;
  connection.state = VexaConnectStatus::kPending;
}

// --- The user's settings

void VexaServiceHelperConf::HandlePolicyFromPt(const Text& text) {
  // Sorts the changed policies by kind first, so that the main client gets at most one audio and
  // one video message however many ids came in.
  Json::Value json;
  if (!Meeting() || !ParseMessage(text, "HandlePolicyFromPt", json)) return;
  std::vector<int32_t> audio, video;
  const Json::Value* policies = FindMember(json, "policyIds");
  for (const Json::Value& entry : policies && policies->isArray() ? *policies : Json::Value(Json::arrayValue)) {
    int32_t id = 0;
    if (!Read(entry, "policyId", id)) continue;
    // Video is tested first, so an id that satisfied both tests would count as video only. The
    // camera policy goes into neither list and is acted on at once.
    if (IsVideoSettingsPolicy(id))
      video.push_back(id);
    else if (IsAudioSettingsPolicy(id))
      audio.push_back(id);
    else if (id == kCameraPolicy)
      Core()->PumpMsg_OnCameraSelectChangeInPt();
  }
  // An empty group sends nothing. For the ids video, audio, video there is one audio message built
  // from one id, then one video message built from two.
  if (!audio.empty()) SendToPt(ProcessMessage::AudioSettingsChanged, ComposeAudioSettingsJson(audio));
  if (!video.empty()) SendToPt(ProcessMessage::VideoSettingsChanged, ComposeVideoSettingsJson(video));
}

// Both handlers of user data results begin here. The user id is remembered only if the message
// names one, so an answer without it leaves the former id in place.
UserDataMessage VexaServiceHelperConf::ReadUserData(const Text& text) {
  UserDataMessage message;
  ParseVexaUserDataJson(text, message);
  if (!message.userId.IsEmpty()) mSettingsUserId = message.userId;
  return message;
}

// Each answer type has its own branch, and an unknown type is dropped. Answers go to the sink with
// the request id, which ties them to what was asked.
void VexaServiceHelperConf::HandleSetUserDataResult(const Text& text) {
  const UserDataMessage answer = ReadUserData(text);
  if (answer.type == UserData::kGetClearCacheTime) {
    Sink().Call(&IVexaServiceUISink::OnUserSettingResult, answer.reqId, answer.settingValue, kSettingClearCacheTime);
  } else if (answer.type == UserData::kSetKeepAppsOpen) {
    Sink().Call(&IVexaServiceUISink::OnUserSettingResult, answer.reqId, answer.settingValue, kSettingKeepAppsOpen);
  } else if (answer.type == UserData::kSetAutoOpenedInMeeting) {
    HandleOnSetAutoOpenedInMeeting(answer);
  } else if (answer.type == UserData::kSetAutoOpenAppInfo) {
    HandleOnSetAutoOpenAppInfo(answer);
  } else if (answer.type == UserData::kUpdateWebAutoOpenAppsInfo && !answer.settingValue.IsEmpty()) {
    // Reached only with a value that isn't empty, so an empty one leaves the present records
    // alone. The parsed list replaces them whole, and makes them known if they weren't.
    mAutoOpenInfos = ParseAutoOpenAppsJson(answer.settingValue);
    Sink().Call(&IVexaServiceUISink::OnAutoOpenAppsUpdated, ConvertAutoOpenAppInfos(*mAutoOpenInfos));
  }
}

void VexaServiceHelperConf::HandleOnSetAutoOpenedInMeeting(const UserDataMessage& answer) {
  // The fields are told apart by spaces alone, so an app id must not contain one: it would push
  // both flags out of place. With isSet true and opens false, the app is taken off the list.
  const std::vector<Text> words = VexaUtil::SplitString(answer.settingValue, " ");
  if (words.size() < 3) return;  // "app-id isSet opens"
  const Text appId = words[0];
  bool isSet = false, opens = false;
  Kor::StringToBool(words[1], isSet);
  Kor::StringToBool(words[2], opens);
  // The main client tells a change of ours twice.
  if (isSet && IsAutoOpenListChangeAllowed(mAutoOpenInMeeting, appId, opens)) {
    // push_back doesn't look for duplicates. The check above is what keeps an app told twice from
    // entering the list twice and from raising a second event.
    if (opens)
      mAutoOpenInMeeting.push_back(appId);
    else
      std::erase(mAutoOpenInMeeting, appId);
    TriggerJsEventOnAutoOpenStateChange(appId, opens);
  }
  // Outside the condition on purpose: a failed or repeated change alters no list, but the request
  // still gets its result.
  Sink().Call(&IVexaServiceUISink::OnSetAutoOpenedInMeetingResult, isSet, opens, answer.reqId, appId);
}

void VexaServiceHelperConf::HandleOnSetAutoOpenAppInfo(const UserDataMessage& answer) {
  Json::Value json;
  if (!ParseMessage(answer.settingValue, "HandleOnSetAutoOpenAppInfo", json)) return;
  Text appId;
  int32_t openType = 0;
  bool isSet = false;
  Read(json, "appId", appId);
  Read(json, "targetType", openType);
  Read(json, "isSuccess", isSet);
  if (isSet) {
    // Only a known list is edited. If the records haven't been loaded, they stay unknown and don't
    // become a list with this one app in it.
    if (mAutoOpenInfos) SetAutoOpenType(*mAutoOpenInfos, appId, openType);
    TriggerJsEventOnAutoOpenStateChange(appId, openType == kAutoOpenAlways);
  }
  // True if a call was waiting for this answer. Changes that no page's call waits for skip the
  // reply and go on to the sink.
  if (OnAnswerOfOtherProcess(answer.reqId)) {
    std::vector<AutoOpenAppInfo> records;
    GetAutoOpenRecords(records);
    // A success gives Ok. After a failure the current records decide: if they would permit this
    // change the code is AutoOpenFailed, otherwise AutoOpenRefused.
    DeliverJsSdkCallResult(answer.reqId, isSet                                      ? JsError::Ok
                                         : MaySetAutoOpen(records, appId, openType) ? JsError::AutoOpenFailed
                                                                                    : JsError::AutoOpenRefused);
  }
  Sink().Call(&IVexaServiceUISink::OnAutoOpenAppInfoChanged, appId, openType, answer.reqId, isSet);
}

void VexaServiceHelperConf::HandleGetUserDataResult(const Text& text) {
  const UserDataMessage answer = ReadUserData(text);
  // These answers differ only in the setting they are reported under, so they share one branch.
  // The map is built once, on the first call.
  static const std::map<Text, uint32_t> kSettings = {{UserData::kGetClearCacheTime, kSettingClearCacheTime},
                                                     {UserData::kGetKeepAppsOpen, kSettingKeepAppsOpen},
                                                     {UserData::kGetAutoOpenAppsFeature, kSettingAutoOpenFeature}};
  if (const auto setting = kSettings.find(answer.type); setting != kSettings.end()) {
    Sink().Call(&IVexaServiceUISink::OnUserSettingResult, answer.reqId, answer.settingValue, setting->second);
  } else if (answer.type == UserData::kGetManageUrl) {
    Sink().Call(&IVexaServiceUISink::OnManageUrlResult, answer.settingValue, answer.reqId);
  } else if (answer.type == UserData::kGetAutoOpenedInMeeting) {
    mAutoOpenInMeeting = SplitStringList(answer.settingValue);
    // Set even if the list is empty, so that an empty list can be told from one that hasn't
    // arrived.
    mAutoOpenInMeetingReceived = true;
    Sink().Call(&IVexaServiceUISink::OnAutoOpenedInMeetingListResult, mAutoOpenInMeeting, answer.reqId);
  } else if (answer.type == UserData::kGetAutoOpenAppsInfo) {
    HandleOnGetAutoOpenAppsInfo(answer);
  } else if (answer.type == UserData::kGetInstallList) {
    HandleOnGetInstalledAppList(answer);
  } else if (answer.type == UserData::kGetHead) {
    HandleOnGetHead(answer);
  } else if (answer.type == UserData::kNotServed) {
    // Fetched before the answer is registered and delivered, while the call is still on record.
    // Its function name picks the error code; a call that isn't found gets the general Failed.
    const WaitingCalls::Call call = Core()->FindPendingJsCall(answer.reqId);
    if (OnAnswerOfOtherProcess(answer.reqId))
      DeliverJsSdkCallResult(answer.reqId,
                             call && call->funcName == "setAutoOpenState" ? JsError::AutoOpenFailed : JsError::Failed);
  } else if (answer.type == UserData::kSignedOff) {
    // ReadUserData has run by now, so ForgetUser comes after any user id that this very message
    // brought in has been stored.
    ForgetUser();
    // What waits for an app's next page was the former user's.
    mInvitations.clear();
    Cache()->mHostAppTexts.Clear();
    Cache()->mPendingJsEvents.Clear();
    VexaInterfaceImplV2::GetInstance().ForgetHoverApps();
    FailAwaitedAnswers();  // they would be about the next user
    // What went to the main client while this message was on its way came there after the sign-off, and is taken back.
    ClearJoinMeetingAndOpenAppInfo();
    SetSyncedAppIdList({});
  }
}

void VexaServiceHelperConf::HandleOnGetAutoOpenAppsInfo(const UserDataMessage& answer) {
  mAutoOpenInfos = ParseAutoOpenAppsJson(answer.settingValue);
  // Converted once at the start. The calls below may lead to a change or reset of mAutoOpenInfos,
  // and this list isn't touched by it.
  const std::vector<AutoOpenAppEntry> apps = ConvertAutoOpenAppInfos(*mAutoOpenInfos);
  // Decided before anything else is called. In a breakout room, or without a meeting, the apps
  // aren't opened and the request id stays in the set.
  const bool opensLvsxApps = mLvsxAutoOpenRequests.contains(answer.reqId) && Meeting() && !Meeting()->IsInBreakoutRoom();
  // With requests 7 and 9 under way, the answer to 7 empties the set and opens the apps. The
  // answer to 9 then only refreshes the records, so nothing is opened twice.
  if (opensLvsxApps) mLvsxAutoOpenRequests.clear();  // all of them ask the same
  if (OnAnswerOfOtherProcess(answer.reqId)) ContinueAutoOpenCall(answer.reqId);
  Sink().Call(&IVexaServiceUISink::OnAutoOpenAppsInfoResult, apps, answer.reqId);
  if (opensLvsxApps) OpenLvsxApps(apps);
}

void VexaServiceHelperConf::HandleOnGetInstalledAppList(const UserDataMessage& answer) {
  Json::Value json;
  Text body, nextPage;
  bool isList = false;
  if (!ParseMessage(answer.settingValue, "HandleOnGetInstalledAppList", json)) return;
  // The list is itself a text inside the JSON, in the form that the web service's parser reads, so
  // it is parsed a second time below.
  Read(json, "installList", body);
  std::vector<VexaAppListItem> items;
  VexaApiParser::ParseGetInstallAppsListInfo(body, nextPage, items, &isList);
  QuolAppWebService* webService = QuolAppWebService::GetInstance();
  webService->AddInstalledApps(items);
  // Read back after adding, so the comparison and the sink use everything the web service holds as
  // installed, not just the items of this reply.
  const std::vector<VexaHead> installed = webService->GetInstalledAppHeads();
  // Half a list says nothing about the apps that it lacks, nor does a reply without a list.
  if (isList && nextPage.IsEmpty() && mAutoOpenInfos) {
    // Moves the records of installed apps to the front, keeps their order, and returns the rest.
    // Records A, B, C with A and C installed become A, C, B, and gone covers B.
    const auto gone = std::ranges::stable_partition(*mAutoOpenInfos, [&](const AutoOpenAppInfo& record) {
      return std::ranges::count(installed, record.appId, &VexaHead::appId) > 0;
    });
    // Copied before the erase, which invalidates the range. The events go out only after the list
    // has been shortened, so a page that asks in response sees the new state.
    const std::vector<AutoOpenAppInfo> ended(gone.begin(), gone.end());
    mAutoOpenInfos->erase(gone.begin(), gone.end());
    for (const AutoOpenAppInfo& app : ended) TriggerJsEventOnAutoOpenStateChange(app.appId, false);
  }
  Sink().Call(&IVexaServiceUISink::OnInstallAppsListUpdated, installed);
}

void VexaServiceHelperConf::HandleOnGetHead(const UserDataMessage& answer) {
  VexaAppListItem item;
  ParseVexaHeadJson(answer.settingValue, item);
  QuolAppWebService* webService = QuolAppWebService::GetInstance();
  // A reply without an app id isn't cached, but the request is still answered below.
  if (!item.appId.IsEmpty()) webService->AddCachedAppHead(item);
  // Starts out as the data of the reply, which the lookup in the cache may then fill over.
  VexaHead head = item;
  webService->GetCachedVexaHead(item.appId, head, true);
  OnGetVexaHead(answer.reqId, head);
}

void VexaServiceHelperConf::HandleSyncedAppIdList(const Text& text) {
  // When the list here counts as newer, the one from the main client is not taken over. The sink
  // is told in both cases, with whichever list is now in the cache.
  if (!mIsSyncedAppIdListNewer) {
    Cache()->mSyncedAppIdList = SplitStringList(text);
    mSyncedAppIdListReceived = true;
  }
  // The sink gets a copy, so a change of the cached list during the call doesn't alter its
  // argument.
  Sink().Call(&IVexaServiceUISink::OnSyncedAppIdListReceived, std::vector(Cache()->mSyncedAppIdList));
}

// --- Calls of the main client's pages

void VexaServiceHelperConf::ParseMessageReceivedFromPt(const Text& text) {
  // Runs a settings call that a page of the main client has made. The same call can pass through
  // here twice, and the second pass picks up where the user's decision left it.
  Json::Value json;
  Text requestId;
  J2CAPIInfo record;
  if (!ParseMessage(text, "ParseMessageReceivedFromPt", json) || !ReadNonEmpty(json, "funcName", record.funcName) ||
      !ReadNonEmpty(json, "reqId", requestId) || !ReadNonEmpty(json, "appId", record.appId))
    return;
  int32_t agreedItem = 0, refusal = JsError::Ok;  // a call comes twice: as it was made, and with the user's decision
  Read(json, "appName", record.appDisplayName);
  Read(json, "payload", record.params);
  Read(json, "action", agreedItem);
  Read(json, "jsError", refusal);
  record.runningEnv = kMainClientEnv;
  // On a refusal only the request kept here is dropped; no result is sent back from this point.
  if (refusal != JsError::Ok) return DropSettingsRequest(requestId);

  QuolAppJsSdkHandler* dispatcher = GetQuolAppJsSdkHandler();
  if (!dispatcher) {
    Log(kLogFailure, "ParseMessageReceivedFromPt") << "Failed to get quol app js sdk handler";
    // The page waits for an answer, so a missing dispatcher is reported to it as a failure and not
    // just logged.
    SendJsCallResultToPt(requestId, record, {JsError::Failed, {}, {}});
    return;
  }
  using Step = Answered (VexaServiceHelperConf::*)(ApiCall&);
  // One row per permitted call. A getter has no apply step, since it doesn't wait for the user's
  // consent.
  struct SettingsCall {
    const char* name;
    Step begin;
    Step apply;  // once the user has agreed
  };
  static constexpr SettingsCall kCalls[] = {
      {"getVideoSettings", &VexaServiceHelperConf::GetVideoSettings, nullptr},
      {"getAudioSettings", &VexaServiceHelperConf::GetAudioSettings, nullptr},
      {"setVideoSettings", &VexaServiceHelperConf::SetVideoSettings, &VexaServiceHelperConf::ApplyVideoSettings},
      {"setAudioSettings", &VexaServiceHelperConf::SetAudioSettings, &VexaServiceHelperConf::ApplyAudioSettings},
  };
  ApiCall call(*dispatcher, requestId, record);
  // Failure is the starting point, and it stands if no step matches. getVideoSettings with action
  // 0 runs its begin step; with any other action its apply step is null and the page gets Failed.
  Answered answered = call.Fail(JsError::Failed);
  for (const SettingsCall& known : kCalls)
    if (const Step step = agreedItem ? known.apply : known.begin; step && call.funcName == known.name)
      answered = (this->*step)(call);
  // If the answer isn't ready now, nothing is sent here, as a result sent at this point would come
  // before the user's decision.
  if (answered.IsNow()) SendJsCallResultToPt(requestId, call, call.result);
}

void VexaServiceHelperConf::OnSendIpcToCheckVB(const Text& text) {
  Json::Value json;
  Text requestId;
  // MeetingNotReady is what goes back if the conference status doesn't allow backgrounds, because
  // the checks below are then skipped.
  int32_t action = 0, result = JsError::MeetingNotReady;
  if (!Meeting()) {
    Log(kLogFailure, "OnSendIpcToCheckVB") << ", fail to Get Conf App Delegate";
    return;
  }
  if (!ParseMessage(text, "OnSendIpcToCheckVB", json)) return;
  Read(json, "reqId", requestId);
  Read(json, "action", action);
  if (ConfStatus::AllowsBackgrounds(Meeting()->GetConfStatus())) {
    result = Meeting()->CheckCanRemoveVirtualBackground(action == VexaServiceHelperPt::kRemoveVB);
    // Setting an image needs this second check as well, and only once the first has passed.
    // Blurring and removing are settled by the first check alone.
    if (result == JsError::Ok && action == VexaServiceHelperPt::kSetVB)
      result = Meeting()->CanSupportSetVirtualBackgroundResource(false);
  }
  Json::Value answer;
  answer["reqId"] = ToJson(requestId);
  answer["action"] = action;
  answer["result"] = result;
  SendToPt(ProcessMessage::CheckVB, answer);
}

// Removal is carried out at once. Setting and blurring need the user's consent, so they are noted
// under the request id and finished later in FinishVBRequestFromPt.
void VexaServiceHelperConf::OnSendIpcToSetVB(const Text& text) {
  Json::Value json;
  Text requestId;
  int32_t action = 0;
  if (!ParseMessage(text, "OnSendIpcToSetVB", json) || !ReadNonEmpty(json, "reqId", requestId)) return;
  Read(json, "action", action);
  if (!Meeting() || !Sink()) return SendRequestResultToPt(requestId, JsError::Failed);
  if (action == VexaServiceHelperPt::kRemoveVB) {
    if (!Meeting()->RemoveVirtualBackground()) return SendRequestResultToPt(requestId, JsError::BackgroundNotChanged);
    Sink().Call(&IVexaServiceUISink::NotifyVirtualBackgroundChange, kStateBackgroundRemoved);
    return SendRequestResultToPt(requestId, JsError::Ok);
  }
  // emplace fails if the id is already waiting. A repeated message is then ignored, and the user
  // isn't asked twice.
  if (!mVBRequestsFromPt.emplace(requestId, action).second) return;
  JsCallConsentRequest request;
  request.consentItem = action == VexaServiceHelperPt::kSetBlur ? ConsentItem::BlurBackground : ConsentItem::SetBackground;
  Read(json, "appName", request.appName);
  // An id takes precedence; the file path is read only if there is none.
  if (Read(json, "vbId", request.background.id); request.background.id.IsEmpty())
    Read(json, "filePath", request.background.filePath);
  Read(json, "vbName", request.background.name);
  Read(json, "isAIG", request.background.isGenerated);
  Sink().Call(&IVexaServiceUISink::RunJsCallInUI, requestId, 1u, request);
}

// Returns false for an id that isn't among the main client's requests, which tells the caller that
// the result belongs elsewhere.
bool VexaServiceHelperConf::FinishVBRequestFromPt(const Text& requestId, int32_t errorType) {
  // extract takes the entry out and hands it over in one step, so each request is finished at most
  // once, while its key and action remain readable.
  const auto request = mVBRequestsFromPt.extract(requestId);
  if (!request) return false;
  const Text id = request.key();
  // Blur is applied here, after consent, and its own code replaces the consent's. For a set
  // background this function only passes on the code that it was given.
  if (errorType == JsError::Ok && request.mapped() == VexaServiceHelperPt::kSetBlur) {
    errorType = Meeting() ? Meeting()->SetBlurBackground() : JsError::Failed;
    if (errorType == JsError::Ok) Sink().Call(&IVexaServiceUISink::NotifyVirtualBackgroundChange, kStateBlurSet);
  }
  SendRequestResultToPt(id, errorType);
  return true;
}

namespace {

// What a page of the main client wants of the backgrounds here. Each body answers a code, and fills in what the page gets.
struct BackgroundCall {
  // Both are references, so the struct must not outlive the handler and the meeting. It exists for
  // the length of one call.
  VExaCommonJsSdkHandler& common;
  IConfAppDelegate& meeting;
  Json::Value args;
  uint32_t location;
  Text answer;
};

int32_t ListBackgrounds(BackgroundCall& call) {
  // Any code other than zero is returned as the refusal, so this form relies on success being 0.
  // The other bodies with such a check do too.
  if (const int32_t code = CheckCanSetVirtualBackground()) return code;
  call.answer = VexaServiceHelperConf::ComposeVirtualBackgroundListJson();
  return JsError::Ok;
}

int32_t DescribeCurrentBackground(BackgroundCall& call) {
  if (const int32_t code = CheckCanSetVirtualBackground()) return code;
  return call.common.ComposeCurrentVirtualBackgroundJson(call.answer) ? JsError::Ok : JsError::Failed;
}

int32_t FindBackgroundFiles(BackgroundCall& call) {
  Text id, thumbnail, image;
  // A missing id and an id that the meeting doesn't know give the same code.
  if (!Read(call.args, "vbId", id) || !call.meeting.GetVirtualBackgroundItemInfo(id, thumbnail, image))
    return JsError::BadArguments;
  Json::Value files;
  files["thumbnailFilePath"] = ToJson(thumbnail);
  files["imageFilePath"] = ToJson(image);
  call.answer = VexaUtil::JsonToString(files);
  return JsError::Ok;
}

int32_t AddBackground(BackgroundCall& call) {
  Text path, name;
  if (!Read(call.args, "vbPath", path)) return JsError::BadArguments;
  Read(call.args, "vbName", name);
  if (!call.common.AddVirtualBackground(path, name, call.location)) return JsError::Failed;
  // Done only after the background has been added. On a failure the function has already returned
  // and the path is left alone.
  Core()->PumpMsg_DelThumbnailPath(path);
  return JsError::Ok;
}

int32_t DeleteBackground(BackgroundCall& call) {
  Text id;
  return Read(call.args, "vbId", id) ? call.common.DeleteVirtualBackground(id) : int32_t{JsError::BadArguments};
}

// The page asks the user by that name.
int32_t NameBackgroundToDelete(BackgroundCall& call) {
  Text id, name;
  // Permission is checked before the arguments, so a user who may not remove backgrounds gets that
  // code even if the id is wrong. Nothing is deleted here; only the name is looked up.
  if (const int32_t code = call.meeting.CheckCanRemoveVirtualBackground(false)) return code;
  // The key is "backgroundId" in this call, while the others that take an id read "vbId".
  if (!ReadNonEmpty(call.args, "backgroundId", id) || !call.meeting.GetVirtualBackgroundItemData(id, name))
    return JsError::BadArguments;
  call.answer = ComposeMember("vbName", ToJson(name));
  return JsError::Ok;
}

}  // namespace

void VexaServiceHelperConf::OnSendIpcToHandleVB(const Text& text) {
  static const std::map<int32_t, int32_t (*)(BackgroundCall&)> kBodies = {
      {VexaServiceHelperPt::kListVB, ListBackgrounds},
      {VexaServiceHelperPt::kGetCurrentVB, DescribeCurrentBackground},
      {VexaServiceHelperPt::kGetVBData, FindBackgroundFiles},
      {VexaServiceHelperPt::kAddVB, AddBackground},
      {VexaServiceHelperPt::kDeleteVB, DeleteBackground},
      {VexaServiceHelperPt::kCheckDeleteVB, NameBackgroundToDelete},
  };
  Json::Value json;
  Text requestId, data;
  int32_t action = 0, location = 0;
  if (!ParseMessage(text, "OnSendIpcToHandleVB", json) || !ReadNonEmpty(json, "reqId", requestId)) return;
  Read(json, "action", action);
  Read(json, "jsonData", data);
  Read(json, "location", location);
  const auto body = kBodies.find(action);
  // An unknown action is dropped without an answer. Once the action is known, each path below
  // sends one.
  if (body == kBodies.end()) return;
  QuolAppJsSdkHandler* dispatcher = GetQuolAppJsSdkHandler();
  if (!dispatcher || !Meeting()) return SendJsCallUIResultToPt(requestId, {}, action, JsError::Failed);
  // Filled by position, so the order has to match the fields of BackgroundCall.
  BackgroundCall call{dispatcher->CommonHandler(), *Meeting(), {}, static_cast<uint32_t>(location), {}};
  // The result is not checked, because listing and describing need no arguments. A body that does
  // need one finds it missing and answers BadArguments.
  VexaUtil::ParseJsonData(data, call.args, true);
  const int32_t code = body->second(call);
  SendJsCallUIResultToPt(requestId, call.answer, action, code);
}

void VexaServiceHelperConf::OnSendIpcToLeaveOrJoinMeeting(const Text& text) {
  Json::Value json;
  Text requestId;
  J2CAPIInfo record;
  if (!ParseMessage(text, "OnSendIpcToLeaveOrJoinMeeting", json) || !ReadNonEmpty(json, "reqId", requestId) ||
      !ReadNonEmpty(json, "appName", record.appDisplayName) || !ReadNonEmpty(json, "appId", record.appId) ||
      !ReadNonEmpty(json, "funcName", record.funcName))
    return;
  record.runningEnv = kMainClientEnv;
  JoinLeaveMeetingInfo info;
  Read(json, "joinURL", info.joinURL);
  Read(json, "guid", info.newHost);
  Read(json, "leaveMeetingType", info.consentKind);
  QuolAppJsSdkHandler* dispatcher = GetQuolAppJsSdkHandler();
  if (!dispatcher) {
    SendJsCallResultToPt(requestId, record, {JsError::Failed, {}, {}});
    return;
  }
  ApiCall call(*dispatcher, requestId, record);
  // Stands as the answer for a function name other than the two below, so such a call fails and
  // isn't left open.
  Answered answered = call.Fail(JsError::Failed);
  if (call.funcName == "joinMeeting") answered = JoinMeeting(call, info);
  if (call.funcName == "leaveMeeting") answered = LeaveMeeting(call, info);
  if (answered.IsNow()) SendJsCallResultToPt(requestId, call, call.result);
}

void VexaServiceHelperConf::OnSendIpcToCheckLeaveOrJoinMeetingInfo(const Text& text) {
  Json::Value json;
  Text guid, requestId, funcName, joinUrl, screenName;
  if (!ParseMessage(text, "OnSendIpcToCheckLeaveOrJoinMeetingInfo", json) || !ReadNonEmpty(json, "reqId", requestId) ||
      !ReadNonEmpty(json, "funcName", funcName) || !Meeting())
    return;
  Read(json, "guid", guid);
  const bool isHost = Meeting()->IsMyselfHostOrHasPrivilege();
  uint32_t userId = 0;
  // Only a host who names a participant can get BadUser. For anyone else, or with an empty guid,
  // nothing is looked up, the result is Ok and the screen name stays empty.
  const bool isFound = !isHost || guid.IsEmpty() || Meeting()->GetUserByParticipantUUID(guid, screenName, userId);
  Json::Value answer;
  answer["reqId"] = ToJson(requestId);
  answer["guid"] = ToJson(guid);
  answer["screenName"] = ToJson(screenName);
  answer["funcName"] = ToJson(funcName);
  answer["isHost"] = static_cast<int32_t>(isHost);
  answer["result"] = isFound ? JsError::Ok : JsError::BadUser;
  if (funcName == "joinMeeting") {
    Read(json, "joinURL", joinUrl);
    answer["joinURL"] = ToJson(joinUrl);
  }
  SendToPt(ProcessMessage::CheckLeaveOrJoinMeetingInfo, answer);
}

// --- Answers to calls of the meeting's pages

namespace {

// The main client doesn't know the addresses that guests have told us themselves. They keep them, unless the address is
// another invitee's by now.
std::vector<MeetingInviteeInfo> AddToldAddresses(std::vector<MeetingInviteeInfo> invitees) {
  // Works on its own copy of the new list and only reads the cached one, so the caller's list
  // keeps what the main client sent.
  for (const MeetingInviteeInfo& told : Cache()->mFileCollaborationInfo.invitees) {
    const auto isTold = [&](const Text& email) { return email.CompareNoCase(told.email) == 0; };
    const auto guest = std::ranges::find(invitees, told.encryptedEmail, &MeetingInviteeInfo::encryptedEmail);
    // Three reasons to skip: the told entry has no encrypted address to match by, the guest is no
    // longer on the list, or the main client gave an address after all. The test for the end has
    // to come before guest is dereferenced.
    if (told.encryptedEmail.IsEmpty() || guest == invitees.end() || !guest->email.IsEmpty()) continue;
    // Compared without regard to case, so an address that differs only in capitals still counts as
    // taken by another invitee.
    if (std::ranges::any_of(invitees, isTold, &MeetingInviteeInfo::email)) continue;
    guest->email = told.email;
    guest->isUnconfirmed = told.isUnconfirmed;
  }
  return invitees;
}

}  // namespace

void VexaServiceHelperConf::HandleOnGetEmails(const Text& text) {
  Json::Value json;
  Text requestId, api;
  if (!VexaUtil::ParseJsonData(text, json, true)) {
    Log(kLogFailure, "HandleOnGetEmails") << "fail to parse json data";
    return;
  }
  Read(json, "reqId", requestId);
  Read(json, "APIName", api);
  // If no call waits under this id the answer is dropped, and the cached invitees stay as they
  // were.
  if (!OnAnswerOfOtherProcess(requestId)) return;
  if (!Meeting()) return DeliverJsSdkCallResult(requestId, JsError::Failed);

  std::vector<MeetingInviteeInfo> invitees;
  const Json::Value* list = FindMember(json, "inviteesList");
  for (const Json::Value& entry : list && list->isArray() ? *list : Json::Value(Json::arrayValue)) {
    if (!entry.isObject()) continue;
    MeetingInviteeInfo invitee;
    bool isScheduled = false;
    Read(entry, "encryptedEmail", invitee.encryptedEmail);
    Read(entry, "email", invitee.email);
    Read(entry, "jid", invitee.confUserId);
    // Assigned only if the field is present; otherwise the invitee keeps its default.
    if (Read(entry, "isScheduledUser", isScheduled)) invitee.isScheduledUser = isScheduled;
    invitees.push_back(std::move(invitee));
  }
  const bool isForDetails = api == "qxGetMeetingInviteesDetails";
  // The old cached list is read in full before the result replaces it. The told addresses go into
  // the cache only: the answer below is built from invitees, which lacks them.
  if (isForDetails) Cache()->mFileCollaborationInfo.invitees = AddToldAddresses(invitees);
  if (!isForDetails && api != "qxGetUserEmails") return DeliverJsSdkCallResult(requestId, JsError::Ok);
  Json::Value answer;
  // Created up front, so the page gets an empty array and not a missing member if no address
  // qualifies.
  Json::Value& participants = answer["participants"] = Json::arrayValue;
  for (const MeetingInviteeInfo& invitee : invitees) {
    if (invitee.email.IsEmpty()) continue;
    // Applies to the details call only: a scheduled invitee is listed just if the meeting's list
    // has that user. qxGetUserEmails skips this test.
    if (isForDetails && invitee.isScheduledUser && !Meeting()->IsEmailInMeetingList(invitee.confUserId)) continue;
    participants.append(Json::objectValue)["email"] = ToJson(invitee.email);
  }
  DeliverJsSdkCallResult(requestId, JsError::Ok, VexaUtil::JsonToString(answer));
}

void VexaServiceHelperConf::HandleOnGetDateFormat(const Text& text) {
  Json::Value json;
  Text requestId, settings;
  J2CAPIInfo call;
  if (!ParseMessage(text, "HandleOnGetDateFormat", json) || !Read(json, "reqId", requestId)) return;
  // The return value isn't used, since the lookup of the pending call below decides whether there
  // is anyone to answer.
  OnAnswerOfOtherProcess(requestId);
  Read(json, "dateFormat", settings);
  if (!Core()->GetPendingJsCall(requestId, call)) return;
  // Without a meeting the domain is empty, and the call is answered all the same.
  const Text webDomain = Meeting() ? Meeting()->GetMeetingInfoText() : Text();
  DeliverJsSdkCallResult(requestId, ComposeClientInfoJson(settings, webDomain, call.webviewId, call.runningEnv));
}

}  // namespace quol_apps
