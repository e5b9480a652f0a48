// Pictures made from a page's words: accepted first, then downloaded, then handed to every page that asked.
#include "tests/support/HostTest.h"
#include "vExa/core/VexaInterfaceImpl.h"
#include "vExa/webservice/VexaWebServiceDelegate.h"

namespace {

using namespace quol_apps;
using tests::Page;
using tests::Reply;

class TextToImage : public tests::HostTest {
 protected:
  TextToImage() {
    host.RegisterApi("m", "generate", [](const Text& requestId, const JsApiCallInfo& call) {
      GenerateAIImageParam param;
      param.query = "a boat";
      param.requestId = requestId;
      EXPECT_TRUE(VexaInterfaceImpl::GetWebServiceDelegate()->RequestGenerateVBImage(call.appId, 0, param));
    });
  }
  Page Open(const Text& appId) {
    Page page = host.OpenApp(appId);
    EXPECT_EQ(page.Call("config", tests::Parse(R"({"js_api_lists": ["generate", "qxOnTextToImage"]})")).error(), "");
    return page;
  }
  // A page's call that asks for pictures; the client's web service answers it as `fill` says.
  Reply Ask(Page& page, const std::function<void(qWebService_Biz::qGenerateVBImageRequestHandler&)>& fill) {
    const Reply reply = page.Call("generate", Json::objectValue, "m");
    EXPECT_FALSE(reply.arrived());
    platform::WebServer::AnswerImages(fill);
    return reply;
  }
  static void Accept(qWebService_Biz::qGenerateVBImageRequestHandler& request) {
    request.answered = 1;
    request.result = {1, 1, "generation-1"};
  }
};

TEST_F(TextToImage, ReachesEveryPageThatAsked) {
  Page first = Open("app-1"), second = Open("app-2");
  EXPECT_EQ(Ask(first, Accept).result()["requestId"], "generation-1");
  EXPECT_EQ(Ask(second, Accept).result()["requestId"], "generation-1");

  platform::WebServer::Lock()->files["https://images.example.com/1"] = "boat";
  platform::WebServer::Lock()->files["https://images.example.com/3"] = "ship";
  host.service().OnAIGenerateVBResult(R"({"event": {"uniqueId": "generation-1", "images": [
      {"src": {"big": "https://images.example.com/1"}}, {"src": {"big": "https://images.example.com/2"}},
      {"src": {"big": "https://images.example.com/3"}}]}})");
  for (const Page& page : {first, second}) {
    const auto events = page.Events("qxOnTextToImage");
    ASSERT_EQ(events.size(), 1u);
    EXPECT_EQ(events[0]["requestId"], "generation-1");
    std::set<std::string> pictures;
    for (const Json::Value& image : events[0]["images"]) pictures.insert(image["imageData"].asString());
    EXPECT_EQ(pictures, (std::set<std::string>{"Ym9hdA==", "c2hpcA=="})) << "the second one could not be downloaded";
    EXPECT_EQ(events[0]["total_results"], 2);
  }
}

TEST_F(TextToImage, TellsWhyThereIsNone) {
  Page page = Open("app-1");
  const Reply refused = Ask(page, [](auto& request) {
    request.answered = 1;
    request.webErrorCode = 7;
    request.webErrorMsg = "not this";
  });
  EXPECT_EQ(refused.error(), "10274");
  EXPECT_EQ(refused.message(), "[error from web: code:7, msg:'not this']");
  EXPECT_EQ(Ask(page, [](auto&) {}).error(), "10001");

  // Accepted, but not one picture can be had.
  Ask(page, Accept);
  host.service().OnAIGenerateVBResult(R"({"event": {"uniqueId": "generation-1", "images": []}})");
  ASSERT_EQ(page.Events("qxOnTextToImage").size(), 1u);
  EXPECT_EQ(page.Events("qxOnTextToImage")[0]["total_results"], 0);
}

}  // namespace
