/*
 * Keeps telemetry in memory and offers it through two host modules. Records arrive through the
 * channel that BizApi gives out, while ClientApi answers from values set beforehand through
 * platform::Telemetry, which also reads the records back. Everything lives in one locked State,
 * which a reset empties.
 */
#include "platform/Telemetry.h"

#include <tuple>

#include "platform/Control.h"
#include "platform/Locked.h"
#include "platform/MessageQueue.h"

namespace {

struct State {
  std::vector<LocalAppTelemetryRecord> sent;
  std::vector<TelemetryRecord> submitted;
  TelemetryClientInfo clientInfo;
  std::map<int32_t, std::pair<Text, int32_t>> logServices;
};
// Made on first use and never deleted, so it can be used while other statics are being built or
// destroyed.
platform::Locked<State>& TheState() {
  platform::Enter("Telemetry");
  static auto* state = new platform::Locked<State>;
  return *state;
}

class Channel final : public iQuoltelemetryChannel {
 public:
  bool Send(const LocalAppTelemetryRecord& record) override {
    TheState().Lock()->sent.push_back(record);
    return true;
  }
  bool Submit(const TelemetryRecord& record) override {
    TheState().Lock()->submitted.push_back(record);
    return true;
  }
};

class BizApi final : public iQuoltelemetryBizAPI {
 public:
  // Both numbers lead to the same channel. The method called, not the number, decides which list a
  // record joins.
  iQuoltelemetryChannel* GetChannel(int32_t number) override { return number == 14 || number == 1 ? &mChannel : nullptr; }

 private:
  Channel mChannel;
};

class ClientApi final : public iQuoltelemetryAPI {
 public:
  TelemetryClientInfo GetClientInfo() override { return TheState().Lock()->clientInfo; }
  bool GetLogServiceRecord(int32_t kind, Text& url, int32_t& toggle) override {
    // The lock is held until the return, since `found` points into the map. For an unknown kind,
    // `url` and `toggle` stay untouched.
    const auto state = TheState().Lock();
    const auto found = state->logServices.find(kind);
    if (found == state->logServices.end()) return false;
    std::tie(url, toggle) = found->second;
    return true;
  }
};

// Order counts from here on: statics of one file are built from top to bottom, so the objects
// exist before the modules that point to them, and the modules before AddModules runs.
BizApi g_bizApi;
ClientApi g_clientApi;
platform::HostModule<iQuoltelemetryBizAPI> g_biz("com.quolus.module.telemetry.biz", "quolus.class.iQuoltelemetryBizAPI",
                                                 &g_bizApi);
platform::HostModule<iQuoltelemetryAPI> g_client("com.Kelbrix.module.QuolTelemetry", "quolus.class.iQuoltelemetryAPI",
                                                 &g_clientApi);

bool AddModules() {
  g_biz.SetAvailable(true);
  g_client.SetAvailable(true);
  return true;
}
const bool g_added = AddModules();
// A reset also makes both modules available again, as they were at the start.
const platform::OnReset g_reset([] {
  *TheState().Lock() = {};
  AddModules();
});

}  // namespace

namespace platform {

// Returns a copy, which the caller can walk without the lock while new records arrive.
std::vector<LocalAppTelemetryRecord> Telemetry::Sent() { return TheState().Lock()->sent; }
std::vector<TelemetryRecord> Telemetry::Submitted() { return TheState().Lock()->submitted; }
void Telemetry::SetClientInfo(const TelemetryClientInfo& info) { TheState().Lock()->clientInfo = info; }
void Telemetry::SetLogService(int32_t kind, const Text& url, int32_t toggle) {
  TheState().Lock()->logServices[kind] = {url, toggle};
}

}  // namespace platform
