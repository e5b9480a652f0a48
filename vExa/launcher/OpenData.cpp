/*
 * Decides when the record of an open has ended, and merges a page's former record with the one
 * that a refresh brought.
 */
#include "vExa/launcher/OpenData.h"

#include "vExa/core/ModuleParts.h"

namespace quol_apps {
namespace {

// An open without a conversation has a record of it all the same, with the environment's word for it.
bool NamesConversation(const std::optional<VexaChatContext>& chat) {
  return chat && (!chat->session_id.IsEmpty() || !chat->phone_sms_extension.IsEmpty() || chat->meetingUserNodeId != 0 ||
                  !chat->link.IsEmpty());
}

}  // namespace

// A serial of 0 is skipped, so a record with both at 0 is never over.
bool OpenData::IsOver() const {
  return (userSerial != 0 && userSerial != VexaInterfaceImpl::UserSerial()) ||
         (meetingSerial != 0 && meetingSerial != Cache()->MeetingSerial());
}

OpenDataPtr RefreshedOpenData(const OpenDataPtr& former, const OpenDataPtr& brought) {
  if (!former || former == brought || former->IsOver()) return brought;
  // Works on a copy, so neither argument changes. The former `config` is not carried over.
  auto data = std::make_shared<OpenData>(
      brought ? *brought : OpenData{.userSerial = former->userSerial, .meetingSerial = former->meetingSerial});
  const Text& invitationId = data->launch.invitationId;
  // A new invitation without an action keeps its own launch data; the former action belonged to
  // another invitation.
  if (data->launch.action.IsEmpty() && (invitationId.IsEmpty() || invitationId == former->launch.invitationId))
    data->launch = former->launch;
  if (!NamesConversation(data->chat)) data->chat = former->chat;
  if (!data->openParamText || data->openParamText->IsEmpty()) data->openParamText = former->openParamText;
  if (data->contactCenterText.IsEmpty()) data->contactCenterText = former->contactCenterText;
  if (!data->rights) data->rights = former->rights;
  return data;
}

}  // namespace quol_apps
