// What a page, a peer, a link or a server says does not grow on its way, and chooses no address and no line of the log.
#include <gmock/gmock.h>

#include <string>
#include <utility>

#include "platform/PtApp.h"
#include "platform/WebServer.h"
#include "tests/support/HostTest.h"
#include "vExa/core/VexaUtil.h"

using namespace quol_apps;
using testing::Contains;
using testing::HasSubstr;
using tests::Page;

namespace {

using OutsideInput = tests::HostTest;

std::string Repeated(const std::string& piece, size_t times) {
  std::string text;
  while (times-- > 0) text += piece;
  return text;
}

// Both arguments go in unescaped. An api can therefore carry JSON escapes such as \r for the
// parser to decode, and data must itself be valid JSON, which is sent byte for byte as the test
// wrote it.
Text Message(const std::string& api, const std::string& data) {
  return R"({"jsCallId":"1","moduleName":"m","apiName":")" + api + R"(","data":)" + data + "}";
}

TEST_F(OutsideInput, OnlyDeepJsonLosesItsIndentation) {
  Text params;
  host.RegisterApi("m", "echo", [&](const Text& id, const JsApiCallInfo& call) {
    params = call.params;
    host.Answer(id, 0, call.params);
  });
  Page page = host.OpenPage();
  // Depth, not length, makes the difference: the third text has 5,000 elements but nests only four
  // levels, while the last two go 200 levels down or more.
  const struct {
    std::string data;
    bool isIndented;
  } cases[] = {{R"({"a":[1,{"b":{}}],"c":"d"})", true},
               {R"({"":[[],null,true,-1.5e300,18446744073709551615,-9],"\"\u00e9":"\u0000\n\\/\u007f\ud83d\ude00"})", true},
               {R"({"a":[)" + Repeated(R"({"x":1,"y":[2]},)", 5000) + "0]}", true},
               {R"({"a":)" + Repeated("[", 200) + Repeated("0,", 2000) + "0" + Repeated("]", 200) + "}", false},
               {Repeated(R"({"a":)", 200) + "0" + Repeated("}", 200), false}};
  for (const auto& [data, isIndented] : cases) {
    page.Post(Message("echo", data));
    host.Run();
    const std::string expected = isIndented ? Json::writeString(Json::StreamWriterBuilder(), tests::Parse(data)) : data;
    EXPECT_TRUE(params.Str() == expected) << params.GetLength() << " bytes from " << data.substr(0, 40);
    const std::vector<Text> replies = page.recorded().TakeScripts();
    ASSERT_EQ(replies.size(), 1u);
    // Indented, the fourth text would put each of its 2,001 zeros on a line behind about 200 tabs,
    // some 400,000 characters. It is 4,407 bytes long, so the bound here is 200 + 5 * 4407 =
    // 22,235.
    EXPECT_LT(replies[0].GetLength(), 200 + 5 * data.size());
  }
}

