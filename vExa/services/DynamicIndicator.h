// The label or the timer that an app shows to the whole meeting, as the meeting keeps it.
#pragma once

#include "vExa/meeting/MeetingRecords.h"
#include "vExa/services/ServiceRecords.h"

namespace quol_apps {

// The client's own app for documents, as an index of its lab apps. Its timer is controlled from other pages, too.
constexpr int32_t kDocumentsLabApp = 48;

enum IndicatorDirection : uint32_t { kCountsUp = 1, kCountsDown = 2 };
enum IndicatorAction : uint32_t {
  kIndicatorStarts = 1,
  kIndicatorPauses = 2,
  kIndicatorGoesOn = 3,
  kIndicatorEnds = 4,
  kIndicatorIsRemoved = 5,
};

// What pages call them, by their numbers.
inline constexpr const char* kIndicatorDirections[] = {"", "up", "down"};
inline constexpr const char* kIndicatorActions[] = {"", "start", "pause", "resume", "end"};
inline constexpr const char* kIndicatorTextStyles[] = {"", "bold", "italic"};

constexpr uint64_t kLastIndicatorSong = 10;
constexpr uint64_t kIndicatorSecond = 1000;  // records and pages count milliseconds, the meeting shows whole seconds

// Of a record whose setter the meeting no longer knows, the user id stays 0 and the looks stay unread.
DynamicIndicatorInfo ParseDynamicIndicatorStr(const tqv::timer_update_data_t& record, uint32_t confInstType);

bool IsSameDynamicIndicatorStyle(const DynamicIndicatorInfo& a, const DynamicIndicatorInfo& b);

// What a timer that runs shows `gap` seconds after its last change. Past its end it sets `overtime`.
uint64_t SecondsOfRunningTimer(const DynamicIndicatorInfo& indicator, uint64_t gap, bool& overtime);

}  // namespace quol_apps
