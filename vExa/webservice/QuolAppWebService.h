// The marketplace as the module sees it: app contexts, tokens, heads with their cache, URL checks and downloads.
#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <set>
#include <vector>

#include "platform/KorString.h"
#include "platform/Time.h"
#include "platform/WebService.h"
#include "vExa/core/JsApiControl.h"
#include "vExa/core/RunningEnv.h"
#include "vExa/webservice/AppDownloads.h"
#include "vExa/webservice/CallChecks.h"
#include "vExa/webservice/MarketplaceRecords.h"
#include "vExa/webservice/SharedRequests.h"
#include "vExa/webservice/VexaHead.h"
#include "vExa/webservice/VexaWebApiAccessor.h"

namespace quol_apps {

struct GetAppContextParam;
struct VerifyUrlInfo;
struct VexaContext;

// What the marketplace has told for the user, and what it is being asked.
struct MarketplaceDataOfUser {
  std::map<Text, VexaAppListItem> mVexas;
  SharedRequests mHeadRequests;  // by app id
  CallChecks mCallChecks;        // by app, environment, site and API
  std::set<Text> mCollaborativeAppIds;
  int32_t mIsGettingCollaborativeApps = 0;
  int32_t mNeedSyncCollaborativeAppsFromServer = 1;
  std::map<Text, VexaResourceDownloadInfo> mResourceDownloads;
  std::set<Text> mOverduePackages;  // by app id
};

class QuolAppWebService : private MarketplaceDataOfUser {
 public:
  // Created on first use together with its accessor, and never destroyed.
  static QuolAppWebService* GetInstance();
  VexaWebApiAccessor* GetAccessor() { return mAccessor.get(); }
  // Forgets all that belonged to the user. Replies that are still on their way come to nothing.
  void SignOff();
  void EndDownloads() { mIconDownloads.clear(); }  // the module ends, and nobody tells their ends any more

  // Asks for the context with which an app opens. It comes to VexaInterfaceImpl::OnGetAppContextDone under
  // param.tokenRequestId, or under `guid` when that is empty. False: nothing was sent and nothing will come.
  bool GetOpenAppContext(const GetAppContextParam& param, const Text& guid);
  // Asks for the token of the environment's launcher app. True also while one is on its way.
  bool GetMarketplaceLauncherToken(const Text& meetingToken, uint32_t isSignedInUser, const Text& launcherContext,
                                   VExaRunningEnv env, const Text& authFeatureOption, const Text& lobbyToken,
                                   const Text& roomSystemToken);
  // Starts an authorisation; VexaInterfaceImplV2::OnGetVexaAuthInfo gets the answer under `guid`.
  bool GetVexaAuthInfo(const VexaStartAuthParam& param, const Text& guid);

  // Sets a VerifyUrlState. A pending one ends with IVexaCommonUISink::OnUrlVerified under `requestId`. `control` is what the
  // marketplace said of the target's host before; its uses are counted here.
  void VerifyUrl(const VerifyUrlInfo& info, uint32_t& state, JsApiControl& control, const Text& requestId);

  // The head of an app: at hand now, or given to every service helper's OnGetVexaHead under `requestId` later.
  enum HeadAnswer { kNoHead = 0, kHeadAtHand = 1, kHeadComesLater = 2 };
  HeadAnswer GetVexaHead(const Text& appId, VExaRunningEnv env, VexaHead& head, const Text& requestId);