TEST_F(OutsideInput, ALargeMessageMayHoldLongTextsButNotManyValues) {
  int calls = 0;
  host.RegisterApi("m", "drawImage", [&](const Text&, const JsApiCallInfo&) { ++calls; });
  Page page = host.OpenPage();
  // These are 600,001 bytes holding 300,001 values. Inside a string they are one text and the call
  // goes through; as array elements they stop it. The escaped quote, the escaped backslash and the
  // quote in a JSON comment would each mislead a scan that merely looks for the next quote.
  const std::string zeros = Repeated("0,", 300'000) + "0";
  const std::pair<std::string, int> cases[] = {
      {R"({"a":"\"/)" + zeros + R"("})", 1}, {R"({"a":"\\","b":[)" + zeros + "]}", 0}, {R"({/*"*/"a":[)" + zeros + "]}", 0}};
  for (const auto& [data, expected] : cases) {
    page.Post(Message("drawImage", data));
    host.Run();
    EXPECT_EQ(std::exchange(calls, 0), expected) << data.substr(0, 20);
  }
}

TEST_F(OutsideInput, IsShortInTheLogAndStaysInItsLine) {
  Page page = host.OpenPage();
  // The parser decodes the escapes, and each line break or control character becomes one question
  // mark. The limit is 512 bytes: a name of exactly that length stays whole, but after 511 letters
  // the two bytes of é would end at 513, so the cut falls before the letter and not through it.
  const std::pair<std::string, std::string> cases[] = {{R"(a\r\n[4] b\u2028c\u001b[2J)", "a??[4] b?c?[2J"},
                                                       {Repeated("x", 512), Repeated("x", 512)},
                                                       {Repeated("y", 511) + "é and more", Repeated("y", 511) + "*****"},
                                                       {Repeated("z", 600'000), Repeated("z", 512) + "*****"}};
  for (const auto& [api, logged] : cases) {
    page.Post(Message(api, "{}"));
    host.Run();
    EXPECT_TRUE(host.Logged("apiName:" + logged + ",")) << logged;
  }
  EXPECT_THAT(platform::Logs::MemoryLines(), Contains(HasSubstr("api=" + Repeated("z", 512) + "*****,")));
}

// The limiter keeps its keys beyond the page. Names that differ only far behind are one key to it.
TEST_F(OutsideInput, OnlyTheFrontOfAnApiNameIsKeptForCounting) {
  Page page = host.OpenApp("app-1");
  // The names differ only after 1,000 letters. Counted in full, each would be a key with a single
  // call, and the limit would not be reached.
  for (int i = 0; i < 21; ++i) page.Post(Message(Repeated("x", 1000) + std::to_string(i), "{}"));
  host.Run();
  EXPECT_TRUE(host.Logged("jssdk check exceeds rate limit"));
}

// The address is loaded with the user's access key.
TEST_F(OutsideInput, ALinksAppIdStaysOneSegmentOfTheAddress) {
  VexaUserRecord user;
  user.launcherAppId = "launcher";
  user.launcherUrlTemplate = "https://market.example.com/apps/{clientId}/view";
  user.contextText = "context";
  platform::MainClient::SetUserRecord(0, user);
  platform::WebServer::Lock()->accessKey = "key";
  // Letters, digits, dot, hyphen and underscore pass. A percent sign is itself encoded, so
  // decoding the address once gives back %2e%2e and not two dots. Two plain dots need no encoding
  // yet would climb out of the path, so they yield no address at all.
  const std::pair<Text, const char*> cases[] = {
      {"Ab_1-c.d", "https://market.example.com/apps/Ab_1-c.d/view"},
      {"../to?a=b&c#", "https://market.example.com/apps/..%2Fto%3Fa%3Db%26c%23/view"},
      {"%2e%2e\\é", "https://market.example.com/apps/%252e%252e%5C%C3%A9/view"},
      {Text("..\0", 3), "https://market.example.com/apps/..%00/view"},
      {"..", ""}};
  for (const auto& [clientId, url] : cases) {
    host.apps().ExtractVexaMtgParam({{"userId", "nobody"}, {"clientId", clientId}, {"action", ""}, {"target", ""}}, 2);
    host.Run();
    const auto offered = host.ui->Calls(&IVexaServiceUISink::OnOpenAppContextReady);
    ASSERT_FALSE(offered.empty());
    EXPECT_EQ(std::get<VexaContext>(offered.back()).homeUrl, url);
  }
}

TEST_F(OutsideInput, NamesNoFileButAPackageInItsFolder) {
  EXPECT_TRUE(VexaUtil::EndsWith(VexaUtil::GetAppResourceZipPath("app-1"), "/app-1.zip"));
  // The explicit length keeps the zero byte, at which a plain literal would end.
  for (const Text& appId : {Text("../app-1"), Text("..\0", 3)}) EXPECT_EQ(VexaUtil::GetAppResourceZipPath(appId), "");
}

}  // namespace
