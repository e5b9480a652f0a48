// What the module knows per app and running environment, and what it knows of the environments themselves: one store for
// the whole process. Used under the module lock, like everything in the module.
#pragma once

#include <json/json.h>

#include <deque>
#include <list>
#include <map>
#include <set>
#include <tuple>
#include <unordered_map>
#include <vector>

#include "platform/UserRecord.h"
#include "vExa/core/CoreRecords.h"
#include "vExa/core/ModuleLock.h"
#include "vExa/core/RunningApps.h"
#include "vExa/core/RunningEnv.h"
#include "vExa/launcher/CachedRecords.h"
#include "vExa/launcher/OpenData.h"
#include "vExa/webservice/AppDownloads.h"
#include "vExa/webservice/VexaContext.h"
#include "vExa/webservice/VexaJsConfig.h"

namespace quol_apps {

class IVexaServiceUISink;
class VexaServiceHelper;
struct J2CAPIInfo;
struct VexaShareInfoAttr;

// One value for each app in each environment.
template <class T>
class PerAppEnv {
 public:
  // Null when there is none.
  const T* Find(const VexaAppEnvKey& key) const {
    const auto found = mValues.find(key);
    return found == mValues.end() ? nullptr : &found->second;
  }
  const T* Find(const Text& appId, VExaRunningEnv env) const { return Find(VexaAppEnvKey(appId, env)); }
  // An empty value when there is none.
  T Get(const Text& appId, VExaRunningEnv env) const {
    const T* value = Find(appId, env);
    return value ? *value : T();
  }
  // Makes an empty value when there is none.
  T& At(const Text& appId, VExaRunningEnv env) { return mValues[VexaAppEnvKey(appId, env)]; }
  void Set(const Text& appId, VExaRunningEnv env, T value) { At(appId, env) = std::move(value); }
  void Erase(const Text& appId, VExaRunningEnv env) { mValues.erase(VexaAppEnvKey(appId, env)); }
  template <class Test>
  void EraseIf(Test&& test) {
    std::erase_if(mValues, [&](const auto& entry) { return test(entry.first); });
  }
  void Clear() { mValues.clear(); }

  auto begin() const { return mValues.begin(); }  // in the order of the keys
  auto end() const { return mValues.end(); }

 private:
  std::map<VexaAppEnvKey, T> mValues;
};

// --- What the cache keeps, by what it ends with

// With the meeting in its environments, with the user everywhere else.
struct DataOfApps {
  PerAppEnv<VexaAppTokenInfo> mAppTokens;  // through the cache's operations, but for a walk over all
  PerAppEnv<Text> mHostAppTexts;           // the client's, which take the place of each open's own
  PerAppEnv<VexaAppFeatureInfo> mAppFeatures;
  PerAppEnv<Text> mLaunchTrackingIds;
  PerAppEnv<Text> mShareLinks;
  PerAppEnv<OpenDataPtr> mLatestOpens;

