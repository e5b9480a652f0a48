// A participant shares a document of an outside service. Its sharer's client lets the invited people in, one by one as their
// addresses become known; the others are told only.
#include <algorithm>

#include "vExa/core/Log.h"
#include "vExa/core/ModuleParts.h"
#include "vExa/meeting/MeetingBridgeAccess.h"
#include "vExa/meeting/MeetingBridgeSinks.h"

namespace quol_apps {
namespace {

// Whoever names an address may be anybody. What is listed for it is his once a page has let him in.
FileCollaborationInfo ReadFile() {
  // Works on a copy, so the grants erased below are missing from this reading alone and stay in
  // the cache. Refusals are not touched: an unconfirmed address on the denied list still counts as
  // denied.
  FileCollaborationInfo file = Cache()->mFileCollaborationInfo;
  for (const MeetingInviteeInfo& invitee : file.invitees)
    if (invitee.isUnconfirmed) file.granted.erase(invitee.email);
  return file;
}

// Null means the address is not on the list; a pointer to an empty text means it is listed without
// a text of its own. Callers rely on that difference. The pointer leads into the map, so the map
// must outlive it.
const Text* Find(const std::map<Text, Text>& byEmail, const Text& email) {
  auto found = byEmail.find(email);
  return found == byEmail.end() ? nullptr : &found->second;
}

// Where the invitee with this address is in the meeting now.
bool FindNodeIds(const FileCollaborationInfo& file, const Text& email, std::vector<uint32_t>& nodeIds) {
  // The address is compared exactly. False means that nobody is invited under it or that no node
  // was found, and callers then pass over this person. One person may have several nodes, hence
  // the vector.
  auto invitee = std::ranges::find(file.invitees, email, &MeetingInviteeInfo::email);
  return invitee != file.invitees.end() &&
         Helper::GetMeetingInviteesNodeIds(invitee->confUserId, invitee->encryptedEmail, nodeIds);
}

// Those whom the page has given no address of their own get the document's, all at once.
void TellWhoIsLetIn(IConfAppDelegate& meeting, uint32_t shareSourceId, const Text& documentUrl,
                    const FileCollaborationInfo& file) {
  // With granted {a: "", b: "u", c: ""}, b gets a call of its own with u, and the nodes of a and c
  // share one call with the document's address. Who is not found now is skipped and can still hear
  // when HandleOnParticipantChangeForDoc runs for him.
  std::vector<uint32_t> together;
  for (const auto& [email, url] : file.granted) {
    // Made anew in each round, or the nodes of one person would be sent the address meant for the
    // next.
    std::vector<uint32_t> nodeIds;
    if (!FindNodeIds(file, email, nodeIds)) continue;
    if (url.IsEmpty())
      together.insert(together.end(), nodeIds.begin(), nodeIds.end());
    else
      meeting.NotifyThirdPartyDocCollaborationGrantResult(shareSourceId, nodeIds, url, true, {});
  }
  if (!together.empty()) meeting.NotifyThirdPartyDocCollaborationGrantResult(shareSourceId, together, documentUrl, true, {});
  // Refusals cannot be put together as the grants are, because each has its own reason.
  for (const auto& [email, reason] : file.denied) {
    std::vector<uint32_t> nodeIds;
    if (FindNodeIds(file, email, nodeIds))
      meeting.NotifyThirdPartyDocCollaborationGrantResult(shareSourceId, nodeIds, documentUrl, false, reason);
  }
}

// Gathers the nodes of all whose address is missing and sends one request for them, or none if
// nobody is found. The answers come back one by one through OnDocCredentialsResponded.
void AskForAddresses(IConfAppDelegate& meeting, uint32_t shareSourceId, const FileCollaborationInfo& file) {
  std::vector<uint32_t> unknown;
  for (const MeetingInviteeInfo& invitee : file.invitees) {
    std::vector<uint32_t> nodeIds;
    // Needs both: no address yet, and an encrypted one by which to find the person. An invitee
    // with neither cannot be looked up here and is left out.
    if (!invitee.email.IsEmpty() || invitee.encryptedEmail.IsEmpty()) continue;
    if (Helper::GetMeetingInviteesNodeIds({}, invitee.encryptedEmail, nodeIds))
      unknown.insert(unknown.end(), nodeIds.begin(), nodeIds.end());
  }
  if (!unknown.empty()) meeting.RequestThirdPartyDocCollaborationCredentials(shareSourceId, unknown);
}

}  // namespace

// The window is told of every sharer's document. Letting people in and asking for addresses follow
// only if the document is valid and the share is my own.
void VexaMeetingBridgeVexaSinkHandle::OnDocPropertyChanged(uint32_t shareSourceId, uint32_t value,
                                                           const CollaborateEntry& document) {
  ModuleLock::Hold hold;
  IConfAppDelegate* meeting = Meeting();
  if (!GetConfServiceHelper()) return;
  // Without a meeting the sharer is 0; the log line and the window's event still go out with that
  // number.
  const uint32_t sharerId = meeting ? meeting->GetSharerUserId(shareSourceId) : 0;
  Log(kLogInfo, "OnThirdPartyDocPropertyChanged")
      << ", share_user_id: " << sharerId << ", new_doc.IsValid(): " << document.IsValid();
  GetMeetingUI().Call(&IVexaServiceUISink::OnThirdPartyDocPropertyChanged, sharerId, value, document);
  if (!meeting || !document.IsValid() || !meeting->IsMyself(sharerId)) return;
  // One reading serves both steps, so that they work from the same lists.
  const FileCollaborationInfo file = ReadFile();
  TellWhoIsLetIn(*meeting, shareSourceId, document.url, file);
  AskForAddresses(*meeting, shareSourceId, file);
}

// The answer is handed on to the window with the share source turned into its sharer's user id. No
// list in the cache changes.
void VexaMeetingBridgeVexaSinkHandle::OnThirdPartyDocCollaborationGrantResult(uint32_t shareSourceId, uint32_t value,
                                                                              bool collaborate, const Text& reason) {
  ModuleLock::Hold hold;
  IConfAppDelegate* meeting = Meeting();
  if (!GetConfServiceHelper() || !meeting) return;
  const uint32_t sharerId = meeting->GetSharerUserId(shareSourceId);
  // Of the reason, the log gets just what LengthForLog makes of it; the window gets the full text.
  Log(kLogInfo, "OnThirdPartyDocCollaborationGrantResult")
      << ", share_source_id: " << shareSourceId << ", share_user_id: " << sharerId << ", collaborate: " << collaborate
      << ", reason: " << LengthForLog(reason);
  GetMeetingUI().Call(&IVexaServiceUISink::OnThirdPartyDocCollaborationGrantResult, sharerId, value, collaborate, reason);
}

// The sharer wants an address. The window gets the sharer's user id and the document's address,
// which the log shows masked.
void VexaMeetingBridgeVexaSinkHandle::OnThirdPartyDocCollaborationCredentialsRequested(uint32_t shareSourceId,
                                                                                       const Text& url) {
  ModuleLock::Hold hold;
  IConfAppDelegate* meeting = Meeting();
  if (!GetConfServiceHelper() || !meeting) return;
  const uint32_t sharerId = meeting->GetSharerUserId(shareSourceId);
  Log(kLogInfo, "OnThirdPartyDocCollaborationCredentialsRequested")
      << ", share_user_id: " << sharerId << ", doc_url: " << kMasked;
  GetMeetingUI().Call(&IVexaServiceUISink::OnThirdPartyDocCredentialsRequested, sharerId, url);
}

// Stores the address a viewer answered with. The path runs from the viewer's id to the encrypted
// address the meeting has for it, from there to the invitee, and to that invitee's empty email
// field. If a link is missing, nothing is stored.
void VexaMeetingBridgeVexaSinkHandle::OnDocCredentialsResponded(uint32_t viewerId, const Text& url, const Text& email) {
  ModuleLock::Hold hold;
  Log(kLogInfo, "OnThirdPartyDocCollaborationCredentialsResponsed")
      << ", viewer_user_id: " << viewerId << ", doc_url: " << kMasked << ", email: " << kMasked;
  IConfAppDelegate* meeting = Meeting();
  Text encryptedEmail;
  // An empty answer must stop here: stored, it would look the same as no address at all.
  if (!GetConfServiceHelper() || !meeting || email.IsEmpty()) return;
  if (!meeting->GetEncEmailByUserId(viewerId, encryptedEmail)) return;
  Log(kLogInfo, "OnThirdPartyDocCollaborationCredentialsResponsed")
      << ", viewer_user_id: " << viewerId << ", encryptedEmail: " << kMasked;
  // A reference into the cache, not a copy as ReadFile gives, because the address must still be
  // there for later events.
  std::vector<MeetingInviteeInfo>& invitees = Cache()->mFileCollaborationInfo.invitees;
  const auto invitee = std::ranges::find(invitees, encryptedEmail, &MeetingInviteeInfo::encryptedEmail);
  if (invitee == invitees.end()) return;
  const bool isAsked = invitee->email.IsEmpty();  // only who has no address is
  // Spellings that differ in case alone count as one address, so the same one cannot be entered
  // twice in capitals and small letters.
  const auto isSame = [&](const Text& known) { return known.CompareNoCase(email) == 0; };
  // Two answers are refused: one from an invitee who already has an address, so the first answer
  // stands, and one that names an address another invitee already has. Invitees without an address
  // never match, as the answer is not empty here.
  if (!isAsked || std::ranges::any_of(invitees, isSame, &MeetingInviteeInfo::email)) {
    Log(kLogFailure, "OnThirdPartyDocCollaborationCredentialsResponsed")
        << ", refused, viewer_user_id: " << viewerId << ", asked: " << isAsked;
    return;
  }
  invitee->email = email;
  // Goes with the address: while it is set, ReadFile leaves out a grant listed under this address.
  invitee->isUnconfirmed = true;
  // Comes last, so that the cache already holds the address and its mark when the helper hears of
  // it.
  CallHelper(&Helper::OnParticipantDetails, email);
}

namespace {

// By either id, of which a participant may lack one.
const MeetingInviteeInfo* FindInvitee(const FileCollaborationInfo& file, const Text& encryptedEmail,
                                      const Text& confUserId) {
  // An empty id must not match: two people who both lack an encrypted address would otherwise be
  // taken for one. The first invitee that fits by either id is the one.
  const auto found = std::ranges::find_if(file.invitees, [&](const MeetingInviteeInfo& known) {
    return (!encryptedEmail.IsEmpty() && known.encryptedEmail == encryptedEmail) ||
           (!confUserId.IsEmpty() && known.confUserId == confUserId);
  });
  // Points into the given file, so the file must live as long as the result is used.
  return found == file.invitees.end() ? nullptr : &*found;
}

}  // namespace

// An invitee has come, or is somebody else now: whose address is unknown is asked for it, and whom the outside service has
// decided on hears that.
void VexaMeetingBridgeVexaSinkHandle::HandleOnParticipantChangeForDoc(uint32_t userId) {
  ModuleLock::Hold hold;
  IConfAppDelegate* meeting = Meeting();
  if (!GetConfServiceHelper() || !meeting) return;
  // Filled by the next call, together with the document; every message below is sent for this
  // share.
  uint32_t shareSourceId = 0;
  const CollaborateEntry document = meeting->GetMyMeetingAppOwnerEntry(shareSourceId);
  // Without a valid document of my own there is nothing to let anybody into.
  if (!document.IsValid()) {
    Log(kLogInfo, "HandleOnParticipantChangeForDoc") << ", doc error";
    return;
  }
  Text encryptedEmail, confUserId;
  // Neither result is checked. A text that could not be had stays empty, and FindInvitee passes
  // over an empty id.
  meeting->GetEncEmailByUserId(userId, encryptedEmail);
  meeting->GetConfUserIdByUserId(userId, confUserId);
  Log(kLogInfo, "HandleOnParticipantChangeForDoc")
      << ", encryptedEmail: " << kMasked << ", confUserId: " << kMasked << ", user_id:" << userId;
  // Kept in a local variable because the invitee, the address and the reason found below all point
  // into it.
  const FileCollaborationInfo file = ReadFile();
  const MeetingInviteeInfo* invitee = FindInvitee(file, encryptedEmail, confUserId);
  if (!invitee) return;
  const Text* url = Find(file.granted, invitee->email);
  const Text* reason = Find(file.denied, invitee->email);

  std::vector<uint32_t> nodeIds;
  // Must be the first case: without an address the person cannot stand on either list in a
  // meaningful way, so it is asked for and the lists are not used.
  if (invitee->email.IsEmpty()) {
    if (!meeting->GetUserByUserEncEmail(encryptedEmail, nodeIds)) return;
    Log(kLogInfo, "HandleOnParticipantChangeForDoc") << ", RequestThirdPartyDocCollaborationCredentials";
    meeting->RequestThirdPartyDocCollaborationCredentials(shareSourceId, nodeIds);
  } else if (invitee->isScheduledUser) {
    // A scheduled user is dealt with through the helper, and no grant result is sent from this
    // branch.
    const bool isOnBothLists = url && reason;
    if (!isOnBothLists) CallHelper(&Helper::OnParticipantDetails, invitee->email);
  } else if ((url || reason) && meeting->GetUserByUserEncEmail(encryptedEmail, nodeIds)) {
    Log(kLogInfo, "HandleOnParticipantChangeForDoc")
        << ", NotifyThirdPartyDocCollaborationGrantResult, " << (url ? "true" : "false");
    // Being listed with an empty address means being let in to the document's own address.
    const bool hasOwnUrl = url && !url->IsEmpty();
    // With granted {a: ""}, a gets the document's address, true and an empty reason; standing on
    // the denied list alone, he gets the same address, false and his reason. The reason may be
    // dereferenced because the condition above makes sure that one of the two pointers is set.
    meeting->NotifyThirdPartyDocCollaborationGrantResult(shareSourceId, nodeIds, hasOwnUrl ? *url : document.url,
                                                         url != nullptr, url ? Text() : *reason);
  }
}

}  // namespace quol_apps
