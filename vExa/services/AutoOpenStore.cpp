/*
 * Works out which apps start by themselves and keeps the signed-in user's two lists in step with
 * the main client's settings. The free functions hold the rules and work on plain vectors, and the
 * store applies them to its cached lists. Load fills that cache for the present user. Change edits
 * a copy, writes what differs and takes the copy over only when the writes have succeeded. Other
 * callers may get in during calls to the main client, so user and version are compared again
 * afterwards.
 */
#include "vExa/services/AutoOpenStore.h"

#include <algorithm>
#include <utility>

#include "vExa/core/JsonRead.h"
#include "vExa/core/ModuleParts.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/services/IPtAppDelegate.h"
#include "vExa/services/ProcessMessages.h"

namespace quol_apps {
namespace {

constexpr const char* kRecordsSetting = "auto_open_infos";
constexpr const char* kOlderListSetting = "auto_open_in_meeting";

auto FindRecord(std::vector<AutoOpenAppInfo>& records, const Text& appId) {
  return std::ranges::find(records, appId, &AutoOpenAppInfo::appId);
}

bool IsConditional(int32_t type) { return type == kAutoOpenWhenAllowed || type == kAutoOpenWhenNotAllowed; }

// Weighs the user's choice against the marketplace's. An app that is not from the web is either
// always on or off. Under a lock, the marketplace's kAutoOpenAlways wins, while its conditional
// type gives way only to the user's kAutoOpenAlways: webType kAutoOpenWhenAllowed with localType
// kAutoOpenOff gives kAutoOpenWhenAllowed.
int32_t OpenTypeOf(const AutoOpenAppInfo& app) {
  const int32_t always = app.localType == kAutoOpenAlways ? kAutoOpenAlways : kAutoOpenOff;
  if (!app.isFromWeb) return always;
  if (app.isLocked) {
    if (app.webType == kAutoOpenAlways) return kAutoOpenAlways;
    if (IsConditional(app.webType)) return always ? always : app.webType;
    return app.localType;
  }
  if (app.webType == kAutoOpenAlways && IsConditional(app.localType)) return kAutoOpenOff;
  // hasOperated tells an app that the user has turned off from one that he has never touched; only
  // the latter follows webType.
  return app.hasOperated || app.localType ? app.localType : app.webType;
}

}  // namespace

// The conditional types count as opening too; an app without a record does not open.
bool IsOpening(const std::vector<AutoOpenAppInfo>& records, const Text& appId) {
  const auto app = std::ranges::find(records, appId, &AutoOpenAppInfo::appId);
  return app != records.end() && OpenTypeOf(*app) != kAutoOpenOff;
}

Text ComposeAutoOpenAppsJson(const std::vector<AutoOpenAppInfo>& records) {
  Json::Value apps(Json::arrayValue);
  for (const AutoOpenAppInfo& record : records) {
    Json::Value& app = apps.append({});
    app["appId"] = ToJson(record.appId);
    app["webType"] = record.webType;
    app["isLocked"] = record.isLocked == 1;
    app["localType"] = record.localType;
    app["isFromWeb"] = record.isFromWeb == 1;
    app["hasOperated"] = record.hasOperated == 1;
  }
  Json::Value json;
  json["autoOpenApps"] = apps;
  return VexaUtil::JsonToString(json);
}

// Entries that are not objects are skipped. Duplicates of an appId are kept, and lookups then find
// the first one.
std::vector<AutoOpenAppInfo> ParseAutoOpenAppsJson(const Text& text) {
  std::vector<AutoOpenAppInfo> records;
  Json::Value json;
  if (!VexaUtil::ParseJsonData(text, json, true)) return records;
  const Json::Value* apps = FindMember(json, "autoOpenApps");
  if (!apps || !apps->isArray()) return records;
  for (const Json::Value& app : *apps) {
    if (!app.isObject()) continue;
    AutoOpenAppInfo record;
    bool isLocked = false, isFromWeb = false, hasOperated = false;
    Read(app, "appId", record.appId);
    Read(app, "webType", record.webType);
    Read(app, "isLocked", isLocked);
    Read(app, "localType", record.localType);
    Read(app, "isFromWeb", isFromWeb);
    Read(app, "hasOperated", hasOperated);
    record.isLocked = isLocked;
    record.isFromWeb = isFromWeb;
    record.hasOperated = hasOperated;
    records.push_back(std::move(record));
  }
  return records;
}

// Each entry carries the outcome of OpenTypeOf in place of the raw localType.
std::vector<AutoOpenAppEntry> ConvertAutoOpenAppInfos(const std::vector<AutoOpenAppInfo>& records) {
  std::vector<AutoOpenAppEntry> entries;
  for (const AutoOpenAppInfo& record : records)
    entries.push_back({record.appId, record.webType, record.isLocked, OpenTypeOf(record), record.isFromWeb});
  return entries;
}

// A conditional stored type allows itself or kAutoOpenAlways, so kAutoOpenOff against
// kAutoOpenWhenAllowed gives 1. A stored kAutoOpenAlways allows only itself.
int32_t CheckAutoOpenTargetType(int32_t type, int32_t storedType) {
  if (storedType == kAutoOpenOff) return 0;
  if (IsConditional(storedType)) return type == storedType || type == kAutoOpenAlways ? 0 : 1;
  return storedType == kAutoOpenAlways && type == kAutoOpenAlways ? 0 : 1;
}

int32_t CombineAutoOpenWebFlags(bool first, bool second) {
  return (first ? kAutoOpenWhenNotAllowed : kAutoOpenOff) | (second ? kAutoOpenWhenAllowed : kAutoOpenOff);
}

bool IsAutoOpenListChangeAllowed(const std::vector<Text>& list, const Text& appId, bool add) {
  const bool isListed = std::ranges::find(list, appId) != list.end();
  return add ? !isListed && list.size() != kMaxAutoOpenApps : isListed;
}

void DropEmptyAutoOpenRecords(std::vector<AutoOpenAppInfo>& records) {
  std::erase_if(records, [](const AutoOpenAppInfo& app) { return !app.localType && !app.isFromWeb; });
}

bool SetAutoOpenType(std::vector<AutoOpenAppInfo>& records, const Text& appId, int32_t type) {
  const auto app = FindRecord(records, appId);
  if (app == records.end()) {
    if (type != kAutoOpenAlways) return false;
    records.push_back({.appId = appId, .localType = kAutoOpenAlways, .hasOperated = 1});
  } else {
    // Choosing the type that is already there still counts as a change until hasOperated is set,
    // because it makes the value the user's own.
    if (app->localType == type && app->hasOperated) return false;
    if (!app->isFromWeb && IsConditional(type)) return false;
    if (app->isFromWeb && app->isLocked && CheckAutoOpenTargetType(type, app->webType) != 0) return false;
    app->localType = type;
    app->hasOperated = 1;
  }
  // An app of the user's own that was just turned off loses its record here, so the iterator must
  // not be used after this.
  DropEmptyAutoOpenRecords(records);
  return true;
}

void MergeWebAutoOpenApps(std::vector<AutoOpenAppInfo>& records, const std::vector<WebAutoOpenInfo>& webApps) {
  const auto ownApps = std::ranges::count_if(
      records, [](const AutoOpenAppInfo& app) { return app.localType == kAutoOpenAlways && !app.isFromWeb; });
  // Records that the marketplace no longer lists lose their web fields. One that the user has
  // always on stays as his own app, unless he had five of those before the merge.
  for (AutoOpenAppInfo& app : records) {
    if (!app.isFromWeb || std::ranges::find(webApps, app.appId, &WebAutoOpenInfo::appId) != webApps.end()) continue;
    app.isFromWeb = app.webType = app.isLocked = 0;
    if (app.localType != kAutoOpenAlways || ownApps >= static_cast<ptrdiff_t>(kMaxAutoOpenApps))
      app.localType = kAutoOpenOff;
  }
  for (const WebAutoOpenInfo& web : webApps) {
    auto app = FindRecord(records, web.appId);
    // Inserting may move the vector's storage, so the iterator is taken anew from insert.
    // localType and hasOperated of a known record stay untouched below, which keeps the user's
    // choice through a merge.
    if (app == records.end()) app = records.insert(records.end(), {web.appId});
    app->isLocked = web.isLocked;
    app->isFromWeb = 1;
    app->webType = CombineAutoOpenWebFlags(web.firstFlag, web.secondFlag);
  }
  DropEmptyAutoOpenRecords(records);
}

// Only apps that are always on and not from the web count towards the five. With five of them, a
// sixth is refused, but a marketplace app may still be turned on.
bool MaySetAutoOpen(const std::vector<AutoOpenAppInfo>& records, const Text& appId, int32_t type) {
  const auto chosen = std::ranges::count_if(
      records, [](const AutoOpenAppInfo& app) { return app.localType == kAutoOpenAlways && !app.isFromWeb; });
  const bool opens = type == kAutoOpenAlways;
  const bool isFull = chosen >= static_cast<ptrdiff_t>(kMaxAutoOpenApps);
  const auto own = std::ranges::find(records, appId, &AutoOpenAppInfo::appId);
  if (own == records.end()) return opens && !isFull;
  if (own->localType == type && own->hasOperated) return false;
  if (!own->isFromWeb && opens && isFull) return false;
  return !own->isLocked || CheckAutoOpenTargetType(type, own->webType) == 0;
}

// The store is never deleted, so no destructor runs for it when the process ends.
AutoOpenStore& AutoOpenStore::GetInstance() {
  static auto* store = new AutoOpenStore;
  return *store;
}

// Returns true only from the check of mIsLoaded, so freshly read lists go through one more turn
// that confirms the user.
bool AutoOpenStore::Load() {
  for (;;) {
    IPtAppDelegate* mainClient = MainClient();
    if (!mainClient) return false;
    const auto present = [&] {
      const Text id = mainClient->GetCurrentUserId();
      return User{VexaInterfaceImpl::UserSerial(), id};
    };
    const User user = present();
    if (VexaInterfaceImpl::HasUserLeft()) return false;
    // Another user's lists must not be served or written back. Raising the version also makes a
    // Change that is under way notice the switch.
    if (user != mUser) {
      mIsLoaded = mWereRecordsRead = false;
      mLists = {};
      mUser = user;
      ++mVersion;
    }
    if (mIsLoaded) return true;
    const uint64_t version = mVersion;
    Text records, older;
    if (!mainClient->GetVexaStringSetting(kRecordsSetting, records) ||
        !mainClient->GetVexaStringSetting(kOlderListSetting, older))
      return false;
    // If the user or the version changed during the reads, or another caller has finished loading,
    // these texts are dropped and the loop starts over.
    if (present() != mUser || version != mVersion || mIsLoaded) continue;
    mLists = {ParseAutoOpenAppsJson(records), SplitStringList(older)};
    mIsLoaded = true;
  }
}

// The lock is away while the settings are written. Whoever finds then that somebody else has changed the lists does his own
// change again on top of that, so that none is lost. One for a user who has left meanwhile is lost with him.
bool AutoOpenStore::Change(const std::function<bool(Lists&)>& change) {
  if (!Load()) return false;
  const User user = mUser;
  for (bool isRepeated = false;; isRepeated = true) {
    if (!Load() || mUser != user) return false;
    const uint64_t version = mVersion;
    Lists lists = mLists;
    const bool isAccepted = change(lists);
    // A refusal on the first turn has written nothing, so it can simply end here. On a later turn
    // the settings may hold this caller's earlier write, so the current lists are written back
    // over it.
    if (!isAccepted && !isRepeated) return false;
    if (!isAccepted) lists = mLists;
    IPtAppDelegate* mainClient = MainClient();
    if (!mainClient) return false;
    // The records first: an app that moves there leaves the older list only when it is safe.
    const bool isOlderListChanged = isRepeated || lists.older != mLists.older;
    if ((isRepeated || lists.records != mLists.records) &&
        !mainClient->SetVexaStringSetting(kRecordsSetting, ComposeAutoOpenAppsJson(lists.records)))
      return false;
    if (!Load() || mUser != user) return false;
    if (isOlderListChanged && !mainClient->SetVexaStringSetting(kOlderListSetting, JoinStringList(lists.older)))
      return false;
    // Two callers may both start at version 7. The first to finish makes it 8; the other sees the
    // difference, applies its change to the new lists and writes both settings again.
    if (version != mVersion || VexaInterfaceImpl::UserSerial() != user.serial) continue;
    ++mVersion;
    mLists = std::move(lists);
    return isAccepted;
  }
}

// Empties the older list into the records, each app as the user's own choice of kAutoOpenAlways.
// Answers false when there was nothing to move, so that Change writes nothing.
bool AutoOpenStore::TakeOverOlderList(Lists& lists) {
  if (lists.older.empty()) return false;
  for (const Text& appId : std::exchange(lists.older, {})) {
    auto app = FindRecord(lists.records, appId);
    if (app == lists.records.end()) app = lists.records.insert(lists.records.end(), {appId});
    app->localType = kAutoOpenAlways;
    app->hasOperated = 1;
  }
  return true;
}

bool AutoOpenStore::GetRecords(std::vector<AutoOpenAppInfo>& records) {
  if (!Load()) return false;
  // The move is tried on each read until it succeeds or the older list is empty; Load resets the
  // flag for a new user.
  const bool isMoved = !mWereRecordsRead && !mLists.older.empty() && Change(TakeOverOlderList);
  mWereRecordsRead = mWereRecordsRead || isMoved || mLists.older.empty();
  Lists lists = mLists;
  if (!mWereRecordsRead) TakeOverOlderList(lists);  // when the settings have refused it, for the answer only
  records = std::move(lists.records);
  if (isMoved)  // the meeting may have copied it before
    SendToConf(ProcessMessage::GetUserDataResult,
               ComposeVexaUserDataJson({{}, UserData::kGetAutoOpenedInMeeting, JoinStringList(lists.older), mUser.id}));
  return true;
}

// GetRecords is called for its side effect, so that the older list's apps have moved before the
// edit. Its result is dropped, since the edit has to work on the copy that Change hands over.
bool AutoOpenStore::ChangeRecords(const std::function<bool(std::vector<AutoOpenAppInfo>&)>& change) {
  std::vector<AutoOpenAppInfo> taken;
  return GetRecords(taken) && Change([&](Lists& lists) { return change(lists.records); });
}

bool AutoOpenStore::GetOlderList(std::vector<Text>& appIds) {
  if (!Load()) return false;
  appIds = mLists.older;
  return true;
}

bool AutoOpenStore::IsOnInRecords(const Text& appId) { return Load() && IsOpening(mLists.records, appId); }
bool AutoOpenStore::IsOnInOlderList(const Text& appId) { return Load() && std::ranges::count(mLists.older, appId) > 0; }

AutoOpenStore::Outcome AutoOpenStore::SetOpenType(const Text& appId, int32_t type) {
  // Set anew on each run of the edit, so it tells of the last one. If the edit never ran, it stays
  // false and the outcome is NotStored.
  bool isRefused = false;
  const bool isStored = Change([&](Lists& lists) {
    const bool isChanged = SetAutoOpenType(lists.records, appId, type);
    // An app that only the older list holds has no record to change, yet turning it off must
    // remove it there. A marketplace app locked at kAutoOpenAlways still opens after the refusal,
    // so the older list keeps it and the outcome is Refused.
    const bool isOff = isChanged ? type != kAutoOpenAlways : type == kAutoOpenOff && !IsOpening(lists.records, appId);
    const bool leavesOlderList = isOff && std::erase(lists.older, appId) > 0;
    isRefused = !isChanged && !leavesOlderList;
    return !isRefused;
  });
  return isStored ? Outcome::Stored : isRefused ? Outcome::Refused : Outcome::NotStored;
}

bool AutoOpenStore::SetInOlderList(const Text& appId, bool opens) {
  return Change([&](Lists& lists) {
    if (opens) {
      if (!IsAutoOpenListChangeAllowed(lists.older, appId, /*add=*/true)) return false;
      lists.older.push_back(appId);
      return true;
    }
    // Worked out before the erase, so that the || below cannot skip it: the app has to go off in
    // both lists.
    const bool isTurnedOff = IsOpening(lists.records, appId) && SetAutoOpenType(lists.records, appId, kAutoOpenOff);
    return std::erase(lists.older, appId) > 0 || isTurnedOff;
  });
}

}  // namespace quol_apps
