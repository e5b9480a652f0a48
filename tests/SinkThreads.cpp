// The client takes back, and deletes, what it gave to the module, while the module is at work with it.
#include <gmock/gmock.h>

#include <atomic>
#include <barrier>
#include <chrono>
#include <future>
#include <thread>

#include "tests/support/PageTest.h"
#include "vExa/meeting/ILvsxService.h"
#include "vExa/meeting/ILvsxUISink.h"
#include "vExa/meeting/LvsxRecordBook.h"
#include "vExa/meeting/VexaConfAppDelegate.h"
#include "vExa/meeting/VexaMeetingBridgeMgr.h"

namespace {

using namespace quol_apps;
using namespace std::chrono_literals;
using platform::Meeting;
using UI = IVexaServiceUISink;

// The module logs this when it stops waiting for a call. Tests look for it to tell a removal that
// waited to the end from one that ran out of time.
constexpr const char* kGaveUp = "a sink that was taken back is still in a call";

// A call of the module that lasts long enough for a removal to meet it.
class SlowCall {
 public:
  void Run() {
    // Only the first call is slow; later ones return at once and cannot disturb the measurement.
    if (mHasBegun.exchange(true)) return;
    mHasBegun.notify_all();
    // The removal has to begin within this span. If it does not wait, it returns while mIsOver is
    // still false.
    std::this_thread::sleep_for(100ms);
    mIsOver = true;
  }
  // Does the call, which `cause` brings about on another thread, end before `remove` returns?
  bool IsAwaited(const std::function<void()>& cause, const std::function<void()>& remove) {
    // The jthread joins when it goes out of scope, which is after mIsOver was read for the result,
    // so the join cannot make a removal look as if it had waited.
    const std::jthread other(cause);
    // Returns at once if the call has begun already. `cause`, or something before it, has to lead
    // to Run, or this waits for good.
    mHasBegun.wait(false);
    remove();
    return mIsOver;
  }

