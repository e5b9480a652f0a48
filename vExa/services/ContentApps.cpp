/*
 * Keeps two lists of apps that use the meeting's content: those that the meeting's instances
 * report, and those that participants have. Reports from the meeting rebuild or patch the records
 * first and then tell the window, so a window that asks for List in response gets the new state.
 * List filters at the time of asking, by the room and by whether the summary is available. Most
 * handlers do nothing without a meeting or a window.
 */
#include "vExa/services/ContentApps.h"

#include <algorithm>

#include "platform/Time.h"
#include "vExa/core/Log.h"
#include "vExa/core/ModuleParts.h"
#include "vExa/meeting/LvsxRecordBook.h"
#include "vExa/services/IVexaServiceUISink.h"

namespace quol_apps {
namespace {

int64_t Now() { return Kor::Time::Now().ToMicroseconds(); }

// Any owner state other than access is shown as the owner being away.
uint32_t GetLvsxOwnerStatusCode(uint32_t owner) {
  constexpr uint32_t kOwnerHasAccess = 1;
  return Meeting()->GetUserLvsxOwnerState(owner) == kOwnerHasAccess ? kLvsxHasAccess : kLvsxOwnerAway;
}

}  // namespace

// In the green room these apps have no part.
template <class... A>
void ContentApps::TellWindow(A&&... operationAndArguments) const {
  if (!Meeting()->IsInGreenRoom()) mSink().Call(std::forward<A>(operationAndArguments)...);
}

// In the green room the answer is empty. In a room of its own the participants' apps are left out,
// and the reported ones appear only while the summary is available.
std::vector<LvsxAppRecord> ContentApps::List() const {
  IConfAppDelegate* meeting = Meeting();
  if (!meeting || meeting->IsInGreenRoom()) return {};
  std::vector<LvsxAppRecord> apps;
  if (meeting->IsAANSummaryAvailable()) apps = mLvsxAANRecords;
  if (!IsInRoomOfItsOwn(*meeting)) apps.insert(apps.end(), mLvsxUserAppRecords.begin(), mLvsxUserAppRecords.end());
  return apps;
}

// Owner, app and kind together identify a record, so the same app may be listed once for each of
// several owners. The pointer leads into the vector and is void once that grows or is replaced;
// null means no match.
LvsxAppRecord* ContentApps::Find(std::vector<LvsxAppRecord>& records, const LvsxAppRecord& like) {
  const auto found = std::ranges::find_if(records, [&](const LvsxAppRecord& other) {
    return other.ownerIndex == like.ownerIndex && other.appId == like.appId && other.infoKind == like.infoKind;
  });
  return found == records.end() ? nullptr : &*found;
}

void ContentApps::OnLvsxAANListChanged() {
  if (!Meeting() || !mSink()) return;
  std::vector<LvsxAANAppInfo> apps;
  for (uint32_t i = 0, count = Meeting()->GetLvsxInstanceCount(); i < count; ++i)
    Meeting()->UpdateUserAuthorizerUserName(i, apps);
  // The new list is built aside, so the old one stays whole until the move below.
  std::vector<LvsxAppRecord> rebuilt;
  for (const LvsxAANAppInfo& app : apps) {
    LvsxAppRecord record;
    record.appId = app.appId;
    record.displayName = app.displayName;
    record.infoKind = app.infoKind;
    record.iconPath = app.iconPath;
    record.extraTexts = app.extraTexts;
    record.ownerName = app.ownerName;
    record.ownerIndex = app.ownerIndex;
    record.status = app.infoKind == kKindPerParticipant ? GetLvsxOwnerStatusCode(app.ownerIndex) : kLvsxUsesContent;
    record.extraText1 = app.extraText1;
    record.extraText2 = app.extraText2;
    record.updateTime = Now();
    // Several instances may report the same app; the later report replaces the earlier one in its
    // place.
    if (LvsxAppRecord* known = Find(rebuilt, record))
      *known = record;
    else
      rebuilt.push_back(record);
  }
  mLvsxAANRecords = std::move(rebuilt);
  TellWindow(&IVexaServiceUISink::OnLvsxAANListUpdated);
}

void ContentApps::OnLvsxAANIconPathChanged(Text appId, Text path) {
  if (!Meeting() || !mSink()) return;
  // The path belongs to the app, so the records of all its owners take it.
  for (LvsxAppRecord& record : mLvsxAANRecords)
    if (record.appId == appId) record.iconPath = path;
  TellWindow(&IVexaServiceUISink::OnLvsxAANIconPathChanged, appId, path);
}

void ContentApps::OnLvsxAANExtraTextChanged(Text appId, Text text) {
  if (!Meeting() || !mSink()) return;
  for (LvsxAppRecord& record : mLvsxAANRecords)
    if (record.appId == appId) record.extraText1 = text;
  TellWindow(&IVexaServiceUISink::OnLvsxAANExtraTextChanged, appId, text);
}

void ContentApps::OnLvsxAANStateChanged() {
  if (!Meeting() || !mSink()) return;
  if (!Meeting()->IsAANSummaryAvailable()) mLvsxAANRecords.clear();
  TellWindow(&IVexaServiceUISink::OnLvsxAANStateChanged);
}

// The window may change the list while it is told.
void ContentApps::OnLvsxOwnerStatesChanged() {
  if (!Meeting() || !mSink()) return;
  // Goes through a copy, because a call to the window may change the member list and would break a
  // loop over it. Each record is therefore looked up again, and one that has gone meanwhile is
  // skipped.
  for (const LvsxAppRecord& known : std::vector(mLvsxAANRecords)) {
    if (known.infoKind != kKindPerParticipant) continue;
    const uint32_t status = GetLvsxOwnerStatusCode(known.ownerIndex);
    LvsxAppRecord* record = Find(mLvsxAANRecords, known);
    if (!record || record->status == status) continue;
    record->status = status;
    record->updateTime = Now();
    // The window gets a copy, since the pointer may no longer hold once the window has changed the
    // list.
    const LvsxAppRecord changed = *record;
    TellWindow(&IVexaServiceUISink::OnLvsxAANStatusChanged, changed, changed.ownerIndex, status);
  }
}

void ContentApps::OnBotRelationChange() {
  if (!Meeting() || !mSink()) return;
  for (const LvsxAppRecord& known : std::vector(mLvsxAANRecords)) {
    if (known.infoKind != kKindPerParticipant) continue;
    const Text name = Meeting()->GetBotRelatedUserName(known.ownerIndex);
    LvsxAppRecord* record = Find(mLvsxAANRecords, known);
    // An unchanged name is not reported again.
    if (!record || record->extraText2 == name) continue;
    record->extraText2 = name;
    const LvsxAppRecord changed = *record;
    Log(kLogInfo, "OnBotRelationChange") << ", appId : " << changed.appId << ", ownerIndex : " << changed.ownerIndex;
    mSink().Call(&IVexaServiceUISink::OnLvsxAANOwnerNameChanged, changed, changed.ownerIndex, name);
  }
}

// The set is the owner's whole list, so his old records go first. If owner 7 had a and b and now
// reports b and c, then b and c remain; an empty set just clears his apps.
void ContentApps::OnUserPSDKAppListChanged(const std::set<Text>& appIds, uint32_t owner) {
  Log(kLogInfo, "OnUserPSDKAppListChanged") << ", addids size : " << appIds.size();
  std::erase_if(mLvsxUserAppRecords, [=](const LvsxAppRecord& record) { return record.ownerIndex == owner; });
  for (const Text& appId : appIds) {
    LvsxAppRecord record;
    record.appId = appId;
    record.status = kLvsxListed;
    record.updateTime = Now();
    record.ownerIndex = owner;
    record.infoKind = kKindOfUser;
    record.extraTexts = {"chat", "files"};
    mLvsxUserAppRecords.push_back(record);
  }
  mSink().Call(&IVexaServiceUISink::RefreshAppList);
}

}  // namespace quol_apps
