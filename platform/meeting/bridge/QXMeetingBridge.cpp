// The library of the in-process meeting's bridge. Built with WITHOUT_TERM or WITHOUT_MEETING_BY_TYPE it lacks that export.
#include "platform/meeting/Meeting.h"

#define EXPORT extern "C" __attribute__((visibility("default")))

EXPORT int InitMeetingBridgeEx(int a, int b) { return platform::Meeting::InitBridge(a, b); }
#ifndef WITHOUT_TERM
EXPORT int TermMeetingBridgeEx(int a, int b) { return platform::Meeting::TermBridge(a, b); }
#endif
EXPORT IMeeting* GetActiveMeeting() { return platform::Meeting::GetActiveMeeting(); }
#ifndef WITHOUT_MEETING_BY_TYPE
EXPORT IMeeting* GetMeetingByConfInstType(uint32_t type) { return platform::Meeting::GetMeetingByConfInstType(type); }
#endif
EXPORT IBusinessHelper* GetGlobalBusinessHelper() { return platform::Meeting::GetGlobalBusinessHelper(); }
