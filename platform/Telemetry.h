// The client's telemetry, as other modules reach it through the message queue.
#pragma once

#include <cstdint>
#include <map>
#include <mutex>
#include <vector>

#include "platform/KorString.h"

namespace quol_apps {

// What the user did with a virtual background, as a page reports it.
struct VBTelemetryEvent {
  int32_t eventSource = 0;
  int32_t featureName = 0;
  int32_t eventType = 0;
  int32_t eventLocation = 0;
  int32_t eventName = 0;
  Text errorReason;
  Text eventContext;
};

}  // namespace quol_apps

// The event that tells how an app of the client's own was opened.
struct LocalAppTelemetryRecord {
  int64_t seconds = 0;  // since 1970
  bool flag1 = true;
  bool flag2 = true;
  int32_t eventId = 0;
  int32_t number1 = 21;
  int32_t number2 = 0;
  int32_t number3 = 3;
  int32_t appIndex = 0;
  int32_t result = 0;  // 4 by the marketplace's answer, 3 without it
  int64_t error = 0;
  bool hasWebviewId = false;
  Text webviewId;
  float rate = 1.0f;
};

struct TelemetryRecord {
  int32_t eventSource = 0;
  int32_t number2 = 0;
  int32_t number3 = 0;
  int32_t eventLocation = 0;
  int32_t eventName = 0;
  std::map<Text, Text> properties;
};

class iQuoltelemetryChannel {
 public:
  virtual bool Send(const LocalAppTelemetryRecord& record) = 0;
  virtual bool Submit(const TelemetryRecord& record) = 0;

 protected:
  ~iQuoltelemetryChannel() = default;
};

// Module "com.quolus.module.telemetry.biz", interface "quolus.class.iQuoltelemetryBizAPI".
class iQuoltelemetryBizAPI {
 public:
  virtual iQuoltelemetryChannel* GetChannel(int32_t number) = 0;  // 14 takes what Send sends, 1 what Submit does

 protected:
  ~iQuoltelemetryBizAPI() = default;
};

struct TelemetryClientInfo {
  Text clientType, clientVersion, clusterDbName, userId, accountId, deviceId, deviceModel, osName, osVersion;
};

// Module "com.Kelbrix.module.QuolTelemetry", interface "quolus.class.iQuoltelemetryAPI".
class iQuoltelemetryAPI {
 public:
  virtual TelemetryClientInfo GetClientInfo() = 0;
  virtual bool GetLogServiceRecord(int32_t kind, Text& url, int32_t& toggle) = 0;  // kind 4 in a meeting, else 3

 protected:
  ~iQuoltelemetryAPI() = default;
};

namespace platform {

// Both telemetry modules of the in-process host; they are in the message queue from the start.
struct Telemetry {
  static std::vector<LocalAppTelemetryRecord> Sent();
  static std::vector<TelemetryRecord> Submitted();
  static void SetClientInfo(const TelemetryClientInfo& info);
  static void SetLogService(int32_t kind, const Text& url, int32_t toggle);
};

}  // namespace platform
