// A page in a meeting whose main client the test plays.
#pragma once

#include "tests/support/PageTest.h"
#include "vExa/services/ProcessMessages.h"

namespace tests {

// Null when no message of that kind was sent. Those of other kinds come whenever their threads get to it.
inline Json::Value LastToMainClient(Host& host, quol_apps::ProcessMessage kind) {
  host.Run();
  Json::Value last;
  const auto meeting = platform::Meeting::Lock();
  for (const auto& [type, text] : meeting->messagesToPt)
    if (type == static_cast<int32_t>(kind)) last = Parse(text.Str());
  return last;
}

struct MainClientOfMeetingTest : MeetingPageTest {
  Json::Value LastToMainClient(quol_apps::ProcessMessage kind) { return tests::LastToMainClient(host, kind); }
  void FromMainClient(quol_apps::ProcessMessage kind, const Json::Value& message) {
    host.service().HandleMessageFromPt(static_cast<int32_t>(kind), message.toStyledString());
  }
};

}  // namespace tests
