#include "vExa/hosting/QXVExaAPIAdapter.h"

#include <filesystem>
#include <vector>

#include "platform/Convert.h"
#include "platform/MessageQueue.h"
#include "platform/Objects.h"
#include "vExa/core/CoreRecords.h"
#include "vExa/core/IVexaModuleAPI.h"
#include "vExa/core/Log.h"
#include "vExa/hosting/IVexaCommon.h"
#include "vExa/hosting/OpenParams.h"

using namespace quol_apps;
using platform::ToText;

namespace {

void AddExtras(QXVExaOpenParam* from, OpenAppParam& to) {
  const auto addUnlessEmpty = [&to](OpenExtra key, const Text& text) {
    if (!text.IsEmpty()) to.SetExtra(key, text);
  };
  to.SetExtra(OpenExtra::MeetingNumber, ToText([from meetingNumber]));
  to.SetExtra(OpenExtra::SessionId, ToText([from sessionId]));
  to.SetExtra(OpenExtra::MessageId, ToText([from messageId]));
  to.SetExtra(OpenExtra::ThreadId, ToText([from threadId]));
  to.SetExtra(OpenExtra::ActionId, ToText([from actionId]));
  to.SetExtra(OpenExtra::AllowedDomainList, ToText([from allowedDomainListStr]));
  to.SetExtra(OpenExtra::HashRoute, ToText([from appResourceHashRoute]));
  to.SetExtra(OpenExtra::IsE2EChat, Kor::BoolToString([from isE2EChat]));
  to.SetExtra(OpenExtra::IsCheckWuxState, Kor::BoolToString([from isCheckWuxState]));
  to.SetExtra(OpenExtra::IsInternalApp, Kor::BoolToString([from isInternalApp]));
  if ([from featureOptions] >= 0) to.SetExtra(OpenExtra::FeatureOptions, Kor::Int64ToString([from featureOptions]));
  addUnlessEmpty(OpenExtra::OpenSrc, ToText([from openSrc]));
  addUnlessEmpty(OpenExtra::HoverLink, ToText([from hoverLink]));
  addUnlessEmpty(OpenExtra::SmsSessionInfo, ToText([from smsSessionInfo]));
  addUnlessEmpty(OpenExtra::CcQueueId, ToText([from ccQueueId]));
  addUnlessEmpty(OpenExtra::MeetingUserNodeId, ToText([from meetingUserNodeID]));
  addUnlessEmpty(OpenExtra::ChatCustomPayload, ToText([from chatCustomPayload]));
}

// Not Foundation's lastPathComponent, which also cuts at a backslash: here that is part of a name.
Text NameOfFile(const Text& path) {
  const std::filesystem::path file = path.Str();
  return Text((file.has_filename() ? file : file.parent_path()).filename().string());
}

// Foundation's file manager spells a path in the locale's encoding; the module will open it in UTF-8.
uint64_t SizeOfFile(const Text& path) {
  std::error_code error;
  const std::uintmax_t size = std::filesystem::file_size(path.Str(), error);
  return error ? 0 : size;
}

}  // namespace

@implementation QXVExaAPIAdapter

+ (QXVExaAPIAdapter*)sharedInstance {
  static QXVExaAPIAdapter* const adapter = [QXVExaAPIAdapter new];
  return adapter;
}

- (IVexaModuleAPI*)vexaModuleAPI {
  return mModule;
}

- (void)setVexaModuleAPI:(IVexaModuleAPI*)module {
  mModule = module;
  mIsModuleGiven = module != nullptr;
}

// Looked up each time: TermModule deletes the module, and a view may outlive it.
- (IVexaModuleAPI*)getVExaModuleAPI {
  if (!mIsModuleGiven) mModule = FindHostInterface<IVexaModuleAPI>(kModuleName, kModuleInterface);
  return mModule;
}

- (IVexaCommon*)getVexaCommon {
  IVexaModuleAPI* api = [self getVExaModuleAPI];
  IVexaCommon* facade = api ? api->GetVexaCommon() : nullptr;
  if (facade && !mIsModuleGiven) mFoundFacade = facade;
  return facade;
}

- (IVexaCommonInterface*)getVexaCommonApi {
  IVexaModuleAPI* api = [self getVExaModuleAPI];
  return api ? api->GetVexaCommonApi(true) : nullptr;
}

- (IVexaService*)getVexaService:(int32_t)type {
  return nullptr;
}

