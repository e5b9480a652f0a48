/*
 * Turns a timer message of the meeting into an indicator record, compares the looks of two
 * records, and works out the seconds that a running timer shows.
 */
#include "vExa/services/DynamicIndicator.h"

#include <tuple>

#include "platform/Convert.h"
#include "vExa/core/JsonRead.h"
#include "vExa/core/Log.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/services/VexaServiceHelperConf.h"

namespace quol_apps {

DynamicIndicatorInfo ParseDynamicIndicatorStr(const tqv::timer_update_data_t& record, uint32_t confInstType) {
  DynamicIndicatorInfo info;
  info.appId = record.id;
  info.type = record.type;
  info.action = record.action;
  Kor::StringToUInt64(record.senderTime, info.senderTime);
  Kor::StringToUInt64(record.time, info.timeSync);
  // Without the sender's attributes the record goes back with only the fields set above; the look
  // and the text keep their defaults.
  if (!GetConfInstUserAttr(confInstType, kCollaborationHere, record.userId, info.userId)) return info;

  Json::Value data;
  if (!VexaUtil::ParseJsonData(record.data, data, true)) {
    Log(kLogFailure, "ParseDynamicIndicatorStr") << "fail to parse json data";
    return info;
  }
  Read(data, "oa", info.previousAction);
  Read(data, "isUp", info.isStyleChange);
  Read(data, "extendTime", info.extendTime);
  Read(data, "ts", info.textStyle);
  Read(data, "t", info.text);
  Read(data, "tc", info.textColor);
  Read(data, "bc", info.borderColor);
  Read(data, "bgc", info.backgroundColor);
  Read(data, "ti", info.pauseTime);
  // Must come after "ti": a nonzero "nti" replaces the pause time and marks it as time past zero.
  if (uint64_t overtime = 0; Read(data, "nti", overtime) && overtime) {
    info.pauseTime = overtime;
    info.bOverTime = true;
  }
  Read(data, "s", info.withSound);
  // A number beyond the last song is ignored and the default stays.
  if (uint64_t song = 0; Read(data, "sc", song) && song <= kLastIndicatorSong) info.songChoice = song;
  Read(data, "cn", info.bCountPastZero);
  Read(data, "sn", info.showNotification);
  Read(data, "docid", info.docBlockId);
  return info;
}

// Text and times do not count, only colours, text style and sound.
bool IsSameDynamicIndicatorStyle(const DynamicIndicatorInfo& a, const DynamicIndicatorInfo& b) {
  auto style = [](const DynamicIndicatorInfo& info) {
    return std::tie(info.textColor, info.borderColor, info.backgroundColor, info.textStyle, info.withSound, info.songChoice);
  };
  return style(a) == style(b);
}

// The gap is in seconds. The caller must clear overtime first, as it is only ever set to true
// here.
uint64_t SecondsOfRunningTimer(const DynamicIndicatorInfo& indicator, uint64_t gap, bool& overtime) {
  const bool wentOn = indicator.action == kIndicatorGoesOn;
  const uint64_t from = (wentOn ? indicator.pauseTime : indicator.timeSync) / kIndicatorSecond;
  if (indicator.type == kCountsUp) return from + gap;
  if (indicator.type != kCountsDown) return 0;
  // A countdown resumed past zero counts upwards: paused at 15 seconds over, it shows 25 after a
  // gap of 10.
  if (wentOn && indicator.bOverTime) {
    overtime = true;
    return from + gap;
  }
  // The comparison keeps the unsigned subtraction from wrapping. From 60, a gap of 60 gives 0, and
  // one of 75 gives 15 of overtime, or 0 if the timer stops at zero.
  if (gap <= from) return from - gap;
  if (!indicator.bCountPastZero) return 0;
  overtime = true;
  return gap - from;
}

}  // namespace quol_apps
