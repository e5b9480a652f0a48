/*
 * Keeps what is known of each app in one cache and answers questions about heads, page rights and
 * authorisation from it. A head that is not at hand is requested once per app; the reply is merged
 * into the cache first and then given to all who wait for it. Lists create stale entries, while
 * head replies, app contexts and local rights make them fresh, and each lookup decides whether a
 * stale one will do. The cache and the waiting requests belong to the signed-in user and go at
 * sign-off. Errors of an app's status and expired tokens are passed on to the client from here.
 */
#include "vExa/webservice/QuolAppWebService.h"

#include <algorithm>
#include <array>

#include "platform/Guid.h"
#include "vExa/core/EndRecord.h"
#include "vExa/core/Log.h"
#include "vExa/core/ModuleParts.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/hosting/IVexaCommonUISink.h"
#include "vExa/services/IPtAppDelegate.h"
#include "vExa/services/IVexaServiceUISink.h"
#include "vExa/services/VexaServiceHelper.h"
#include "vExa/webservice/MarketplaceCodes.h"
#include "vExa/webservice/MarketplaceRequests.h"
#include "vExa/webservice/VexaApiParser.h"
#include "vExa/webservice/VexaWebServiceDelegate.h"

namespace quol_apps {
namespace {

// A downloaded icon goes when its URL changes.
void ReplaceIcon(VexaAppListItem& cached, const Text& icon) {
  // URLs that differ only in letter case count as the same, and the downloaded file stays.
  // Otherwise the path is cleared along with the file, so that the entry does not point to a file
  // that is gone.
  if (cached.icon.CompareNoCase(icon) == 0) return;
  if (!cached.iconDownloadPath.IsEmpty()) RemoveFile(cached.iconDownloadPath);
  cached.iconDownloadPath = Text();
  cached.icon = icon;
}

// From a package, or a hybrid app. That one is loaded by its web view, so its context names no page; nor does that of the
// marketplace's error page.
bool IsLoadedByClient(const VexaContext& page) { return page.IsLocalResource() || !page.HasSomethingToShow(); }

struct HeadForLog {
  const VexaHead& head;
  friend std::ostream& operator<<(std::ostream& out, HeadForLog app) {
    return out << ", appDisplayName: " << app.head.displayName.Str() << ", iconDownloadPath: " << kMasked
               << ", isBetaApp: " << app.head.isBetaApp << ", companyName: " << app.head.companyName.Str();
  }
};

std::set<Text> SetOf(const std::vector<Text>& requestIds) { return {requestIds.begin(), requestIds.end()}; }

// For those whose request was lost.
void AnswerWithBareHead(const Text& appId, const std::vector<Text>& requestIds) {
  // The head carries nothing but the app id. It ends the wait of those who would otherwise hear
  // nothing.
  if (requestIds.empty()) return;
  VexaHead bare;
  bare.appId = appId;
  Core()->PumpMsg_NotifyOnGetVexaHead(SetOf(requestIds), bare);
}

}  // namespace

QuolAppWebService* QuolAppWebService::GetInstance() {
  static QuolAppWebService* instance = new QuolAppWebService;
  return instance;
}

QuolAppWebService::QuolAppWebService() : mAccessor(std::make_unique<VexaWebApiAccessor>()) {}

void QuolAppWebService::SignOff() {
  // Only the base record is ended. The accessor and the icon downloads are members of the class
  // itself and stay, so a new field that belongs to the user has to go into MarketplaceDataOfUser.
  EndRecord<MarketplaceDataOfUser>(*this);
  mAccessor->SignOff();
}

QuolAppWebService::HeadAnswer QuolAppWebService::GetVexaHead(const Text& appId, VExaRunningEnv env, VexaHead& head,
                                                             const Text& requestId) {
  if (appId.IsEmpty()) return kNoHead;
  Log(kLogInfo, "GetVexaHead") << ",start: appId: " << appId << "runningEnv: " << env;
  // Being fresh is not enough: a context that only brought a token, or the rights of a local app,
  // can leave a fresh entry without head information. Such an app is still asked for.
  if (auto cached = mVexas.find(appId); cached != mVexas.end() && !cached->second.isStale && cached->second.HasHeadInfo()) {
    GetCachedVexaHead(appId, head, false);
    Log(kLogInfo, "GetVexaHead") << ", end: from cache: appId: " << appId << HeadForLog{head};
    return kHeadAtHand;
  }

  std::vector<Text> lost;
  // When Begin returns false, a request for this app is already on its way and its reply will
  // serve this caller too. Otherwise this call has to send one, and those left over from a lost
  // request are answered first.
  if (!mHeadRequests.Begin(appId, requestId, lost)) return kHeadComesLater;
  AnswerWithBareHead(appId, lost);
  Log(kLogInfo, "GetVexaHead") << ", start, appId: " << appId << "runningEnv: " << env;
  auto request = VexaWebApiAccessor::NewRequest<MyMarketplaceVexaGetVexaInfo>(appId, env, kTokenOfLauncher);
  const bool isSent = mAccessor->SendMarketplaceRequest(std::move(request), requestId);
  Log(kLogInfo, "GetVexaHead") << " from Web : appId: " << appId << "res: " << isSent << "reqId: " << requestId;
  if (isSent) return kHeadComesLater;

  // Others may have been waiting on this request, and they get a bare head. The caller learns of
  // the failure from the return value.
  AnswerWithBareHead(appId, mHeadRequests.Cancel(appId, requestId));
  return kNoHead;
}

void VexaWebApiAccessor::OnGetVexaHead(KX_webservice::MarketplaceVexaGetVexaInfo& request) {
  Log(kLogInfo, "OnGetVexaHead") << ReplyForLog{request};
  // The waiters asked under the app id that they know, whatever the reply calls the app.
  const Text& appId = AskedAppId(request);
  QuolAppWebService& web = *QuolAppWebService::GetInstance();
  VexaHead head;
  head.appId = appId;
  VexaAppListItem item;
  Json::Value root;
  if (request.mSuccess && ParseReply("ParseGetVexaHead", request.mResponseBody, root) &&
      ReadAppItem(root, "displayName", item)) {
    Read(root, "companyName", item.companyName);
    ReadFlag(root, "isBetaApp", item.isBetaApp);
    ReadFlag(root, "supportTouchDevice", item.supportTouchDevice);
    // Done before the waiters are looked up, so that a reply for which nobody waits any more still
    // refreshes the cache. From here on the head goes by the id in the reply: asked as A and
    // answered as B, the waiters are found under A and the head under B.
    web.MergeAppHead(item);
    head.appId = item.appId;
  }

  const std::vector<Text> waiting = web.mHeadRequests.End(appId, request.mVexaGuid);
  if (waiting.empty()) return;
  // A stale entry is good enough here. If the request failed, the name and icon known from a list
  // still serve better than a bare head.
  if (const VexaAppListItem* cached = web.FindCachedApp(head.appId, true)) head = *cached;
  Log(kLogInfo, "OnGetVexaHead") << ", appId: " << appId << HeadForLog{head} << ", bWebResponse: " << request.mSuccess;
  Core()->NotifyOnGetVexaHead(SetOf(waiting), head);
}

void QuolAppWebService::MergeAppHead(const VexaAppListItem& item) {
  // For an app that is already known, emplace changes nothing, and the fields of the head are
  // copied one by one. Domains, authorisation, home address, local rights and the installed mark
  // are not part of a head reply and must survive it.
  const auto [entry, isNew] = mVexas.emplace(item.appId, item);
  if (isNew) return;
  VexaAppListItem& cached = entry->second;
  ReplaceIcon(cached, item.icon);
  cached.icon = item.icon;  // also in another letter case, for which the file stays
  cached.displayName = item.displayName;
  cached.companyName = item.companyName;
  cached.isBetaApp = item.isBetaApp;
  cached.supportTouchDevice = item.supportTouchDevice;
  cached.darkModeIcon = item.darkModeIcon;
  cached.blackWhiteIcon = item.blackWhiteIcon;
  cached.isStale = 0;
}

void QuolAppWebService::AddCachedAppHead(const VexaAppListItem& item) {
  if (item.appId.IsEmpty()) return;
  const auto [entry, isNew] = mVexas.emplace(item.appId, item);
  VexaAppListItem& cached = entry->second;
  if (isNew) {
    // A list does not bring what an app's own context does, so lookups that need the full entry
    // have to pass over this one. An entry that exists already keeps its mark: a list neither
    // refreshes it nor makes it stale.
    cached.isStale = 1;
    return;
  }
  if (cached.displayName.IsEmpty()) cached.displayName = item.displayName;  // an app of the client's own opens without one
  ReplaceIcon(cached, item.icon);
  if (!item.darkModeIcon.IsEmpty()) cached.darkModeIcon = item.darkModeIcon;
  if (!item.blackWhiteIcon.IsEmpty()) cached.blackWhiteIcon = item.blackWhiteIcon;
}

void QuolAppWebService::UpdateCachedAppHead(const VexaAppListItem& item, VExaRunningEnv env, bool opensPage) {
  const auto [entry, isNew] = mVexas.emplace(item.appId, item);
  if (isNew) return;
  VexaAppListItem& cached = entry->second;
  // An app of the client's own has its address, domains and rank from the client, and a token does not take them away.
  if (opensPage || cached.isInternalApp != VexaAppListItem::kInternalByClient) {
    cached.allowedDomains = item.allowedDomains;
    cached.isInternalApp = item.isInternalApp;
    cached.homeUrl = item.homeUrl;
  }
  cached.globalWhitelistDomains = item.globalWhitelistDomains;
  cached.authStatus = item.authStatus;
  // The marketplace's form is now the one opened last. The local rights stay in the entry, because
  // a page loaded from the local form may still be open and GetPageRights needs them for it.
  if (opensPage) cached.isLocalResource = 0;
  cached.isStale = 0;
  if (env == kMeetingEnv) cached.launchMode = item.launchMode;
  // A context without head information must not wipe out the name, company and icon that are
  // already known. The entry is fresh by now all the same.
  if (!item.HasHeadInfo()) return;
  cached.isBetaApp = item.isBetaApp;
  cached.displayName = item.displayName;
  cached.companyName = item.companyName;
  ReplaceIcon(cached, item.icon);
}

void QuolAppWebService::SetLocalAppRights(const Text& appId, LocalAppRights rights) {
  // Creates the entry if the app is not known yet; it then has rights but no name, until a head or
  // a list brings one.
  VexaAppListItem& cached = mVexas[appId];
  cached.appId = appId;
  cached.local = std::move(rights);
  cached.isLocalResource = 1;
  cached.isStale = 0;
}

void QuolAppWebService::RemoveCachedAppHead(const Text& appId) {
  // The entry leaves the map first, and the node handle keeps its icon path readable for the
  // deletion. For an unknown app the handle is empty and nothing happens.
  auto removed = mVexas.extract(appId);
  if (removed && !removed.mapped().iconDownloadPath.IsEmpty()) RemoveFile(removed.mapped().iconDownloadPath);
}

const VexaAppListItem* QuolAppWebService::FindCachedApp(const Text& appId, bool allowStale) const {
  const auto cached = mVexas.find(appId);
  // The pointer leads into the map. It survives the adding of other apps, but not the removal of
  // this one or a sign-off, so it must not be kept.
  return cached != mVexas.end() && (allowStale || !cached->second.isStale) ? &cached->second : nullptr;
}

bool QuolAppWebService::GetCachedVexaHead(const Text& appId, VexaHead& head, bool allowStale) const {
  const VexaAppListItem* cached = FindCachedApp(appId, allowStale);
  if (!cached) return false;
  const int32_t supportTouchDevice = head.supportTouchDevice;  // not part of what is asked for here
  head = *cached;
  head.supportTouchDevice = supportTouchDevice;
  return true;
}

bool QuolAppWebService::GetCachedAppListItem(const Text& appId, VexaAppListItem& item) const {
  // Set even when false is returned, so the caller's item names the app in either case.
  item.appId = appId;
  const VexaAppListItem* cached = FindCachedApp(appId, false);
  if (!cached) return false;
  item = *cached;
  return true;
}

Text QuolAppWebService::GetCachedIconUrl(const Text& appId) const {
  const VexaAppListItem* cached = FindCachedApp(appId, true);
  return cached ? cached->icon : Text();
}

Text QuolAppWebService::GetCachedVexaDisplayName(const Text& appId) const {
  const VexaAppListItem* cached = FindCachedApp(appId, true);
  return cached ? cached->displayName : Text();
}

PageRights QuolAppWebService::GetPageRights(const Text& appId, const VexaContext* page) const {
  const VexaAppListItem* cached = appId.IsEmpty() ? nullptr : FindCachedApp(appId, false);
  const bool isLoaded = page && !page->appId.IsEmpty();
  // How the page was loaded decides, not what opened last. If an app opens from its package and
  // then from the marketplace, isLocalResource is 0, yet the first page still gets the local
  // rights.
  const bool isLocal = cached && cached->local && (isLoaded ? IsLoadedByClient(*page) : cached->isLocalResource);
  const OpenDataPtr opened = isLoaded ? page->openData : nullptr;
  PageRights rights;
  // The order matters: local rights come first, then those that came with this very open as long
  // as it is not over, and the cached ones last. An app that is unknown or stale, and has no
  // rights from its open, ends up with the defaults of PageRights.
  if (isLocal)
    rights = {cached->local->allowedDomains, true};
  else if (opened && opened->rights && !opened->IsOver())
    rights = *opened->rights;
  else if (cached)
    rights = {cached->allowedDomains, cached->isInternalApp != 0};
  // Works on the copy; the cache keeps the spelling it was given.
  for (Text& domain : rights.allowedDomains) domain.MakeLower();
  return rights;
}

bool QuolAppWebService::IsAllowedForLocalApp(const Text& appId, const Text& name) const {
  const VexaAppListItem* cached = FindCachedApp(appId, false);
  // A name that the local rights do not list is refused, and so is everything for an app without
  // such rights.
  return cached && cached->local && cached->local->allowedNames.contains(name);
}

bool QuolAppWebService::IsAuthorizedApp(const Text& appId) const {
  const VexaAppListItem* cached = FindCachedApp(appId, true);
  const Text status = cached ? cached->authStatus : Text();
  Log(kLogInfo, "IsAuthorizedApp") << "appId:" << appId << ", authStatus(in mVexas):" << status;
  // An unknown app has an empty status and so counts as not authorised. The comparison is exact.
  return status == "authorized";
}

std::vector<VexaHead> QuolAppWebService::GetInstalledAppHeads() const {
  std::vector<VexaHead> heads;
  // Stale entries count too, and the heads come in the order of their app ids.
  for (const auto& [appId, item] : mVexas)
    if (item.isInstalled) heads.push_back(item);
  return heads;
}

SensitiveString QuolAppWebService::GetSessionID(Kor::Time& expiry) const {
  IWebServiceDelegate* delegate = VexaInterfaceImpl::GetWebServiceDelegate();
  // Without a delegate the key is empty and `expiry` stays as the caller set it.
  if (!delegate) return {};
  SensitiveString key = delegate->GetWuxWithExpiry(expiry);
  Log(kLogInfo, "GetSessionID") << ", expireTime: " << expiry.ToMicroseconds() / 1000000 << "sessionID: " << kMasked;
  return key;
}

Text QuolAppWebService::GetSessionIDText() const {
  Kor::Time expiry;
  return GetSessionID(expiry).ToText();
}

void QuolAppWebService::ReportAppStatusError(const Text& appId, VExaRunningEnv env, int32_t webErrorCode) {
  if (appId.IsEmpty()) return;
  VexaServiceHelper* helper = Cache()->GetServiceHelperByEnv(env);
  if (!helper) return;
  // Codes that do not describe an app's status are reported as 0.
  const int32_t code = IsAppStatusCode(webErrorCode) ? webErrorCode : 0;
  if (HostPtr<IVexaServiceUISink> sink = helper->GetVexaUISink()) {
    Text currentAppId;
    int32_t flag = 0;
    helper->GetCurrentAppIdAndFlag(currentAppId, flag);
    // The sink is told only if the helper's current app is another one. The main client below is
    // told in both cases, though not when the environment has no helper.
    if (!(currentAppId == appId))
      sink.Call(&IVexaServiceUISink::OnMarketplaceAppEvent, appId, GetCachedVexaDisplayName(appId), code);
  }
  if (IPtAppDelegate* mainClient = MainClient())
    mainClient->NotifyAppStatusToHost({appId, code, mainClient->GetPtAppState()});
}

void QuolAppWebService::OnProductTokenExpired(int32_t type) {
  Log(kLogInfo, "OnProductTokenExpired", MemoryLabel{"2D5xEY7hu9n"}) << "type:" << type;
  if (IVexaCommonUISink* sink = Core()->GetUISink()) sink->OnProductTokenExpired(type);
}

}  // namespace quol_apps
