// Pictures made from a page's words: accepted first, then downloaded, then handed to every page that asked.
#include <chrono>
#include <fstream>

#include "platform/Control.h"
#include "platform/FileName.h"
#include "tests/support/BusyWorker.h"
#include "tests/support/HostTest.h"
#include "vExa/core/VexaInterfaceImpl.h"
#include "vExa/webservice/VexaWebServiceDelegate.h"

namespace {

using namespace quol_apps;
using tests::Page;
using tests::Reply;

// A page calls generate, which hands a request to the web service delegate; Ask then lets the
// simulated web server answer it. Acceptance only gives the page an id. The pictures come later,
// when a test passes a push with that id to OnAIGenerateVBResult, and reach the page as
// qxOnTextToImage events.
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
    // The call has to stay open until the web service answers, so a reply at this point would mean
    // that nobody was asked.
    EXPECT_FALSE(reply.arrived());
    platform::WebServer::AnswerImages(fill);
    return reply;
  }
  // The id is the same for every request. That is why the pushes in these tests can name it as a
  // constant, and why two pages can share one generation.
  static void Accept(qWebService_Biz::qGenerateVBImageRequestHandler& request) {
    request.answered = 1;
    request.result = {1, 1, "generation-1"};
  }
};

TEST_F(TextToImage, ReachesEveryPageThatAsked) {
  Page first = Open("app-1"), second = Open("app-2");
  EXPECT_EQ(Ask(first, Accept).result()["requestId"], "generation-1");
  EXPECT_EQ(Ask(second, Accept).result()["requestId"], "generation-1");

  // The second address gets no file, so its download fails and only two of the three pictures can
  // be delivered.
  platform::WebServer::Lock()->files["https://images.example.com/1"] = "boat";
  platform::WebServer::Lock()->files["https://images.example.com/3"] = "ship";
  for (int i = 0; i < 2; ++i)  // the client may tell it twice
    host.service().OnAIGenerateVBResult(R"({"event": {"uniqueId": "generation-1", "images": [
        {"src": {"big": "https://images.example.com/1"}}, {"src": {"big": "https://images.example.com/2"}},
        {"src": {"big": "https://images.example.com/3"}}]}})");
  for (const Page& page : {first, second}) {
    const auto events = page.Events("qxOnTextToImage");
    ASSERT_EQ(events.size(), 1u);
    EXPECT_EQ(events[0]["requestId"], "generation-1");
    // A set, so that the order of the pictures does not matter. The two strings are "boat" and
    // "ship" in Base64.
    std::set<std::string> pictures;
    for (const Json::Value& image : events[0]["images"]) pictures.insert(image["imageData"].asString());
    EXPECT_EQ(pictures, (std::set<std::string>{"Ym9hdA==", "c2hpcA=="})) << "the second one could not be downloaded";
    EXPECT_EQ(events[0]["total_results"], 2);
  }
}

// An event has 20 MiB, so large pictures come in several. No file is left of them, nor of those that arrived too late or by
// half.
TEST_F(TextToImage, ComesInSeveralEventsWhenItIsLarge) {
  Page page = Open("app-1");
  Ask(page, Accept);
  Json::Value push;
  push["event"]["uniqueId"] = "generation-1";
  for (int i = 0; i < 4; ++i) {
    const std::string url = "https://images.example.com/" + std::to_string(i);
    // 4 MiB become about 5.3 MiB in Base64, so four pictures need some 21.3 MiB and cannot share
    // one event of 20 MiB.
    platform::WebServer::Lock()->files[url] = std::string(4 << 20, static_cast<char>('a' + i));
    push["event"]["images"][i]["src"]["big"] = url;
  }
  host.service().OnAIGenerateVBResult(push.toStyledString());
  platform::WaitUntilIdle(std::chrono::minutes(1));
  int pictures = 0;
  for (const Json::Value& event : page.Events("qxOnTextToImage")) {
    EXPECT_EQ(event["requestId"], "generation-1");
    // Each event counts its own pictures, not those of the whole generation, so the counts have to
    // be added up to reach 4.
    EXPECT_EQ(event["total_results"].asUInt(), event["images"].size());
    pictures += event["total_results"].asInt();
  }
  EXPECT_EQ(pictures, 4);
}

