// What a page's call and an event cost. All ratios come from one run; the program fails when one is above its limit.
//
// The client's log is at its usual level for users: failures only.
#include <benchmark/benchmark.h>
#include <time.h>
#include <valgrind/callgrind.h>

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <fstream>
#include <memory>
#include <stdexcept>
#include <string>
#include <utility>
#include <vector>

#include "tests/support/Host.h"

namespace {

using tests::Host;
using tests::Page;

Host& TheHost() {
  static Host* host = [] {
    auto* made = new Host;
    platform::Logs::SetMinLevel(3);
    return made;
  }();
  return *host;
}

// Runs `work` for a number of things at once and counts the time of one.
template <class Work>
void Measure(benchmark::State& state, int things, const Work& work) {
  for (auto _ : state) {
    const auto start = std::chrono::steady_clock::now();
    work();
    const std::chrono::duration<double> elapsed = std::chrono::steady_clock::now() - start;
    state.SetIterationTime(elapsed.count() / things);
  }
}

const std::string kMessage =
    R"({"jsCallId":"call-1","apiName":"getRunningContext","moduleName":"","data":{"text":"hello"}})";

// The least that an answer can cost: parse the message, write the reply.
void JsonAlone(benchmark::State& state) {
  constexpr int kTimes = 500;
  Measure(state, kTimes, [] {
    for (int i = 0; i < kTimes; ++i) {
      const std::unique_ptr<Json::CharReader> reader(Json::CharReaderBuilder().newCharReader());
      Json::Value message, reply;
      reader->parse(kMessage.data(), kMessage.data() + kMessage.size(), &message, nullptr);
      reply["type"] = "apiResponse";
      reply["data"]["jsCallId"] = message["jsCallId"];
      reply["data"]["result"] = "inMainClient";
      benchmark::DoNotOptimize(Json::writeString(Json::StreamWriterBuilder(), reply));
    }
  });
}

// From a page's message to the script in the page, a number of times.
constexpr int kCalls = 500;
void AnswerCalls() {
  static Page page = TheHost().OpenPage();
  static const Text message(kMessage);
  for (int i = 0; i < kCalls; ++i) page.Post(message);
  platform::WaitUntilIdle();
  if (page.recorded().TakeScripts().size() != kCalls) throw std::runtime_error("not every call was answered");
}

void Call(benchmark::State& state) { Measure(state, kCalls, AnswerCalls); }

// An event that one app wants to hear, sent 100 times.
void Event(benchmark::State& state) {
  constexpr int kTimes = 100;
  Measure(state, kTimes, [] {
    for (int i = 0; i < kTimes; ++i) TheHost().registry().TriggerJsEvent("app-1", "onRunningContextChange", "{}", 0);
    platform::WaitUntilIdle();
  });
}

std::vector<Text> g_waiting;

void HoldCalls(int count) {
  static Page page = TheHost().OpenPage({.appId = "app-2"});
  TheHost().RegisterApi("m", "hold",
                        [](const Text& requestId, const quol_apps::JsApiCallInfo&) { g_waiting.push_back(requestId); });
  for (int i = 0; i < count; ++i) page.Call("hold", Json::objectValue, "m");
  TheHost().Run();
}

void AnswerHeldCalls() {
  for (const Text& requestId : std::exchange(g_waiting, {})) TheHost().Answer(requestId, 0);
  TheHost().Run();
}

void RunApps(int count) {
  static int running = 0;
  for (; running < count; ++running) {
    Json::Value names;
    names["js_api_lists"].append("getRunningContext");
    names["js_api_lists"].append(running == 0 ? "onRunningContextChange" : "onMyMediaChange");
    TheHost().OpenPage({.appId = "app-" + std::to_string(running + 1)}).Call("config", names);
  }
  TheHost().Run();
}

// Both of these are shares of the time that a page's long text takes, at the best of several attempts.
constexpr int kAttempts = 20;

double ProcessorSeconds(clockid_t clock) {
  timespec time;
  clock_gettime(clock, &time);
  return static_cast<double>(time.tv_sec) + static_cast<double>(time.tv_nsec) / 1e9;
}

// Of a picture that a page sends: what the thread works that brings it, which is the user interface's.
double InterfacesShareOfPicture() {
  Page page = TheHost().OpenPage();
  TheHost().RegisterApi("m", "callbackToMail",
                        [](const Text& requestId, const quol_apps::JsApiCallInfo&) { TheHost().Answer(requestId, 0); });
  constexpr size_t kFullHd = 1920 * 1080 * 4 / 3 * 4;  // its pixels in Base64
  const Text message(R"({"jsCallId":"call-1","apiName":"callbackToMail","moduleName":"m","data":{"bitmap":")" +
                     std::string(kFullHd, 'x') + "\"}}");
  double best = 1;
  for (int i = 0; i < kAttempts; ++i) {
    const double thread = ProcessorSeconds(CLOCK_THREAD_CPUTIME_ID), all = ProcessorSeconds(CLOCK_PROCESS_CPUTIME_ID);
    page.Post(message);
    const double posted = ProcessorSeconds(CLOCK_THREAD_CPUTIME_ID) - thread;
    platform::WaitUntilIdle();
    best = std::min(best, posted / (ProcessorSeconds(CLOCK_PROCESS_CPUTIME_ID) - all));
    if (page.recorded().TakeScripts().size() != 1) return 1;
  }
  return best;
}

