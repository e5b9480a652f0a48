// What a page's call and an event cost. All ratios come from one run; the program fails when one is above its limit.
//
// The client's log is at its usual level for users: failures only.
#include <benchmark/benchmark.h>

#include <chrono>
#include <cstdio>
#include <map>
#include <memory>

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

const std::string kMessage = R"({"jsCallId":"call-1","apiName":"getRunningContext","moduleName":"","data":{"text":"hello"}})";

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

// From the page's message to the script in the page.
void Call(benchmark::State& state) {
  static Page page = TheHost().OpenPage();
  platform::RecordingPage& recorded = page.recorded();
  const Text message(kMessage);
  const int inFlight = static_cast<int>(state.range(0));
  Measure(state, inFlight, [&] {
    for (int i = 0; i < inFlight; ++i) page.Post(message);
    platform::WaitUntilIdle();
    if (recorded.TakeScripts().size() != static_cast<size_t>(inFlight)) state.SkipWithError("not every call was answered");
  });
}

// An event for one app, to whom it is sent 100 times.
void Event(benchmark::State& state) {
  constexpr int kTimes = 100;
  Measure(state, kTimes, [] {
    for (int i = 0; i < kTimes; ++i) TheHost().registry().TriggerJsEvent("app-1", "onRunningContextChange", "{}", 0);
    platform::WaitUntilIdle();
  });
}

std::vector<Text> g_waiting;

void HoldCalls(int count) {
  static Page page = TheHost().OpenPage();
  TheHost().RegisterApi("m", "hold", [](const Text& requestId, const quol_apps::JsApiCallInfo&) { g_waiting.push_back(requestId); });
  for (int i = 0; i < count; ++i) page.Call("hold", Json::objectValue, "m");
  TheHost().Run();
}

void AnswerHeldCalls() {
  for (const Text& requestId : g_waiting) TheHost().Answer(requestId, 0);
  TheHost().Run();
}

void RunApps(int count) {
  static int running = 0;
  const Json::Value names = tests::Parse(R"({"js_api_lists": ["getRunningContext", "onRunningContextChange"]})");
  for (; running < count; ++running)
    TheHost().OpenPage({.appId = "app-" + std::to_string(running + 1)}).Call("config", names);
  TheHost().Run();
}

// Keeps what each benchmark cost, in seconds.
class Costs : public benchmark::ConsoleReporter {
 public:
  void ReportRuns(const std::vector<Run>& runs) override {
    for (const Run& run : runs)
      if (run.iterations > 0) seconds[name] = run.real_accumulated_time / static_cast<double>(run.iterations);
    ConsoleReporter::ReportRuns(runs);
  }

  // Runs what is registered under the filter, and answers what it cost.
  double Cost(const std::string& as, const std::string& filter) {
    name = as;
    benchmark::RunSpecifiedBenchmarks(this, filter);
    return seconds[as];
  }

  std::string name;
  std::map<std::string, double> seconds;
};

bool g_ok = true;

void Check(const char* what, double ratio, double limit) {
  const bool ok = ratio <= limit;
  g_ok = g_ok && ok;
  std::printf("%-60s %5.2f  (at most %.2f)%s\n", what, ratio, limit, ok ? "" : "  TOO MUCH");
}

}  // namespace

int main(int argc, char** argv) {
  benchmark::Initialize(&argc, argv);
  benchmark::RegisterBenchmark("JsonAlone", JsonAlone)->UseManualTime();
  benchmark::RegisterBenchmark("Call", Call)->UseManualTime()->Arg(500)->Arg(90);
  benchmark::RegisterBenchmark("Event", Event)->UseManualTime();

  Costs costs;
  const double json = costs.Cost("json", "JsonAlone");
  const double call = costs.Cost("call", "Call/500/");
  const double few = costs.Cost("few", "Call/90/");
  HoldCalls(900);
  const double amongWaiting = costs.Cost("waiting", "Call/90/");
  AnswerHeldCalls();
  RunApps(5);
  const double event = costs.Cost("event", "Event");
  RunApps(500);
  const double amongApps = costs.Cost("apps", "Call/500/");
  const double eventAmongApps = costs.Cost("event500", "Event");

  std::printf("\n");
  Check("a call, against the JSON in it alone", call / json, 3.0);
  Check("a call while 900 others wait, against one alone", amongWaiting / few, 1.1);
  Check("a call while 500 apps run, against one alone", amongApps / call, 1.1);
  Check("an event among 500 running apps, against one among 5", eventAmongApps / event, 1.5);
  return g_ok ? 0 : 1;
}