TEST_F(TextToImage, LeavesNoFileBehind) {
  Page page = Open("app-1");
  // Downloads now stay open until FinishDownload, which lets the test choose what happens before
  // each one ends.
  platform::WebServer::Lock()->holdsDownloads = true;
  enum { kInTime, kLate, kAfterTheSignOff };
  for (const int end : {kInTime, kLate, kAfterTheSignOff}) {
    Ask(page, Accept);
    // Forget the earlier round's downloads, so that at(0) below is the one this push begins.
    platform::WebServer::Lock()->downloads.clear();
    host.service().OnAIGenerateVBResult(
        R"({"event": {"uniqueId": "generation-1", "images": [{"src": {"big": "https://images.example.com/1"}}]}})");
    host.Run();
    const platform::WebDownload download = platform::WebServer::Lock()->downloads.at(0);
    // The file is written by hand, and no content is registered for the address. So there is
    // something on the disk to remove in all three cases, even though the download itself brings
    // nothing.
    std::ofstream(download.localPath.Str()) << "half a boat";
    // Sixteen minutes are longer than a generation is waited for, as TellsWhyThereIsNone shows, so
    // this download ends when no page expects it any more.
    if (end == kLate) host.Advance(16 * 60000);
    if (end == kAfterTheSignOff) host.module().SignOff();
    platform::WebServer::FinishDownload(download.requestId);
    host.Run();
    EXPECT_FALSE(Kor::CFileName(download.localPath).IsExists()) << end;
  }
}

// Whoever tells of a download's end may be the thread of the user interface.
TEST_F(TextToImage, IsReadByTheWorkerLoop) {
  Page page = Open("app-1");
  Ask(page, Accept);
  platform::WebServer::Lock()->holdsDownloads = true;
  platform::WebServer::Lock()->files["https://images.example.com/1"] = "half a boat";
  const auto announce = [this] {
    host.service().OnAIGenerateVBResult(
        R"({"event": {"uniqueId": "generation-1", "images": [{"src": {"big": "https://images.example.com/1"}}]}})");
  };
  announce();
  host.Run();
  const platform::WebDownload download = platform::WebServer::Lock()->downloads.at(0);
  {
    // While the worker is kept busy, the download ends with "half a boat" and the file is then
    // overwritten with "boat". The page can get "boat" only if the file is read later by the
    // worker, and not at once by the thread that reports the end.
    const tests::BusyWorker busy(host);
    platform::WebServer::FinishDownload(download.requestId);
    std::ofstream(download.localPath.Str()) << "boat";
    announce();  // once more, which begins nothing
  }
  EXPECT_TRUE(platform::WebServer::Lock()->downloads.empty());
  ASSERT_EQ(page.Events("qxOnTextToImage").size(), 1u);
  EXPECT_EQ(page.Events("qxOnTextToImage")[0]["images"][0]["imageData"], "Ym9hdA==");
}

TEST_F(TextToImage, IsFetchedForNobodyElse) {
  Page page = Open("app-1");
  // The sign-off falls between the request and its acceptance, so the generation is accepted when
  // nobody is left to receive it.
  Ask(page, [&](auto& request) {
    host.module().SignOff();
    Accept(request);
  });
  // A download that was begun would stay in the list, so an empty list proves that none was.
  platform::WebServer::Lock()->holdsDownloads = true;
  host.service().OnAIGenerateVBResult(
      R"({"event": {"uniqueId": "generation-1", "images": [{"src": {"big": "https://a.b/"}}]}})");
  host.Run();
  EXPECT_TRUE(platform::WebServer::Lock()->downloads.empty());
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
  // The answer leaves the request untouched, with neither a result nor a web error, and the page
  // gets the general error.
  EXPECT_EQ(Ask(page, [](auto&) {}).error(), "10001");

  // Accepted, but not one picture can be had.
  Ask(page, Accept);
  // A push without pictures still ends the generation: the page gets one event with a count of 0.
  // Events add up on this page, so the later cases look at index 1 and 2.
  host.service().OnAIGenerateVBResult(R"({"event": {"uniqueId": "generation-1", "images": []}})");
  ASSERT_EQ(page.Events("qxOnTextToImage").size(), 1u);
  EXPECT_EQ(page.Events("qxOnTextToImage")[0]["total_results"], 0);

  // Accepted, and never heard of again.
  Ask(page, Accept);
  host.Advance(16 * 60000);
  ASSERT_EQ(page.Events("qxOnTextToImage").size(), 2u);
  EXPECT_EQ(page.Events("qxOnTextToImage")[1]["code"], 10001);

  // Made, but too large for an event.
  Ask(page, Accept);
  // 16 MiB become about 21.3 MiB in Base64. Several events are no help to a single picture that is
  // larger than one event, so the page gets an error instead.
  platform::WebServer::Lock()->files["https://images.example.com/1"] = std::string(16 << 20, 'a');
  host.service().OnAIGenerateVBResult(
      R"({"event": {"uniqueId": "generation-1", "images": [{"src": {"big": "https://images.example.com/1"}}]}})");
  platform::WaitUntilIdle(std::chrono::minutes(1));
  ASSERT_EQ(page.Events("qxOnTextToImage").size(), 3u);
  EXPECT_EQ(page.Events("qxOnTextToImage")[2]["code"], 10001);

  // Not even refused.
  const Reply unanswered = page.Call("generate", Json::objectValue, "m");
  // Ask is not used here because it would answer the request. With no answer at all it is the call
  // itself that fails in the end, not an event.
  host.Run();
  host.Advance(16 * 60000);
  EXPECT_EQ(unanswered.error(), "10001");
}

}  // namespace
