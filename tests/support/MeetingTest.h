// A running meeting with the module's delegate to it. I am its host and person 1; Ada (2) and Ben (3) are there too.
#pragma once

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "platform/Control.h"
#include "platform/Log.h"
#include "platform/meeting/Meeting.h"
#include "vExa/meeting/VexaConfAppDelegate.h"

namespace tests {

using platform::Meeting;
using platform::MeetingObject;
using platform::MeetingPlace;

struct MeetingTest : testing::Test {
  MeetingTest() {
    platform::Reset();
    Meeting::Start();
    Meeting::AddPerson("Ada");
    Meeting::AddPerson("Ben");
    EXPECT_TRUE(meeting.LoadMeetingBridgeModule());
  }
  ~MeetingTest() override {
    meeting.UnloadMeetingBridgeModule();
    platform::WaitUntilIdle();
  }

  static platform::MeetingRoom Room(MeetingPlace place = MeetingPlace::Main) { return (*Meeting::Lock())[place]; }
  static void Change(const std::function<void(platform::MeetingRoom&)>& change, MeetingPlace place = MeetingPlace::Main) {
    change((*Meeting::Lock())[place]);
  }

  static constexpr int kMe = 1, kAda = 2, kBen = 3;
  quol_apps::VexaConfAppDelegate delegate;
  quol_apps::IConfAppDelegate& meeting = delegate;
};

}  // namespace tests
