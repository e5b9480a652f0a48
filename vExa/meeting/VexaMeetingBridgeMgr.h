// Loads the host's meeting bridge, through which the meeting publishes its events, and registers the module's sinks with it.
#pragma once

#include <cstdint>
#include <map>
#include <memory>

#include "vExa/core/ModuleLock.h"

struct IBridgeInst;
struct IBusinessHelper;
struct IKorConfUIAPI;
struct IMeeting;

namespace quol_apps {

class VexaMeetingBridgeMgr {
 public:
  static VexaMeetingBridgeMgr& GetInstance();

  bool LoadMeetingBridgeModule();
  // Takes the sinks off at once, and ends the bridge when the other threads that are in the module have left it.
  bool UnloadMeetingBridgeModule();

  // The host's own sinks, beside the module's.
  void AddMeetingBridgeEventSink(IKorConfUIAPI* sink);
  void RemoveMeetingBridgeEventSink(IKorConfUIAPI* sink);

  // The events of sharing come from the conference instance that I am in.
  void AddMultiConfInsSinkHandler(uint32_t instType);
  void RemoveMultiConfInsSinkHandler(uint32_t instType);

  // Null until the bridge is loaded, and again once it is unloaded.
  HostPtr<IMeeting> GetActiveMeeting() const;
  HostPtr<IMeeting> GetMeetingByConfInstType(uint32_t instType) const;
  HostPtr<IBusinessHelper> GetGlobalBusinessHelper() const;

 private:
  VexaMeetingBridgeMgr();

  struct Bridge;
  HostPtr<IBridgeInst> GetBridgeInst(uint32_t instType) const;  // 0: of the current meeting
  template <class Function, class... Arguments>
  auto Ask(Function Bridge::*function, Arguments... arguments) const;

  enum class Loading { No, Yes, InVain };  // in vain: the meeting has ended meanwhile
  Loading mLoading = Loading::No;
  std::shared_ptr<Bridge> mBridge;                      // the meeting's, or null
  std::shared_ptr<Bridge> mEnding;                      // the last meeting's, while other threads may still be asking it
  std::map<IKorConfUIAPI*, IBridgeInst*> mCallerSinks;  // each with the instance that it was given to
};

}  // namespace quol_apps