  template <class Test>
  void EraseIf(const Test& test) {
    auto& [tokens, texts, features, launches, links, opens] = *this;  // one more does not compile until it is here, too
    std::apply([&](auto&... data) { (data.EraseIf(test), ...); }, std::tie(tokens, texts, features, launches, links, opens));
  }
};

// With the page, and at the latest with the user or with the meeting's service.
struct DataOfPages {
  PerAppEnv<VexaConnectStatus> mConnectStatus;       // of apps that are connected across the two processes
  PerAppEnv<std::map<Text, Text>> mPendingJsEvents;  // that wait for an app's page: name to data
  std::map<Text, RenderedAppRecord> mRenderedApps;   // that draw into the meeting's picture, by app id
  uint32_t mAuthFeatureOptionCount = 0;              // refreshes of the launcher since its configuration was verified
};

struct DataOfUser {
  std::map<Text, VexaJsConfigResult> mLocalAppJsConfigs;  // by the request id of the call
  std::map<Text, GenerateImageRequestInfo> mGenerateImageRequests;
  std::set<VExaRunningEnv> mInstallAppsFetchingEnvs;
  std::unordered_map<Text, Text> mInstalledAppMetadata;  // an app's options
  std::vector<Text> mSyncedAppIdList;                    // the apps to open in a meeting, as both processes know them
  QHAccessInfo mQHAccessInfo;
  VexaJoinNewMeetingInfo mJoinNewMeetingInfo;
  Text mOpenPurposeCid;         // of the app whose collaboration opened last
  Text mMarketplaceTargetPath;  // of the marketplace's latest push
};

struct DataOfMeeting {
  Text mBoMeetingConfId;              // the UUID of the breakout room that I am in
  Text mCollaborationInvitationUUID;  // of the newest collaboration
  FileCollaborationInfo mFileCollaborationInfo;
};

// With the user as well as with the meeting.
struct DataOfUserAndMeeting {
  std::map<Text, int32_t> mJsConfigVerifyRetries;     // by app id
  std::vector<PendingLvsxStatus> mLvsxAppStatusList;  // in the order of arrival
  std::set<Text> mLvsxAppsAskedFor;                   // that shall stream in my name once the host allows it
};

class QuolAppDataCache : public DataOfApps,
                         public DataOfPages,
                         public DataOfUser,
                         public DataOfMeeting,
                         public DataOfUserAndMeeting {
 public:
  static QuolAppDataCache* GetInstance();

  // --- Per app and environment
  // False when the app has no token that is still good.
  bool GetCachedVexaToken(const Text& appId, VExaRunningEnv env, Text& token) const;
  void SetCachedVexaToken(const Text& appId, const VexaAppTokenInfo& info, VExaRunningEnv env);  // only a good one is kept
  void RemoveCachedVexaToken(const Text& appId, VExaRunningEnv env);
  void ClearMeetingEnvTokens();
  // Counts up each time. A token that was asked for before is of no use in the meeting, room or role of now.
  uint64_t MeetingTokenSerial() const { return mMeetingTokenSerial; }
  // Counts up when a meeting ends and when the next one begins: what an open brought to the former one is over.
  uint64_t MeetingSerial() const { return mMeetingSerial; }

  uint32_t IsPushAppEnabled(const Text& appId, VExaRunningEnv env) const;
  bool HasCollaborateFeatureOption2(const Text& appId, VExaRunningEnv env) const;
  Text GetLaunchTrackingId(const Text& appId, VExaRunningEnv env) const;
  void SetShareLink(VExaRunningEnv env, const Text& appId, const Text& link);

  // --- What pages were opened with. Neither answer is null.
  // The page's own record; for a page in one of the client's own web views it is that of its app's latest open.
  OpenDataPtr GetOpenData(const Text& appId, VExaRunningEnv env, const Text& webviewId) const;
  OpenDataPtr GetLatestOpen(const Text& appId, VExaRunningEnv env) const;
  // The context has been handed on; `isTaken`: to a web view that the module loads, whose page has its own record;
  // `isGivenUp`: to nobody, because that web view is gone.
  void SetLatestOpen(VExaRunningEnv env, const VexaContext& context, bool isTaken, bool isGivenUp);
  // The client clears the app in that environment.
  void ClearOpenData(const Text& appId, VExaRunningEnv env, const Text& webviewId);

  // --- Apps that are connected across the two processes
  void UpdateConnectedAppStatus(VExaRunningEnv env, const Text& appId, const Text& sourceId, const Text& targetId,
                                const Text& currentUrl, int32_t state);
  bool IsAppConnected(VExaRunningEnv env, const Text& appId) const;
  int32_t GetConnectedAppState(VExaRunningEnv env, const Text& appId) const;
  bool GetConnectedAppStatus(VExaRunningEnv env, const Text& appId, VexaConnectStatus& status) const;

  // --- Events that wait for an app's page
  void SavePendingJsEvent(const Text& appId, VExaRunningEnv env, const Text& eventName, const Text& eventData);
  std::map<Text, Text> GetPendingJsEvents(const Text& appId, VExaRunningEnv env) const;

  // --- "config"
  int32_t GetJsConfigVerifyRetryCount(const Text& appId) const;
  void SetJsConfigVerifyRetryCount(const Text& appId, int32_t count);

  // --- Apps that draw into the meeting's picture, by app id
  // A copy; an empty record when there is none.
  RenderedAppRecord GetRenderingContext(const Text& appId);
  bool GetRenderedAppRecord(const Text& appId, RenderedAppRecord& record) const;
  void SetRenderedAppState(const Text& appId, const Text& view, const Text& webviewId, uint32_t cutout);
  void RemoveRenderedAppRecord(const Text& appId) { mRenderedApps.erase(appId); }
  void RemoveAppsRenderedFrom(const Text& webviewId) {
    std::erase_if(mRenderedApps, [&](const auto& app) { return app.second.webviewId == webviewId; });
  }
  Text GetImmersiveAppId() const;
  Text GetCameraModeAppId() const;
  Text GetRenderedAppView(const Text& appId);  // "immersive", "camera" or empty

  // --- The service helpers, by environment
  // A meeting environment has the meeting's helper; any other that has none has the main client's, and the waiting room in
  // the meeting's process the meeting's. May be null.
  VexaServiceHelper* GetServiceHelperByEnv(VExaRunningEnv env) const;
  HostPtr<IVexaServiceUISink> GetServiceUISink(VExaRunningEnv env) const;  // the host's user interface behind that helper
  std::map<VExaRunningEnv, VexaServiceHelper*> mServiceHelpers;

  // --- Generated images
  void AddGenerateImageRequest(const Text& requestId, const GenerateImageRequestInfo& request);
  bool GetGenerateImageRequest(const Text& requestId, GenerateImageRequestInfo& request) const;
  void RemoveGenerateImageRequest(const Text& requestId) { mGenerateImageRequests.erase(requestId); }
  // The generation that waits for the download, and its record; empty when none does.
  Text FindGenerateImageRequest(const Text& downloadId, GenerateImageRequestInfo& request) const;
  void AddDeliveredImageId(const Text& sha256);  // once each; the oldest of a hundred makes room
  std::deque<Text> mDeliveredImageIds;

  // --- Single records
  void ClearJoinMeetingInfo() { mJoinNewMeetingInfo = {}; }

  // --- Ends
  // The user signed off.
  void SignOff();
  // The meeting ended: drops all that belonged to it.
  void ResetMeetingEnvData();
  // Its service ends, too. Its pages may close later, when nobody here hears of it any more.
  void EndPagesOfMeeting();
  // The apps of the meeting have to be verified anew.
  void ClearMeetingEnvState(bool withTokens);

  // --- The environment: its host, its user, its launcher
  // Hold the record while you walk one of its lists.
  VexaUserRecordPtr GetUserRecord(VExaRunningEnv env) const;
  bool IsRunningEnvReady(VExaRunningEnv env) const;
  bool IsWebinarAttendee() const;
  bool IsMeetingGuestUser(VExaRunningEnv env) const;
  bool IsGuestLauncherEnabled(VExaRunningEnv env) const;
  bool IsLauncherContextAvailable(VExaRunningEnv env) const;
  Text GetDiscoverUrl(VExaRunningEnv env) const;  // where the launcher shows all apps; empty without a context
  Text GetChannelUrl(VExaRunningEnv env, const Text& channelId) const;
  bool IsMeetingLauncherSource(VExaRunningEnv env) const;
  bool IsUserMeetingTokenEnabled(VExaRunningEnv env) const;
  bool IsAttendeeMeetingTokenAllowed(VExaRunningEnv env) const;
  Text GetLauncherAppId(VExaRunningEnv env) const;
  // Every app passes while no launcher is known, as before the user's record has come.
  bool IsLauncherApp(const Text& appId, VExaRunningEnv env) const;
  // No app does: for all that a launcher may do and others may not.
  bool IsKnownLauncherApp(const Text& appId, VExaRunningEnv env) const;
  bool GetMeetingRenderSize(uint32_t& width, uint32_t& height) const;
  Text GetShareInfoMeetingAttr() const;

  // --- Lab apps and the client's own apps
  bool GetEnv14LauncherRecord(VexaLabAppInfo& app) const;
  bool FindLabApp(const Text& appId, VexaLabAppInfo& app, VExaRunningEnv env) const;
  bool GetLabAppByIndex(int32_t index, bool inMeeting, VexaLabAppInfo& app) const;
  bool IsLabAppEnabled(const Text& appId, VExaRunningEnv env) const;
  bool GetAppRecordOfEnv(const Text& appId, VExaRunningEnv env, VexaInternalAppConf& app) const;
  Text GetAppDomain(const Text& appId, VExaRunningEnv env) const;

  // --- Apps that are loaded from a package on the disk
  enum PackageStatus {
    kNoPackage = 0,
    kPackageIsLatest = 1,
    kPackageIsOlder = 2,  // it may be used while the latest one is fetched
    kPackageIsInvalid = 3,
    kPackageIsTooLarge = 4,
    kPackageIsUnreadable = 5,  // at this moment; it stays
  };
  // A package that may not be used is deleted.
  PackageStatus CheckLocalVexaResource(const Text& appId, VExaRunningEnv env);
  // Whether a downloaded file may become a package: by its size and its digest. The lock is away meanwhile.
  static bool IsSoundPackage(const Text& path, const Text& sha256);
  // Puts such a file in the place of the app's package. False: the package and its record are as they were.
  bool ReplacePackage(const Text& appId, const Text& path, const Text& sha256, uint64_t version);
  // Version 0 forgets the package.
  void SaveLocalResourceVersion(const Text& appId, const Text& sha256, uint64_t version);
  bool IsLocalResourceApp(const Text& appId, const Text& webviewId) const;
  bool IsLocalResourceAppAllowedJsApi(const J2CAPIInfo& call, bool isEvent) const;
  // False when the app is no lab app; else `isOn` is non-zero while it may load from its package.
  bool GetLocalResourceAppSwitch(const Text& appId, VExaRunningEnv env, uint32_t& isOn) const;
  void GetLocalResourceAppIds(VExaRunningEnv env, std::list<Text>& ids) const;  // adds to the list
  Text GetLocalIndexFileName(const Text& appId, VExaRunningEnv env) const;
  Text GetLocalBaseUrl(const Text& appId, VExaRunningEnv env) const;

  // --- What requests and pages are told about the client
  using Headers = std::map<Text, Text>;
  Text GetFeatureOptionMask(VExaRunningEnv env) const;
  // Ask once for each set of headers: an answer of "2" or "3" is given once.
  Text GetAuthFeatureOption(VExaRunningEnv env);
  Headers GetLauncherHeaders(const Text& contextText, const Text& deviceNonce, VExaRunningEnv env);
  void AddClientHeaders(const Text& webviewId, VExaRunningEnv env, Headers& headers);
  static Text GetProductName() { return "desktop"; }
  static Text GetOsName() { return "mac"; }
  static Text GetDeviceType() { return "desktop"; }
  static Text GetClientVersion() { return "7.2.1.88430"; }
  VexaContext GetEnvLauncherContext(VExaRunningEnv env) const;
  VexaContext GetEnvLauncherContextForApp(const Text& appId, VExaRunningEnv env) const;
  VexaContext ComposeLauncherContextWithToken(VExaRunningEnv env, const Text& appId, const Text& meetingToken);
  Text ComposeLauncherInfoJson(VExaRunningEnv env, const Text& meetingToken, const Text& webviewId);

  // --- What a configured page is told
  Text GetRunningContextName(VExaRunningEnv env, const Text& appId, const Text& webviewId);
  void GetJsConfigResponseCommonPart(VExaRunningEnv env, const Text& appId, const Text& webviewId,
                                     const VexaJsConfigResult& config, Json::Value& response);
  Text ComposeRunRenderingContextJson(VExaRunningEnv env, const Text& appId, const Text& webviewId,
                                      const VexaJsConfigResult& config);

 private:
  QuolAppDataCache() = default;
  VExaRunningEnv EnvOfToken(const Text& appId, VExaRunningEnv env) const;
  Text FindRenderedApp(RenderingMode mode) const;

  LocalResourceVersionInfo GetLocalResourceVersion(const Text& appId) const;

  uint64_t mMeetingTokenSerial = 0;
  uint64_t mMeetingSerial = 1;  // OpenData has 0 for none
  Text mLocalResourceVersions;  // stands in for the settings while the client has none
};

// Reads "kind appId pusherId closerId lastNumber". False, with the record untouched, for an empty text.
bool ParseVexaShareInfoAttr(const Text& text, VexaShareInfoAttr& info);

}  // namespace quol_apps
