// Apps that are loaded from a package on the disk: which packages may be used, and what is remembered of them.
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <filesystem>
#include <fstream>

#include "platform/Convert.h"
#include "platform/Encoding.h"
#include "platform/FileName.h"
#include "platform/PtApp.h"
#include "platform/Settings.h"
#include "tests/support/HostTest.h"
#include "vExa/core/ModuleLock.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/hosting/VexaInterfaceImplV2.h"
#include "vExa/launcher/JsApiIds.h"
#include "vExa/launcher/QuolAppDataCache.h"

namespace {

using quol_apps::QuolAppDataCache;

constexpr const char* kUrl = "https://cdn.example.com/local.zip";
constexpr const char* kRemoteLauncher = "https://launcher.example.com/";
constexpr const char* kVersionsKey = "com.quol.client.vexa.app.resource.version";

std::string HexDigest(const std::string& content) {
  const auto sum = platform::Sha256(content);
  return Kor::StringToHex(Text(reinterpret_cast<const char*>(sum.data()), sum.size())).Str();
}

// A configuration's list with one name: words of 63 bits, the last word first.
Text BitsOf(const std::string& name) {
  constexpr int kBits = 63, kIds = 577;
  for (int bit = 0; bit < kIds; ++bit) {
    if (const char* known = quol_apps::FindJsApiName(bit + 1); !known || known != name) continue;
    std::string words = std::to_string(uint64_t{1} << bit % kBits);
    for (int word = 0; word < bit / kBits; ++word) words += ",0";
    return words;
  }
  return {};
}

struct LocalPackages : tests::HostTest {
  LocalPackages() {
    app.clientId = "local";
    app.sdkBitArray = "6";  // openUrl and getRunningContext
    app.staticResourceConf = {.downloadUrl = kUrl,
                              .latestVersion = "5",
                              .supportedVersion = "3",
                              .fileSHA256 = HexDigest("package 5"),
                              .needResourceDownloaded = true,
                              .htmlUrl = "https://cdn.example.com/{version}/index.html"};
    platform::WebServer::Lock()->files[kUrl] = "package 5";
    Configure();
  }

  void Configure() {
    quol_apps::VexaUserRecord user;
    user.launcherAppId = "launcher";
    user.launcherHomeUrl = kRemoteLauncher;
    user.contextText = "context";
    user.appRecords[app.clientId] = app;
    platform::MainClient::SetUserRecord(0, user);
  }
  // For an app that has none yet.
  platform::WebView* PrepareWebView() {
    platform::WebView* view = platform::WebView::Create();
    host.ui->On(
        &quol_apps::IVexaServiceUISink::PrepareOpenInWebview,
        [view](const Text&, const quol_apps::VexaContext&, Text& webviewId, Text&) { webviewId = view->GetWebviewId(); });
    return view;
  }
  // As the client opens an app.
  tests::Page Open(const Text& hashRoute = {}) {
    platform::WebView* view = PrepareWebView();
    quol_apps::OpenAppParam param("local", 0, 0);
    param.SetExtra(quol_apps::OpenExtra::HashRoute, hashRoute);
    Text requestId;
    host.service().OpenApp(param, requestId);
    host.Run();
    return tests::Page(view);
  }
  // Ends the one download that is under way.
  void FinishDownload() {
    const std::vector<platform::WebDownload> downloads = platform::WebServer::Lock()->downloads;
    ASSERT_EQ(downloads.size(), 1u);
    platform::WebServer::FinishDownload(downloads[0].requestId);
    host.Run();
  }
  void Store(const std::string& content, uint64_t version) {
    quol_apps::ModuleLock::Hold hold;
    std::ofstream(path.c_str()) << content;
    cache->SaveLocalResourceVersion("local", HexDigest(content), version);
  }
  int Check(const Text& appId = "local") {
    quol_apps::ModuleLock::Hold hold;
    return cache->CheckLocalVexaResource(appId, 0);
  }
  Json::Value StoredVersions() {
    Text text;
    Kor::GetQuolAppPropDataApi()->ReadText(kVersionsKey, text, "QuolApps");
    return tests::Parse(text.Str());
  }