  // The head cache. Stale entries are known from a list only, and most questions pass over them.
  bool GetCachedVexaHead(const Text& appId, VexaHead& head, bool allowStale) const;
  bool GetCachedAppListItem(const Text& appId, VexaAppListItem& item) const;
  Text GetCachedIconUrl(const Text& appId) const;
  Text GetCachedVexaDisplayName(const Text& appId) const;
  // `page` is the context that the page was loaded with. Without one, the form of the app that opened last counts.
  PageRights GetPageRights(const Text& appId, const VexaContext* page) const;
  bool IsAllowedForLocalApp(const Text& appId, const Text& name) const;  // an API or an event
  bool IsAuthorizedApp(const Text& appId) const;
  void AddCachedAppHead(const VexaAppListItem& item);  // from a list
  void AddInstalledApps(const std::vector<VexaAppListItem>& items);
  // From the app's own context. One that only brings a token opens no page.
  void UpdateCachedAppHead(const VexaAppListItem& item, VExaRunningEnv env, bool opensPage);
  void SetLocalAppRights(const Text& appId, LocalAppRights rights);  // its local form opens
  void RemoveCachedAppHead(const Text& appId);
  std::vector<VexaHead> GetInstalledAppHeads() const;
  // In a meeting, whose user has changed: the next one's are asked for anew.
  void ForgetUsersLists() {
    for (auto& [appId, app] : mVexas) app.isInstalled = 0;
    mCollaborativeAppIds.clear();
    mNeedSyncCollaborativeAppsFromServer = 1;
  }

  // The apps that can be used together in a meeting.
  bool GetCollaborativeAppsListInfo(VExaRunningEnv env, std::vector<VexaHead>& heads);
  std::vector<VexaHead> GetCollaborativeAppHeads() const;
  void UpdateCollaborativeApp(const Text& appId, bool add, VExaRunningEnv env);
  // The list has to be fetched anew at the next question.
  void SetNeedSyncCollaborativeApps() { mNeedSyncCollaborativeAppsFromServer = 1; }

  // The access key; empty when there is none.
  SensitiveString GetSessionID(Kor::Time& expiry) const;
  Text GetSessionIDText() const;

  // App packages. True when a download runs, which ends with VexaInterfaceImpl::OnVexaResourceDownloaded for all waiters.
  bool DownloadVexaResource(const VexaResourceDownloadInfo& info);
  bool AddDownloadingVexaResourceVector(const VexaResourceDownloadInfo& info);
  bool IsVexaResourceDownloading(const Text& appId) const;
  // An open has waited long enough, and fails. From then on nobody waits for that app's package until it has come.
  void EndWaitForPackage(const Text& requestId);
  bool IsPackageOverdue(const Text& appId) const { return mOverduePackages.contains(appId); }
  // Icons. VexaServiceHelper::OnIconDownloaded brings the file, or an empty path.
  void DownloadVexaIcon(const Text& appId);
  void StartDownloadVexaIcon();
  // How a download of either kind ended.
  void OnAppResourceDownloaded(const Text& downloadId, const Text& localPath, int32_t result);
  void OnVexaIconDownloaded(const Text& downloadId, const Text& localPath, int32_t result);
  void OnGeneratedImageDownloaded(const Text& downloadId, const Text& localPath, int32_t result);

  // The data of the event "qxOnTextToImage": a failure, or the pictures that were downloaded for the generation.
  Text ComposeQxOnTextToImage(const Text& message, int32_t code, const Text& generationId) const;
  // No picture of the generation is on its way any more: sends the event to the pages that asked, and deletes the files.
  void FinishTextToImage(const Text& generationId);

  // Tells the client that an app cannot be used now, and why.
  void ReportAppStatusError(const Text& appId, VExaRunningEnv env, int32_t webErrorCode);
  void OnProductTokenExpired(int32_t type);

 private:
  friend class VexaWebApiAccessor;
  QuolAppWebService();

  const VexaAppListItem* FindCachedApp(const Text& appId, bool allowStale) const;
  void MergeAppHead(const VexaAppListItem& item);  // from a head request
  bool IsIconDownloading(const Text& appId) const;

  std::unique_ptr<VexaWebApiAccessor> mAccessor;
  struct IconDownload {
    Text appId;
    Text url;
  };
  // By download id. They outlast a sign-off: the next user's icons have the same file names.
  std::map<Text, IconDownload> mIconDownloads;
  Text mIconFolder;
};

}  // namespace quol_apps
