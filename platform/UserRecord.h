// What the client knows about the user's apps in one running environment: the launcher, the addresses, the apps of the
// client's own, and the switches. The client makes a new record when something changes; a record itself never does.
#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <set>
#include <vector>

#include "platform/KorString.h"

namespace quol_apps {

// Where an app that is loaded from a package finds it, and which versions count.
struct StaticResourceConf {
  Text downloadUrl;
  Text backupDownloadUrl;
  Text latestVersion;     // decimal
  Text supportedVersion;  // the oldest that may still be used
  Text fileSHA256;
  bool forceUpgrade = false;            // only the latest version may be used
  bool needResourceDownloaded = false;  // an open waits for the package
  bool needLastestResourceDownloaded = false;
  Text htmlUrl;  // "{version}" stands for the latest version
  Text backupHtmlUrl;
  Text indexHtmlFileName;
};

struct VexaInternalAppConf {
  Text clientId;
  Text domainAllowList;  // joined by ","
  Text sdkBitArray;      // the ids of the page APIs that it may call
  Text requestDomain;
  Text localDomain;
  Text localBasePath;
  Text sdkBitBlockArray;
  Text ext;
  StaticResourceConf staticResourceConf;
};

struct VexaInternalAppsConf {
  Text globalDomainAllowList;
  std::map<Text, VexaInternalAppConf> apps;  // by client id
};

// One of the client's own apps.
struct VexaLabAppInfo {
  enum Option : int64_t { kListed = 1, kInternal = 4, kNeedsNoCheck = 8, kHasOwnUrl = 0x80, kLoadsFromPackage = 0x100 };

  Text name;
  Text appId;
  Text homeUrl;
  int64_t options = 0;  // Option
  int32_t index = 0;
  bool enable = false;
  int64_t extoptions = 0;
  Text picUrl;
  Text customSetting;
  bool enableWebView = false;
};

struct VexaAppHomeUrl {
  Text appId;
  Text homeUrl;
};

struct VexaUserRecord {
  // Bits of `flags`.
  enum Flag : uint64_t {
    kGuestLauncher = 1ull << 2,
    kCollaboration = 1ull << 7,
    kAutoOpenApps = 1ull << 8,
    kDynamicIndicators = 1ull << 9,
    kUserMeetingToken = 1ull << 10,
    kMeetingLauncherSource = 1ull << 13,
    kAttendeeMeetingToken = 1ull << 15,
    kInstalledAppsMetadata = 1ull << 16,
    kConfirmCollaboration = 1ull << 17,
    kFeatureOption36 = 1ull << 18,
    kCloudFiles1 = 1ull << 19,
    kCloudFiles2 = 1ull << 20,
    kCloudFiles3 = 1ull << 21,
    kCloudFiles4 = 1ull << 22,
    kCheckDeepLinkTarget = 1ull << 23,
    kAppOptionHeader = 1ull << 24,
    kGlobalNavigation = 1ull << 25,
  };
  bool Has(Flag flag) const { return (flags & flag) != 0; }

  uint64_t flags = 0;
  int32_t authRefreshLimit = 3;

  Text contextText;  // signed by the service: who the user is
  Text deviceNonce;
  Text userText;
  Text lobbyDomain;

  Text launcherAppId;
  Text launcherAppToken;
  Text launcherContextText;
  Text launcherHomeUrl;
  Text launcherSourceUrl;    // the launcher's page when a meeting is its source
  Text launcherPurpose7Url;  // the launcher's page when it is opened with purpose 7
  Text launcherUrlTemplate;  // "{clientId}"
  Text channelUrlTemplate;   // "{channelId}"
  Text pageUrlTemplate;      // "{clientId}" and "{target_page}"
  Text manageUrl;
  Text discoverUrl;
  Text marketplaceUrl;
  Text marketplaceDomain;
  Text connectorDomain;

  Text globalDomainAllowList;
  std::map<Text, VexaInternalAppConf> appRecords;  // the client's own apps, by app id
  std::map<int32_t, VexaLabAppInfo> labApps;       // by index
  std::vector<VexaAppHomeUrl> appHomeUrls;
  Text localResourceAppIds;  // joined by ","
  std::set<Text> autoOpenAppIds;
};

// Never null. Hold it while you walk one of its lists.
using VexaUserRecordPtr = std::shared_ptr<const VexaUserRecord>;
VexaUserRecordPtr EmptyUserRecord();

}  // namespace quol_apps
