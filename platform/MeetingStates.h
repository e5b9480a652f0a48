// The numbers with which the client says how a meeting, and the apps' service in it, stand. Where the client publishes no
// meaning for a number, a list is named after what follows from it.
#pragma once

#include <algorithm>
#include <cstdint>

// The main client's view of the meeting.
struct PtMeetingState {
  enum : int32_t { kNoMeeting = 0, kOnTheWay = 1, kInMeeting = 2 };
};

// The meeting's own view: the conference status.
struct ConfStatus {
  enum : uint32_t { kFirstInProgress = 13, kInMeeting = 15 };
  static constexpr uint32_t kAllowingBackgrounds[] = {0, 6, kFirstInProgress, kInMeeting};

  static constexpr bool HasBegun(uint32_t status) { return status >= kFirstInProgress; }  // and may be over again
  static constexpr bool IsInProgress(uint32_t status) { return HasBegun(status) && status <= kInMeeting; }
  static constexpr bool AllowsBackgrounds(uint32_t status) { return std::ranges::count(kAllowingBackgrounds, status) > 0; }
};

// The code that goes with the meeting's state flag.
struct MeetingStateCode {
  static constexpr uint32_t kChangingRooms[] = {5, 6};
  static constexpr uint32_t kEndingMeetingData[] = {7, 8};

  static constexpr bool IsChangingRooms(uint32_t code) { return std::ranges::count(kChangingRooms, code) > 0; }
  static constexpr bool EndsMeetingData(uint32_t code) { return std::ranges::count(kEndingMeetingData, code) > 0; }
};

// The user's state, the marketplace's "sns", where there is no main client or meeting to ask.
inline constexpr int32_t kUnknownUserState = 102;

// Whether apps are served: the state of the main client, and that of the meeting's app service.
struct VexaEnableState {
  enum : int32_t {
    kEnable = 0,
    kNotReady = 1,
    kNoMainClient = 3,
    kClosedToMeeting = 9,  // of the main client: a page's join or leave is not passed on to the meeting
    kServedByAnotherAccount = 11,
  };
  static constexpr uint32_t kServedWithoutAccount[] = {10, kServedByAnotherAccount};
  static constexpr uint32_t kServedInPart[] = {5, 10, kServedByAnotherAccount};
  static constexpr uint32_t kShowingAppDetails[] = {kEnable, 5, kServedByAnotherAccount};

  static constexpr bool IsServedWithoutAccount(uint32_t state) {
    return std::ranges::count(kServedWithoutAccount, state) > 0;
  }
  static constexpr bool IsServedInPart(uint32_t state) { return std::ranges::count(kServedInPart, state) > 0; }
  static constexpr bool ShowsAppDetails(uint32_t state) { return std::ranges::count(kShowingAppDetails, state) > 0; }
};
