// The client's small tools, as far as a gate or a file depends on them.
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "platform/Convert.h"
#include "platform/Encoding.h"
#include "platform/FileName.h"
#include "platform/UrlTools.h"

namespace {

// Each is a known way to make a page's host look like another one.
TEST(HostTools, SeeTheHostThatAWebViewWouldOpen) {
  // Each address is checked for its host and for the form it is put together in again. The default
  // port is dropped, backslashes become slashes, and what stands before an @ is no host. In 0x7f.1
  // the last part fills the remaining bytes, which gives 127.0.0.1.
  struct {
    const char *url, *hostAndPort, *composed;
  } cases[] = {
      {"https://App.Example.com:443/a?b=c&d&e=#f", "app.example.com", "https://app.example.com/a?b=c&d&e=#f"},
      {"https://good.com@evil.com/", "evil.com", "https://good.com@evil.com/"},
      {"https:\\\\evil.com\\@good.com", "evil.com", "https://evil.com/@good.com"},
      {" https:/evil.com/x ", "evil.com", "https://evil.com/x"},
      {"ht\ntps://e%76il.com:8080", "evil.com:8080", "https://evil.com:8080"},
      {"https://evil.com#@good.com", "evil.com", "https://evil.com#@good.com"},
      {"http://0x7f.1/", "127.0.0.1", "http://127.0.0.1/"},
      {"http://[0:0::1]:80/", "[::1]", "http://[::1]/"},
      {"https://B\u00dccher.example/\u00fc", "xn--bcher-kva.example", "https://xn--bcher-kva.example/\u00fc"},
      {"mailto:a@b.com", "", "mailto:a@b.com"},
  };
  for (const auto& c : cases) {
    UrlParser parser;
    EXPECT_TRUE(parser.SetUrl(c.url)) << c.url;
    EXPECT_EQ(parser.GetHostAndPort(), c.hostAndPort) << c.url;
    EXPECT_EQ(parser.GetUrl(), c.composed);
  }
  for (const char* bad : {"", "example.com", "https://", "https://a b.com", "https://a.com:99999", "1http://a.com",
                          "//a.com", "https://evil.com\uff0fgood.com"})
    EXPECT_FALSE(UrlParser().SetUrl(bad)) << bad;
}

TEST(HostTools, KnowLocalHosts) {
  struct {
    const char* url;
    bool isLocal, isIp;
  } cases[] = {{"http://localhost:3000/a", true, false},
               {"app.localhost", true, false},
               {"127.8.0.1", true, true},
               {"http://[::1]/", true, true},
               {"10.0.0.1", false, true},
               {"*.example.com", false, false},
               {"https://localhost./", true, false},
               {"127.1.", true, true},
               {"http://0/", true, true},
               {"http://[::ffff:7f00:1]/", true, true},
               {"[::]", true, true},
               {"[::ffff:a00:1]", false, true},
               {"127.example.com", false, false},
               {"[::ffff:0:0]", true, true},
               {"https://localhost.evil.com", false, false}};
  for (const auto& c : cases) {
    UrlInfo info;
    EXPECT_TRUE(info.ParseUrl(c.url));
    EXPECT_EQ(info.IsLocalHost(), c.isLocal) << c.url;
    EXPECT_EQ(info.IsIpAddress(), c.isIp) << c.url;
  }
}

TEST(HostTools, RemoveOnlyWhatLiesInTheClientsFolders) {
  const Text data = Kor::CFileName::GetSpecialDirectory(5, 1);
  std::filesystem::create_directory((data + "/in").c_str());
  // Lies in the data folder but leads out of it, so comparing the texts of the paths would not be
  // enough.
  std::filesystem::create_directory_symlink("/usr", (data + "/out").c_str());
  EXPECT_TRUE(kor_safe_path((data + "/in/a.zip").c_str()));
  // Two dots inside a name are no step to the parent folder.
  EXPECT_TRUE(kor_safe_path((data + "/a..zip").c_str()));
  // The data folder itself is refused too, as is a neighbour whose name merely begins with the
  // same text.
  for (const Text& path : {data + "/in/../../etc/passwd", data + "/out/bin", data, data + "-other/a", data + "/in/..",
                           data + "/in/", Text("/etc/passwd"), Text("in/a.zip"), Text()})
    EXPECT_FALSE(kor_safe_path(path.c_str())) << path;
}

TEST(HostTools, ReadOnlyWholeNumbers) {
  // Keeps its 7 through all the failures, so a failed conversion must not touch the output.
  // 2147483648 is one more than an int32_t holds.
  int32_t number = 7;
  for (const char* bad : {"", " 1", "1 ", "+1", "0x1", "2147483648", "1.0"})
    EXPECT_FALSE(Kor::StringToInt(bad, number)) << bad;
  EXPECT_EQ(number, 7);
  EXPECT_TRUE(Kor::StringToInt("-2147483648", number));
  EXPECT_EQ(number, INT32_MIN);
}

TEST(HostTools, ConvertWholeTexts) {
  // The length is given because the text has a null inside: two letters, two characters of two
  // bytes each, the null and the e make 8.
  const std::string text("gr\u00fc\u00df\0e", 8);
  EXPECT_EQ((Kor::A2Kor<0, 65001>(Kor::A2Kor<65001, 0>(text))).Str(), text);
  EXPECT_TRUE((Kor::A2Kor<65001, 0>(std::string())).IsEmpty());
}

TEST(HostTools, EncodeAndDigest) {
  const std::string bytes("\0\xff\x10 ab", 6);
  // Lengths 0 to 6 cover each remainder of a division by three, and with it each kind of padding.
  for (size_t length = 0; length <= bytes.size(); ++length)
    EXPECT_EQ(platform::Base64Decode(platform::Base64Encode(bytes.substr(0, length))), bytes.substr(0, length));
  EXPECT_EQ(platform::Base64Encode("any carnal pleas"), "YW55IGNhcm5hbCBwbGVhcw==");
  for (const char* bad : {"A", "AA=A", "AA===", "A-==", "AAA=="}) EXPECT_FALSE(platform::Base64Decode(bad)) << bad;

  const Text path = Kor::CFileName::GetSpecialDirectory(5, 1) + "/digest";
  // The temporary stream is closed at the end of the statement, so the file is complete before it
  // is digested.
  std::ofstream(path.c_str()) << std::string(1000000, 'a');
  EXPECT_EQ(platform::Sha256OfFile(path), "cdc76e5c9914fb9281a1c7e284d73e67f1809a48a497200e046d39ccc7112cd0");
  // A file that can't be read gives no digest at all, not that of an empty text.
  EXPECT_EQ(platform::Sha256OfFile(path + "x"), std::nullopt);
}

}  // namespace
