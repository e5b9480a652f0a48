#include "host/AppTab.h"

#include "platform/Objects.h"
#include "vExa/hosting/QXVExa.h"

@interface AppTabDelegate : NSObject <QXVExaDelegate> {
 @private
  host::AppTab::Listener* mListener;
}
- (id)initWithListener:(host::AppTab::Listener*)listener;
@end

@implementation AppTabDelegate

- (id)initWithListener:(host::AppTab::Listener*)listener {
  if ((self = [super init])) mListener = listener;
  return self;
}

- (void)onAppOpen:(QXVExaOpenAppResult*)result {
  mListener->OnAppOpen(platform::ToText([result appID]), [result bSuccess]);
}

@end

namespace host {

using platform::AutoreleasePool;  // GTK's loop has none

struct AppTab::View {
  platform::Strong<QXVExa*> app;
};

AppTab::AppTab(const Text& appId, int32_t env, Listener& listener) : mView(std::make_unique<View>()) {
  const AutoreleasePool pool;
  QXVExaConfiguration* configuration = [[NSClassFromString(@"QXVExaConfiguration") new] autorelease];
  [configuration setAppId:platform::ToString(appId)];
  [configuration setAppRunningEnv:env];
  QXVExa* app = [NSClassFromString(@"QXVExa") alloc];
  mView->app = platform::Strong<QXVExa*>::Adopt([app initWithConfiguration:configuration]);
  [mView->app.Get() configDelegate:[[[AppTabDelegate alloc] initWithListener:&listener] autorelease]];
  [mView->app.Get() createTolvaWebView:NO];
}

AppTab::~AppTab() { [mView->app.Get() cleanUp]; }

void AppTab::Open(int32_t purpose) {
  const AutoreleasePool pool;
  QXVExaOpenParam* param = [[NSClassFromString(@"QXVExaOpenParam") new] autorelease];
  [param setOpenPurpose:purpose];
  [mView->app.Get() openApp:param];
}

Text AppTab::WebviewId() const {
  const AutoreleasePool pool;
  return platform::ToText([mView->app.Get() webViewId]);
}

}  // namespace host
