/*
 * Keeps the records of running app instances and, apart from them, two caches of verdicts under
 * the same kind of key. Lookups hand out pointers into the maps, which last until that entry is
 * erased. Records and verdicts end separately: dropping a web view takes only its records, while
 * passing time takes only verdicts. Nothing here takes a lock.
 */
#include "vExa/core/RunningApps.h"

#include "vExa/launcher/QuolAppDataCache.h"

namespace quol_apps {

bool IsNameInApiList(const Text& name, const VexaJsApiList& list) {
  auto entry = list.find(name);
  return entry != list.end() && entry->second.kind == VexaJsApiEntry::kUsable;
}

bool IsLauncherAppOfEnv(QuolAppDataCache* dataCache, const Text& appId, VExaRunningEnv env) {
  return dataCache && dataCache->IsKnownLauncherApp(appId, env);
}

const VexaRunningAppInfo* RunningApps::Find(const VexaRunningAppKey& key) const {
  auto record = mRecords.find(key);
  return record == mRecords.end() ? nullptr : &record->second;
}

void RunningApps::Update(const VexaRunningAppKey& key, VexaRunningAppInfo record) {
  if (record.apiList.empty()) {
    mRecords.erase(key);
  } else {
    mRecords.insert_or_assign(key, std::move(record));
  }
}

void RunningApps::Remove(const VexaRunningAppKey& key) {
  mRecords.erase(key);
  mCallVerdicts.erase(key);
  mUrlVerdicts.erase(key);
}

void RunningApps::RemoveByWebviewId(const Text& webviewId) {
  std::erase_if(mRecords, [&](const auto& entry) { return entry.first.webviewId == webviewId; });
}

JsApiControl* RunningApps::Verdicts::Find(const VexaRunningAppKey& key, const Text& name) {
  auto app = find(key);
  if (app == end()) return nullptr;
  auto verdict = app->second.find(name);
  return verdict == app->second.end() ? nullptr : &verdict->second;
}

void RunningApps::Verdicts::Keep(const VexaRunningAppKey& key, const Text& name, const JsApiControl& verdict) {
  // A verdict that is already there is renewed in place, not replaced, so pointers from Find stay
  // valid.
  auto [kept, isNew] = (*this)[key].try_emplace(name, verdict);
  if (!isNew) kept->second.Renew(verdict, Kor::Time::Now());
}

void RunningApps::DropEndedVerdicts(Kor::Time now) {
  for (Verdicts* verdicts : {&mCallVerdicts, &mUrlVerdicts}) {
    for (auto app = verdicts->begin(); app != verdicts->end();) {
      std::erase_if(app->second, [&](const auto& verdict) { return verdict.second.HasEnded(now); });
      // erase returns the next app, so the loop steps on by itself only when the current app still
      // has verdicts.
      app = app->second.empty() ? verdicts->erase(app) : std::next(app);
    }
  }
}

void RunningApps::SignOff(const Text& keptAppId) {
  // Tests the record's appId, not the key's: the record's may be empty where the key's is not.
  std::erase_if(mRecords, [&](const auto& entry) { return !(entry.second.appId == keptAppId); });
  mCallVerdicts.clear();
  mUrlVerdicts.clear();
}

void RunningApps::ClearMeeting(const Text& keptAppId) {
  std::erase_if(mRecords, [&](const auto& entry) {
    return IsMeetingEnv(entry.first.runningEnv) && !(entry.second.appId == keptAppId);
  });
  ForgetMeetingVerdicts();
}

void RunningApps::ForgetMeetingVerdicts() {
  for (Verdicts* verdicts : {&mCallVerdicts, &mUrlVerdicts})
    std::erase_if(*verdicts, [](const auto& app) { return IsMeetingEnv(app.first.runningEnv); });
  for (auto& [key, record] : mRecords) {
    if (!IsMeetingEnv(key.runningEnv)) continue;
    // An entry {0, name, 0, reason, 1} becomes {0, name, 0, empty, 0}: the name stays configured,
    // but its calls need verification again. The kind is kept, so an unsupported name stays
    // unsupported.
    for (auto& [name, entry] : record.apiList) entry = {entry.kind, name, 0, {}, 0};
  }
}

}  // namespace quol_apps