// The facade for a call about `subject`: a web view, an app or a request. Null when the call is dropped.
- (IVexaCommon*)facadeFor:(NSString*)subject call:(SEL)call {
  const bool isNamed = !ToText(subject).IsEmpty();
  IVexaCommon* facade = isNamed ? [self getVexaCommon] : nullptr;
  if (!facade) Log(kLogInfo, sel_getName(call)) << (isNamed ? " dropped, no facade" : " dropped, no id");
  return facade;
}

- (void)openAppWithAppId:(NSString*)appId
              runningEnv:(int32_t)env
               webViewID:(NSString*)webviewId
             appLocation:(int32_t)appLocation
             extraParams:(QXVExaOpenParam*)param
                    sink:(IVexaSink*)sink {
  IVexaCommon* facade = [self facadeFor:webviewId call:_cmd];
  if (!facade) return;
  OpenAppParam open(ToText(appId), kOpenByHost, env);
  open.appLocation = appLocation;
  if (param) {
    open.openPurpose = [param openPurpose];
    open.routingUrl = ToText([param routingUrl]);
    open.targetURL = ToText([param targetURL]);
    open.type = ToText([param type]);
    open.unfurlingExt = ToText([param unfurlingExt]);
    AddExtras(param, open);
  }
  facade->OpenApp(ToText(webviewId), open, sink);
}

- (void)openAppLauncher:(QXVExaOpenLauncherParam*)param
             runningEnv:(int32_t)env
              webViewID:(NSString*)webviewId
                   sink:(IVexaSink*)sink {
  IVexaCommon* facade = [self facadeFor:webviewId call:_cmd];
  if (!facade) return;
  OpenLauncherParam open;
  open.runningEnv = env;
  open.purpose = [param purpose];
  open.isNeedNavigate = [param isNeedNavigate];
  open.appId = ToText([param appID]);
  open.inClientOauthUrl = ToText([param inClientOauthUrl]);
  open.channelId = ToText([param channelId]);
  facade->OpenAppLauncher(ToText(webviewId), open, sink);
}

- (void)refreshApp:(int32_t)type webViewID:(NSString*)webviewId {
  if (IVexaCommon* facade = [self facadeFor:webviewId call:_cmd]) facade->RefreshApp(ToText(webviewId), type, {});
}

- (void)updateAppSink:(IVexaSink*)sink webViewID:(NSString*)webviewId {
  const Text view = ToText(webviewId);
  if (view.IsEmpty()) return;
  IVexaCommon* facade = [self getVexaCommon];
  // The facade of a module that has ended still has the sink, which is about to be deleted.
  if (!facade && !sink) facade = mFoundFacade;
  if (facade) facade->UpdateAppSink(view, sink);
}

- (NSString*)GetLauncherAppId:(int32_t)env {
  IVexaCommon* facade = [self getVexaCommon];
  return platform::ToString(facade ? facade->GetLauncherAppId(env) : Text());
}

- (BOOL)canLoadAppFromLocal:(NSString*)appId runningEnv:(int32_t)env {
  IVexaCommon* facade = [self facadeFor:appId call:_cmd];
  return facade && facade->CanLoadAppFromLocal(ToText(appId), env);
}

- (void)removeVexaGlobalSink:(IVexaServiceGlobalSink*)sink {
  IVexaCommon* facade = [self getVexaCommon];
  if (!facade) facade = mFoundFacade;
  if (facade) facade->RemoveVexaGlobalSink(sink);
}

- (void)onFileSelected:(NSString*)requestId FilePath:(NSArray*)paths {
  IVexaCommon* facade = [self facadeFor:requestId call:_cmd];
  if (!facade) return;
  std::vector<SelectedFileInfo> files;
  for (NSUInteger i = 0; i < [paths count]; ++i) {
    const Text path = ToText([paths objectAtIndex:i]);
    const Text name = NameOfFile(path);
    if (name.IsEmpty()) {
      Log(kLogInfo, "onFileSelected") << " skipped, no path, index:" << i;
      continue;
    }
    files.push_back({path, name, SizeOfFile(path)});
  }
  facade->OnFileSelected(ToText(requestId), files);
}

- (BOOL)isUrlAllowedWithoutOWASP:(NSString*)appId URL:(NSString*)url runningEnv:(int32_t)env {
  IVexaCommon* facade = [self facadeFor:appId call:_cmd];
  const Text address = ToText(url);
  return facade && !address.IsEmpty() && facade->IsUrlAllowedWithoutOWASP(ToText(appId), env, address);
}

- (BOOL)checkUrlByAllowedDomains:(NSString*)appId srcUrl:(NSString*)url {
  IVexaCommon* facade = [self facadeFor:appId call:_cmd];
  const Text address = ToText(url);
  return facade && !address.IsEmpty() && facade->CheckUrlByAllowedDomains(ToText(appId), address);
}

@end
