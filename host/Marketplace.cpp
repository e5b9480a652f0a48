/*
 * Plays the marketplace's server inside the client, answering web requests from a list of apps
 * that is read from JSON files. The constructor hooks Receive into the platform's web server;
 * Receive records a request and either replies with what AnswerTo gives or, if its type is held,
 * keeps it until LetGo. Answers registered through On take precedence over the ones built in here.
 * mMutex guards the lists and is released before an answer is worked out or sent.
 */
#include "host/Marketplace.h"

#include <algorithm>
#include <filesystem>
#include <fstream>

#include "platform/Encoding.h"
#include "platform/Log.h"
#include "platform/Time.h"
#include "platform/UrlTools.h"

namespace host {
namespace {

using namespace KX_webservice;

constexpr int kLogWarning = 3;
constexpr size_t kKeptRequests = 10000;  // a client runs for days

Json::Value Texts(const std::vector<Text>& texts) {
  // Typed as an array from the start, so an empty list is written as [] and not as null.
  Json::Value array(Json::arrayValue);
  for (const Text& text : texts) array.append(text.Str());
  return array;
}

// Members of `more` replace those of the same name: "expire_time": 60 in an app's context takes
// the place of the 3600 set before. Nested objects are replaced whole, not merged. A null `more`
// has no members and changes nothing.
void Merge(Json::Value& into, const Json::Value& more) {
  for (const std::string& name : more.getMemberNames()) into[name] = more[name];
}

Text Write(const Json::Value& value) { return Json::writeString(Json::StreamWriterBuilder(), value); }

platform::WebReply Body(const Json::Value& body) { return {.body = Write(body)}; }

Json::Value AppContext(const MarketplaceApp& app) {
  Json::Value context;
  context["launch_mode"] = "launch";
  context["auth_status"] = "authorized";
  context["home_url"] = app.homeUrl.Str();
  context["context"] = "context of " + app.id.Str();
  context["display_name"] = app.name.Str();
  context["allowed_domain_list"] = Texts(app.domains);
  context["app_token"] = MakeAppToken().Str();
  context["expire_time"] = 3600;
  // Comes last, so that the app's file has the final say over the values above.
  Merge(context, app.context);
  return context;
}

Json::Value Head(const MarketplaceApp& app) {
  Json::Value head;
  head["id"] = app.id.Str();
  head["displayName"] = app.name.Str();
  return head;
}

Json::Value Configuration(const MarketplaceApp& app) {
  Json::Value config;
  config["result"] = true;
  config["status"] = "authorized";
  Merge(config, app.config);
  return config;
}

Json::Value Allowed(const Text& url) {
  Json::Value body;
  body["result"] = true;
  body["redirect_url"] = url.Str();
  return body;
}

// What the pages that come with the client call. All other calls are allowed, too.
Json::Value SupportedApis() {
  Json::Value body;
  for (const char* name :
       {"getSupportedJsApis", "getRunningContext", "getUserContext", "getMeetingParticipants", "setAudioState", "connect",
        "postMessage", "openApp", "closeApp", "openUrlSession", "showNotification"})
    body["apis"].append(Json::objectValue)["method"] = name;
  return body;
}

Json::Value Ok(bool ok = true) {
  Json::Value body;
  body["result"] = ok;
  return body;
}

}  // namespace

Marketplace::Marketplace() {
  // The handler holds a bare `this`, so the object must stay where it is until the destructor
  // takes the handler away.
  platform::WebServer::Lock()->answer = [this](const platform::WebRequest& request) { Receive(request); };
}

Marketplace::~Marketplace() { platform::WebServer::Lock()->answer = nullptr; }

void Marketplace::Add(const MarketplaceApp& app) {
  std::lock_guard guard(mMutex);
  // An app with an id that is already known replaces the earlier one.
  mApps[app.id] = app;
}

void Marketplace::AddFolder(const Text& folder) {
  // A folder that does not exist throws here, and a file that is not valid JSON throws when it is
  // read below.
  for (const auto& entry : std::filesystem::directory_iterator(folder.c_str())) {
    if (entry.path().extension() != ".json") continue;
    Json::Value file;
    std::ifstream(entry.path()) >> file;
    // A member that the file lacks is read as an empty text. The id should not be missing, since
    // AnswerTo takes an empty id for an unknown app.
    MarketplaceApp app{file["id"].asString(), file["name"].asString(), file["homeUrl"].asString()};
    for (const Json::Value& domain : file["domains"]) app.domains.push_back(domain.asString());
    if (file.isMember("context")) app.context = file["context"];
    if (file.isMember("config")) app.config = file["config"];
    Add(app);
  }
}

std::vector<MarketplaceApp> Marketplace::Apps() const {
  std::vector<MarketplaceApp> apps;
  std::lock_guard guard(mMutex);
  for (const auto& [id, app] : mApps) apps.push_back(app);
  return apps;
}

void Marketplace::On(uint32_t type, Answer answer) {
  std::lock_guard guard(mMutex);
  // A later answer for the same type replaces the earlier one; the two overloads below come
  // through here as well.
  mAnswers[type] = std::move(answer);
}

void Marketplace::On(uint32_t type, const Json::Value& body) {
  On(type, [body](const quol_apps::MarketplaceRequest&) { return Body(body); });
}

void Marketplace::On(uint32_t type, int32_t status) {
  On(type, [status](const quol_apps::MarketplaceRequest&) { return platform::WebReply{.status = status}; });
}

void Marketplace::Hold(uint32_t type) {
  std::lock_guard guard(mMutex);
  // Affects requests that arrive from now on. They are still recorded in mSent, but get no reply
  // before LetGo.
  mHeld.insert(type);
}

void Marketplace::LetGo(uint32_t type) {
  std::vector<platform::WebRequest> waiting;
  {
    std::lock_guard guard(mMutex);
    mHeld.erase(type);
    // Moves the requests of this type to the end and keeps the order of arrival in both groups:
    // types 5, 7, 5, 8 become 7, 8 and 5, 5 for LetGo(5). The second group is then taken out.
    const auto others = std::stable_partition(mWaiting.begin(), mWaiting.end(),
                                              [&](const platform::WebRequest& request) { return request.Type() != type; });
    waiting.assign(others, mWaiting.end());
    mWaiting.erase(others, mWaiting.end());
  }
  // Outside the lock, because AnswerTo takes mMutex itself. A request that has been answered in
  // the meantime, for instance by someone who got it from Waiting, is skipped.
  for (const platform::WebRequest& request : waiting)
    if (!request.IsAnswered()) request.Reply(AnswerTo(request.As<quol_apps::MarketplaceRequest>()));
}

std::vector<platform::WebRequest> Marketplace::Waiting(uint32_t type) const {
  std::vector<platform::WebRequest> waiting;
  std::lock_guard guard(mMutex);
  for (const platform::WebRequest& request : mWaiting)
    if (request.Type() == type && !request.IsAnswered()) waiting.push_back(request);
  return waiting;
}

// Oldest first, and including requests that are held or were refused, since Receive records them
// before it decides on a reply.
std::vector<Marketplace::Copy> Marketplace::SentOf(uint32_t type) const {
  std::vector<Copy> sent;
  std::lock_guard guard(mMutex);
  for (const Copy& request : mSent)
    if (request->mRequestType == type) sent.push_back(request);
  return sent;
}

std::vector<uint32_t> Marketplace::SentTypes() const {
  std::vector<uint32_t> types;
  std::lock_guard guard(mMutex);
  for (const Copy& request : mSent) types.push_back(request->mRequestType);
  return types;
}

void Marketplace::Receive(const platform::WebRequest& request) {
  const auto& sent = request.As<quol_apps::MarketplaceRequest>();
  {
    std::lock_guard guard(mMutex);
    // At the limit the oldest record makes room, so the list never grows beyond kKeptRequests.
    if (mSent.size() == kKeptRequests) mSent.erase(mSent.begin());
    // A clone, so that the record does not depend on how long the request itself lives.
    mSent.push_back(sent.Clone());
    // Looked up and stored under one lock, so LetGo cannot come in between and leave this request
    // waiting.
    if (mHeld.count(request.Type()) > 0) return mWaiting.push_back(request);
  }
  request.Reply(AnswerTo(sent));
}

platform::WebReply Marketplace::AnswerTo(const quol_apps::MarketplaceRequest& request) const {
  MarketplaceApp app;
  Answer answer;
  {
    std::lock_guard guard(mMutex);
    // Answer and app are copied out under the lock and used after it, so a registered answer may
    // itself call the marketplace.
    if (const auto found = mAnswers.find(request.mRequestType); found != mAnswers.end()) answer = found->second;
    if (const auto found = mApps.find(request.mAppId); found != mApps.end()) app = found->second;
  }
  if (answer) return answer(request);

  // These requests concern no single app, so they are answered before the app id is checked.
  switch (request.mRequestType) {
    case MarketplaceVexaLauncherToken::kType: {
      Json::Value body;
      body["launcher_app_token"] = MakeAppToken().Str();
      body["expire_time"] = 3600;
      return Body(body);
    }
    case MarketplaceVexaGetInstallAppsListInfo::kType:
    case MarketplaceVexaGetGlobalNavAppsListInfo::kType: {
      Json::Value body;
      body["items"] = Json::arrayValue;
      for (const MarketplaceApp& installed : Apps()) body["items"].append(Head(installed));
      return Body(body);
    }
    case MarketplaceVexaGetInstalledAppsMetadata::kType:
      return Body(Json::objectValue);
  }
  // An id that was not found leaves `app` as it was constructed, with an empty id. The cases below
  // can thus rely on a known app.
  if (app.id.IsEmpty()) return {.status = 404};

  switch (request.mRequestType) {
    case MarketplaceVexaGetAppContext::kType:
      return Body(AppContext(app));
    case MarketplaceVexaGetVexaInfo::kType:
      return Body(Head(app));
    case MarketplaceVexaJsSdkConfig::kType:
      return Body(Configuration(app));
    case MarketplaceVexaJsSdkOpenExternal::kType:
      return Body(Allowed(static_cast<const MarketplaceVexaJsSdkOpenExternal&>(request).mUrl));
    case MarketplaceVexaJsSdkGetSupportedApis::kType:
      return Body(SupportedApis());
    case MarketplaceVexaCheckDomain::kType: {
      const Text& url = static_cast<const MarketplaceVexaCheckDomain&>(request).mUrl;
      UrlParser parser;
      const bool known =
          parser.SetUrl(url) && std::ranges::any_of(app.domains, [&](const Text& domain) {
            return domain.CompareNoCase(parser.Parts().host) == 0 || domain.CompareNoCase(parser.GetHostAndPort()) == 0;
          });
      return Body(known ? Allowed(url) : Ok(false));
    }
    case MarketplaceVexaJsSdkCheck::kType:
      return Body(Ok());
    default:
      logging::LogMessage(__FILE__, __LINE__, kLogWarning).stream()
          << "the marketplace has no more than a yes for request " << request.mRequestType;
      return Body(Ok());
  }
}

// Builds a token of three parts joined by dots, of which only the middle one varies; it carries
// the expiry.
Text MakeAppToken(int64_t validSeconds) {
  Json::Value payload;
  // Microseconds are cut down to whole seconds before the validity is added: 1700000000500000 with
  // 60 gives 1700000060.
  payload["exp"] = Json::Int64(Kor::Time::Now().ToMicroseconds() / 1000000 + validSeconds);
  std::string encoded = platform::Base64Encode(Write(payload).Str());
  // Turns plain Base64 into its URL form, which has no '+', '/' or padding.
  std::replace(encoded.begin(), encoded.end(), '+', '-');
  std::replace(encoded.begin(), encoded.end(), '/', '_');
  // For "QQ==" the last other character is at 1, so the text is cut from 2 on and "QQ" remains.
  encoded.erase(encoded.find_last_not_of('=') + 1);
  return Text("e30." + encoded + ".signature");
}

}  // namespace host
