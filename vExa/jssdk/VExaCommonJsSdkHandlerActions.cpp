// What a page asks the client to do outside the page.
#include <algorithm>
#include <initializer_list>
#include <limits>

#include "vExa/core/Log.h"
#include "vExa/core/ModuleParts.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/hosting/VexaInterfaceImplV2.h"
#include "vExa/jssdk/MeetingJsSdkHandler.h"
#include "vExa/jssdk/QuolAppJsSdkHandler.h"
#include "vExa/jssdk/VExaCommonJsSdkHandler.h"
#include "vExa/meeting/IConfAppDelegate.h"
#include "vExa/meeting/MeetingRecords.h"
#include "vExa/services/IPtAppDelegate.h"
#include "vExa/services/IVexaServiceUISink.h"
#include "vExa/services/VexaServiceHelperConf.h"
#include "vExa/services/VexaServiceHelperPt.h"

namespace quol_apps {
namespace {

// The name under which the user knows the one who shall follow as host. False for somebody who isn't in the meeting.
bool FindNewHost(IConfAppDelegate& meeting, JoinLeaveMeetingInfo& info, Text& name) {
  info.isHost = meeting.IsMyselfHost();
  uint32_t userId = 0;
  return !info.isHost || info.newHost.IsEmpty() || meeting.GetUserByParticipantUUID(info.newHost, name, userId);
}

// The word of the list that the text is, whatever its case.
Text FindWord(const Text& text, std::initializer_list<const char*> words, const char* otherwise) {
  const size_t found = VexaUtil::IndexOfWord(text, words);
  return found == words.size() ? otherwise : words.begin()[found];
}

// Whom the user may invite to the app; 0 for nobody.
uint32_t GetAppInvitationPrivilege(const ApiCall& call, const Text& appId) {
  return call.runningEnv == kMeetingEnv ? call.sdk.MeetingHandler().CanSendAppInvitation(appId) : 0;
}

// 0, or why the arguments are refused.
int32_t ReadInvitationDialog(const ApiCall& call, InvitationDialogInfo& info) {
  constexpr size_t kLongestHeading = 40, kLongestMessage = 90;  // bytes
  if (!call.args.IsObject()) return JsError::BadArguments;
  Text word;
  call.args.Read("dialogHeading", info.dialogHeading);
  if (info.dialogHeading.GetLength() > kLongestHeading) return JsError::DialogHeadingTooLong;
  if (call.args.Read("dialogButtonText", word))
    info.dialogButtonText = FindWord(word, {"Invite", "Share", "Send", "OK"}, "");
  call.args.Read("messageText", info.messageText);
  if (info.messageText.GetLength() > kLongestMessage) return JsError::MessageTextTooLong;
  if (call.args.Read("primaryButtonText", word)) info.primaryButtonText = NormalizeAcceptButtonText(word);
  if (call.args.Read("secondaryButtonText", word)) info.secondaryButtonText = NormalizeDeclineButtonText(word);
  if (const Json::Value* thumbnail = FindMember(call.args.Json(), "thumbnail"); thumbnail && thumbnail->isObject()) {
    VexaImageParas image;
    if (!VexaUtil::ParseJ2CImageParas(*thumbnail, image)) return JsError::BadArguments;
    const TempFilePtr picture = NewTempPicture();
    if (!picture) return JsError::NoBackgroundPath;
    if (!VexaUtil::SaveAsBmpFile(picture->path, image)) return JsError::BadBackgroundData;
    call.sdk.MeetingHandler().AddInvitationThumbnail(call.appId, picture);
    info.thumbnailPath = picture->path;
  }
  for (const Text* text : {&info.messageText, &info.primaryButtonText, &info.secondaryButtonText, &info.dialogHeading,
                           &info.dialogButtonText, &info.thumbnailPath})
    if (!text->IsEmpty()) info.custom = 1;
  return JsError::Ok;
}

// --- "qxShowActionMenu"

bool MayShare(const ApiCall& call, const Text& appId) {
  if (IsMeetingEnv(call.runningEnv)) {
    IConfAppDelegate* meeting = call.Meeting();
    return (!meeting || !meeting->IsWebinar()) && GetAppInvitationPrivilege(call, appId) != 0;
  }
  IPtAppDelegate* client = call.MainClient();
  return client && client->IsPtAccountStateTwo();
}

// Adds the item when the user may have it. False for one that is told wrongly.
bool AddMenuItem(const ApiCall& call, const Json::Value& item, ActionMenuInfo& menu) {
  if (!item.isObject()) return false;
  Text name, link;
  Read(item, "name", name);
  name.Trim();
  const auto is = [&](const char* word) { return name.CompareNoCase(word) == 0; };
  const Json::Value* data = FindMember(item, "data");
  if (data) Read(*data, "link", link);

  if (is("copyShareLink") || is("manageApp")) {
    if (!data || !data->isObject()) return false;
    if (link.IsEmpty()) return true;
    const bool shares = is("copyShareLink");
    menu.items.push_back(shares ? ActionMenuInfo::CopyShareLink : ActionMenuInfo::ManageApp);
    (shares ? menu.shareLink : menu.manageLink) = link;
  } else if (is("autoOpenInMeeting")) {
    const VexaUserRecordPtr user = Cache()->GetUserRecord(call.runningEnv);
    if (user->Has(VexaUserRecord::kAutoOpenApps)) menu.items.push_back(ActionMenuInfo::AutoOpen);
  } else if (is("appDetails")) {
    menu.items.push_back(ActionMenuInfo::AppDetails);
  } else if (is("closeApp")) {
    menu.items.push_back(ActionMenuInfo::CloseApp);
  } else if (is("share") && MayShare(call, menu.appId)) {
    if (menu.shareLink.IsEmpty()) menu.shareLink = link;
    menu.items.push_back(ActionMenuInfo::Share);
  }
  return true;
}

bool ReadActionMenu(const ApiCall& call, ActionMenuInfo& menu) {
  const Json::Value* position = FindMember(call.args.Json(), "position");
  const Json::Value* items = FindMember(call.args.Json(), "menuItems");
  return call.args.ReadNonEmpty("appId", menu.appId) && call.args.Read("appName", menu.appName) && position &&
         ReadPixels(*position, "x", menu.x) && ReadPixels(*position, "y", menu.y) && items && items->isArray() &&
         std::all_of(items->begin(), items->end(), [&](const Json::Value& item) { return AddMenuItem(call, item, menu); }) &&
         !menu.items.empty();
}

}  // namespace

Text NormalizeAcceptButtonText(const Text& text) {
  return FindWord(text, {"Open", "Accept", "Submit", "Run", "OK"}, "Open");
}

Text NormalizeDeclineButtonText(const Text& text) {
  return FindWord(text, {"Ignore", "Exit", "Close", "No", "Stop", "Dismiss"}, "Ignore");
}

Answered VExaCommonJsSdkHandler::j2cShowAppInvitationDialog(ApiCall& call) {
  InvitationDialogInfo info;
  if (call.runningEnv == kMeetingEnv) {
    if (!GetAppInvitationPrivilege(call, call.appId)) return call.Fail(JsError::MayNotInvite);
    const int32_t code = call.params.IsEmpty() ? int32_t{JsError::Ok} : ReadInvitationDialog(call, info);
    if (code) return call.Fail(code);
  }
  call.Sink().Call(&IVexaServiceUISink::ShowAppInvitationDialog, call.requestId, call, info);
  return call.Ok();
}

Answered VExaCommonJsSdkHandler::j2cQxOpenUrl(ApiCall& call) {
  Text url;
  if (!call.args.ReadNonEmpty("url", url) || !VexaUtil::IsHttpOrHttps(url)) return call.Fail(JsError::BadArguments);
  const bool opened = VexaInterfaceImplV2::GetInstance().OpenUrlInSystemBrowser(url, call.runningEnv);
  return opened ? call.Ok() : call.Fail(JsError::Failed);
}

Answered VExaCommonJsSdkHandler::j2cQxOpenSettings(ApiCall& call) {
  if (!call.params.IsEmpty() && !call.args.IsObject()) return call.Fail(JsError::BadArguments);
  Text tab;
  if (!call.params.IsEmpty()) call.args.Read("settingType", tab);
  HostPtr<IVexaServiceUISink> sink = call.Sink();
  if (!sink) return call.Fail(JsError::Failed);
  sink.Call(&IVexaServiceUISink::OpenSettings, call.requestId, tab == "audioTab");
  return call.Later();
}

Answered VExaCommonJsSdkHandler::j2cQxShowActionMenu(ApiCall& call) {
  Log(kLogInfo, "j2cQxShowActionMenu") << ", runningEnv:" << call.runningEnv << ", args:" << LengthForLog(call.params);
  ActionMenuInfo menu;
  if (!ReadActionMenu(call, menu)) return call.Fail(JsError::BadArguments);
  if (!menu.shareLink.IsEmpty()) Cache()->SetShareLink(call.runningEnv, menu.appId, menu.shareLink);
  HostPtr<IVexaServiceUISink> sink = call.Sink();
  if (!sink) return call.Fail(JsError::Failed);
  menu.webviewId = call.webviewId;
  sink.Call(&IVexaServiceUISink::ShowActionMenu, call.requestId, menu);
  return call.Ok();
}

Answered VExaCommonJsSdkHandler::j2cLeaveMeeting(ApiCall& call) {
  const bool fromMainClient = call.runningEnv == kMainClientEnv;
  IPtAppDelegate* client = call.MainClient();
  if (fromMainClient && (!client || !client->IsInMeeting())) return call.Fail(JsError::Failed);
  JoinLeaveMeetingInfo info;
  if (!call.args.Read("newHost", info.newHost)) return call.Fail(JsError::BadArguments);

  if (fromMainClient) {
    VexaServiceHelperPt* services = call.MainClientServices();
    const bool sent = services && services->SendIpcToCheckLeaveMeetingInfo(call.requestId, info.newHost, call.funcName);
    return sent ? call.Later() : call.Fail(JsError::Failed);
  }
  IConfAppDelegate* meeting = call.runningEnv == kMeetingEnv ? call.Meeting() : nullptr;
  if (!meeting) return call.Fail(JsError::Failed);
  Text name;
  if (!FindNewHost(*meeting, info, name)) return call.Fail(JsError::BadUser);
  return j2cLeaveMeeting(call, name, info);
}

Answered VExaCommonJsSdkHandler::j2cJoinMeeting(ApiCall& call) {
  JoinLeaveMeetingInfo info;
  if (!call.args.Read("newHost", info.newHost) || !call.args.Read("joinURL", info.joinURL))
    return call.Fail(JsError::BadArguments);
  if (info.joinURL.IsEmpty()) return call.Fail(JsError::BadJoinUrl);  // it would stand for a new meeting

  if (call.runningEnv == kMainClientEnv) {
    IPtAppDelegate* client = call.MainClient();
    if (!client) return call.Fail(JsError::Failed);
    if (!client->IsInMeeting()) return j2cJoinMeeting(call, {}, info);
    if (client->IsCurrentMeeting(info.joinURL)) return call.Ok();
    VexaServiceHelperPt* services = call.MainClientServices();
    const bool sent =
        services && services->SendIpcToCheckJoinMeetingInfo(call.requestId, info.newHost, info.joinURL, call.funcName);
    return sent ? call.Later() : call.Fail(JsError::Failed);
  }
  IConfAppDelegate* meeting = call.runningEnv == kMeetingEnv ? call.Meeting() : nullptr;
  if (!meeting) return call.Fail(JsError::Failed);
  if (meeting->GetMeetingJoinUrl() == info.joinURL) return call.Ok();
  Text name;
  if (!FindNewHost(*meeting, info, name)) return call.Fail(JsError::BadUser);
  return j2cJoinMeeting(call, name, info);
}

namespace {

// Once the user has agreed.
Answered SwitchMeeting(ApiCall& call, Answered (VexaServiceHelperConf::*step)(ApiCall&, const JoinLeaveMeetingInfo&)) {
  JoinLeaveMeetingInfo info;
  if (!call.sdk.CommonHandler().TakeMeetingSwitch(call.requestId, info)) return call.Fail(JsError::Failed);
  if (call.consent.forMeetingProcess) return SwitchMeetingFromMainClient(call, info);
  VexaServiceHelperConf* meeting = call.runningEnv == kMeetingEnv ? call.MeetingServices() : nullptr;
  return meeting ? (meeting->*step)(call, info) : call.Fail(JsError::Failed);
}

}  // namespace

Answered VExaCommonJsSdkHandler::FinishLeaveMeeting(ApiCall& call) {
  return SwitchMeeting(call, &VexaServiceHelperConf::LeaveMeeting);
}

Answered VExaCommonJsSdkHandler::FinishJoinMeeting(ApiCall& call) {
  return SwitchMeeting(call, &VexaServiceHelperConf::JoinMeeting);
}

}  // namespace quol_apps
