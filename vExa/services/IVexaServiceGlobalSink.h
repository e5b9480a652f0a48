// The client's part that opens an app before any web view shows it. The client implements it.
// Called on any thread, and taken back by the rules at the top of IVexaServiceUISink.h.
#pragma once

#include "platform/KorString.h"

namespace quol_apps {

class IVexaSink;
struct OpenAppResult;

class IVexaServiceGlobalSink {
 public:
  virtual ~IVexaServiceGlobalSink() = default;

  // The app's context has arrived. Naming a web view and a sink opens the app there.
  virtual void OnPreOpenAppResult(const Text& requestId, const OpenAppResult& result, Text& webviewId, IVexaSink*& sink) = 0;
};

}  // namespace quol_apps