// Of a long answer: the longest that another call into the module waits meanwhile.
double LongestWaitDuringAnswer() {
  using Clock = std::chrono::steady_clock;
  Page page = TheHost().OpenPage();
  std::string people = R"([{"name":"somebody","id":1})";
  for (int i = 0; i < 50'000; ++i) people += R"(,{"name":"somebody","id":1})";
  TheHost().RegisterApi("m", "people",
                        [answer = Text(people + "]")](const Text& requestId, const quol_apps::JsApiCallInfo&) {
                          TheHost().Answer(requestId, 0, answer);
                        });
  double best = 1;
  for (int i = 0; i < kAttempts; ++i) {
    Clock::duration longest{};
    const Clock::time_point begin = Clock::now();
    page.Call("people", Json::objectValue, "m");
    while (page.recorded().TakeScripts().empty()) {
      const Clock::time_point asked = Clock::now();
      TheHost().service().IsAppConnected("app-1");
      longest = std::max(longest, Clock::now() - asked);
      platform::RunOne(std::chrono::milliseconds(1));
    }
    best = std::min(best, std::chrono::duration<double>(longest) / (Clock::now() - begin));
  }
  return best;
}

// Shows the best of the repetitions, which other work on the machine disturbs least, and keeps the last one in nanoseconds.
class Best : public benchmark::ConsoleReporter {
 public:
  bool ReportContext(const Context& context) override {
    return std::exchange(mBegun, true) || ConsoleReporter::ReportContext(context);
  }
  void ReportRuns(const std::vector<Run>& runs) override {
    for (const Run& run : runs) {
      if (run.aggregate_name != "best") continue;
      last = run.GetAdjustedRealTime();
      ConsoleReporter::ReportRuns({run});
    }
  }
  double last = 0;

 private:
  bool mBegun = false;
};

double Cost(const std::string& name) {
  static Best best;
  benchmark::RunSpecifiedBenchmarks(&best, name);
  return best.last;
}

bool g_ok = true;

void Check(const char* what, double ratio, double limit) {
  const bool ok = ratio <= limit;
  g_ok = g_ok && ok;
  std::printf("%-62s %5.2f  (at most %.2f)%s\n", what, ratio, limit, ok ? "" : "  TOO MUCH");
}

// What a call costs while much goes on, in instructions of the processor: a time varies by more than the limits allow.
// Callgrind runs the program, and writes each count to a file of its own.
int CheckGrowth(const std::string& counted) {
  int parts = 0;
  const auto count = [&] {
    CALLGRIND_START_INSTRUMENTATION;
    AnswerCalls();
    CALLGRIND_STOP_INSTRUMENTATION;
    CALLGRIND_DUMP_STATS;
    std::ifstream file(counted + "." + std::to_string(++parts));
    double instructions = 0;
    for (std::string word; file >> word && word != "totals:";) {
    }
    file >> instructions;
    return instructions;
  };
  count();  // the first calls also begin things
  const double alone = count();
  HoldCalls(900);
  const double amongWaiting = count();
  AnswerHeldCalls();
  RunApps(500);
  const double amongApps = count();
  Check("a call while 900 others wait, against one alone", amongWaiting / alone, 1.1);
  Check("a call while 500 apps run, against one alone", amongApps / alone, 1.1);
  return g_ok ? 0 : 1;
}

}  // namespace

int main(int argc, char** argv) {
  if (argc == 3 && argv[1] == std::string("growth")) return CheckGrowth(argv[2]);
  benchmark::Initialize(&argc, argv);
  const auto add = [](const char* name, void (*run)(benchmark::State&)) {
    return benchmark::RegisterBenchmark(name, run)->UseManualTime()->Iterations(1)->Repetitions(100)->ComputeStatistics(
        "best", [](const std::vector<double>& times) { return *std::min_element(times.begin(), times.end()); });
  };
  add("JsonAlone", JsonAlone);
  add("Call", Call);
  add("Event", Event);

  const double json = Cost("JsonAlone");
  const double call = Cost("Call");
  const double picture = InterfacesShareOfPicture();
  const double wait = LongestWaitDuringAnswer();
  RunApps(5);
  const double event = Cost("Event");
  RunApps(500);
  const double eventAmongApps = Cost("Event");

  std::printf("\n");
  Check("a call, against the JSON in it alone", call / json, 3.0);
  Check("an event among 500 running apps, against one among 5", eventAmongApps / event, 4.0);
  Check("a large picture: the user interface's share of the work", picture, 0.4);
  Check("a long answer: the longest that another call waits, of its time", wait, 0.1);
  return g_ok ? 0 : 1;
}
