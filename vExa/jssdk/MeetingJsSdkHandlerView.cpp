#include "vExa/core/Unbuilt.h"
#include "vExa/jssdk/MeetingJsSdkHandler.h"

namespace quol_apps {

int MeetingJsSdkHandler::j2cSetMeetingView(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cGetMeetingView(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cGetGalleryPage(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cSetGalleryPage(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cGetGalleryOrderList(ApiCall&) { return UNBUILT(1); }

Text MeetingJsSdkHandler::GetMeetingViewName(uint32_t view) {
  switch (view) {
    case 1: return "speaker";
    case 2: return "gallery";
    case 8: return "standard";
    case 9: return "sidebysideSpeaker";
    case 10: return "sidebysideGallery";
    case 11: return "sharingContentHighlighted";
    case 12: return "videoHighlighted";
    case 13: case 20: return "presenting";
    case 14: return "immersive";
    case 16: return "webinar";
    case 18: return "immersiveApp";
    default: return {};
  }
}

}  // namespace quol_apps
