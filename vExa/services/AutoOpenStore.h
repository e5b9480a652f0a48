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

// 0 when an app that the marketplace holds at `storedType` may be set to `type`.
int32_t CheckAutoOpenTargetType(int32_t type, int32_t storedType);
int32_t CombineAutoOpenWebFlags(bool first, bool second);
bool IsAutoOpenListChangeAllowed(const std::vector<Text>& list, const Text& appId, bool add);

// The user's choice for one app. False when it is refused or changes nothing.
bool SetAutoOpenType(std::vector<AutoOpenAppInfo>& records, const Text& appId, int32_t type);
// Takes over the marketplace's own list.
void MergeWebAutoOpenApps(std::vector<AutoOpenAppInfo>& records, const std::vector<WebAutoOpenInfo>& webApps);
// Records that say nothing any more go.
void DropEmptyAutoOpenRecords(std::vector<AutoOpenAppInfo>& records);

// The main client's settings of the signed-in user. There is one for all helpers of the process. Every operation answers
// false while nobody is signed in, and after a write that the settings refused: then nothing has changed.
class AutoOpenStore {
 public:
  static AutoOpenStore& GetInstance();

  bool GetRecords(std::vector<AutoOpenAppInfo>& records);
  // `change` edits the records and answers whether there is something to write. It may run more than once.
  bool ChangeRecords(const std::function<bool(std::vector<AutoOpenAppInfo>&)>& change);

  // The list of older clients. Its apps move into the records when those are first read, and before they are written.
  bool GetInMeetingList(std::vector<Text>& appIds);
  bool ChangeInMeetingList(const Text& appId, bool add);

  void SignOff();

 private:
  struct Lists {
    std::vector<AutoOpenAppInfo> records;
    std::vector<Text> inMeeting;
  };
  bool Load();
  bool Change(const std::function<bool(Lists&)>& change);
  static bool TakeOverOlderList(Lists& lists);

  Lists mLists;
  bool mIsLoaded = false;
  bool mWereRecordsRead = false;
  Text mUserId;           // whose they are
  uint64_t mVersion = 0;  // counts changes
};

}  // namespace quol_apps
