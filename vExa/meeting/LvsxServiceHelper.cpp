/*
 * Stands between the meeting's window and the streams' records. The interface calls take the
 * module lock and then work on the record book, the meeting's delegate or the slot of the window's
 * sink. Where a call needs the delegate and there is no meeting, it answers false or 0, or leaves
 * the caller's list as it was. The book calls back through two lambdas that read the same slot, so
 * setting or removing the sink also decides whether the book starts apps and lets starts time out.
 */
#include "vExa/meeting/LvsxServiceHelper.h"

#include "platform/Guid.h"
#include "vExa/core/Log.h"
#include "vExa/core/ModuleLock.h"
#include "vExa/core/ModuleParts.h"
#include "vExa/meeting/ILvsxUISink.h"
#include "vExa/webservice/QuolAppWebService.h"

namespace quol_apps {
// Both lambdas keep `this` and read mUiSink. The header declares mUiSink before mBook, so the slot
// is built first and outlives the book with its timers; keep that order.
LvsxServiceHelper::LvsxServiceHelper()
    : mBook({[this] { return mUiSink.Get() != nullptr; },
             [this](uint32_t owner, const Text& appId, uint32_t status) {
               mUiSink.Call(&ILvsxUISink::OnLvsxAppStatus, owner, appId, status);
             }}) {}

LvsxServiceHelper::~LvsxServiceHelper() { Log(kLogInfo, "~LvsxServiceHelper") << ", clear data"; }

void LvsxServiceHelper::SetLvsxUISink(ILvsxUISink* sink) {
  ModuleLock::Hold hold;
  // A null sink changes nothing, so RemoveLvsxUISink is the way to detach one.
  if (!sink) return;
  mUiSink = sink;
  mUiSink.Call(&ILvsxUISink::OnLvsxSinkReady);
}

void LvsxServiceHelper::RemoveLvsxUISink() {
  ModuleLock::Hold hold;
  // From here `listens` answers false to the book. Its records stay, and a sink that is set later
  // finds them.
  mUiSink = nullptr;
}

bool LvsxServiceHelper::GetLvsxAANListInfo(std::vector<LvsxAANAppInfo>& apps) {
  ModuleLock::Hold hold;
  if (!Meeting()) return false;
  mBook.List({}, apps);
  return true;
}

void LvsxServiceHelper::UpdateLvsxAANInfoForOwner(uint32_t ownerIndex, std::vector<LvsxAANAppInfo>& apps) {
  ModuleLock::Hold hold;
  if (Meeting() && Meeting()->IsLvsxFeatureEnabled()) mBook.ListOwner(ownerIndex, apps);
}

uint32_t LvsxServiceHelper::UpdateLvsxAppState(uint32_t ownerIndex, const Text& appId, uint32_t action) {
  ModuleLock::Hold hold;
  return mBook.UpdateLvsxAppState(ownerIndex, appId, action);
}

bool LvsxServiceHelper::RespondLvsxPermissionRequests(const std::vector<Text>& appIds, uint32_t ownerIndex, bool allow) {
  ModuleLock::Hold hold;
  return mBook.RespondLvsxPermissionRequests(appIds, ownerIndex, allow);
}

void LvsxServiceHelper::GetLvsxAppList(std::vector<Text>& appIds) {
  ModuleLock::Hold hold;
  if (!Meeting()) return;
  // Adds to what the caller's list already holds.
  for (const LvsxAppListEntry& entry : Meeting()->GetLvsxAppList())
    if (entry.active) appIds.push_back(entry.appId);
}

// Nobody waits for the answer here; the meeting's helper takes only answers to its own questions.
bool LvsxServiceHelper::RequestLvsxAppsInfo(const std::vector<Text>& appIds) {
  ModuleLock::Hold hold;
  const std::vector<Text> ids = appIds;
  if (!Meeting() || ids.empty() || Meeting()->IsMyselfHost()) return false;
  VexaWebApiAccessor* accessor = QuolAppWebService::GetInstance()->GetAccessor();
  // The new GUID only labels the request and is kept nowhere. The result comes from handing the
  // request over and tells nothing of the apps.
  return accessor && accessor->GetVexaLvsxInfo(ids, Kor::KorGUID().ToText());
}

uint32_t LvsxServiceHelper::GetLvsxMode() {
  ModuleLock::Hold hold;
  return Meeting() ? Meeting()->GetLvsxPermissionMode() : 0;
}
void LvsxServiceHelper::SetLvsxMode(uint32_t mode) {
  ModuleLock::Hold hold;
  if (Meeting()) Meeting()->SetLvsxPermissionMode(mode);
}
uint32_t LvsxServiceHelper::GetLvsxAppAccessState() {
  ModuleLock::Hold hold;
  return Meeting() ? Meeting()->GetLvsxAppAccessState() : 0;
}
bool LvsxServiceHelper::IsLvsxFeatureEnabled() {
  ModuleLock::Hold hold;
  return Meeting() && Meeting()->IsLvsxFeatureEnabled();
}
uint32_t LvsxServiceHelper::GetAANState() {
  ModuleLock::Hold hold;
  return Meeting() ? Meeting()->GetAANState() : 0;
}
uint32_t LvsxServiceHelper::SetAANState(uint32_t value) {
  ModuleLock::Hold hold;
  return Meeting() ? Meeting()->SetAANState(value) : 0;
}

void LvsxServiceHelper::WriteLvsxDiagLog(int32_t code, const Text& appId, const Text& reason) {
  Text name;
  // Several owners can have a record of one app, and the first name that isn't empty wins.
  // Records() gives a copy, so the loop doesn't walk the book itself.
  for (const LvsxAppRecord& record : mBook.Records())
    if (record.appId == appId && name.IsEmpty()) name = record.displayName;
  VexaHead head;
  if (name.IsEmpty() && LvsxRecordBook::FindHead(appId, head)) name = head.displayName;
  // Code 7 for app "a1", named "Notes", with reason "late" gives
  // "7,AppId:a1,Name:Notes,Reason:late". With code 0 the line ends after the name, whatever reason
  // was passed.
  Text line = std::to_string(code) + ",AppId:" + appId.Str() + ",Name:" + name.Str();
  if (code != kDiagRuns) line += ",Reason:" + reason;
  Log(kLogInfo, "WriteLvsxDiagLog") << line;
  if (Meeting()) Meeting()->WriteLvsxDiagLogToMeeting("LVSX_APP", line);
}

}  // namespace quol_apps
