// The meeting's summary and its questions; and the apps that the main client tells the meeting about.
#include "vExa/core/JsonRead.h"
#include "vExa/core/Log.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/jssdk/JsError.h"
#include "vExa/meeting/VexaConfAppDelegate.h"

namespace quol_apps {
namespace {

constexpr uint32_t kSummaryFlag = 1u << 3;  // rides along with the summary's state
enum QuerySwitch : uint32_t { kQueryOn = 1, kQueryOff = 3 };

bool IsSummaryStarted(const ConfLocalStatus& status) {
  return (status.summaryState & ~kSummaryFlag) == ConfLocalStatus::kStarted;
}
bool IsQueryStarted(const ConfLocalStatus& status) { return status.queryState == ConfLocalStatus::kStarted; }
const char* StateName(bool started) { return started ? "started" : "stopped"; }

void ReadApp(const Json::Value& json, VexaInternalAppConf& app) {
  Read(json, "clientId", app.clientId);
  Read(json, "domainAllowList", app.domainAllowList);
  Read(json, "sdkBitArray", app.sdkBitArray);
  Read(json, "requestDomain", app.requestDomain);
  Read(json, "localDomain", app.localDomain);
  Read(json, "localBasePath", app.localBasePath);
  Read(json, "sdkBitBlockArray", app.sdkBitBlockArray);
  Read(json, "ext", app.ext);
  const Json::Value* package = FindMember(json, "staticResourceConf");
  if (!package) return;
  StaticResourceConf& resource = app.staticResourceConf;
  Read(*package, "downloadUrl", resource.downloadUrl);
  Read(*package, "backupDownloadUrl", resource.backupDownloadUrl);
  Read(*package, "latestVersion", resource.latestVersion);
  Read(*package, "supportedVersion", resource.supportedVersion);
  Read(*package, "fileSHA256", resource.fileSHA256);
  Read(*package, "forceUpgrade", resource.forceUpgrade);
  Read(*package, "needResourceDownloaded", resource.needResourceDownloaded);
  Read(*package, "needLastestResourceDownloaded", resource.needLastestResourceDownloaded);
  Read(*package, "htmlUrl", resource.htmlUrl);
  Read(*package, "backupHtmlUrl", resource.backupHtmlUrl);
  Read(*package, "indexHtmlFileName", resource.indexHtmlFileName);
}

void ReadClient(const Json::Value& json, VexaLabAppInfo& client) {
  Read(json, "name", client.name);
  Read(json, "appId", client.appId);
  Read(json, "homeUrl", client.homeUrl);
  Read(json, "options", client.options);
  Read(json, "index", client.index);
  Read(json, "enable", client.enable);
  Read(json, "extoptions", client.extoptions);
  Read(json, "picUrl", client.picUrl);
  Read(json, "customSetting", client.customSetting);
  Read(json, "enableWebView", client.enableWebView);
}

// Reads the objects of a list into a map; of two with one key the first stays.
template <class Key, class Record>
void ReadObjects(const Json::Value& json, const char* member, void (*read)(const Json::Value&, Record&), Key Record::*key,
                 std::map<Key, Record>& out) {
  const Json::Value* list = FindMember(json, member);
  if (!list || !list->isArray()) return;
  for (const Json::Value& element : *list) {
    if (!element.isObject()) continue;
    Record record;
    read(element, record);
    out.emplace(record.*key, record);
  }
}

bool ParsePush(const char* method, const Text& text, Json::Value& json) {
  Log(kLogInfo, method) << ", data: " << LengthForLog(text);
  if (VexaUtil::ParseJsonData(text, json, true)) return true;
  Log(kLogFailure, method) << "fail to parse json data";
  return false;
}

}  // namespace

// --- Summary and questions

int32_t VexaConfAppDelegate::SetMeetingSummaryStatus(bool start) {
  HostPtr inst = GetCurrentConfInst();
  if (!inst || !GetMyConfStatus()) return JsError::Failed;
  if (IsSummaryStarted(MyStatus()) == start) return start ? JsError::SummaryStarted : JsError::SummaryStopped;
  const ConfRequest request = start ? ConfRequest::StartSummary : ConfRequest::StopSummary;
  return inst.Call(&IConfInst::Request, request) ? JsError::Ok : JsError::Failed;
}

bool VexaConfAppDelegate::GetMeetingSummaryStatus(Text& status) {
  if (!GetMyConfStatus()) return false;
  status = StateName(IsSummaryStarted(MyStatus()));
  return true;
}

int32_t VexaConfAppDelegate::SetMeetingQueryStatus(bool start) {
  HostPtr status = GetMyConfStatus();
  if (!status) return JsError::Failed;
  if (IsQueryStarted(MyStatus()) == start) return start ? JsError::QuestionStarted : JsError::QuestionStopped;
  return status.Call(&IConfLocalStatus::SetQuery, start ? kQueryOn : kQueryOff) ? JsError::Ok : JsError::Failed;
}

bool VexaConfAppDelegate::GetMeetingQueryStatus(Text& status) {
  if (!GetMyConfStatus()) return false;
  status = StateName(IsQueryStarted(MyStatus()));
  return true;
}

bool VexaConfAppDelegate::SetMeetingQueryPrivilegeSetting(uint8_t setting) {
  return GetSelectedMeetingItem() && GetMyConfStatus().Call(&IConfLocalStatus::SetQueryPrivilege, setting);
}

std::vector<QueryPrivilegeSetting> VexaConfAppDelegate::GetQueryPrivileges() {
  std::vector<QueryPrivilegeSetting> settings;
  for (const ConfQueryPrivilege& entry : GetSelectedMeetingItem().Call(&IMeetingItem::QueryPrivileges))
    if (entry.id > 0 && !entry.description.IsEmpty()) settings.push_back({entry.id, entry.description, entry.notice});
  return settings;
}

bool VexaConfAppDelegate::GetMeetingQueryPrivilegeSetting(int32_t& current, uint32_t& locked,
                                                          std::vector<QueryPrivilegeSetting>& settings) {
  if (!GetSelectedMeetingItem() || !GetMyConfStatus()) return false;
  const ConfLocalStatus status = MyStatus();
  current = status.queryPrivilege;
  locked = status.queryPrivilegeLocked;
  const std::vector<QueryPrivilegeSetting> known = GetQueryPrivileges();
  settings.insert(settings.end(), known.begin(), known.end());
  return true;
}

Text VexaConfAppDelegate::GetQueryPrivilegeDescription(int32_t id) {
  for (const QueryPrivilegeSetting& setting : GetQueryPrivileges())
    if (setting.id == id) return setting.description;
  return {};
}

bool VexaConfAppDelegate::CanStartMeetingQuery(uint32_t& canStart, uint32_t& canSetPrivilege, uint32_t& isAdmitted) {
  HostPtr item = Next(IsInNewBreakoutRoom() ? GetNewBOConfInst() : GetCurrentConfInst(), &IConfInst::Item);
  const ConfUser me = GetMyUserInSelectedConfInst();
  if (!item.Call(&IMeetingItem::ReadItem).meetingQuery || !GetMyConfStatus() || !me) return false;
  canStart = HasHostPrivilege();
  canSetPrivilege = me.queryRight;
  isAdmitted = MyStatus().queryRight;
  return true;
}

bool VexaConfAppDelegate::CanControlMeetingSummary() {
  return GetCurrentConfInst().Call(&IConfInst::ReadInst).canControlSummary;
}

bool VexaConfAppDelegate::CanControlMeetingQuestion() {
  return GetCurrentConfInst().Call(&IConfInst::ReadInst).canControlQuestion;
}

bool VexaConfAppDelegate::GetUserInfoMeetingToken(const Text& requestId) {
  HostPtr status = IsInNewBreakoutRoom() ? Next(GetNewBOConfInst(), &IConfInst::Status) : GetMyConfStatus();
  return status.Call(&IConfLocalStatus::RequestUserInfoToken, requestId);
}

bool VexaConfAppDelegate::GetMyMeetingSpeakingLanguage(Text& name, uint32_t& id) {
  HostPtr language = Next(GetCurrentConfInst(), &IConfInst::Language);
  if (!language) return false;
  const uint32_t mine = language.Call(&ISpeakingLanguage::MySpeakingLanguage);
  if (mine == ISpeakingLanguage::kNone) return false;
  id = mine;
  name = language.Call(&ISpeakingLanguage::SpeakingLanguageName, mine);
  return true;
}

Text VexaConfAppDelegate::GetQuolApiDomain() {
  return Next(GetSelectedMeetingItem(), &IMeetingItem::Details).Call(&IMeetingDetails::ReadDetails).apiDomain;
}

// --- What the main client sends

// `removedAppIds` gets the apps that the meeting knew and the main client no longer has.
void VexaConfAppDelegate::HandleVexaStaticResourceFromPT(const Text& text, std::vector<Text>& removedAppIds) {
  Json::Value json;
  if (!ParsePush("HandleVexaStaticResourceFromPT", text, json)) return;
  VexaInternalAppsConf apps;
  Read(json, "globalDomainAllowList", apps.globalDomainAllowList);
  ReadObjects(json, "internalAppsConfs", ReadApp, &VexaInternalAppConf::clientId, apps.apps);

  HostPtr item = GetSelectedMeetingItem();
  Next(item, &IMeetingItem::FeatureOptions).Call(&IFeatureOptions::KeepInternalApps, apps);
  HostPtr details = Next(item, &IMeetingItem::Details);
  if (!details || !HasMeetingAuthFlag()) return;
  const VexaUserRecordPtr known = details.Call(&IMeetingDetails::UserRecord);
  if (known)
    for (const auto& [appId, app] : known->appRecords)
      if (!apps.apps.count(appId)) removedAppIds.push_back(appId);
  details.Call(&IMeetingDetails::SetInternalApps, apps);
}

void VexaConfAppDelegate::HandleVexaLabClientsFromPT(const Text& text) {
  Json::Value json;
  if (!ParsePush("HandleVexaLabClientsFromPT", text, json)) return;
  std::map<int32_t, VexaLabAppInfo> clients;
  ReadObjects(json, "labClients", ReadClient, &VexaLabAppInfo::index, clients);

  HostPtr item = GetSelectedMeetingItem();
  Next(item, &IMeetingItem::FeatureOptions).Call(&IFeatureOptions::KeepLabClients, clients);
  if (HasMeetingAuthFlag()) Next(item, &IMeetingItem::Details).Call(&IMeetingDetails::SetLabClients, clients);
}

}  // namespace quol_apps
