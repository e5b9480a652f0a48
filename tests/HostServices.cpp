// Deep links into apps, picked files, and the texts that the host keeps for an app.
#include "platform/AppBridge.h"
#include "platform/PtApp.h"
#include "tests/support/HostTest.h"

using namespace quol_apps;
using tests::Page;

namespace {

// Collects what goes over the bridge, while pages record what reaches them. Sent() runs the host
// first, so that queued messages are in the list before a test looks at it.
class HostServices : public tests::HostTest {
 protected:
  HostServices() {
    platform::SetBridgeListener([this](const AppBridgeMessage& message) { mSent.push_back(message); });
  }
  // This body runs before mSent is destroyed, so the listener, which holds a pointer to this
  // object, is gone before the vector is.
  ~HostServices() override { platform::SetBridgeListener(nullptr); }

  // What left for the client's other components.
  const std::vector<AppBridgeMessage>& Sent() { return host.Run(), mSent; }

 private:
  std::vector<AppBridgeMessage> mSent;
};

TEST_F(HostServices, DeepLinksReachTheirApp) {
  Page page = host.OpenPage({.appId = "app-1"});
  Page other = host.OpenPage({.appId = "app-2"});
  const Json::Value names = tests::Parse(R"({"js_api_lists":["qxOnDeeplink"]})");
  page.Call("config", names);
  other.Call("config", names);

  // The user id is in capitals on purpose: the link still counts as one for the signed-in user.
  // Each case copies this map and overrides single entries.
  const std::map<Text, Text> link = {{"userId", "USER-1"}, {"clientId", "app-1"}, {"action", "go"}, {"target", "modal"}};
  const struct {
    const char* name;
    std::map<Text, Text> change;
    size_t messages, events;
  } cases[] = {
      {"for this user", {}, 1, 1},
      {"for another user", {{"userId", "user-2"}}, 0, 0},
      {"for another user, version 2", {{"userId", "user-2"}, {"deeplinkVersion", "2"}}, 1, 0},
      {"version 3", {{"deeplinkVersion", "3"}}, 0, 0},
      {"no version", {{"deeplinkVersion", "two"}}, 0, 0},
      {"no app", {{"clientId", ""}}, 0, 0},
  };
  for (const auto& [name, change, messages, events] : cases) {
    std::map<Text, Text> params = link;
    for (const auto& [key, value] : change) params[key] = value;
    // Sent() runs the host, so anything left from the case before is counted here and not in the
    // difference.
    const size_t sentBefore = Sent().size(), heardBefore = page.Events("qxOnDeeplink").size();
    // The result is 1 for refused links too, so it says nothing about delivery. Only the two
    // counts do.
    EXPECT_EQ(host.core().ExtractVexaMtgParam(params, 1), 1) << name;
    EXPECT_EQ(Sent().size() - sentBefore, messages) << name;
    EXPECT_EQ(page.Events("qxOnDeeplink").size() - heardBefore, events) << name;
  }
  EXPECT_EQ(Sent()[0].name, "DLEv_Deeplink");
  // The user id is not passed on in the payload.
  EXPECT_EQ(tests::Parse(Sent()[0].payload.Str()), tests::Parse(R"({"action":"go","clientId":"app-1","target":"modal"})"));
  EXPECT_EQ(page.Events("qxOnDeeplink")[0]["action"], "go");
  EXPECT_TRUE(other.Events("qxOnDeeplink").empty());
  EXPECT_EQ(host.core().ExtractVexaMtgParam({{"userId", "user-1"}}, 1), 1);

  // An empty id in the link now equals the empty id of the client, and that must not pass for a
  // match. The one event is still that of the first case.
  platform::MainClient::Lock()->userId = "";
  std::map<Text, Text> toNobody = link;
  toNobody["userId"] = "";
  host.core().ExtractVexaMtgParam(toNobody, 1);
  EXPECT_EQ(page.Events("qxOnDeeplink").size(), 1u) << "nobody is signed in";
}

TEST_F(HostServices, DeepLinksThatAreNotModalOpenTheirApp) {
  Page running = host.OpenPage({.appId = "app-1"});
  running.Call("config", tests::Parse(R"({"js_api_lists":["qxOnDeeplink"]})"));
  const struct {
    const char *user, *version;
    bool opens;
  } cases[] = {{"USER-1", "", true}, {"user-2", "", false}, {"user-2", "2", true}};
  for (const auto& [user, version, opens] : cases) {
    // Each case gets a new web view, whose address stays empty unless the link opens the app in
    // it.
    Page page(platform::WebView::Create());
    host.ui->On(&IVexaServiceUISink::PrepareOpenInWebview,
                [id = page.id()](const Text&, const VexaContext&, Text& webviewId, Text&) { webviewId = id; });
    const std::map<Text, Text> link = {
        {"userId", user}, {"clientId", "app-1"}, {"action", "go"}, {"target", "panel"}, {"deeplinkVersion", version}};
    EXPECT_EQ(host.core().ExtractVexaMtgParam(link, 1), 1);
    EXPECT_EQ(page.url(), opens ? "https://app-1.example.com/index.html" : "") << user << version;
  }
  const auto requests = [this] { return host.marketplace.Sent<KX_webservice::MarketplaceVexaGetAppContext>(); };
  EXPECT_EQ(requests().at(0)->mHostAppText, "go");
  // The app already has a page that listens, yet the link opens the app anew. The action travels
  // with the context request instead of as an event.
  EXPECT_TRUE(running.Events("qxOnDeeplink").empty());

  platform::MainClient::Lock()->userId = {};
  const size_t before = requests().size();
  host.core().ExtractVexaMtgParam({{"userId", ""}, {"clientId", "app-1"}, {"action", "go"}, {"target", "panel"}}, 1);
  // Lets a queued request go out before the count, which would otherwise prove nothing.
  host.Run();
  EXPECT_EQ(requests().size(), before) << "a link for nobody";
}

// A page that was loaded again uses its ids again, and so may any other page.
TEST_F(HostServices, PickedFilesAreFoundByTheirIds) {
  // Ids are the call's id and a number that runs on across calls: a and b get call-1 and call-2,
  // and c gets call-3. Picking /tmp/a again creates no call-4.
  host.core().OnFileSelected("call", {{"/tmp/a", "a", 1}, {"/tmp/b", "b", 2}});
  host.core().OnFileSelected("call", {{"/tmp/c", "c", 3}});
  host.core().OnFileSelected("call", {{"/tmp/a", "a", 1}});
  // Seven characters, the last a null. Its files must not be mixed up with call-2, as they could
  // be if ids were cut at the null.
  host.core().OnFileSelected(Text("call-2\0", 7), {{"/tmp/d", "d", 4}, {"/tmp/e", "e", 5}});
  // The stale entry must vanish, as the lookup replaces the contents of the map.
  std::map<Text, SelectedFileInfo> files{{"stale", {}}};
  host.core().GetSelectedFilesByIds({"call-1", "call-2", "call-3", "call-4"}, files);
  ASSERT_EQ(files.size(), 3u);
  EXPECT_EQ(files["call-1"].filePath, "/tmp/a");
  EXPECT_EQ(files["call-2"].filePath, "/tmp/b");
  EXPECT_EQ(files["call-3"].filePath, "/tmp/c");
  ASSERT_EQ(Sent().size(), 4u);
  EXPECT_EQ(Sent()[1].name, "DLEv_OnFileSelected");
  // The message names the file and its size but leaves out the path, which is to be had only
  // through the id.
  EXPECT_EQ(tests::Parse(Sent()[1].payload.Str()),
            tests::Parse(R"({"jsCallId":"call","selectedFiles":[{"fileID":"call-3","fileName":"c","size":3}]})"));
  host.core().SignOff();
  host.core().GetSelectedFilesByIds({"call-1"}, files);
  EXPECT_TRUE(files.empty()) << "the next user's pages could guess the id";
}

TEST_F(HostServices, APagesSizeIsTheOneItDeclared) {
  Page page = host.OpenApp("app-1");
  const Json::Value config = tests::Parse(R"({"js_api_lists":["onX"],"size":{"width":640,"height":480}})");
  EXPECT_EQ(page.Call("config", config).error(), "");
  uint64_t size = 0;
  host.core().GetRunningAppSize("app-1", page.id(), 0, size);
  // The width fills the lower 32 bits and the height the upper ones: 640 + 480 * 4294967296. The
  // cast comes before the shift, because shifting a 32-bit number by 32 is undefined.
  EXPECT_EQ(size, 640 | uint64_t(480) << 32);
}

}  // namespace
