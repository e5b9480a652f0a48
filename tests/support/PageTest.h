// The fixture for tests of what pages ask for: pages that the client's user interface shows, and a user who decides.
#pragma once

#include "platform/meeting/Meeting.h"
#include "tests/support/HostTest.h"
#include "vExa/core/RunningApps.h"
#include "vExa/jssdk/ConsentRequest.h"

namespace tests {

struct PageTest : testing::Test {
  explicit PageTest(HostOptions options = {}) : host(options) {
    host.ui->On(&quol_apps::IVexaServiceUISink::GetAppInstanceList,
                [this](std::vector<quol_apps::VexaAppInstanceInfo>& list) { list = instances; });
  }

  Page OpenPage(const PageOptions& options = {}) {
    Page page = host.OpenPage(options);
    instances.push_back({options.appId, page.url(), options.env, page.id(), 1});
    page.Call("config", Parse(R"({"js_api_lists": ["onExtendedProcessing"]})"));
    return page;
  }

  using Prompt = std::tuple<Text, quol_apps::JsCallConsentRequest>;  // the call's request id first
  std::vector<Prompt> Prompts() {
    host.Run();
    return host.ui->Calls(&quol_apps::IVexaServiceUISink::ShowJsCallConsent);
  }
  // The user's answer to the latest prompt.
  void Decide(int32_t error, bool remember = false) {
    auto [requestId, request] = Prompts().back();
    request.rememberDecision = remember;
    host.service().OnJsSdkCallConsentResultFromUI(requestId, error, request);
  }
  // What the page was told about a call that waits for the user: "begin end " once it no longer does.
  static std::string Progress(const Page& page, const Reply& reply) {
    std::string progress;
    for (const Json::Value& event : page.Events("onExtendedProcessing"))
      if (event["jsCallId"] == reply.id()) progress += event["action"].asString().substr(20) + " ";
    return progress;
  }

  Host host;
  std::vector<quol_apps::VexaAppInstanceInfo> instances;
};

// The same in a meeting. I am its host and person 1.
struct MeetingPageTest : PageTest {
  MeetingPageTest() : PageTest({.process = Kor::kMeetingProcess}) { host.service().InitVexaService(); }

  static void Change(const std::function<void(platform::MeetingRoom&)>& change) {
    change((*platform::Meeting::Lock())[platform::MeetingPlace::Main]);
  }

  // The error of a call whose prompt, if any, the user allows. That there is one for what needs it, WhatNeedsConsent tests.
  std::string Try(const char* api, const std::string& args = "{}") {
    const size_t prompts = Prompts().size();
    const Reply reply = page.Call(api, Parse(args));
    if (Prompts().size() > prompts) Decide(0);
    host.Run();
    EXPECT_EQ(reply.count(), 1u) << api << args;
    return reply.error();
  }
  struct Case {
    const char *api, *args, *error;
  };
  void TryAll(std::initializer_list<Case> cases) {
    for (const Case& call : cases) EXPECT_EQ(Try(call.api, call.args), call.error) << call.api << call.args;
  }

  Page page = OpenPage({.env = 1});
};

}  // namespace tests
