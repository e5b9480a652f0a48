// Stand-ins of the interfaces that the client implements for the module.
#pragma once

#include <memory>

#include "host/StandIn.h"
#include "vExa/hosting/IVexaSink.h"
#include "vExa/services/IVexaServiceUISink.h"

namespace host {

using ServiceUISink = StandIn<quol_apps::IVexaServiceUISink>;
std::shared_ptr<ServiceUISink> MakeServiceUISink();

using AppSink = StandIn<quol_apps::IVexaSink>;
std::shared_ptr<AppSink> MakeAppSink();

}  // namespace host
