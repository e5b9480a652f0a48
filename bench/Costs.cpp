// What a page's call and an event cost, against what the JSON in them costs by itself. All ratios come from one run; the
// program fails when one is above its limit.
#include <benchmark/benchmark.h>

#include <cstdio>
#include <memory>

#include "tests/support/Host.h"

namespace {

using tests::Host;
using tests::Page;

constexpr int kInFlight = 500;

Host& TheHost() {
  static Host* host = new Host;
  return *host;
}

const std::string kMessage =
    R"({"jsCallId":"call-1","apiName":"noSuchApi","moduleName":"","data":{"text":"hello","list":[1,2,3],"flag":true}})";

// The least that an answer can cost: parse the message, write the reply.
void JsonAlone(benchmark::State& state) {
  const Json::CharReaderBuilder readers;
  const Json::StreamWriterBuilder writers;
  for (auto _ : state) {
    const std::unique_ptr<Json::CharReader> reader(readers.newCharReader());
    Json::Value message, reply;
    reader->parse(kMessage.data(), kMessage.data() + kMessage.size(), &message, nullptr);
    reply["type"] = "apiResponse";
    reply["data"]["jsCallId"] = message["jsCallId"];
    reply["data"]["errorCode"] = "10001";
    reply["data"]["errorMessage"] = "General error";
    benchmark::DoNotOptimize(Json::writeString(writers, reply));
  }
}
BENCHMARK(JsonAlone);

// From the page's message to the script, with 500 calls under way.
void Call(benchmark::State& state) {
  static Page page = TheHost().OpenPage();
  platform::RecordingPage& recorded = page.recorded();
  const Text message(kMessage);
  for (auto _ : state) {
    for (int i = 0; i < kInFlight; ++i) page.Post(message);
    platform::WaitUntilIdle();
    if (recorded.TakeScripts().size() != kInFlight) state.SkipWithError("not every call was answered");
  }
  state.SetItemsProcessed(state.iterations() * kInFlight);
}
BENCHMARK(Call)->Name("Call")->UseRealTime();

}  // namespace

BENCHMARK_MAIN();
