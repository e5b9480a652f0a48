// What a page asks the client to do outside the page.
#include "vExa/core/Unbuilt.h"
#include "vExa/jssdk/VExaCommonJsSdkHandler.h"
#include "vExa/meeting/IConfAppDelegate.h"
#include "vExa/services/IPtAppDelegate.h"
#include "vExa/services/VexaServiceHelperPt.h"

namespace quol_apps {
namespace {

// The name under which the user knows the one who shall follow as host. False for somebody who isn't in the meeting.
bool FindNewHost(IConfAppDelegate& meeting, JoinLeaveMeetingInfo& info, Text& name) {
  info.isHost = meeting.IsMyselfHost();
  uint32_t userId = 0;
  return !info.isHost || info.newHost.IsEmpty() || meeting.GetUserByParticipantUUID(info.newHost, name, userId);
}

}  // namespace

int VExaCommonJsSdkHandler::j2cShowAppInvitationDialog(ApiCall&) { return UNBUILT(1); }
int VExaCommonJsSdkHandler::j2cQxOpenUrl(ApiCall&) { return UNBUILT(1); }
int VExaCommonJsSdkHandler::j2cQxOpenSettings(ApiCall&) { return UNBUILT(1); }
int VExaCommonJsSdkHandler::j2cQxShowActionMenu(ApiCall&) { return UNBUILT(1); }

int VExaCommonJsSdkHandler::j2cLeaveMeeting(ApiCall& call) {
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

int VExaCommonJsSdkHandler::j2cJoinMeeting(ApiCall& call) {
  JoinLeaveMeetingInfo info;
  if (!call.args.Read("newHost", info.newHost) || !call.args.Read("joinURL", info.joinURL))
    return call.Fail(JsError::BadArguments);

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

}  // namespace quol_apps
