// What the client and the tests do with the in-process host: its main thread, and its services, which can be taken away.
//
// Tasks of "main.thread.runner", run-loop timers, events and replies all run on the main thread, one at a time and, unless
// AnswerWhen says otherwise, never inside the call that caused them. The main thread is whoever runs its work: a test its
// own thread, the client a MainThread, or its own main loop.
#pragma once

#include <chrono>
#include <functional>
#include <thread>

#include "platform/Time.h"

namespace platform {

// Queues work for the main thread, behind what is due already. Any thread. `due` is a time of MM_Now.
void Post(std::function<void()> work);
void PostAt(Kor::Time due, std::function<void()> work);

// When the host answers a call of the module. No client has to wait for the call's return first.
enum class Answers { Later, Inside, OnAnotherThread };
void AnswerWhen(Answers when);
void Answer(std::function<void()> work);              // runs what a call of the module has caused
void AnswerOnMainThread(std::function<void()> work);  // the same for web views and windows, which live there

// Hears of every call into a service of the host, with the service's name.
void OnEntry(void (*hook)(const char* service));
void Enter(const char* service);

// Runs the next piece of work that is due, and waits for one up to `wait` of real time; false when none came.
bool RunOne(std::chrono::milliseconds wait = {});
bool IsMainThread();  // the calling thread is running such work
void Wake();          // a waiting RunOne gives up at once

// Moves a held clock, and runs what comes due on the way at its own time, in order.
void Advance(Kor::TimeDelta by);

// Runs what is due until nothing is left and no thread of the host is busy; false when that takes too long.
bool WaitUntilIdle(std::chrono::milliseconds atMost = std::chrono::seconds(60));

// For a client with a main loop of its own: called, on any thread, with the time of each new piece of work.
void OnWork(std::function<void(Kor::Time due)> hook);

// Work that is going on outside the main thread. WaitUntilIdle waits for it.
class Busy {
 public:
  Busy();
  ~Busy();
  Busy(const Busy&) : Busy() {}
  Busy& operator=(const Busy&) { return *this; }
};

// A thread that is the main thread for as long as this lives.
class MainThread {
 public:
  MainThread();
  ~MainThread();
  MainThread(const MainThread&) = delete;

 private:
  std::jthread mThread;
};

// Host services that answer null while they are taken away. A module of the message queue is taken away there.
enum class Service {
  MessageQueue,
  TaskManager,
  Settings,
  Policies,
  AppContext,
  UrlTools,
  AppBridge,
  WebViews,
  WebViewsEx,
  WebViewsPriv,
  EventHub,
  MeetingBridge,
  Count
};
void SetAvailable(Service service, bool available);
bool IsAvailable(Service service);

// Everything as it is in a fresh process, with the clock held at a fixed time.
void Reset();

// Takes part in Reset. At namespace scope in the .cpp that keeps the state.
struct OnReset {
  explicit OnReset(std::function<void()> reset);
};

}  // namespace platform
