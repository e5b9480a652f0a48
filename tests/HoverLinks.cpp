// Links that the client's own apps can show when the user points at them.
#include "platform/Encoding.h"
#include "platform/PtApp.h"
#include "tests/support/HostTest.h"

namespace {

// The first lookup finds nothing but sends the request, and host.Run() brings the answer from
// which the later lookups are served.
TEST(HoverLinks, BelongToTheFirstAppThatKnowsThem) {
  // Set before the host exists, so that no answer can arrive within the first lookup.
  platform::AnswerWhen(platform::Answers::Later);
  tests::Host host;
  quol_apps::VexaUserRecord record = *platform::MainClient::Lock()->userRecords.at(0);
  record.flags |= quol_apps::VexaUserRecord::kInstalledAppsMetadata;
  platform::MainClient::SetUserRecord(0, record);
  platform::WebServer::Lock()->accessKey = "key";
  Json::Value body = tests::Parse(R"({"data": [], "internal_hover_apps": {"data": [
      {"id": "by-domain", "hover_domain_list": ["Docs.example"]},
      {"id": "by-pattern", "internal_hover_patterns": []}]}})");
  // Patterns travel in Base64, so this one is encoded here and not written into the JSON above.
  body["internal_hover_apps"]["data"][1]["internal_hover_patterns"].append(platform::Base64Encode("/doc/[0-9]+").c_str());
  host.marketplace.On(KX_webservice::MarketplaceVexaGetInstalledAppsMetadata::kType, body);

  Text appId;
  EXPECT_FALSE(host.apps().GetHoverLinkAppInfo("https://docs.example/doc/1", appId)) << "it has to ask first";
  host.Run();
  // The first address fits both apps, and the one listed first wins. Domains match regardless of
  // case, the pattern needs a digit after /doc/, and plain http is refused even for a known
  // domain.
  const struct {
    const char* url;
    const char* appId;
  } cases[] = {{"https://docs.example/doc/1", "by-domain"},
               {"https://other.example/doc/1", "by-pattern"},
               {"https://other.example/doc/x", ""},
               {"http://docs.example/", ""},
               {"", ""}};
  for (const auto& test : cases) {
    // Emptied each time, so that the app found for the address before can't pass for an answer.
    appId = {};
    EXPECT_EQ(host.apps().GetHoverLinkAppInfo(test.url, appId), *test.appId != 0) << test.url;
    EXPECT_EQ(appId, test.appId) << test.url;
  }
  // The meeting's process shows the same links.
  const auto sent = platform::MainClient::Lock()->messagesToConf;
  ASSERT_EQ(sent.size(), 1u);
  EXPECT_EQ(sent[0].first, 44);
  // The pattern is handed on still encoded, in the form in which the meeting's process takes it in
  // the next test.
  EXPECT_EQ(tests::Parse(sent[0].second.Str())["data"][1]["internal_hover_patterns"][0],
            platform::Base64Encode("/doc/[0-9]+").c_str());
}

TEST(HoverLinks, ComeToTheMeetingFromTheMainClient) {
  constexpr int32_t kHoverApps = 44;
  tests::Host host({.process = Kor::kMeetingProcess});
  const auto appOf = [&](const char* url) {
    Text appId;
    host.apps().GetHoverLinkAppInfo(url, appId);
    return appId;
  };
  // The entry without an id and the bare 7 are passed over without spoiling the rest. The former
  // has the same domain as by-domain and stands before it, yet does not win.
  host.service().HandleMessageFromPt(kHoverApps, R"({"data": [{"hover_domain_list": ["docs.example"]}, 7,
      {"id": "by-domain", "hover_domain_list": ["docs.example"]},
      {"id": "by-pattern", "internal_hover_patterns": [")" +
                                                     platform::Base64Encode("/doc/[0-9]+") + R"("]}]})");
  EXPECT_EQ(appOf("https://docs.example/"), "by-domain");
  EXPECT_EQ(appOf("https://other.example/doc/1"), "by-pattern");
  // A new list replaces the old one, so an empty one removes all links.
  host.service().HandleMessageFromPt(kHoverApps, R"({"data": []})");
  EXPECT_EQ(appOf("https://docs.example/"), "");
}

// The meeting has asked for them itself, and its user signs off before the answer is there.
TEST(HoverLinks, OfTheFormerUserDoNotComeToTheMeeting) {
  constexpr uint32_t kMetadata = KX_webservice::MarketplaceVexaGetInstalledAppsMetadata::kType;
  tests::Host host({.process = Kor::kMeetingProcess});
  quol_apps::VexaUserRecord record = *platform::Meeting::Lock()->Here().userRecord;
  record.flags |= quol_apps::VexaUserRecord::kInstalledAppsMetadata;
  platform::Meeting::Lock()->Here().userRecord = std::make_shared<quol_apps::VexaUserRecord>(record);
  platform::WebServer::Lock()->accessKey = "key";
  const auto answer = [&](const char* appId) {
    Json::Value body = tests::Parse(R"({"internal_hover_apps": {"data": [{"hover_domain_list": ["docs.example"]}]}})");
    body["internal_hover_apps"]["data"][0]["id"] = appId;
    host.marketplace.On(kMetadata, body);
  };
  // The lookup comes before host.Run(), so an answer that arrives in this run shows only in the
  // next call.
  const auto app = [&] {
    Text appId;
    host.apps().GetHoverLinkAppInfo("https://docs.example/", appId);
    host.Run();
    return appId;
  };
  answer("of Ada");
  // Keeps the first answer back, so that the sign-off falls between the request and its answer.
  host.marketplace.Hold(kMetadata);
  app();
  host.service().HandleMessageFromPt(6, R"({"type": "signedOff"})");
  host.marketplace.LetGo(kMetadata);
  host.Run();
  answer("of Ben");
  // This lookup may still find nothing, as it is the one that asks for the new user. It only must
  // not find the late answer, and the next lookup has the new one.
  EXPECT_NE(app(), "of Ada");
  EXPECT_EQ(app(), "of Ben");
}

}  // namespace
