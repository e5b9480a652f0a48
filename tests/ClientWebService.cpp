/*
 * Checks how the client side used in tests answers web requests and downloads files for the
 * module. A request is emitted to one of two side services, is recorded by the shared WebServer
 * and is replied to by the test or by a handler set there. The outcome returns through the
 * request's own OnResponse or through a registered sink. Where the outcome comes later, a test
 * must call WaitUntilIdle before it reads the results.
 */
#include <gtest/gtest.h>
#include <unistd.h>

#include <fstream>
#include <thread>

#include "platform/Control.h"
#include "platform/MessageQueue.h"
#include "platform/WebServer.h"

namespace {

using platform::WaitUntilIdle;
using platform::WebServer;

// Allocate it with new and hand it to Emit: it deletes itself once answered, so a second answer
// would touch freed memory. The vector must outlive it.
struct Request : KX_webservice::VexaMarketplaceBaseRequest {
  explicit Request(std::vector<std::string>& answers) : VexaMarketplaceBaseRequest(3505), answers(answers) {}
  void OnResponse() override {
    answers.push_back(std::to_string(mStatusCode) + (mSuccess ? " ok " : " failed ") + mResponseBody.Str());
    delete this;
  }
  std::vector<std::string>& answers;
};

class ClientWebService : public testing::Test {
 protected:
  ClientWebService() { platform::Reset(); }
  IKXWebServiceAPI& api() { return *FindHostInterface<IKXWebServiceAPI>(kWebServiceModule, kWebServiceInterface); }
  std::vector<std::string> answers;
};

// Whoever answers first answers; the module sees one reply whatever the network does.
TEST_F(ClientWebService, AnswersARequestOnce) {
  ASSERT_TRUE(api().GetSideService(1)->Emit(new Request(answers)));
  // Copied out under a lock that ends with this statement, so that Reply runs without it.
  const platform::WebRequest request = WebServer::Lock()->requests.at(0);
  EXPECT_TRUE(request.IsMeetingSide());
  std::thread([&] { EXPECT_TRUE(request.Reply({.body = "{}"})); }).join();
  EXPECT_FALSE(request.Reply({.status = 500}));
  EXPECT_EQ(answers, std::vector<std::string>{"200 ok {}"});
}

TEST_F(ClientWebService, NeverAnswersInsideEmit) {
  platform::AnswerWhen(platform::Answers::Later);
  WebServer::Lock()->answer = [](const platform::WebRequest& request) { request.Reply({.status = 201}); };
  api().GetSideService(0)->Emit(new Request(answers));
  EXPECT_TRUE(answers.empty());
  WaitUntilIdle();
  // A 201 counts as failed, and the empty body leaves the trailing space.
  EXPECT_EQ(answers, std::vector<std::string>{"201 failed "});
}

struct DownloadSink : KX_webservice::IKXWebServiceSink {
  void OnDownloadResult(const Text& requestId, const Text& localPath, int32_t result) override { results.push_back(result); }
  std::vector<int32_t> results;
};

// A package in use is replaced whole or not at all.
TEST_F(ClientWebService, LeavesTheOldFileWhenADownloadFails) {
  char folder[] = "/tmp/web-service-XXXXXX";
  ASSERT_TRUE(mkdtemp(folder));
  const Text path = Text(folder) + "/package";
  std::ofstream(path.c_str()) << "old";
  DownloadSink sink;
  api().RegisterSink(&sink);
  WebServer::Lock()->files["https://a.example/new"] = "new";

  const auto content = [&] {
    std::string text;
    std::getline(std::ifstream(path.c_str()), text);
    return text;
  };
  Text requestId;
  api().DownloadFile("https://a.example/missing", path, {}, requestId);
  WaitUntilIdle();
  EXPECT_EQ(content(), "old");
  api().DownloadFile("https://a.example/new", path, {}, requestId);
  WaitUntilIdle();
  EXPECT_EQ(content(), "new");
  EXPECT_EQ(sink.results, (std::vector<int32_t>{1, 0}));
  api().UnregisterSink(&sink);
  unlink(path.c_str());
  // rmdir succeeds on an empty folder only, so a leftover partial download would show here.
  EXPECT_EQ(rmdir(folder), 0) << "something was left beside the file";
}

}  // namespace
