// Downloads of app packages and icons. So many of each kind run at a time; icons wait for their turn, packages don't.
#include <algorithm>
#include <cctype>
#include <filesystem>
#include <iterator>

#include "platform/FileName.h"
#include "platform/Guid.h"
#include "vExa/core/Log.h"
#include "vExa/core/ModuleParts.h"
#include "vExa/core/TempFile.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/services/IPtAppDelegate.h"
#include "vExa/services/VexaServiceHelper.h"
#include "vExa/webservice/QuolAppWebService.h"
#include "vExa/webservice/VexaWebServiceDelegate.h"

namespace quol_apps {
namespace {

constexpr size_t kMostDownloads = 11;
constexpr const char* kUnchecked = ".unchecked";

// An app id becomes part of a path.
bool IsFileName(const Text& appId) {
  return !appId.IsEmpty() && appId.Str().find('/') == std::string::npos && appId.Str().find("..") == std::string::npos &&
         appId.Str().find('\0') == std::string::npos;
}

// A page may be served from the package at this moment, so a download lies beside it until it has been checked. Its id is
// in the name, because both processes of the client download.
Text UncheckedEnding(const Text& downloadId) { return "." + downloadId + kUnchecked; }
Text UncheckedPath(const Text& appId, const Text& downloadId) {
  return VexaUtil::GetAppResourceZipPath(appId) + UncheckedEnding(downloadId);
}

// ".png" of "https://a.b/c/icon.png?v=1/2"; empty for a path that ends in no plain extension.
std::string ExtensionOf(const Text& url) {
  std::string path = url.Str().substr(0, url.Str().find_first_of("?#"));
  if (const size_t scheme = path.find("://"); scheme != std::string::npos) path.erase(0, scheme + 3);
  const size_t slash = path.rfind('/');
  if (slash == std::string::npos) return {};
  const size_t dot = path.find_last_of('.');
  if (dot == std::string::npos || dot < slash || dot + 1 == path.size()) return {};
  std::string extension = path.substr(dot);
  const bool plain = std::all_of(extension.begin() + 1, extension.end(), [](unsigned char c) { return std::isalnum(c); });
  return plain ? extension : std::string();
}

}  // namespace

bool QuolAppWebService::DownloadVexaResource(const VexaResourceDownloadInfo& info) {
  Log(kLogInfo, "DownloadVexaResource") << ", start appId:" << info.appId;
  IWebServiceDelegate* delegate = VexaInterfaceImpl::GetWebServiceDelegate();
  const std::filesystem::path package = VexaUtil::GetAppResourceZipPath(info.appId).Str();
  if (!delegate || package.empty() || info.waiters.empty()) return false;
  if (IsVexaResourceDownloading(info.appId)) {
    Log(kLogInfo, "IsVexaResourceDownloading") << " is downloading, appId: " << info.appId;
    return AddDownloadingVexaResourceVector(info);  // not to another version
  }
  if (mResourceDownloads.size() >= kMostDownloads) {
    Log(kLogInfo, "DownloadVexaResource") << " exceed max count";
    return false;
  }
  // What was on its way when a client ended: no later download has its name.
  RemoveAbandonedFiles(package.parent_path(), [](const auto& file) { return file.extension() == kUnchecked; });

  // The entry stands first: others may join, and the download may end, before the web service has answered.
  const Text downloadId = Kor::KorGUID().ToText();
  mResourceDownloads[downloadId] = info;
  const VExaRunningEnv env = info.waiters.front().runningEnv;
  VexaInternalAppConf conf;
  Cache()->GetAppRecordOfEnv(info.appId, env, conf);
  Text url = info.retried ? conf.staticResourceConf.backupDownloadUrl : conf.staticResourceConf.downloadUrl;
  if (IPtAppDelegate* mainClient = MainClient(); mainClient && !IsMeetingEnv(env)) url = mainClient->ResolvePtUrl(url);

  if (!url.IsEmpty() &&
      delegate->DownloadFileWithParams(url, UncheckedPath(info.appId, downloadId), downloadId, kPackageDownload)) {
    Log(kLogInfo, "DownloadVexaResource") << ", reqId:" << downloadId << ", appId:" << info.appId;
    return true;
  }
  Log(kLogFailure, "DownloadVexaResource") << " download failed url:" << kMasked;
  if (auto failed = mResourceDownloads.extract(downloadId); failed && failed.mapped().waiters.size() > info.waiters.size()) {
    auto& waiters = failed.mapped().waiters;
    waiters.erase(waiters.begin(), waiters.begin() + info.waiters.size());
    Core()->OnVexaResourceDownloaded(failed.mapped(), false);
  }
  return false;
}

bool QuolAppWebService::AddDownloadingVexaResourceVector(const VexaResourceDownloadInfo& info) {
  if (info.waiters.empty()) return false;
  for (auto& [downloadId, running] : mResourceDownloads) {
    if (!(running.appId == info.appId) || running.version != info.version || !(running.sha256 == info.sha256)) continue;
    // An update is told once, so only those who wait need a place beside whoever has started it.
    std::copy_if(info.waiters.begin(), info.waiters.end(), std::back_inserter(running.waiters),
                 [](const VexaResourceDownloadWaiter& waiter) { return waiter.isWaiting; });
    Log(kLogInfo, "AddDownloadingVexaResourceVector") << " is downloading, appId: " << info.appId;
    return true;
  }
  return false;
}

bool QuolAppWebService::IsVexaResourceDownloading(const Text& appId) const {
  return std::any_of(mResourceDownloads.begin(), mResourceDownloads.end(),
                     [&](const auto& running) { return running.second.appId == appId; });
}

void QuolAppWebService::EndWaitForPackage(const Text& requestId) {
  for (auto& [downloadId, running] : mResourceDownloads) {
    const auto waiter = std::find_if(running.waiters.begin(), running.waiters.end(),
                                     [&](const auto& one) { return one.isWaiting && one.requestId == requestId; });
    if (waiter == running.waiters.end()) continue;
    Log(kLogFailure, "EndWaitForPackage") << ", appId:" << running.appId;
    mOverduePackages.insert(running.appId);
    VexaResourceDownloadInfo late = running;
    late.waiters = {*waiter};
    if (running.waiters.size() > 1)
      running.waiters.erase(waiter);
    else
      waiter->isWaiting = 0;  // the download goes on for the next open
    return Core()->OnVexaResourceDownloaded(late, false);
  }
}

void QuolAppWebService::OnAppResourceDownloaded(const Text& downloadId, const Text& localPath, int32_t result) {
  const auto running = mResourceDownloads.find(downloadId);
  if (running == mResourceDownloads.end()) {
    if (localPath.Str().ends_with(UncheckedEnding(downloadId).Str())) RemoveFile(localPath);  // its user has signed off
    return;
  }
  Log(kLogInfo, "OnAppResourceDownloaded") << " requestID:" << downloadId << " result" << result << "local path:" << kMasked;
  // The entry stays during the check: others may still join, and a sign-off may end it.
  const Text path = UncheckedPath(running->second.appId, downloadId);
  const bool isSound = result == 0 && QuolAppDataCache::IsSoundPackage(path, Text(running->second.sha256));
  auto ended = mResourceDownloads.extract(downloadId);
  if (!ended) return RemoveFile(path);
  VexaResourceDownloadInfo& info = ended.mapped();
  const bool isInPlace = isSound && Cache()->ReplacePackage(info.appId, path, info.sha256, info.version);
  if (isInPlace)
    mOverduePackages.erase(info.appId);
  else
    RemoveFile(path);
  if (!isSound && !info.retried) {
    info.retried = 1;
    if (DownloadVexaResource(info)) return;
  }
  Core()->OnVexaResourceDownloaded(info, isInPlace);
}

bool QuolAppWebService::IsIconDownloading(const Text& appId) const {
  return std::any_of(mIconDownloads.begin(), mIconDownloads.end(),
                     [&](const auto& running) { return running.second.appId.CompareNoCase(appId) == 0; });
}

void QuolAppWebService::DownloadVexaIcon(const Text& appId) {
  Log(kLogInfo, "DownloadVexaIcon") << ", start: appId: " << appId;
  const auto cached = mVexas.find(appId);
  if (appId.IsEmpty() || IsIconDownloading(appId) || cached == mVexas.end() || cached->second.icon.IsEmpty()) {
    Log(kLogInfo, "DownloadVexaIcon") << ", end: isdownloading, appId: " << appId;
    return;
  }
  if (const Text path = cached->second.iconDownloadPath; !path.IsEmpty() && Kor::CFileName(path).IsExists()) {
    Log(kLogInfo, "DownloadVexaIcon") << ", end: fileName.IsExists(), appId: " << appId;
    return VexaServiceHelper::OnIconDownloaded(appId, path);
  }
  if (std::exchange(cached->second.iconRequested, 1)) return;
  Log(kLogInfo, "DownloadVexaIcon") << ", StartDownloadVexaIcon, appId: " << appId;
  StartDownloadVexaIcon();
}

void QuolAppWebService::StartDownloadVexaIcon() {
  if (mIconFolder.IsEmpty()) mIconFolder = VexaUtil::GetAppIconFolder();
  IWebServiceDelegate* delegate = VexaInterfaceImpl::GetWebServiceDelegate();
  if (mIconFolder.IsEmpty() || !delegate) return;
  if (!Kor::CFileName(mIconFolder).IsExists() && !MakeDirectory(mIconFolder)) {
    Log(kLogFailure, "StartDownloadVexaIcon") << ", create icon folder fail";
    return;
  }

  for (;;) {
    const auto next = std::ranges::find_if(mVexas, [](const auto& cached) { return cached.second.iconRequested != 0; });
    if (next == mVexas.end()) return;
    if (mIconDownloads.size() >= kMostDownloads) {
      Log(kLogInfo, "StartDownloadVexaIcon") << ", exceed max count";
      return;
    }
    next->second.iconRequested = 0;
    const Text appId = next->first, url = next->second.icon;
    if (url.Str().find('.') == std::string::npos || !IsFileName(appId)) {
      Log(kLogInfo, "StartDownloadVexaIcon")
          << (url.IsEmpty() ? ", iconUrl is empty" : ", no file name") << ", appId: " << appId;
      continue;
    }

    const Text downloadId = Kor::KorGUID().ToText();
    mIconDownloads[downloadId] = {appId, url};
    if (delegate->DownloadFileWithParams(url, mIconFolder + appId + ExtensionOf(url), downloadId, kIconDownload)) {
      Log(kLogInfo, "StartDownloadVexaIcon") << ", reqId:" << downloadId << ", appId: " << appId;
      continue;
    }
    Log(kLogFailure, "StartDownloadVexaIcon") << ", fail: appId: " << appId;
    if (mIconDownloads.erase(downloadId)) VexaServiceHelper::OnIconDownloaded(appId, {});
  }
}

void QuolAppWebService::OnVexaIconDownloaded(const Text& downloadId, const Text& localPath, int32_t result) {
  auto ended = mIconDownloads.extract(downloadId);
  if (!ended) return;
  const Text appId = ended.mapped().appId;
  Log(kLogInfo, "OnVexaIconDownloaded") << ", reqId: " << downloadId << ", appId: " << appId
                                        << ", localFilePath: " << kMasked << ", res: " << result;
  const auto cached = mVexas.find(appId);
  if (cached == mVexas.end()) {
    if (result == 0) RemoveFile(localPath);  // the app went, or its user has signed off
  } else if (cached->second.icon.CompareNoCase(ended.mapped().url) != 0) {
    // The app has another icon by now, which may have the same file name.
    if (result == 0) RemoveFile(localPath);
    cached->second.iconRequested = 1;
  } else {
    const Text path = result == 0 ? localPath : Text();
    cached->second.iconDownloadPath = path;
    VexaServiceHelper::OnIconDownloaded(appId, path);
  }
  StartDownloadVexaIcon();
}

}  // namespace quol_apps
