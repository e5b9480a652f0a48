// The meeting's host may lack any of its objects at any moment.
#include "tests/support/MeetingTest.h"

namespace {

using namespace quol_apps;
using tests::Meeting;
using tests::MeetingObject;

// An argument that means something in the meeting.
template <class T>
T Sample() {
  return T{};
}
template <>
Text Sample<Text>() {
  return Meeting::ParticipantUUID(2);
}
template <>
uint32_t Sample<uint32_t>() {
  return Meeting::UserId(2);
}
template <>
bool Sample<bool>() {
  return true;
}
template <>
std::vector<uint32_t> Sample<std::vector<uint32_t>>() {
  return {Meeting::UserId(2)};
}
template <>
std::set<uint32_t> Sample<std::set<uint32_t>>() {
  return {Meeting::UserId(2)};
}
template <>
std::set<Text> Sample<std::set<Text>>() {
  return {Meeting::ParticipantUUID(2)};
}

// What a caller takes for "there is no meeting". A code for a page must never be 0, which is success.
bool IsNeutral(bool answer) { return !answer; }
bool IsNeutral(int32_t code) { return code != 0; }
bool IsNeutral(uint32_t answer) { return answer == 0; }
bool IsNeutral(uint64_t answer) { return answer == 0; }
bool IsNeutral(float answer) { return answer == 0.0f; }
bool IsNeutral(const Text& answer) { return answer.IsEmpty(); }
bool IsNeutral(Kor::Time answer) { return answer.IsZero(); }
bool IsNeutral(const CollaborateEntry& answer) { return !answer.IsValid(); }
bool IsNeutral(const VexaUserRecordPtr& answer) { return answer && answer->launcherAppId.IsEmpty(); }
template <class T>
bool IsNeutral(const HostPtr<T>& answer) {
  return !answer;
}
template <class T>
requires requires(const T& list) { list.empty(); }
bool IsNeutral(const T& list) { return list.empty(); }

template <class R, class... P>
bool IsNeutralCall(IConfAppDelegate& meeting, R (IConfAppDelegate::*operation)(P...)) {
  std::tuple<std::remove_cvref_t<P>...> arguments{Sample<std::remove_cvref_t<P>>()...};
  return std::apply(
      [&](auto&... argument) {
        if constexpr (std::is_void_v<R>)
          return (meeting.*operation)(argument...), true;
        else
          return IsNeutral((meeting.*operation)(argument...));
      },
      arguments);
}

// All but the two after which there is no meeting left to ask.
std::set<std::string> CallAll(IConfAppDelegate& meeting) {
  std::set<std::string> notNeutral;
  const std::set<std::string> ends = {"LeaveConference", "UnloadMeetingBridgeModule"};
#define OP(name) \
  if (!ends.count(#name) && !IsNeutralCall(meeting, &IConfAppDelegate::name)) notNeutral.insert(#name);
#include "tests/support/MeetingOperations.inc"
#undef OP
  return notNeutral;
}

struct MeetingWithoutHost : tests::MeetingTest {};

TEST_F(MeetingWithoutHost, NoOperationNeedsAnyObject) {
  for (int object = 0; object < static_cast<int>(MeetingObject::Count); ++object) {
    Meeting::Start();
    Meeting::SetAvailable(static_cast<MeetingObject>(object), false);
    meeting.LoadMeetingBridgeModule();
    for (tests::MeetingPlace place : {tests::MeetingPlace::NewRoom, tests::MeetingPlace::GreenRoom}) {
      Meeting::MoveMe(place);
      CallAll(meeting);
    }
  }
}

// These few have another answer of their own.
TEST_F(MeetingWithoutHost, EveryOperationAnswersThatThereIsNoMeeting) {
  Meeting::End();
  meeting.UnloadMeetingBridgeModule();
  Meeting::SetAvailable(MeetingObject::BridgeExport, false);
  EXPECT_THAT(CallAll(meeting),
              testing::ElementsAre("CanShareApp", "GetMeetingAppServiceState", "GetMyUserStateCode", "IsAloneInMeeting",
                                   "IsNewBreakoutRoomEnabled", "IsSameUser", "StartControllerModeRendering",
                                   "StopRenderingContextForControllerMode"));
  EXPECT_EQ(meeting.GetMyUserStateCode(), 102u);
  EXPECT_EQ(meeting.GetMeetingAppServiceState(), 1u);
}

}  // namespace
