/*
 * Turns the calls of the client's user interface into calls of the module's IVexaCommon. The
 * module is looked up anew for each forwarded call and no pointer to it is kept, so a call made
 * while it is absent does nothing or gives an empty answer. Opens first copy the client's
 * parameters into the module's own records. The web view's id ties a later refresh or change of
 * sink to the open that was made under it, which is why those calls stop at an empty one.
 */
#include "vExa/hosting/QXVExaAPIAdapter.h"

#include <filesystem>
#include <string>

#include "platform/MessageQueue.h"
#include "vExa/core/CoreRecords.h"
#include "vExa/core/IVexaModuleAPI.h"
#include "vExa/core/VexaModuleClient.h"
#include "vExa/hosting/IVexaCommon.h"
#include "vExa/hosting/OpenParams.h"
#include "vExa/hosting/QXVExaDelegate.h"

namespace quol_apps {
namespace {

// Copies the client's optional values into the extras of the open. The ids and flags are handed
// over whatever they hold, the flags as "true" or "false", while the texts in the loop at the end
// are handed over only when they are not empty.
void AddExtras(const QXVExaOpenParam& from, OpenAppParam& to) {
  const auto flag = [](bool is) { return is ? "true" : "false"; };
  to.SetExtra(OpenExtra::MeetingNumber, from.meetingNumber);
  to.SetExtra(OpenExtra::SessionId, from.sessionId);
  to.SetExtra(OpenExtra::MessageId, from.messageId);
  to.SetExtra(OpenExtra::ThreadId, from.threadId);
  to.SetExtra(OpenExtra::ActionId, from.actionId);
  to.SetExtra(OpenExtra::AllowedDomainList, from.allowedDomainListStr);
  to.SetExtra(OpenExtra::HashRoute, from.appResourceHashRoute);
  to.SetExtra(OpenExtra::IsE2EChat, flag(from.isE2EChat));
  to.SetExtra(OpenExtra::IsCheckWuxState, flag(from.isCheckWuxState));
  to.SetExtra(OpenExtra::IsInternalApp, flag(from.isInternalApp));
  // Zero is a value of its own: 0 is sent as "0", while -1 leaves the key out.
  if (from.featureOptions >= 0) to.SetExtra(OpenExtra::FeatureOptions, std::to_string(from.featureOptions));
  // The pairs hold pointers into `from`, so a text is not copied just to be tested.
  for (const auto& [key, text] : {std::pair{OpenExtra::OpenSrc, &from.openSrc}, {OpenExtra::HoverLink, &from.hoverLink},
                                  {OpenExtra::SmsSessionInfo, &from.smsSessionInfo}, {OpenExtra::CcQueueId, &from.ccQueueId},
                                  {OpenExtra::MeetingUserNodeId, &from.meetingUserNodeID},
                                  {OpenExtra::ChatCustomPayload, &from.chatCustomPayload}})
    if (!text->IsEmpty()) to.SetExtra(key, *text);
}

}  // namespace

QXVExaAPIAdapter& QXVExaAPIAdapter::sharedInstance() {
  // Made on the first call and not deleted, so no destructor runs at the end of the process while
  // somebody may still call it.
  static QXVExaAPIAdapter* adapter = new QXVExaAPIAdapter;
  return *adapter;
}

// Looked up each time: the module may have been unloaded, and loaded again.
IVexaModuleAPI* QXVExaAPIAdapter::getVExaModuleAPI() const {
  return FindHostInterface<IVexaModuleAPI>(kModuleName, kModuleInterface);
}

IVexaCommon* QXVExaAPIAdapter::getVexaCommon() const {
  IVexaModuleAPI* module = getVExaModuleAPI();
  return module ? module->GetVexaCommon() : nullptr;
}

IVexaCommonInterface* QXVExaAPIAdapter::getVexaCommonApi() const {
  IVexaModuleAPI* module = getVExaModuleAPI();
  return module ? module->GetVexaCommonApi(true) : nullptr;
}

void QXVExaAPIAdapter::openApp(const Text& appId, VExaRunningEnv env, const Text& webviewId, int32_t appLocation,
                               const QXVExaOpenParam* param, IVexaSink* sink) const {
  IVexaCommon* apps = getVexaCommon();
  if (!apps || webviewId.IsEmpty()) return;
  OpenAppParam open(appId, kOpenByHost, env);
  open.appLocation = appLocation;
  if (param) {
    open.openPurpose = param->openPurpose;
    open.routingUrl = param->routingUrl;
    open.targetURL = param->targetURL;
    open.type = param->type;
    open.unfurlingExt = param->unfurlingExt;
    AddExtras(*param, open);
  }
  apps->OpenApp(webviewId, open, sink);
}

void QXVExaAPIAdapter::openAppLauncher(const QXVExaOpenLauncherParam& param, VExaRunningEnv env, const Text& webviewId,
                                       IVexaSink* sink) const {
  IVexaCommon* apps = getVexaCommon();
  if (!apps || webviewId.IsEmpty()) return;
  // The values go in by position, so a change in the order of OpenLauncherParam's fields has to be
  // followed here.
  apps->OpenAppLauncher(
      webviewId, {env, param.purpose, param.isNeedNavigate, false, param.appID, param.inClientOauthUrl, param.channelId},
      sink);
}

void QXVExaAPIAdapter::refreshApp(int32_t type, const Text& webviewId) const {
  IVexaCommon* apps = getVexaCommon();
  if (apps && !webviewId.IsEmpty()) apps->RefreshApp(webviewId, type, {});
}

void QXVExaAPIAdapter::updateAppSink(IVexaSink* sink, const Text& webviewId) const {
  IVexaCommon* apps = getVexaCommon();
  // A null sink is passed on like any other, since that is how QXVExa::cleanUp takes its sink
  // back.
  if (apps && !webviewId.IsEmpty()) apps->UpdateAppSink(webviewId, sink);
}

Text QXVExaAPIAdapter::GetLauncherAppId(VExaRunningEnv env) const {
  IVexaCommon* apps = getVexaCommon();
  return apps ? apps->GetLauncherAppId(env) : Text();
}

bool QXVExaAPIAdapter::canLoadAppFromLocal(const Text& appId, VExaRunningEnv env) const {
  IVexaCommon* apps = getVexaCommon();
  return apps && !appId.IsEmpty() && apps->CanLoadAppFromLocal(appId, env);
}

void QXVExaAPIAdapter::removeVexaGlobalSink(IVexaServiceGlobalSink* sink) const {
  if (IVexaCommon* apps = getVexaCommon()) apps->RemoveVexaGlobalSink(sink);
}

// Describes each picked path by its name and size and passes the list on under the request's id.
// The path itself goes along as it was given, also when a slash at its end was dropped to find the
// name.
void QXVExaAPIAdapter::onFileSelected(const Text& requestId, const std::vector<Text>& paths) const {
  IVexaCommon* apps = getVexaCommon();
  if (!apps || requestId.IsEmpty()) return;
  std::vector<SelectedFileInfo> files;
  for (const Text& path : paths) {
    std::filesystem::path file(path.Str());
    // For "/a/b.key/" the file name is empty, and the parent path "/a/b.key" gives "b.key".
    if (!file.has_filename()) file = file.parent_path();  // a folder or a package may end in a slash
    // Still no name means a path such as "/" or an empty one. It is left out, so the list may be
    // shorter than the paths.
    if (!file.has_filename()) continue;
    std::error_code error;
    // With the error code a failure, such as a missing file, does not throw; the entry stays in
    // the list with size 0.
    const std::uintmax_t size = std::filesystem::file_size(file, error);
    files.push_back({path, file.filename().string(), error ? 0 : size});
  }
  // This goes out with an empty list too, so the module also hears of a request for which no path
  // was usable.
  apps->OnFileSelected(requestId, files);
}

// An empty app id or address is refused here without asking the module.
bool QXVExaAPIAdapter::isUrlAllowedWithoutOWASP(const Text& appId, const Text& url, VExaRunningEnv env) const {
  IVexaCommon* apps = getVexaCommon();
  return apps && !appId.IsEmpty() && !url.IsEmpty() && apps->IsUrlAllowedWithoutOWASP(appId, env, url);
}

bool QXVExaAPIAdapter::checkUrlByAllowedDomains(const Text& appId, const Text& url) const {
  IVexaCommon* apps = getVexaCommon();
  return apps && !appId.IsEmpty() && !url.IsEmpty() && apps->CheckUrlByAllowedDomains(appId, url);
}

}  // namespace quol_apps
