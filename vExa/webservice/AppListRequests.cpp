// Which apps the user has, and in which state: installed ones, those of the navigation, of a queue, of a meeting.
#include "vExa/core/JsonRead.h"
#include "vExa/core/Log.h"
#include "vExa/core/ModuleParts.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/hosting/VexaInterfaceImplV2.h"
#include "vExa/services/IVexaServiceUISink.h"
#include "vExa/services/VexaServiceHelperConf.h"
#include "vExa/webservice/MarketplaceRequests.h"
#include "vExa/webservice/QuolAppWebService.h"
#include "vExa/webservice/VexaApiParser.h"

namespace quol_apps {
namespace {

// The place of a word in a list that counts from 1; 0 for any other.
int32_t IndexOf(const Json::Value& object, const char* key, std::initializer_list<const char*> words) {
  Text word;
  if (!Read(object, key, word)) return 0;
  const size_t found = VexaUtil::IndexOfWord(word, words);
  return found == words.size() ? 0 : static_cast<int32_t>(found) + 1;
}

VexaServiceHelper* HelperOf(VExaRunningEnv env) { return Cache()->GetServiceHelperByEnv(env); }

// An app of the installed-apps metadata that reacts to links. It has to have something to react to.
bool ReadHoverApp(const Json::Value& entry, HoverLinkAppInfo& app) {
  Read(entry, "id", app.id);
  Read(entry, "name", app.name);
  Read(entry, "view_post", app.view_post);
  std::vector<Text> patterns;
  Read(entry, "internal_hover_patterns", patterns);
  for (const Text& encoded : patterns)
    if (Text pattern; VexaUtil::Base64Decode(encoded, pattern, true) && !pattern.IsEmpty())
      app.internal_hover_patterns.push_back(pattern);
  Read(entry, "hover_domain_list", app.hover_domain_list);
  if (!app.id.IsEmpty() && (!app.internal_hover_patterns.empty() || !app.hover_domain_list.empty())) return true;
  Log(kLogFailure, "ParseGetInstallAppsMetadata")
      << ", data format not right, appId=" << app.id << ", patterns=" << app.internal_hover_patterns.size()
      << ", domains=" << app.hover_domain_list.size();
  return false;
}

}  // namespace

bool VexaWebApiAccessor::CheckAppInstallState(const Text& meetingToken, const Text& callerKey, const Text& appId,
                                              VExaRunningEnv env, const Text& guid) {
  Log(kLogInfo, "CheckAppInstallState") << ", start: appId=" << appId << ", appRunningEnv=" << env;
  if (meetingToken.IsEmpty() && IsMeetingEnv(env)) {
    VexaServiceHelper::OnGetMeetingTokenFail(appId, env, kTokenForInstallState);
    return false;
  }
  auto request = NewRequest<MyMarketplaceVexaCheckInstalled>(
      appId, env, env == kMeetingEnv ? kTokenOfLauncher | kTokenOfMeetingUser : kTokenOfLauncher);
  request->mMeetingToken = meetingToken;
  request->mCallerKey = callerKey;
  return SendMarketplaceRequest(std::move(request), guid);
}

void VexaWebApiAccessor::OnCheckAppInstallState(KX_webservice::MarketplaceVexaCheckInstalled& request) {
  Log(kLogInfo, "OnCheckAppInstallState") << ReplyForLog{request};
  VexaInstallStateInfo state;
  Json::Value root;
  if (request.mSuccess && ParseReply("ParseCheckAppInstallState", request.mResponseBody, root)) {
    state.installState = IndexOf(root, "installStatus", {"INSTALLED", "NOT_INSTALLED", "DISABLE"});
    state.invitationToast = IndexOf(root, "invitationToast", {"BASIC", "NOT_SUPPORT_BASIC", "INSTALLED", "OP_DISABLE"});
  }
  TellInstallState(request.mRunningEnv, state, request.mAppId,
                   request.mCallerKey.IsEmpty() ? request.mVexaGuid : request.mCallerKey);
}

void VexaWebApiAccessor::TellInstallState(VExaRunningEnv env, const VexaInstallStateInfo& state, const Text& appId,
                                          const Text& key) {
  if (VexaServiceHelper* helper = HelperOf(env))
    HostPtr<IVexaServiceUISink>(helper->GetVexaUISink()).Call(&IVexaServiceUISink::OnAppInstallState, state, appId, key);
}

bool VexaWebApiAccessor::GetInstallAppsListInfo(VExaRunningEnv env, const Text& pageToken) {
  auto& fetching = Cache()->mInstallAppsFetchingEnvs;
  if (!fetching.insert(env).second) {
    Log(kLogInfo, "GetInstallAppsListInfo") << " is getting installed apps";
    return true;
  }
  Log(kLogInfo, "GetInstallAppsListInfo") << ", runningEnv=" << env;
  auto request = NewRequest<MyMarketplaceVexaGetInstallAppsListInfo>({}, env, kTokenNone);
  request->mPageToken = pageToken;
  if (SendMarketplaceRequest(std::move(request), {})) return true;
  fetching.erase(env);
  return false;
}

void VexaWebApiAccessor::OnGetInstallAppsListInfo(KX_webservice::MarketplaceVexaGetInstallAppsListInfo& request) {
  Log(kLogInfo, "OnGetInstallAppsListInfo") << ReplyForLog{request};
  const VExaRunningEnv env = request.mRunningEnv;
  std::vector<VexaAppListItem> items;
  Text nextPageToken;
  bool isList = false;
  const bool success =
      request.mSuccess && VexaApiParser::ParseGetInstallAppsListInfo(request.mResponseBody, nextPageToken, items, &isList);
  Log(kLogInfo, "OnGetInstallAppsListInfo")
      << ", success:" << success << ", nextPageToken isEmpty:" << nextPageToken.IsEmpty() << ", size:" << items.size();
  Cache()->mInstallAppsFetchingEnvs.erase(env);
  if (!success) return;
  if (request.BringsFormerToken()) {  // the list may be a former user's, too
    if (HelperOf(env)) GetInstallAppsListInfo(env, {});
    return;
  }
  QuolAppWebService* web = QuolAppWebService::GetInstance();
  web->AddInstalledApps(items);
  const bool isLast = nextPageToken.IsEmpty();
  // Without a list nobody knows which apps are gone.
  const bool isWhole = isLast && (isList || !request.mPageToken.IsEmpty());
  if (VexaServiceHelper* helper = HelperOf(env))
    helper->OnGetInstallAppsListInfo(web->GetInstalledAppHeads(), request.mResponseBody, isWhole);
  // Only now, so that the lists are told in their order.
  if (!isLast && request.mUserSerial == VexaInterfaceImpl::UserSerial()) GetInstallAppsListInfo(env, nextPageToken);
}

void VexaWebApiAccessor::OnGetInstallAppsMetadata(KX_webservice::MarketplaceVexaGetInstalledAppsMetadata& request) {
  Log(kLogInfo, "OnGetInstallAppsMetadata") << ReplyForLog{request};
  std::vector<VexaAppListItem> items;
  std::unordered_map<Text, Text> options;
  std::vector<HoverLinkAppInfo> hoverApps;
  Json::Value root;
  const bool success = request.mSuccess && ParseReply("ParseGetInstallAppsMetadata", request.mResponseBody, root);
  ForEachObject(root, "data", [&](const Json::Value& entry) {
    VexaAppListItem item;
    if (!ReadAppItem(entry, "display_name", item)) return;
    if (Text text; Read(entry, "options", text)) options[item.appId] = text;
    items.push_back(std::move(item));
  });
  if (const Json::Value* hover = FindMember(root, "internal_hover_apps"))
    ForEachObject(*hover, "data", [&](const Json::Value& entry) {
      if (HoverLinkAppInfo app; ReadHoverApp(entry, app)) hoverApps.push_back(std::move(app));
    });

  if (request.mUserSerial != VexaInterfaceImpl::UserSerial()) return;  // the client has decoded the patterns
  VexaInterfaceImplV2& facade = VexaInterfaceImplV2::GetInstance();
  if (request.BringsFormerToken()) return facade.SetHoverAppsFailed();  // the list may be a former user's, too
  Cache()->mInstalledAppMetadata = std::move(options);
  QuolAppWebService::GetInstance()->AddInstalledApps(items);
  if (!success) return facade.SetHoverAppsFailed();
  facade.SetHoverApps(std::move(hoverApps));
  facade.SendInternalHoverApps();
}

void QuolAppWebService::AddInstalledApps(const std::vector<VexaAppListItem>& items) {
  for (const VexaAppListItem& item : items) {
    AddCachedAppHead(item);
    mVexas[item.appId].isInstalled = 1;
  }
}

// The navigation's list is handed over whole, after its last page.
bool VexaWebApiAccessor::FetchGlobalNavAppsList(VExaRunningEnv env, const Text& pageToken,
                                                std::shared_ptr<std::vector<VexaNavAppItem>> items) {
  if (!mNavFetchingEnvs.insert(env).second) {
    Log(kLogInfo, "FetchGlobalNavAppsList") << ", is getting global nav apps list";
    return true;
  }
  Log(kLogInfo, "FetchGlobalNavAppsList") << ", runningEnv=" << env;
  auto request = NewRequest<MyMarketplaceVexaGetGlobalNavAppsListInfo>({}, env, kTokenNone);
  request->mPageToken = pageToken;
  request->mItems = items ? std::move(items) : std::make_shared<std::vector<VexaNavAppItem>>();
  if (SendMarketplaceRequest(std::move(request), {})) return true;
  mNavFetchingEnvs.erase(env);
  return false;
}

void VexaWebApiAccessor::OnFetchGlobalNavAppsList(KX_webservice::MarketplaceVexaGetGlobalNavAppsListInfo& request) {
  Log(kLogInfo, "OnFetchGlobalNavAppsList") << ReplyForLog{request};
  const VExaRunningEnv env = request.mRunningEnv;
  std::vector<VexaNavAppItem>& items = *request.mItems;
  Text nextPageToken;
  Json::Value root;
  const bool success = request.mSuccess && ParseReply("ParseFetchGlobalNavAppsListInfo", request.mResponseBody, root) &&
                       ForEachObject(root, "items", [&](const Json::Value& entry) {
                         VexaNavAppItem item;
                         if (!ReadAppItem(entry, "displayName", item)) return;
                         item.iconDownloadPath = item.icon;
                         Read(entry, "options", item.options);
                         items.push_back(std::move(item));
                       });
  Read(root, "nextPageToken", nextPageToken);
  Log(kLogInfo, "OnFetchGlobalNavAppsList")
      << ", success:" << success << ", nextPageToken isEmpty:" << nextPageToken.IsEmpty() << ", size:" << items.size();
  mNavFetchingEnvs.erase(env);
  if (!success) return;
  if (!nextPageToken.IsEmpty()) {
    FetchGlobalNavAppsList(env, nextPageToken, request.mItems);
  } else if (VexaServiceHelper* helper = HelperOf(env)) {
    helper->OnUpdateGlobalNavAppsList(items, request.mResponseBody);
  }
}

bool QuolAppWebService::GetCollaborativeAppsListInfo(VExaRunningEnv env, std::vector<VexaHead>& heads) {
  Log(kLogInfo, "GetCollaborativeAppsListInfo")
      << "  mIsGettingCollaborativeApps:" << mIsGettingCollaborativeApps
      << "  mNeedSyncCollaborativeAppsFromServer:" << mNeedSyncCollaborativeAppsFromServer;
  heads = GetCollaborativeAppHeads();
  if (mIsGettingCollaborativeApps || !mNeedSyncCollaborativeAppsFromServer) return true;
  return mAccessor->GetCollaborativeAppsListInfo(env, {});
}

bool VexaWebApiAccessor::GetCollaborativeAppsListInfo(VExaRunningEnv env, const Text& pageToken) {
  Log(kLogInfo, "GetCollaborativeAppsListInfo") << ", runningEnv=" << env;
  auto request = NewRequest<MyMarketplaceVexaGetCollaborativeAppsListInfo>({}, env, kTokenOfLauncher);
  request->mPageToken = pageToken;
  QuolAppWebService* web = QuolAppWebService::GetInstance();
  web->mIsGettingCollaborativeApps = 1;
  if (SendMarketplaceRequest(std::move(request), {})) return true;
  web->mIsGettingCollaborativeApps = 0;
  web->mNeedSyncCollaborativeAppsFromServer = 1;  // half a list is no list
  return false;
}

void VexaWebApiAccessor::OnGetCollaborativeAppsListInfo(
    KX_webservice::MarketplaceVexaGetCollaborativeAppsListInfo& request) {
  Log(kLogInfo, "OnGetCollaborativeAppsListInfo") << ReplyForLog{request};
  const VExaRunningEnv env = request.mRunningEnv;
  std::vector<VexaAppListItem> items;
  Text nextPageToken;
  Json::Value root;
  const bool success = request.mSuccess && ParseReply("ParseGetCollaborativeAppsListInfo", request.mResponseBody, root) &&
                       ForEachObject(root, "items", [&](const Json::Value& entry) {
                         VexaAppListItem item;
                         if (!ReadAppItem(entry, "displayName", item)) return;
                         ReadFlag(entry, "betaApp", item.isBetaApp);
                         items.push_back(std::move(item));
                       });
  Read(root, "nextPageToken", nextPageToken);
  Log(kLogInfo, "OnGetCollaborativeAppsListInfo")
      << ", success:" << success << ", nextPageToken:" << kMasked << ", size:" << items.size();
  QuolAppWebService* web = QuolAppWebService::GetInstance();
  web->mIsGettingCollaborativeApps = 0;
  web->mNeedSyncCollaborativeAppsFromServer = !success || request.BringsFormerToken();
  if (!success) return;
  if (request.BringsFormerToken()) {  // the list may be a former user's, too
    if (HelperOf(env)) GetCollaborativeAppsListInfo(env, {});
    return;
  }
  for (const VexaAppListItem& item : items) {
    web->AddCachedAppHead(item);
    web->mCollaborativeAppIds.insert(item.appId);
  }
  const bool isLast = nextPageToken.IsEmpty();
  if (VexaServiceHelper* helper = HelperOf(env)) helper->OnGetCollaborativeAppsListInfo(web->GetCollaborativeAppHeads());
  if (!isLast && request.mUserSerial == VexaInterfaceImpl::UserSerial()) GetCollaborativeAppsListInfo(env, nextPageToken);
}

std::vector<VexaHead> QuolAppWebService::GetCollaborativeAppHeads() const {
  std::vector<VexaHead> heads;
  for (const Text& appId : mCollaborativeAppIds)
    if (VexaHead head; GetCachedVexaHead(appId, head, true)) heads.push_back(std::move(head));
  return heads;
}

void QuolAppWebService::UpdateCollaborativeApp(const Text& appId, bool add, VExaRunningEnv env) {
  if (env != kMeetingEnv || appId.IsEmpty()) return;
  const bool changed = add ? mCollaborativeAppIds.insert(appId).second : mCollaborativeAppIds.erase(appId) > 0;
  if (!changed) return;
  if (VexaServiceHelperConf* meeting = VexaInterfaceImpl::GetMeetingHelper())
    meeting->OnGetCollaborativeAppsListInfo(GetCollaborativeAppHeads());
}

void VexaWebApiAccessor::OnGetWPXAppsListInfoInQueue(KX_webservice::MarketplaceVexaGetWPXAppsListInfoInQueue& request) {
  Log(kLogInfo, "OnGetWPXAppsListInfoInQueue") << ReplyForLog{request};
  std::vector<VexaNavAppItem> items;
  Json::Value root;
  if (request.mSuccess && ParseReply("ParseGetWPXAppsListInfoInQueue", request.mResponseBody, root)) {
    if (bool listed = false; !Read(root, "success", listed) || !listed)
      Log(kLogFailure, "ParseGetWPXAppsListInfoInQueue") << ", failed to get WPX apps list in queue";
    else
      ForEachObject(root, "data", [&](const Json::Value& entry) {
        VexaNavAppItem item;
        if (!ReadAppItem(entry, "display_name", item)) return;
        item.iconDownloadPath = item.icon;
        ReadFlag(entry, "beta_app", item.isBetaApp);
        items.push_back(std::move(item));
      });
  }
  if (VexaServiceHelper* helper = HelperOf(kContactCenterEnv))
    helper->OnGetWPXAppsListInfoInQueue(request.mRefText, request.mQueue, items);
}

}  // namespace quol_apps
