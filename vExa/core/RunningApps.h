// The running app instances: what each page configured, and what the marketplace said about it.
#pragma once

#include <cstdint>
#include <map>
#include <set>
#include <tuple>
#include <vector>

#include "platform/KorString.h"
#include "platform/UrlTools.h"
#include "vExa/core/JsApiControl.h"
#include "vExa/core/RunningEnv.h"
#include "vExa/services/ServiceRecords.h"

namespace quol_apps {

class QuolAppDataCache;

// One app in one web view under one environment. All instances of a web view are neighbours.
struct VexaRunningAppKey {
  Text appId;
  VExaRunningEnv runningEnv = kMainClientEnv;
  Text webviewId;

  friend bool operator<(const VexaRunningAppKey& a, const VexaRunningAppKey& b) {
    const int order = a.webviewId.Compare(b.webviewId);
    if (order != 0) return order < 0;
    if (a.runningEnv != b.runningEnv) return int32_t(a.runningEnv) < int32_t(b.runningEnv);
    return a.appId < b.appId;
  }
};

// A name of a page's configuration.
struct VexaJsApiEntry {
  enum { kUsable = 0, kNotSupported = 1 };

  int32_t kind = kUsable;
  Text name;
  int32_t code = 0;  // of a refusal
  Text reason;
  int32_t skipCheck = 0;  // 1: calls need no verification
};
using VexaJsApiList = std::map<Text, VexaJsApiEntry>;

struct VexaRunningAppInfo {
  Text appId;  // as the configuring party gave it, so it may be empty
  Text currentUrl;
  UrlInfo parsedUrl;
  VexaJsApiList apiList;
  int32_t width = 0;
  int32_t height = 0;
  uint64_t featureOptions = 0;  // AppFeatureOption
};

// Bits of the marketplace's "feature_option".
enum AppFeatureOption : uint64_t {
  kSkipDomainCheck = 1,
  kSkipApiCheck = 2,
  kKeepServiceWorkers = 64,
  kMayOpenWindows = 128,
  kShownInNavigation = 256,
};

// True when the list holds the name in a usable entry.
bool IsNameInApiList(const Text& name, const VexaJsApiList& list);

// The environment's launcher app? False without a data cache, and while no launcher is known.
bool IsLauncherAppOfEnv(QuolAppDataCache* dataCache, const Text& appId, VExaRunningEnv env);

// The records and the two caches of verdicts. No record has an empty list.
class RunningApps {
 public:
  const std::map<VexaRunningAppKey, VexaRunningAppInfo>& Records() const { return mRecords; }
  const VexaRunningAppInfo* Find(const VexaRunningAppKey& key) const;
  // An empty list removes the record.
  void Update(const VexaRunningAppKey& key, VexaRunningAppInfo record);
  // Drops the record and the verdicts.
  void Remove(const VexaRunningAppKey& key);
  void RemoveByWebviewId(const Text& webviewId);

  // The instances that configured the name and pass the test, in key order.
  template <class Test>
  std::vector<VexaAppInstanceInfo> Select(const Text& name, Test&& test) const {
    std::vector<VexaAppInstanceInfo> targets;
    for (const auto& [key, record] : mRecords)
      if (IsNameInApiList(name, record.apiList) && test(key)) targets.push_back(TargetOf(key, record));
    return targets;
  }
  static VexaAppInstanceInfo TargetOf(const VexaRunningAppKey& key, const VexaRunningAppInfo& record) {
    return {key.appId, record.currentUrl, key.runningEnv, key.webviewId, 1};
  }

  // By API or event name, and by the host and port of a page it may open. A verdict doesn't end with its page: one that
  // opens anew in its web view has no fresh limits.
  JsApiControl* FindCallVerdict(const VexaRunningAppKey& key, const Text& name) { return mCallVerdicts.Find(key, name); }
  JsApiControl* FindUrlVerdict(const VexaRunningAppKey& key, const Text& host) { return mUrlVerdicts.Find(key, host); }
  void KeepCallVerdict(const VexaRunningAppKey& key, const Text& name, const JsApiControl& verdict) {
    mCallVerdicts.Keep(key, name, verdict);
  }
  void KeepUrlVerdict(const VexaRunningAppKey& key, const Text& host, const JsApiControl& verdict) {
    mUrlVerdicts.Keep(key, host, verdict);
  }
  void DropEndedVerdicts(Kor::Time now);

  // The user signed off: only records of the kept app stay.
  void SignOff(const Text& keptAppId);
  // The meeting ended: its records go, but for those of the kept app, and all its verdicts.
  void ClearMeeting(const Text& keptAppId);
  // Its records stay, without what the marketplace said of them.
  void ForgetMeetingVerdicts();

 private:
  struct Verdicts : std::map<VexaRunningAppKey, std::map<Text, JsApiControl>> {
    JsApiControl* Find(const VexaRunningAppKey& key, const Text& name);
    void Keep(const VexaRunningAppKey& key, const Text& name, const JsApiControl& verdict);
  };

  std::map<VexaRunningAppKey, VexaRunningAppInfo> mRecords;
  Verdicts mCallVerdicts;
  Verdicts mUrlVerdicts;
};

}  // namespace quol_apps
