#include "vExa/meeting/VexaMeetingBridgeMgr.h"

#include <dlfcn.h>

#include <utility>

#include "platform/MessageQueue.h"
#include "platform/meeting/MeetingBridge.h"
#include "vExa/core/Log.h"
#include "vExa/meeting/MeetingBridgeSinks.h"

namespace quol_apps {
namespace {

// The bridge may call these once more while it is told to stop. So they outlive everything.
struct Sinks {
  VexaMeetingBridgeVexaSinkHandle app;
  VexaMeetingBridgeUISinkHandle ui;
  VexaMeetingBridgeIntepretationSinkHandle interpretation;
  VexaMeetingBridgeBOEventSinkHandle rooms;
};
Sinks& TheSinks() {
  static Sinks* sinks = new Sinks;
  return *sinks;
}

template <class Function>
void Resolve(void* library, const char* name, Function& function) {
  function = reinterpret_cast<Function>(dlsym(library, name));
}

}  // namespace

struct VexaMeetingBridgeMgr::Bridge {
  int (*init)(int, int) = nullptr;
  int (*term)(int, int) = nullptr;
  IMeeting* (*activeMeeting)() = nullptr;
  IBusinessHelper* (*businessHelper)() = nullptr;
  IMeeting* (*meetingByType)(uint32_t) = nullptr;
  IBridgeExport* exports = nullptr;
  IAppEventSource* appEvents = nullptr;
  IBOControlSource* roomEvents = nullptr;