  QuolAppDataCache* cache = tests::WithLock([] { return QuolAppDataCache::GetInstance(); });
  const Text path = quol_apps::VexaUtil::GetAppResourceZipPath("local");
  quol_apps::VexaInternalAppConf app;
};

// Its page in the meeting has asked for this one, and waits for "onConnect".
TEST_F(LocalPackages, TellTheMeetingOnceTheyAreConnected) {
  platform::WebView* view = PrepareWebView();
  platform::MainClient::Lock()->meetingState = 2;
  host.service().OnConfMessageReceived(8, R"({"appId": "local", "srcWebviewId": "w"})");
  host.Run();
  tests::Page page(view);
  EXPECT_EQ(page.Call("config", tests::Parse(R"({"js_api_lists": ["onMessage"]})")).error(), "");
  host.Run();
  EXPECT_TRUE(host.service().IsAppConnected("local"));
  const auto [type, text] = platform::MainClient::Lock()->messagesToConf.back();
  EXPECT_EQ(type, 9);
  EXPECT_TRUE(tests::Parse(text.Str())["connected"].asBool());
}

TEST_F(LocalPackages, AreFetchedOnceAndThenOpenFromTheDisk) {
  for (int i = 0; i < 2; ++i) {
    const tests::Page page = Open("#/start");
    ASSERT_EQ(page.recorded().Loads().size(), 1u) << i;
    EXPECT_EQ(page.recorded().Loads()[0].localFolder, path);
    EXPECT_EQ(page.recorded().Loads()[0].url, "https://apps.localhost/index.html#/start");
    platform::WebServer::Lock()->files.clear();
  }
  EXPECT_EQ(StoredVersions()["local"]["version"], 5);
  EXPECT_TRUE(host.marketplace.SentTypes().empty()) << "no context is needed";
}

TEST_F(LocalPackages, AreReplacedByTheAppsAddressWhenTheyDoNotCome) {
  platform::WebServer::Lock()->files.clear();
  host.marketplace.Add({.id = "local", .homeUrl = "https://local.example.com/"});
  EXPECT_EQ(Open().url(), "https://local.example.com/");
}

TEST_F(LocalPackages, AreNeverOpenedWithAnotherContent) {
  platform::WebServer::Lock()->files[kUrl] = "something else";
  const tests::Page page = Open();
  for (const auto& load : page.recorded().Loads()) EXPECT_TRUE(load.localFolder.IsEmpty());
  EXPECT_FALSE(Kor::CFileName(path).IsExists());

  Store("package 5", 5);
  std::ofstream(path.c_str()) << "changed on the disk";
  EXPECT_EQ(Check(), QuolAppDataCache::kPackageIsInvalid);
  EXPECT_FALSE(Kor::CFileName(path).IsExists());
  EXPECT_FALSE(StoredVersions().isMember("local"));
}

// The older package is in use while its update comes.
TEST_F(LocalPackages, GiveWayToASoundUpdateOnly) {
  platform::WebServer::Lock()->holdsDownloads = true;
  Store("package 4", 4);
  const std::string huge(20971521, 'x');
  const struct {
    std::string sent, announced;
    bool signsOff;
    int version;
  } cases[] = {{"forged", "package 5", false, 4},
               {huge, huge, false, 4},
               {"package 5", "package 5", true, 4},
               {"package 5", "package 5", false, 5}};
  for (const auto& c : cases) {
    app.staticResourceConf.fileSHA256 = HexDigest(c.announced);
    Configure();
    platform::WebServer::Lock()->files[kUrl] = c.sent;
    host.service().SetVexaUISink(host.ui.get());
    Open();
    const platform::WebDownload update = platform::WebServer::Lock()->downloads.at(0);
    EXPECT_NE(update.localPath, path);
    if (c.signsOff) host.module().SignOff();
    platform::WebServer::FinishDownload(update.requestId);
    host.Run();
    EXPECT_EQ(StoredVersions()["local"]["version"], c.version);
    EXPECT_EQ(Check(), c.version == 5 ? QuolAppDataCache::kPackageIsLatest : QuolAppDataCache::kPackageIsOlder);
    EXPECT_FALSE(Kor::CFileName(update.localPath).IsExists());
  }
}

// The page stands at an address that no sign-in can come back to.
TEST_F(LocalPackages, SignTheirUsersInOnTheirServer) {
  app.sdkBitArray = BitsOf("openUrlSession");
  Configure();
  host.marketplace.Add({.id = "local", .homeUrl = "https://cdn.example.com/"});
  tests::Page page = Open();
  page.Call("config");
  platform::WebView* window = nullptr;
  platform::SetWebViewSettings({.makePage = [&](platform::PageHost& view, const TolvaWebViewCreateParam&) {
    window = dynamic_cast<platform::WebView*>(&view);
    return std::make_unique<platform::RecordingPage>(view);
  }});
  host.marketplace.On(3506, tests::Parse(R"({"result": true, "redirect_url": "https://sign-in.example.com/"})"));
  const auto arguments = tests::Parse(R"({"url": "https://sign-in.example.com/", "app_running_context": {"a": 1}})");
  EXPECT_EQ(page.Call("openUrlSession", arguments).error(), "");
  ASSERT_TRUE(window);
  window->OnNavigate("https://cdn.example.com/signed-in");
  host.Run();
  EXPECT_EQ(tests::Page(window).Call("getUrlSessionRunningContext").result(), tests::Parse(R"({"a": 1})"));
}

// With another user the same number may stand for another package.
TEST_F(LocalPackages, AreThoseOfThePresentConfiguration) {
  for (const char* package : {"package 5", "the other tenant's package 5"}) {
    app.staticResourceConf.fileSHA256 = HexDigest(package);
    Configure();
    platform::WebServer::Lock()->files[kUrl] = package;
    host.service().SetVexaUISink(host.ui.get());
    EXPECT_EQ(Open().url(), "https://apps.localhost/index.html");
    std::string content;
    std::getline(std::ifstream(path.c_str()), content);
    EXPECT_EQ(content, package);
    host.module().SignOff();
  }
}

TEST_F(LocalPackages, ComeFromTheBackupWhenTheFirstIsDamaged) {
  app.staticResourceConf.backupDownloadUrl = "https://backup.example.com/local.zip";
  Configure();
  platform::WebServer::Lock()->files[kUrl] = "damaged";
  platform::WebServer::Lock()->files["https://backup.example.com/local.zip"] = "package 5";
  EXPECT_EQ(Open().url(), "https://apps.localhost/index.html");
}

// The user waits a minute for a package, and only once.
TEST_F(LocalPackages, DoNotKeepTheUserWaiting) {
  host.marketplace.Add({.id = "local", .homeUrl = "https://local.example.com/"});
  platform::WebServer::Lock()->holdsDownloads = true;
  const tests::Page first = Open();
  EXPECT_EQ(first.url(), "");
  host.Advance(61000);
  EXPECT_EQ(first.url(), "https://local.example.com/");
  EXPECT_EQ(Open().url(), "https://local.example.com/");
  FinishDownload();
  EXPECT_EQ(Open().url(), "https://apps.localhost/index.html");
}

TEST_F(LocalPackages, ComeOnceForAllOpensThatWait) {
  platform::WebServer::Lock()->holdsDownloads = true;
  const tests::Page pages[] = {Open("#/first"), Open("#/second")};
  size_t given = 0;
  host.ui->On(&quol_apps::IVexaServiceUISink::PrepareOpenInWebview,
              [&](const Text&, const quol_apps::VexaContext&, Text& id, Text&) { id = pages[given++ % 2].id(); });
  EXPECT_EQ(pages[0].url() + pages[1].url(), "");
  FinishDownload();
  EXPECT_EQ(given, 2u);
  EXPECT_EQ(pages[0].url(), "https://apps.localhost/index.html#/first");
  EXPECT_EQ(pages[1].url(), "https://apps.localhost/index.html#/second");
}

TEST_F(LocalPackages, ComeInTheBackgroundForAnAppThatNeedNotWait) {
  platform::WebServer::Lock()->holdsDownloads = true;
  app.staticResourceConf.needResourceDownloaded = false;
  Configure();
  host.marketplace.Add({.id = "local", .homeUrl = "https://local.example.com/"});
  const tests::Page early = Open();
  FinishDownload();
  EXPECT_EQ(early.url(), "https://local.example.com/");
  EXPECT_EQ(Open().url(), "https://apps.localhost/index.html");
}

// The page is configured without the marketplace, and stays while its update comes.
TEST_F(LocalPackages, TellTheirPageOfASoundUpdate) {
  platform::WebServer::Lock()->holdsDownloads = true;
  app.sdkBitArray = BitsOf("qxOnAppUpdated");
  Configure();
  Store("package 4", 4);
  for (const bool isSound : {false, true}) {
    platform::WebServer::Lock()->files[kUrl] = isSound ? "package 5" : "forged";
    tests::Page page = Open();
    const tests::Reply config = page.Call("config", tests::Parse(R"({"js_api_lists": ["qxOnAppUpdated"]})"));
    EXPECT_EQ(config.result()["runningContext"], "inMainClient");
    EXPECT_EQ(Open().url(), "https://apps.localhost/index.html") << "as often as the user likes";
    EXPECT_TRUE(page.Events("qxOnAppUpdated").empty());
    FinishDownload();
    EXPECT_EQ(page.Events("qxOnAppUpdated").size(), isSound ? 1u : 0u);
    EXPECT_EQ(page.recorded().Loads().size(), 1u);
  }
  EXPECT_TRUE(host.marketplace.Sent<KX_webservice::MarketplaceVexaJsSdkConfig>().empty());
}

// The younger file may be the other process's download.
TEST_F(LocalPackages, LeaveNoDownloadBehindThatTheClientEndedIn) {
  const std::string abandoned = path.Str() + ".a.unchecked", underWay = path.Str() + ".b.unchecked";
  const std::string other = path.Str() + ".c";
  for (const std::string& file : {abandoned, underWay, other}) std::ofstream(file) << "pack";
  for (const std::string& file : {abandoned, other})
    std::filesystem::last_write_time(file, std::filesystem::last_write_time(file) - std::chrono::hours(25));
  Open();
  EXPECT_FALSE(std::filesystem::exists(abandoned));
  EXPECT_TRUE(std::filesystem::exists(underWay) && std::filesystem::exists(other));
}

TEST_F(LocalPackages, CountByTheirVersion) {
  struct {
    bool forceUpgrade;
    uint64_t cached;
    int expected;
  } cases[] = {{false, 2, 3}, {false, 3, 2}, {false, 4, 2}, {false, 5, 1},
               {false, 6, 1}, {true, 4, 3},  {true, 5, 1},  {true, 6, 3}};
  for (const auto& c : cases) {
    app.staticResourceConf.forceUpgrade = c.forceUpgrade;
    Configure();
    Store(c.cached == 5 ? "package 5" : "another", c.cached);
    EXPECT_EQ(Check(), c.expected) << c.forceUpgrade << c.cached;
    EXPECT_EQ(Kor::CFileName(path).IsExists(), c.expected != 3);
  }
}

TEST_F(LocalPackages, HaveALimitOfTwentyMebibytes) {
  Store("any", 5);
  std::filesystem::resize_file(path.c_str(), 20971520);
  EXPECT_EQ(Check(), QuolAppDataCache::kPackageIsInvalid) << "its digest is looked at";
  Store("any", 5);
  std::filesystem::resize_file(path.c_str(), 20971521);
  EXPECT_EQ(Check(), QuolAppDataCache::kPackageIsTooLarge);
  EXPECT_FALSE(Kor::CFileName(path).IsExists());
}

// A client that has too many files open can still use them later.
TEST_F(LocalPackages, StayWhenTheyCannotBeReadAtTheMoment) {
  host.marketplace.Add({.id = "local", .homeUrl = "https://local.example.com/"});
  Store("package 5", 5);
  rlimit limit;
  getrlimit(RLIMIT_NOFILE, &limit);
  const rlimit none{3, limit.rlim_max};
  setrlimit(RLIMIT_NOFILE, &none);
  const tests::Page page = Open();
  setrlimit(RLIMIT_NOFILE, &limit);
  EXPECT_EQ(page.url(), "https://local.example.com/");
  EXPECT_EQ(Check(), QuolAppDataCache::kPackageIsLatest);
}

// Each change is written by whoever makes it, in any order and from both processes.
TEST_F(LocalPackages, LeaveTheRecordsOfOthersAlone) {
  const Text file = Kor::CFileName::GetSpecialDirectory(5, 1) + "/settings.json";
  platform::SetSettingsFile(file);
  Kor::GetQuolAppPropDataApi()->WriteText(
      kVersionsKey, R"({"old":{"version":1,"sha256":"aa","indexFileName":"start.html"},"odd":7})", "QuolApps");
  const auto save = [&](const std::string& name) {
    for (int i = 1; i <= 20; ++i) cache->SaveLocalResourceVersion(name + std::to_string(i % 5), "bb", i);
    cache->SaveLocalResourceVersion(name + "0", {}, 0);
  };
  host.Run();  // a thread that allocates meanwhile would leave the other process without memory
  const pid_t other = fork();
  if (other == 0) {
    save("theirs-");
    _exit(0);
  }
  save("ours-");
  int status = -1;
  waitpid(other, &status, 0);
  EXPECT_EQ(status, 0);
  const Json::Value versions = StoredVersions();
  EXPECT_EQ(versions["old"]["indexFileName"], "start.html");
  EXPECT_EQ(versions["odd"], 7);
  for (const char* name : {"ours-1", "ours-4", "theirs-1", "theirs-4"}) EXPECT_TRUE(versions.isMember(name)) << name;
  EXPECT_EQ(versions["ours-4"]["version"], 19);
  EXPECT_EQ(versions.size(), 10u);
}

// An app id comes from the marketplace or from a link.
TEST_F(LocalPackages, NeverLeaveTheirFolder) {
  const Text outside = Kor::CFileName::GetSpecialDirectory(5, 1) + "/outside.zip";
  std::ofstream(outside.c_str()) << "precious";
  for (const char* appId : {"../outside", "x/../../outside", "/etc/passwd", "..", ""}) EXPECT_EQ(Check(appId), 0) << appId;
  EXPECT_TRUE(Kor::CFileName(outside).IsExists());
}

// The page may use what its configuration lists, and "config".
TEST_F(LocalPackages, MayCallWhatTheirConfigurationLists) {
  const tests::Page page = Open();
  quol_apps::ModuleLock::Hold hold;
  quol_apps::J2CAPIInfo call;
  call.appId = "local";
  call.webviewId = page.id();
  struct {
    const char* name;
    bool isAllowed;
  } cases[] = {
      {"config", true}, {"openUrl", true}, {"getRunningContext", true}, {"getSupportedJsApis", false}, {"shareApp", false}};
  for (const auto& c : cases) {
    call.funcName = c.name;
    EXPECT_EQ(cache->IsLocalResourceAppAllowedJsApi(call, false), c.isAllowed) << c.name;
  }
}

// The marketplace's context comes with the app's first token, and when the app opens from its address.
TEST_F(LocalPackages, AndTheirAppsRemotePagesEachKeepTheirOwnRights) {
  app.domainAllowList = "Packaged.example.com";
  Configure();
  host.marketplace.Add({.id = "local", .homeUrl = "https://local.example.com/"});
  const auto expectRights = [&](const tests::Page& page, bool isLocal) {
    EXPECT_EQ(host.apps().IsInternalAppInst(page.id()), isLocal);
    quol_apps::ModuleLock::Hold hold;
    const auto instance = quol_apps::VexaInterfaceImplV2::GetInstance().GetAppCommonInst(page.id());
    EXPECT_EQ(instance->ShownPage()->GetAllowedDomainsForApp(),
              std::vector<Text>{isLocal ? "packaged.example.com" : "local.example.com"});
  };

  tests::Page local = Open();
  local.Call("config", tests::Parse(R"({"js_api_lists": ["openUrl", "getRunningContext"]})")).arrived();
  EXPECT_EQ(local.Call("openUrl", tests::Parse(R"({"url": "https://e.com/"})")).error(), "");
  EXPECT_TRUE(host.apps().CheckUrlByAllowedDomains("local", "https://packaged.example.com/")) << "a token opens no page";
  const tests::Page remote = host.OpenApp("local");
  EXPECT_EQ(remote.url(), "https://local.example.com/");
  EXPECT_EQ(local.Call("getRunningContext").error(), "");
  expectRights(local, true);
  Open();
  expectRights(remote, false);
  host.marketplace.Add({.id = "local", .context = tests::Parse(R"({"launch_mode": "error_page"})")});
  EXPECT_FALSE(host.apps().IsInternalAppInst(host.OpenApp("local").id()));
}

struct LocalLauncher : LocalPackages {
  LocalLauncher() {
    platform::WebServer::Lock()->accessKey = "key";
    app.clientId = "launcher";
    app.sdkBitArray = BitsOf("onUserAction");
    Configure();
  }
  tests::Page OpenLauncher(const quol_apps::OpenLauncherParam& param = {}, bool loadsPackages = true) {
    platform::WebView* view = platform::WebView::Create();
    view->SetLocalLoad(loadsPackages, loadsPackages);
    host.Run();
    EXPECT_TRUE(host.apps().OpenAppLauncher(view->GetWebviewId(), param, host.sink.get()));
    host.Run();
    return tests::Page(view);
  }
  quol_apps::OpenLauncherResult NextResult() {
    return std::get<1>(host.sink->Calls(&quol_apps::IVexaSink::OnLauncherOpen).at(results++));
  }

  size_t results = 0;
};

TEST_F(LocalLauncher, OpensFromItsPackageWhereItMay) {
  for (int i = 0; i < 2; ++i) {
    const auto loads = OpenLauncher().recorded().Loads();
    ASSERT_EQ(loads.size(), 1u) << i;
    EXPECT_EQ(loads[0].localFolder, quol_apps::VexaUtil::GetAppResourceZipPath("launcher"));
    EXPECT_TRUE(NextResult().bSuccess);
    platform::WebServer::Lock()->files.clear();
  }
  EXPECT_EQ(OpenLauncher({.forceRemote = true}).url(), kRemoteLauncher);
  const Text oauth = "https://launcher.example.com/oauth";
  EXPECT_EQ(OpenLauncher({.purpose = quol_apps::kLauncherOauth, .inClientOauthUrl = oauth}).url(), oauth);
}

TEST_F(LocalLauncher, OpensFromItsAddressWhenThePackageDoesNotCome) {
  platform::WebServer::Lock()->files.clear();
  EXPECT_EQ(OpenLauncher().url(), kRemoteLauncher);
  EXPECT_TRUE(NextResult().bSuccess);

  EXPECT_EQ(OpenLauncher({}, false).url(), "") << "the client decides for a web view that loads no packages";
  const quol_apps::OpenLauncherResult result = NextResult();
  EXPECT_FALSE(result.bSuccess);
  EXPECT_TRUE(result.localLoadFailed);
}

// A package has one page. It learns which app to show as soon as it listens, and turns to the next without loading.
TEST_F(LocalLauncher, IsToldWhichAppToShow) {
  tests::Page page = OpenLauncher({.purpose = quol_apps::kLauncherAppPage, .appId = "app-1"});
  const quol_apps::VexaAppInstanceInfo shown{"launcher", page.url(), 0, page.id(), 1};
  host.ui->On(&quol_apps::IVexaServiceUISink::GetAppInstanceList,
              [shown](std::vector<quol_apps::VexaAppInstanceInfo>& list) { list = {shown}; });
  EXPECT_EQ(page.Call("config", tests::Parse(R"({"js_api_lists": ["onUserAction"]})")).error(), "");
  EXPECT_TRUE(host.apps().OpenAppLauncher(page.id(), {.purpose = quol_apps::kLauncherAppPage, .appId = "app-2"}, nullptr));
  const std::vector<Json::Value> actions = page.Events("onUserAction");
  ASSERT_EQ(actions.size(), 2u);
  EXPECT_EQ(actions[0]["appId"], "app-1");
  EXPECT_EQ(actions[1]["appId"], "app-2");
  EXPECT_EQ(page.recorded().Loads().size(), 1u);
  EXPECT_TRUE(host.marketplace.Sent<KX_webservice::MarketplaceVexaJsSdkConfig>().empty());

  page.PressReload();
  host.Run();
  EXPECT_EQ(page.recorded().Loads().size(), 2u) << "the user may press reload because the page hangs";

  // The host that serves the package needs no key.
  for (const auto& [url, hasKey] : {std::pair("https://cdn.example.com/terms.html", false), {kRemoteLauncher, true}}) {
    page.view().OnNavigate(url);
    host.Run();
    EXPECT_EQ(page.url(), url);
    EXPECT_EQ(page.recorded().Loads().back().headers.contains("x-quol-app-auth"), hasKey) << url;
  }
}

}  // namespace
