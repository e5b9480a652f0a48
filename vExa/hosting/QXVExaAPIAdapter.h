// How the client's user interface reaches the module. Without the module, or with an empty id, nothing happens and the
// answer is empty. Objective-C++; used on the main thread.
#pragma once

#include <cstdint>

#include "vExa/hosting/QXVExaValues.h"

namespace quol_apps {
class IVexaCommon;
class IVexaCommonInterface;
class IVexaModuleAPI;
class IVexaService;
class IVexaServiceGlobalSink;
class IVexaSink;
}  // namespace quol_apps

@interface QXVExaAPIAdapter : NSObject {
 @private
  quol_apps::IVexaModuleAPI* mModule;
  BOOL mIsModuleGiven;
  quol_apps::IVexaCommon* mFoundFacade;  // lives as long as the process, also when its module has ended
}
// The one that was last found, or the one that the client has set, which is used until the client takes it away.
@property(nonatomic, assign) quol_apps::IVexaModuleAPI* vexaModuleAPI;

+ (QXVExaAPIAdapter*)sharedInstance;

- (quol_apps::IVexaModuleAPI*)getVExaModuleAPI;
- (quol_apps::IVexaCommon*)getVexaCommon;
- (quol_apps::IVexaCommonInterface*)getVexaCommonApi;
- (quol_apps::IVexaService*)getVexaService:(int32_t)type;  // always null: the services are asked of the module

// Results come to the sink. Without `param` the app opens as it is.
- (void)openAppWithAppId:(NSString*)appId
              runningEnv:(int32_t)env
               webViewID:(NSString*)webviewId
             appLocation:(int32_t)appLocation
             extraParams:(QXVExaOpenParam*)param
                    sink:(quol_apps::IVexaSink*)sink;
- (void)openAppLauncher:(QXVExaOpenLauncherParam*)param
             runningEnv:(int32_t)env
              webViewID:(NSString*)webviewId
                   sink:(quol_apps::IVexaSink*)sink;
- (void)refreshApp:(int32_t)type webViewID:(NSString*)webviewId;
// Null takes the sink back, even after the module's end.
- (void)updateAppSink:(quol_apps::IVexaSink*)sink webViewID:(NSString*)webviewId;

- (NSString*)GetLauncherAppId:(int32_t)env;
- (BOOL)canLoadAppFromLocal:(NSString*)appId runningEnv:(int32_t)env;
- (void)removeVexaGlobalSink:(quol_apps::IVexaServiceGlobalSink*)sink;
- (void)onFileSelected:(NSString*)requestId FilePath:(NSArray*)paths;
- (BOOL)isUrlAllowedWithoutOWASP:(NSString*)appId URL:(NSString*)url runningEnv:(int32_t)env;
- (BOOL)checkUrlByAllowedDomains:(NSString*)appId srcUrl:(NSString*)url;
@end