 private:
  std::atomic<bool> mHasBegun = false, mIsOver = false;
};

struct BridgeListener : IKorConfUIAPI {
  void OnConfEvent(uint32_t, uint64_t) override { hear(); }
  // Has to be set before an event arrives, since calling an empty std::function throws.
  std::function<void()> hear;
};

struct SinkThreads : tests::MeetingPageTest {
  std::shared_ptr<host::ServiceUISink> NewWindow() {
    auto window = host::MakeServiceUISink();
    // The service gets the bare pointer, so the caller has to keep the returned window until it is
    // removed.
    host.service().SetVexaUISink(window.get());
    return window;
  }
  // Has the calling thread call the window's GetMeetingViewStates.
  void AskWindow() {
    std::set<int32_t> states;
    host.service().GetMeetingViewStates(states);
  }
  void RaiseBridgeEvent() {
    Meeting::RaiseUI([](IKorConfUIAPI& sink) { sink.OnConfEvent(500, 0); });
    host.Run();
  }
};

TEST_F(SinkThreads, EveryRemovalOfAWindowWaitsForItsCall) {
  // Taking the window away, putting another in its place and signing off all end its use, and
  // after each the client may delete it.
  const std::function<void()> removals[] = {[&] { host.service().RemoveVexaUISink(); },
                                            [&] { host.service().SetVexaUISink(host.ui.get()); },
                                            [&] { host.service().SignOff(); }};
  for (const auto& remove : removals) {
    SlowCall call;
    const auto window = NewWindow();
    window->On(&UI::GetMeetingViewStates, [&](std::set<int32_t>&) { call.Run(); });
    EXPECT_TRUE(call.IsAwaited([&] { AskWindow(); }, remove)) << &remove - removals;
  }
}

TEST_F(SinkThreads, AWindowThatRemovedItselfIsStillWaitedForByOthers) {
  SlowCall call;
  const auto window = NewWindow();
  window->On(&UI::GetMeetingViewStates, [&](std::set<int32_t>&) {
    // Called from within the window's own call, this cannot wait for that call to end and has to
    // return. The call then goes on for another 100 ms.
    host.service().RemoveVexaUISink();
    call.Run();
  });
  // The window is no longer registered by now, but its call still runs, so a removal from another
  // thread has to wait all the same.
  EXPECT_TRUE(call.IsAwaited([&] { AskWindow(); }, [&] { host.service().RemoveVexaUISink(); }));
  EXPECT_FALSE(host.Logged(kGaveUp));
}

// The release waits for the sink, for the bridge's users and for the service's own.
TEST_F(SinkThreads, AWindowThatWaitsForTheRemoverHoldsItOnce) {
  std::chrono::steady_clock::duration held{};
  host.ui->On(&UI::GetMeetingViewStates, [&](std::set<int32_t>&) {
    const auto start = std::chrono::steady_clock::now();
    // A circle: the call waits for this thread, and the release on it waits for the call. It is
    // broken when the module gives up after two seconds.
    std::jthread([&] { host.module().ReleaseConfService(); }).join();
    held = std::chrono::steady_clock::now() - start;
  });
  AskWindow();
  EXPECT_GE(held, 2s);
  // Three waits stand in the way, but they share one time limit; two limits in a row would already
  // take 4 seconds.
  EXPECT_LT(held, 4s);
  EXPECT_TRUE(host.Logged(kGaveUp));
}

TEST_F(SinkThreads, ACallThatWasGivenUpOnHoldsNoLaterRemoval) {
  // Runs on a thread of its own, because a removal on the thread of the call does not wait for it.
  const auto timeRemoval = [&] {
    const auto start = std::chrono::steady_clock::now();
    std::jthread([&] { host.service().RemoveVexaUISink(); }).join();
    return std::chrono::steady_clock::now() - start;
  };
  host.ui->On(&UI::GetMeetingViewStates, [&](std::set<int32_t>&) {
    EXPECT_GE(timeRemoval(), 2s);
    // The call is the same one that was given up on a moment ago, so it is not waited for again.
    EXPECT_LT(timeRemoval(), 2s);
  });
  AskWindow();
  EXPECT_TRUE(host.Logged(kGaveUp));
}

TEST_F(SinkThreads, TheRemovalOfAnApiHandlerWaitsForItsCall) {
  struct Handler : IVexaJSHandler, SlowCall {
    void OnCallJsSdkApi(const Text&, const JsApiCallInfo&) override { Run(); }
  } handler;
  host.registry().RegisterJSApiHandler("mail", "read", &handler);
  // Starts the call, which is why the cause given to IsAwaited below is empty.
  page.Call("read", Json::objectValue, "mail");
  EXPECT_TRUE(handler.IsAwaited([] {}, [&] { host.registry().UnRegisterJSApiHandler(&handler); }));
}

TEST_F(SinkThreads, ADelegateIsCalledUnlockedAndItsRemovalWaits) {
  struct Delegate : VexaConfAppDelegate, SlowCall {
    uint32_t GetLvsxPermissionMode() override {
      wasLocked = ModuleLock::IsHeld();
      Run();
      return 0;
    }
    // Starts as true, so the test also fails if the delegate is not asked at all.
    bool wasLocked = true;
  } meeting;
  host.module().SetConfAppDelegate(&meeting);
  EXPECT_TRUE(meeting.IsAwaited([&] { host.service().GetLvsxService()->GetLvsxMode(); },
                                [&] { host.module().SetConfAppDelegate(nullptr); }));
  EXPECT_FALSE(meeting.wasLocked);
}

TEST_F(SinkThreads, TheBridgeEndsWhenNobodyAsksItAnyMore) {
  SlowCall call;
  int users = 0;
  host.ui->On(&UI::GetMeetingViewStates, [&](std::set<int32_t>&) {
    call.Run();
    // Read at the end of the slow call, with the release already waiting: the bridge must still
    // count its user. It drops to 0 when the release is through.
    users = Meeting::BridgeUsers();
  });
  EXPECT_TRUE(call.IsAwaited([&] { AskWindow(); }, [&] { host.module().ReleaseConfService(); }));
  EXPECT_EQ(users, 1);
  EXPECT_EQ(Meeting::BridgeUsers(), 0);
}

TEST_F(SinkThreads, TheRemovalOfABridgeSinkDoesNotOvertakeTheUnload) {
  SlowCall call;
  BridgeListener listener;
  listener.hear = [&] { call.Run(); };
  VexaMeetingBridgeMgr& bridge = VexaMeetingBridgeMgr::GetInstance();
  bridge.AddMeetingBridgeEventSink(&listener);
  // Declared after `call` and `listener`, so it is joined before they are destroyed, and outside
  // `remove`, so that the join does not count as waiting by the removal.
  std::jthread unload;
  const auto remove = [&] {
    // The loop goes on until the unload has taken the meeting away. The removal then finds no
    // active meeting, but the listener is still in a call and has to be waited for.
    unload = std::jthread([&] { bridge.UnloadMeetingBridgeModule(); });
    while (bridge.GetActiveMeeting()) std::this_thread::yield();
    bridge.RemoveMeetingBridgeEventSink(&listener);
  };
  EXPECT_TRUE(call.IsAwaited([&] { RaiseBridgeEvent(); }, remove));
}

TEST_F(SinkThreads, TwoThatAskAtOnceGetOneService) {
  for (int round = 0; round < 200; ++round) {
    // Each round starts without a service, so both threads may come to create it.
    host.module().ReleaseConfService();
    std::barrier together(2);
    const auto ask = [&] {
      together.arrive_and_wait();
      return host.module().GetConfService(true);
    };
    // The launch policy matters: a deferred task would start only at get(), and ask() on this
    // thread would wait at the barrier for good.
    std::future<IVexaService*> theirs = std::async(std::launch::async, ask);
    IVexaService* const mine = ask();
    ASSERT_EQ(mine, theirs.get()) << round;
  }
}

using SinksThatLeave = SinkThreads;

// The window is deleted in its first answer. The page must not be told what the silence after it seems to say.
TEST_F(SinksThatLeave, FailTheCallThatNeedsMoreOfThem) {
  const std::string ada = Meeting::ParticipantUUID(Meeting::AddPerson("Ada")).Str();
  // Each case names the first question that the API puts to the window, which is where the window
  // will vanish.
  const struct {
    const char* api;
    std::string args;
    bool (UI::*first)();
  } cases[] = {{"getGalleryPage", "{}", &UI::IsInGalleryView},
               {"setGalleryPage", R"({"page": 0})", &UI::IsInGalleryView},
               {"getGalleryOrderList", "{}", &UI::IsGalleryOrderAvailable},
               {"addParticipantPins", R"({"participantUUIDs": [")" + ada + R"("]})", &UI::HasPinnedParticipants}};
  for (const auto& [api, args, first] : cases) {
    auto window = NewWindow();
    window->On(first, [&] {
      host.service().RemoveVexaUISink();
      window.reset();
      // Answering true makes the API go on to its next question, for which there is no window any
      // more. It has to end in error 10001 and not in a result made up from defaults.
      return true;
    });
    EXPECT_EQ(Try(api, args), "10001") << api;
    // Shows that the handler ran, as nothing else lets go of the window.
    ASSERT_FALSE(window) << api;
  }
}

TEST_F(SinksThatLeave, LeaveABodyWithTheModulesOwnDelegate) {
  auto delegate = std::make_unique<VexaConfAppDelegate>();
  host.module().SetConfAppDelegate(delegate.get());
  // The delegate goes away in the middle of the API call. The call still succeeds, because the
  // rest of it finds the module's own delegate in place.
  host.ui->On(&UI::HasPinnedParticipants, [&] {
    host.module().SetConfAppDelegate(nullptr);
    delegate.reset();
    return true;
  });
  const std::string ada = Meeting::ParticipantUUID(Meeting::AddPerson("Ada")).Str();
  EXPECT_EQ(Try("addParticipantPins", R"({"participantUUIDs": [")" + ada + R"("]})"), "");
  EXPECT_FALSE(delegate);
}

TEST_F(SinksThatLeave, AfterTheDelegateHearNoMoreOfTheBridge) {
  std::string heard;
  BridgeListener removed, left;
  removed.hear = [&] { heard += "removed "; };
  left.hear = [&] { heard += "left "; };
  for (BridgeListener* listener : {&removed, &left}) host.service().AddMeetingBridgeEventSink(listener);
  host.module().SetConfAppDelegate(nullptr);
  // The delegate was taken away just before, yet the removal still has to reach the bridge. The
  // first event is then heard by `left` alone.
  host.service().RemoveMeetingBridgeEventSink(&removed);
  RaiseBridgeEvent();
  host.module().ReleaseConfService();
  // The release has taken `left` off the bridge too, so this event adds nothing to `heard`.
  RaiseBridgeEvent();
  EXPECT_EQ(heard, "left ");
  EXPECT_EQ(Meeting::BridgeUsers(), 0);
}

// A service that is released from within its own call stays for good, and its time-outs with it.
TEST_F(SinksThatLeave, WithTheirServiceHearNoTimeOut) {
  // Answers are held back, so the start of the app stays open and its time-out stays pending.
  platform::AnswerWhen(platform::Answers::Later);
  struct Streams final : ILvsxUISink {
    void OnLvsxAppStatus(uint32_t, const Text&, uint32_t status) override { heard.push_back(status); }
    void OnLvsxSinkReady() override {}
    std::vector<uint32_t> heard;
  } streams;
  host.service().GetLvsxService()->SetLvsxUISink(&streams);
  host.service().GetLvsxService()->UpdateLvsxAppState(Meeting::NodeId(1), "app-1", kActionStart);
  host.ui->On(&UI::GetMeetingViewStates, [&](std::set<int32_t>&) { host.module().ReleaseConfService(); });
  AskWindow();
  // A time-out that still reached the sink would add a second status behind kLvsxStarting.
  host.Advance(121000);
  EXPECT_THAT(streams.heard, testing::ElementsAre(kLvsxStarting));
}

}  // namespace
