// Icons and packages of apps on their way to the disk.
#include <filesystem>
#include <fstream>

#include "platform/AppBridge.h"
#include "platform/FileName.h"
#include "tests/support/HostTest.h"
#include "vExa/webservice/QuolAppWebService.h"

namespace {

using namespace quol_apps;

class AppDownloads : public tests::HostTest {
 protected:
  void AskForIcon(const Text& appId, const Text& url) {
    VexaAppListItem item;
    item.appId = appId;
    item.icon = url;
    QuolAppWebService::GetInstance()->AddCachedAppHead(item);
    host.service().DownloadVexaIcon(item);
  }
  std::vector<platform::WebDownload> Running() { return platform::WebServer::Lock()->downloads; }
  void HoldOldAndNewIcon() {
    const auto server = platform::WebServer::Lock();
    for (const char* name : {"old", "new"}) server->files["https://x.example.com/" + Text(name) + ".png"] = name;
    server->holdsDownloads = true;
  }
  // What is in the files that the client was told of.
  std::vector<std::string> ToldIcons() {
    std::vector<std::string> contents;
    for (const auto& [appId, path] : host.ui->Calls(&IVexaServiceUISink::OnIconDownloaded))
      std::ifstream(path.c_str()) >> contents.emplace_back();
    return contents;
  }
};

// An app id and a URL are the marketplace's and the page's words: neither may choose where a file goes.
TEST_F(AppDownloads, StayInTheirFolder) {
  platform::WebServer::Lock()->holdsDownloads = true;
  struct {
    const char *appId, *url, *file;
  } cases[] = {
      {"a", "https://x.example.com/icon.png", "a.png"},   {"b", "https://x.example.com/icon.png?v=1/../../2", "b.png"},
      {"c", "https://x.example.com/icon/7", "c"},         {"d", "https://x.example.com/icon.p/../../../etc", "d"},
      {"e", "https://x.example.com/icon.%2e%2e", "e"},    {"../f", "https://x.example.com/icon.png", nullptr},
      {"g/h", "https://x.example.com/icon.png", nullptr},
  };
  const std::filesystem::path folder =
      std::filesystem::path(Kor::CFileName::GetSpecialDirectory(5, 1).c_str()) / "QuolAppIcon";
  for (const auto& c : cases) {
    const size_t before = Running().size();
    AskForIcon(c.appId, c.url);
    ASSERT_EQ(Running().size(), before + (c.file ? 1 : 0)) << c.appId << " " << c.url;
    if (c.file) {
      EXPECT_EQ(std::filesystem::path(Running().back().localPath.c_str()), folder / c.file);
    }
  }
}

TEST_F(AppDownloads, OutliveAnIconUrlInAnotherLetterCase) {
  platform::WebServer::Lock()->files["https://x.example.com/icon.png"] = "png";
  AskForIcon("app-1", "https://x.example.com/icon.png");
  host.Run();
  host.marketplace.On(KX_webservice::MarketplaceVexaGetVexaInfo::kType,
                      tests::Parse(R"({"id": "app-1", "icon": "https://x.example.com/Icon.png"})"));
  VexaHead head;
  Text requestId;
  host.service().GetVexaHead("app-1", head, requestId);
  host.Run();
  head = std::get<1>(host.ui->Calls(&IVexaServiceUISink::OnGetVexaHeadDone).at(0));
  EXPECT_EQ(head.icon, "https://x.example.com/Icon.png");
  EXPECT_TRUE(std::filesystem::exists(head.iconDownloadPath.c_str()));
}

// Eleven at a time; the others follow as places become free, and everybody hears of their icon.
TEST_F(AppDownloads, WaitForTheirTurn) {
  platform::WebServer::Lock()->files["https://x.example.com/icon.png"] = "png";
  platform::WebServer::Lock()->holdsDownloads = true;
  std::set<std::string> told;  // over the bridge, the client's other components
  platform::SetBridgeListener([&](const AppBridgeMessage& message) {
    if (message.name == "DLEv_OnDownloadAppIcon") told.insert(tests::Parse(message.payload.Str())["icon"].asString());
  });
  for (int i = 0; i < 30; ++i) AskForIcon("app-" + Text(std::to_string(i)), "https://x.example.com/icon.png");
  EXPECT_EQ(Running().size(), 11u);
  for (int i = 0; i < 30; ++i) {
    ASSERT_FALSE(Running().empty()) << i;
    platform::WebServer::FinishDownload(Running().front().requestId);
  }
  host.Run();
  const auto icons = host.ui->Calls(&IVexaServiceUISink::OnIconDownloaded);
  EXPECT_EQ(icons.size(), 30u);
  for (const auto& [appId, path] : icons) {
    EXPECT_TRUE(std::filesystem::exists(path.c_str())) << appId;
    EXPECT_TRUE(told.contains(path.Str())) << appId;
  }
  platform::SetBridgeListener(nullptr);
}

TEST_F(AppDownloads, BringTheIconThatTheAppHasByThen) {
  HoldOldAndNewIcon();
  AskForIcon("app-1", "https://x.example.com/old.png");
  AskForIcon("app-1", "https://x.example.com/new.png");
  for (int i = 0; i < 2; ++i) {
    ASSERT_EQ(Running().size(), 1u) << "both have one file name";
    platform::WebServer::FinishDownload(Running()[0].requestId);
    host.Run();
  }
  EXPECT_THAT(ToldIcons(), testing::ElementsAre("new"));
}

// The same app has the same file name for the next user, and the former one's icon is still on its way.
TEST_F(AppDownloads, OfTheFormerUserGiveWayToTheNextOnes) {
  HoldOldAndNewIcon();
  for (const char* appId : {"app-1", "app-2"}) AskForIcon(appId, "https://x.example.com/old.png");
  const Text ofNobody = Running().at(1).localPath;
  host.module().SignOff();
  host.service().SetVexaUISink(host.ui.get());
  AskForIcon("app-1", "https://x.example.com/new.png");
  while (!Running().empty()) {
    platform::WebServer::FinishDownload(Running().back().requestId);
    host.Run();
  }
  EXPECT_THAT(ToldIcons(), testing::ElementsAre("new"));
  EXPECT_FALSE(Kor::CFileName(ofNobody).IsExists());
}

// Their places are free again, and who waits hears that there is no icon.
TEST_F(AppDownloads, EndWhenTheirReportsAreLost) {
  platform::WebServer::Lock()->holdsDownloads = true;
  for (int i = 0; i < 12; ++i) AskForIcon("app-" + Text(std::to_string(i)), "https://x.example.com/icon.png");
  EXPECT_EQ(Running().size(), 11u);
  host.Advance(20 * 60000);
  EXPECT_EQ(Running().size(), 12u);
  EXPECT_EQ(host.ui->Calls(&IVexaServiceUISink::OnIconDownloaded).size(), 11u);
}

}  // namespace
