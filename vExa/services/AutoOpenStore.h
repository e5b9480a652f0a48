// Which apps open by themselves in meetings, as the user and the marketplace set it. The main client keeps it in its
// settings; a meeting gets copies.
#pragma once

#include <cstdint>
#include <functional>
#include <vector>

#include "platform/KorString.h"
#include "vExa/services/ServiceRecords.h"

namespace quol_apps {

inline constexpr size_t kMaxAutoOpenApps = 5;

// {"autoOpenApps": [...]}. What is no such text has no records.
Text ComposeAutoOpenAppsJson(const std::vector<AutoOpenAppInfo>& records);
std::vector<AutoOpenAppInfo> ParseAutoOpenAppsJson(const Text& json);
std::vector<AutoOpenAppEntry> ConvertAutoOpenAppInfos(const std::vector<AutoOpenAppInfo>& records);

// May a page set its own app to `type`? The marketplace may hold it at another one, and no app may take a full list's place.
bool MaySetAutoOpen(const std::vector<AutoOpenAppInfo>& records, const Text& appId, int32_t type);
// 0 when an app that the marketplace holds at `storedType` may be set to `type`.
int32_t CheckAutoOpenTargetType(int32_t type, int32_t storedType);
int32_t CombineAutoOpenWebFlags(bool first, bool second);
bool IsOpening(const std::vector<AutoOpenAppInfo>& records, const Text& appId);
bool IsAutoOpenListChangeAllowed(const std::vector<Text>& list, const Text& appId, bool add);

// The user's choice for one app. False when it is refused or changes nothing.
bool SetAutoOpenType(std::vector<AutoOpenAppInfo>& records, const Text& appId, int32_t type);
// Takes over the marketplace's own list.
void MergeWebAutoOpenApps(std::vector<AutoOpenAppInfo>& records, const std::vector<WebAutoOpenInfo>& webApps);
// Records that say nothing any more go.
void DropEmptyAutoOpenRecords(std::vector<AutoOpenAppInfo>& records);

// The main client's settings of the signed-in user. There is one for all helpers of the process. Every operation answers
// false while nobody is signed in, and after a write that the settings refused: then nothing has changed.
//
// There are two lists, each with a window of its own: the records, and the plain list of older clients. An app opens by
// itself when either says so. A window shows its own list only, and turns an app on there; what is turned off in one is off
// in both, so the user's last choice holds. When the records are first read after a sign-in, they take the older list's apps
// over.
class AutoOpenStore {
 public:
  static AutoOpenStore& GetInstance();

  bool GetRecords(std::vector<AutoOpenAppInfo>& records);
  // `change` edits the records and answers whether there is something to write. It may run more than once.
  bool ChangeRecords(const std::function<bool(std::vector<AutoOpenAppInfo>&)>& change);
  bool GetOlderList(std::vector<Text>& appIds);
  // What each of the lists says of one app.
  bool IsOnInRecords(const Text& appId);
  bool IsOnInOlderList(const Text& appId);

  // The user's choice in the window of the records, and in that of the older list.
  enum class Outcome { Refused, NotStored, Stored };  // refused is also what changes nothing
  Outcome SetOpenType(const Text& appId, int32_t type);
  bool SetInOlderList(const Text& appId, bool opens);

 private:
  struct Lists {
    std::vector<AutoOpenAppInfo> records;
    std::vector<Text> older;
  };
  // The client may change users without a sign-off that reaches us.
  struct User {
    uint64_t serial = 0;
    Text id;
    friend bool operator==(const User&, const User&) = default;
  };
  bool Load();
  bool Change(const std::function<bool(Lists&)>& change);
  static bool TakeOverOlderList(Lists& lists);

  Lists mLists;
  bool mIsLoaded = false;
  bool mWereRecordsRead = false;
  User mUser;             // whose they are
  uint64_t mVersion = 0;  // counts changes
};

}  // namespace quol_apps
