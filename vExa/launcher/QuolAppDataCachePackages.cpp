// The client's own apps: what is configured for them, and the packages from which some of them are loaded.
#include <filesystem>
#include <optional>

#include "platform/Convert.h"
#include "platform/FileName.h"
#include "platform/Settings.h"
#include "vExa/core/JsonRead.h"
#include "vExa/core/Log.h"
#include "vExa/core/ModuleParts.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/hosting/VexaInterfaceImplV2.h"
#include "vExa/jssdk/CallRecords.h"
#include "vExa/services/IPtAppDelegate.h"
#include "vExa/webservice/QuolAppWebService.h"

namespace quol_apps {
namespace {

constexpr const char* kVersionsKey = "com.quol.client.vexa.app.resource.version";
constexpr const char* kSection = "QuolApps";
constexpr uint64_t kMaxPackageSize = 20 * 1024 * 1024;
constexpr const char* kLocalOrigin = "https://apps.localhost";

// A JSON object with a member for each package on this disk.
Json::Value ParseVersions(const Text& text) {
  Json::Value versions;
  return VexaUtil::ParseJsonData(text, versions, true) ? versions : Json::Value(Json::objectValue);
}

uint64_t ToVersion(const Text& text) {
  uint64_t version = 0;
  Kor::StringToUInt64(text, version);
  return version;
}

bool IsTooLarge(const Text& path) {
  std::error_code error;
  const uint64_t size = std::filesystem::file_size(path.c_str(), error);
  return !error && size > kMaxPackageSize;
}

std::filesystem::file_time_type TimeOf(const Text& path) {
  std::error_code error;
  return std::filesystem::last_write_time(path.c_str(), error);
}

bool IsSameDigest(const Text& digest, const Text& expected) {
  return !digest.IsEmpty() && digest.CompareNoCase(expected) == 0;
}

// The digest tells the latest package, whatever is recorded of it: a record comes after its file, and with another user the
// same number may stand for another one. The record tells how old any other package is.
QuolAppDataCache::PackageStatus JudgePackage(const Text& path, const LocalResourceVersionInfo& cached,
                                             const StaticResourceConf& conf) {
  if (IsTooLarge(path)) return QuolAppDataCache::kPackageIsTooLarge;
  const Text digest = VexaUtil::CalcSha256(path);
  if (digest.IsEmpty()) return QuolAppDataCache::kPackageIsUnreadable;
  if (IsSameDigest(digest, conf.fileSHA256)) return QuolAppDataCache::kPackageIsLatest;
  const uint64_t latest = ToVersion(conf.latestVersion), supported = ToVersion(conf.supportedVersion);
  Log(kLogInfo, "CheckLocalVexaResource") << " cached:" << cached.version << ", latest:" << latest
                                          << ", supported:" << supported;
  if (!IsSameDigest(digest, cached.sha256) || conf.forceUpgrade || cached.version == latest || cached.version < supported)
    return QuolAppDataCache::kPackageIsInvalid;
  return cached.version < latest ? QuolAppDataCache::kPackageIsOlder : QuolAppDataCache::kPackageIsLatest;
}

}  // namespace

// Both processes of the client download packages, so the settings hold the truth, and they are read each time. The other
// process may hold them for long: the lock is away meanwhile, as at every call to the host.
LocalResourceVersionInfo QuolAppDataCache::GetLocalResourceVersion(const Text& appId) const {
  Text text = mLocalResourceVersions;
  if (const HostPtr<Kor::PropDataApi> settings = Kor::GetQuolAppPropDataApi())
    settings.Call(&Kor::PropDataApi::ReadText, kVersionsKey, text = {}, kSection, 0, 0);
  LocalResourceVersionInfo info;
  const Json::Value versions = ParseVersions(text);
  if (const Json::Value* entry = FindMember(versions, appId.c_str())) {
    Read(*entry, "version", info.version);
    Read(*entry, "sha256", info.sha256);
    Read(*entry, "indexFileName", info.indexFileName);
  }
  return info;
}

void QuolAppDataCache::SaveLocalResourceVersion(const Text& appId, const Text& sha256, uint64_t version) {
  if (appId.IsEmpty()) return;
  const auto change = [&](const Text& text) {
    Json::Value versions = ParseVersions(text);
    versions.removeMember(appId.Str());
    if (version != 0) {
      Json::Value& entry = versions[appId.Str()];
      entry["version"] = Json::UInt64(version);
      entry["sha256"] = ToJson(sha256);
      entry["indexFileName"] = "";
    }
    return VexaUtil::JsonToString(versions);
  };
  const HostPtr<Kor::PropDataApi> settings = Kor::GetQuolAppPropDataApi();
  if (!settings) {
    mLocalResourceVersions = change(mLocalResourceVersions);
    return;
  }
  for (std::optional<Text> refused;;) {
    Text stored;
    settings.Call(&Kor::PropDataApi::ReadText, kVersionsKey, stored, kSection, 0, 0);
    if (stored == refused) break;  // the other process has not written in between: nothing can be written at all
    if (settings.Call(&Kor::PropDataApi::ReplaceText, kVersionsKey, stored, change(stored), kSection)) return;
    refused = stored;
  }
  Log(kLogFailure, "SaveLocalResourceVersion") << ", not stored, appId:" << appId;
}

bool QuolAppDataCache::IsSoundPackage(const Text& path, const Text& sha256) {
  const bool isTooLarge = IsTooLarge(path);
  if (!isTooLarge && IsSameDigest(VexaUtil::CalcSha256(path), sha256)) return true;
  Log(kLogFailure, "IsSoundPackage") << (isTooLarge ? ", too large" : ", another digest");
  return false;
}

bool QuolAppDataCache::ReplacePackage(const Text& appId, const Text& path, const Text& sha256, uint64_t version) {
  std::error_code error;
  std::filesystem::rename(path.c_str(), VexaUtil::GetAppResourceZipPath(appId).c_str(), error);
  if (error) {
    Log(kLogFailure, "ReplacePackage") << ", appId:" << appId << ", error:" << error.value();
    return false;
  }
  SaveLocalResourceVersion(appId, sha256, version);
  return true;
}

QuolAppDataCache::PackageStatus QuolAppDataCache::CheckLocalVexaResource(const Text& appId, VExaRunningEnv env) {
  const Text path = VexaUtil::GetAppResourceZipPath(appId);
  while (Kor::CFileName(path).IsExists()) {
    const std::filesystem::file_time_type judged = TimeOf(path);
    VexaInternalAppConf app;
    const bool isConfigured = GetAppRecordOfEnv(appId, env, app);
    const PackageStatus status =
        isConfigured ? JudgePackage(path, GetLocalResourceVersion(appId), app.staticResourceConf) : kNoPackage;
    if (status == kPackageIsLatest || status == kPackageIsOlder || status == kPackageIsUnreadable) return status;
    if (TimeOf(path) != judged) continue;  // a download has brought another package meanwhile
    Log(kLogInfo, "CheckLocalVexaResource") << " removed, appId:" << appId << ", status:" << status;
    RemoveFile(path);
    SaveLocalResourceVersion(appId, {}, 0);
    return status;
  }
  return kNoPackage;
}

bool QuolAppDataCache::IsLocalResourceApp(const Text& appId, const Text& webviewId) const {
  if (const auto shown = VexaInterfaceImplV2::GetInstance().GetAppCommonInst(webviewId))
    return shown->Context().IsLocalResource();
  VexaAppListItem head;
  return QuolAppWebService::GetInstance()->GetCachedAppListItem(appId, head) && head.isLocalResource != 0;
}

bool QuolAppDataCache::IsLocalResourceAppAllowedJsApi(const J2CAPIInfo& call, bool isEvent) const {
  if (!IsLocalResourceApp(call.appId, call.webviewId)) return false;
  if (call.funcName == "config") return true;
  return QuolAppWebService::GetInstance()->IsAllowedForLocalApp(call.appId, isEvent ? call.eventName : call.funcName);
}

bool QuolAppDataCache::IsLabAppEnabled(const Text& appId, VExaRunningEnv env) const {
  VexaLabAppInfo app;
  return FindLabApp(appId, app, env) && app.enable && (app.options & VexaLabAppInfo::kNeedsNoCheck) != 0;
}

bool QuolAppDataCache::GetLocalResourceAppSwitch(const Text& appId, VExaRunningEnv env, uint32_t& isOn) const {
  isOn = 0;
  VexaLabAppInfo app;
  if (!FindLabApp(appId, app, env)) return false;
  Log(kLogInfo, "GetLocalResourceAppSwitch") << ", options:" << app.options;
  tqv::MEMORY_LOG("2CD4VGYchRT", "options:" + std::to_string(app.options));
  isOn = app.options & VexaLabAppInfo::kLoadsFromPackage;
  return true;
}

void QuolAppDataCache::GetLocalResourceAppIds(VExaRunningEnv env, std::list<Text>& ids) const {
  Text joined = GetUserRecord(env)->localResourceAppIds;
  if (joined.IsEmpty()) return;
  joined.MakeLower();
  for (Text& id : VexaUtil::SplitString(joined, ",")) ids.push_back(std::move(id));
}

Text QuolAppDataCache::GetLocalIndexFileName(const Text& appId, VExaRunningEnv env) const {
  VexaInternalAppConf app;
  GetAppRecordOfEnv(appId, env, app);
  const Text& name = app.staticResourceConf.indexHtmlFileName;
  return name.IsEmpty() ? "index.html" : name;
}

Text QuolAppDataCache::GetLocalBaseUrl(const Text& appId, VExaRunningEnv env) const {
  VexaInternalAppConf app;
  GetAppRecordOfEnv(appId, env, app);
  return app.localDomain.IsEmpty() ? kLocalOrigin : app.localDomain;
}

Text QuolAppDataCache::GetAppDomain(const Text& appId, VExaRunningEnv env) const {
  VexaInternalAppConf app;
  if (!GetAppRecordOfEnv(appId, env, app)) return {};
  IPtAppDelegate* client = IsMeetingEnv(env) ? nullptr : MainClient();
  return client ? client->ResolvePtUrl(app.requestDomain) : app.requestDomain;
}

}  // namespace quol_apps