  // Runs unlocked. Answers what is missing, or null; what was started is ended again then.
  const char* GetMeetingBridgeInstance();
  void Disconnect();
  void AddSinks();
  void RemoveSinks(const std::map<IKorConfUIAPI*, IBridgeInst*>& callerSinks);
  void RemoveSink(IKorConfUIAPI* sink, IBridgeInst* givenTo);
};

const char* VexaMeetingBridgeMgr::Bridge::GetMeetingBridgeInstance() {
  void* library = Kor::LoadQXMeetingBridgeModule();
  if (!library) return ", meeting bridge module load fail.";
  Resolve(library, "InitMeetingBridgeEx", init);
  Resolve(library, "TermMeetingBridgeEx", term);
  if (!init || !term) {
    Kor::UnLoadQXMeetingBridgeModule();
    return ", meeting bridge init or term api get fail.";
  }
  init(0, 1);
  exports =
      FindHostInterface<IBridgeExport>("com.quolus.module.qxmeeting.bridge", "QXMeetingBridgeExportInterface_Class_ID");
  if (!exports) {
    Disconnect();
    return ", meeting bridge get interface fail.";
  }
  appEvents = exports->AppEvents();
  roomEvents = appEvents ? appEvents->BreakoutEvents() : nullptr;
  Resolve(library, "GetActiveMeeting", activeMeeting);
  Resolve(library, "GetGlobalBusinessHelper", businessHelper);
  Resolve(library, "GetMeetingByConfInstType", meetingByType);
  if (exports->CurrentBridge() && appEvents && activeMeeting && businessHelper && meetingByType) return nullptr;
  Disconnect();
  return ", meeting bridge get instance fail.";
}

void VexaMeetingBridgeMgr::Bridge::Disconnect() {
  term(0, 1);
  Kor::UnLoadQXMeetingBridgeModule();
}

void VexaMeetingBridgeMgr::Bridge::AddSinks() {
  Sinks& sinks = TheSinks();
  sinks.rooms.Clear();
  IBridgeInst* inst = exports->CurrentBridge();
  if (!inst) return;
  appEvents->AddAppSink(&sinks.app, false);
  inst->AddMultiShareSink(&sinks.app, false);
  appEvents->AddConfFlowSink(&sinks.app);
  inst->AddConfUISink(&sinks.ui, false);
  inst->AddQAUISink(&sinks.ui, false);
  inst->AddInterpretationSink(&sinks.interpretation, false);
  if (roomEvents) roomEvents->AddBOControlSink(&sinks.rooms, true);
}

// The instance ends with its meeting, and so does what it was given. Another one may have its place by now.
void VexaMeetingBridgeMgr::Bridge::RemoveSink(IKorConfUIAPI* sink, IBridgeInst* givenTo) {
  if (exports->CurrentBridge() == givenTo) givenTo->RemoveConfUISink(sink);
}

// Once the meeting is over there is no bridge instance any more; whatever else is there lets go of the sinks all the same.
void VexaMeetingBridgeMgr::Bridge::RemoveSinks(const std::map<IKorConfUIAPI*, IBridgeInst*>& callerSinks) {
  Sinks& sinks = TheSinks();
  for (const auto& [sink, givenTo] : callerSinks) RemoveSink(sink, givenTo);
  appEvents->RemoveAppSink(&sinks.app);
  appEvents->RemoveConfFlowSink(&sinks.app);
  if (roomEvents) roomEvents->RemoveBOControlSink(&sinks.rooms);
  for (uint32_t room : {kConfInstGreenRoom, kConfInstNewBreakoutRoom})  // the meeting may end while I am there
    if (IBridgeInst* inst = exports->BridgeByType(room)) inst->RemoveMultiShareSink(&sinks.app);
  IBridgeInst* inst = exports->CurrentBridge();
  if (!inst) return;
  inst->RemoveMultiShareSink(&sinks.app);
  inst->RemoveConfUISink(&sinks.ui);
  inst->RemoveQAUISink(&sinks.ui);
  inst->RemoveInterpretationSink(&sinks.interpretation);
}

VexaMeetingBridgeMgr::VexaMeetingBridgeMgr() = default;

VexaMeetingBridgeMgr& VexaMeetingBridgeMgr::GetInstance() {
  static VexaMeetingBridgeMgr* instance = new VexaMeetingBridgeMgr;
  return *instance;
}

bool VexaMeetingBridgeMgr::LoadMeetingBridgeModule() {
  ModuleLock::Hold hold;
  if (mBridge || mLoading != Loading::No) {
    Log(kLogInfo, "LoadMeetingBridgeModule") << ", Meeting Bridge has already been loaded.";
    return false;
  }
  mLoading = Loading::Yes;
  if (mEnding) ModuleLock::WaitForOthers();  // who still asks the last meeting's
  auto bridge = std::make_shared<Bridge>();
  const char* missing;
  {
    const std::shared_ptr<Bridge> before = std::exchange(mEnding, nullptr);  // its end must not come after this start
    ModuleLock::Release away;
    if (before) before->Disconnect();
    missing = bridge->GetMeetingBridgeInstance();
  }
  if (!missing) {
    mBridge = bridge;  // before the first event, which asks about the meeting
    ModuleLock::Release away;
    bridge->AddSinks();
  }
  const bool isInVain = std::exchange(mLoading, Loading::No) == Loading::InVain;
  if (missing) {
    Log(kLogInfo, "GetMeetingBridgeInstance") << missing;
    Log(kLogInfo, "LoadMeetingBridgeModule") << ", Get Meeting Bridge Instance failed.";
    return false;
  }
  Log(kLogInfo, "LoadMeetingBridgeModule") << ", Add VexasEventHandler success.";
  if (isInVain) UnloadMeetingBridgeModule();
  return !isInVain;
}

bool VexaMeetingBridgeMgr::UnloadMeetingBridgeModule() {
  ModuleLock::Hold hold;
  if (mLoading != Loading::No) {
    mLoading = Loading::InVain;  // whoever loads it ends it, too
    return true;
  }
  const std::shared_ptr<Bridge> bridge = std::exchange(mBridge, nullptr);
  if (!bridge) {
    if (mEnding) return true;
    ModuleLock::Release away;
    Kor::UnLoadQXMeetingBridgeModule();
    return true;
  }
  mEnding = bridge;
  const auto callerSinks = mCallerSinks;
  {
    ModuleLock::Release away;
    bridge->RemoveSinks(callerSinks);
  }
  for (const auto& [sink, givenTo] : callerSinks) mCallerSinks.erase(sink);
  ModuleLock::OnceAllHaveLeft([this, bridge] {
    if (mEnding != bridge) return;  // the next meeting has ended it
    mEnding = nullptr;
    ModuleLock::Release away;
    bridge->Disconnect();
  });
  return true;
}

HostPtr<IBridgeInst> VexaMeetingBridgeMgr::GetBridgeInst(uint32_t instType) const {
  HostPtr<IBridgeExport> exports = mBridge ? mBridge->exports : nullptr;
  return instType ? exports.Call(&IBridgeExport::BridgeByType, instType) : exports.Call(&IBridgeExport::CurrentBridge);
}

void VexaMeetingBridgeMgr::AddMeetingBridgeEventSink(IKorConfUIAPI* sink) {
  ModuleLock::Hold hold;
  const std::shared_ptr<Bridge> bridge = mBridge;
  HostPtr inst = GetBridgeInst(0);
  if (!sink || !inst || mBridge != bridge || !mCallerSinks.emplace(sink, inst.Get()).second) return;
  inst.Call(&IBridgeInst::AddConfUISink, sink, false);
  if (mBridge == bridge) return;
  ModuleLock::Release away;
  bridge->RemoveSink(sink, inst.Get());  // an unload may have come too early for it
}

// A sink stays listed until the bridge has let go of it, so that no removal returns while another is still under way.
void VexaMeetingBridgeMgr::RemoveMeetingBridgeEventSink(IKorConfUIAPI* sink) {
  ModuleLock::Hold hold;
  const auto given = mCallerSinks.find(sink);
  if (given == mCallerSinks.end()) return;
  {
    const std::shared_ptr<Bridge> bridge = mBridge ? mBridge : mEnding;
    IBridgeInst* const givenTo = given->second;
    ModuleLock::Release away;
    if (bridge) bridge->RemoveSink(sink, givenTo);
  }
  mCallerSinks.erase(sink);
}

void VexaMeetingBridgeMgr::AddMultiConfInsSinkHandler(uint32_t instType) {
  ModuleLock::Hold hold;
  HostPtr inst = GetBridgeInst(instType);
  if (!inst) return;
  Log(kLogInfo, "AddMultiConfInsSinkHandler") << ", Add VexasEventHandler success: " << instType;
  inst.Call(&IBridgeInst::AddMultiShareSink, &TheSinks().app, false);
}

void VexaMeetingBridgeMgr::RemoveMultiConfInsSinkHandler(uint32_t instType) {
  ModuleLock::Hold hold;
  HostPtr inst = GetBridgeInst(instType);
  if (!inst) return;
  Log(kLogInfo, "RemoveMultiConfInsSinkHandler") << ", remove VexasEventHandler: " << instType;
  inst.Call(&IBridgeInst::RemoveMultiShareSink, &TheSinks().app);
}

// Another thread may unload the bridge meanwhile, but waits with its end until this one has left the module.
template <class Function, class... Arguments>
auto VexaMeetingBridgeMgr::Ask(Function Bridge::*function, Arguments... arguments) const {
  ModuleLock::Hold hold;
  const std::shared_ptr<Bridge> bridge = mBridge;
  ModuleLock::Release away;
  return bridge ? ((*bridge).*function)(arguments...) : nullptr;
}

HostPtr<IMeeting> VexaMeetingBridgeMgr::GetActiveMeeting() const { return Ask(&Bridge::activeMeeting); }

HostPtr<IMeeting> VexaMeetingBridgeMgr::GetMeetingByConfInstType(uint32_t instType) const {
  return Ask(&Bridge::meetingByType, instType);
}

HostPtr<IBusinessHelper> VexaMeetingBridgeMgr::GetGlobalBusinessHelper() const { return Ask(&Bridge::businessHelper); }

}  // namespace quol_apps
