// Shared by the .cpp files of the in-process meeting.
#pragma once

#include <algorithm>
#include <map>
#include <memory>
#include <mutex>

#include "platform/Control.h"
#include "platform/meeting/Meeting.h"

namespace platform::meeting {

Locked<MeetingState>& State();
bool IsMissing(MeetingObject object);
bool IsRefused(uint32_t id = 0);

template <class Interface>
Interface* Given(MeetingObject object, Interface* target) {
  return IsMissing(object) ? nullptr : target;
}

// The object that answers for one room, under every interface of it.
IConfInst* InstOf(MeetingPlace place);
IConfUserList* UsersOf(MeetingPlace place);
IMeeting* MeetingOf(MeetingPlace place);

IKorConfMgrAPI* Manager();
IQxConfUniversalUi* UniversalUi();
IBusinessHelper* BusinessHelper();
IBridgeExport* BridgeExport();

uint32_t InstTypeOf(MeetingPlace place);
int PersonOfUser(uint32_t userId);  // 0: nobody

// The sinks of one kind. A sink is called under the lock under which it is removed: removed means called no more.
inline std::recursive_mutex& DeliveryLock() {
  static std::recursive_mutex mutex;
  return mutex;
}

template <class Sink>
class Sinks {
 public:
  void Add(Sink* sink) {
    std::lock_guard hold(DeliveryLock());
    if (std::ranges::find(mSinks, sink) == mSinks.end()) mSinks.push_back(sink);
  }
  void Remove(Sink* sink) {
    std::lock_guard hold(DeliveryLock());
    std::erase(mSinks, sink);
  }
  void Call(const std::function<void(Sink&)>& event) {
    std::lock_guard hold(DeliveryLock());
    for (Sink* sink : std::vector<Sink*>(mSinks))
      if (std::ranges::find(mSinks, sink) != mSinks.end()) event(*sink);
  }

 private:
  std::vector<Sink*> mSinks;
};

struct BridgeSinks {
  Sinks<qx::new_bo::IBOControlSink> rooms;
  Sinks<QX_MEETING_BRIDGE::IVexasEventSink> app;
  Sinks<QX_MEETING_BRIDGE::IQXBConfFlowEventSink> flow;
};
BridgeSinks& TheSinks();

// The bridge's objects of the meeting and of the rooms beside it. They end with the meeting, and take their sinks along.
class BridgeInst final : public IBridgeInst {
 public:
  using ShareSink = QX_MEETING_BRIDGE::IQXBMultiShareEventSink;
  void AddConfUISink(IKorConfUIAPI* sink, bool) override { ui.Add(sink); }
  void RemoveConfUISink(IKorConfUIAPI* sink) override { ui.Remove(sink); }
  void AddInterpretationSink(IKorInterpretationSink* sink, bool) override { interpretation.Add(sink); }
  void RemoveInterpretationSink(IKorInterpretationSink* sink) override { interpretation.Remove(sink); }
  void AddMultiShareSink(ShareSink* sink, bool) override { share.Add(sink); }
  void RemoveMultiShareSink(ShareSink* sink) override { share.Remove(sink); }
  void AddQAUISink(IQuolQAUI* sink, bool) override { qa.Add(sink); }
  void RemoveQAUISink(IQuolQAUI* sink) override { qa.Remove(sink); }

  Sinks<IKorConfUIAPI> ui;
  Sinks<IQuolQAUI> qa;
  Sinks<IKorInterpretationSink> interpretation;
  Sinks<ShareSink> share;
};
using Bridges = std::map<MeetingPlace, std::shared_ptr<BridgeInst>>;
Locked<Bridges>& TheBridges();
inline std::shared_ptr<BridgeInst> BridgeOf(MeetingPlace place) {
  const auto bridges = TheBridges().Lock();
  const auto found = bridges->find(place);
  return found == bridges->end() ? nullptr : found->second;
}

}  // namespace platform::meeting
