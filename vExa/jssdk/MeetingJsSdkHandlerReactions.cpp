#include "vExa/core/Unbuilt.h"
#include "vExa/jssdk/MeetingJsSdkHandler.h"

namespace quol_apps {

int MeetingJsSdkHandler::j2cSetFeedbackReaction(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cSetEmojiReaction(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cRemoveFeedbackReaction(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cRemoveAllFeedbackReactions(ApiCall&) { return UNBUILT(1); }
int MeetingJsSdkHandler::j2cGetEmojiConfiguration(ApiCall&) { return UNBUILT(1); }

}  // namespace quol_apps
