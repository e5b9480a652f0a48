// Pages start and end what participants do together, join it and leave it.
#include "tests/support/MeetingPages.h"
#include "vExa/core/RunningApps.h"
#include "vExa/jssdk/ConsentRequest.h"
#include "vExa/jssdk/MeetingJsSdkHandler.h"
#include "vExa/services/VexaServiceHelperConf.h"

namespace {

using namespace quol_apps;
using platform::Meeting;
using tests::Parse;

struct CollaboratingPages : tests::MeetingPages {
  CollaboratingPages() {
    host.marketplace.Add({.id = "shared",
                          .name = "Shared",
                          .homeUrl = "https://shared.example.com/",
                          .domains = {"shared.example.com"},
                          .context = Parse(R"({"features": {"startCollaborateV2": true, "endCollaborateV2": true}})")});
    page.emplace(Open("shared", R"("startCollaborate", "endCollaborate", "joinCollaborate", "leaveCollaborate",
        "getCollaborateContext", "startCollaborateSidecar", "endCollaborateSidecar", "qxConfirmCollaborate",
        "qxSetCollaborateButtonState", "qxStartFileScreenShare", "qxAddParticipantToCollaboration")"));
    host.ui->On(&IVexaServiceUISink::IsAppInCollaborateMode, [this](const Text&, const Text&) { return takesPart; });
    const VexaAppInstanceInfo instance{"shared", page->url(), 1, page->id(), 1};
    host.ui->On(&IVexaServiceUISink::GetAppInstanceList,
                [=](std::vector<VexaAppInstanceInfo>& instances) { instances.push_back(instance); });
    // The client does what the user has allowed.
    host.ui->On(&IVexaServiceUISink::RunJsCallInUI, [this](const Text& id, uint32_t, const JsCallConsentRequest& request) {
      const bool starts = request.consentItem == ConsentItem::StartCollaborate;
      if (starts || request.consentItem == ConsentItem::EndCollaborate)
        meeting().InviteCollaboration("shared", !starts, true);
      host.service().OnJsSdkCallReturnFromUI(id, 0, {}, {0, static_cast<uint32_t>(request.consentItem)});
    });
  }
  VexaServiceHelperConf& meeting() { return static_cast<VexaServiceHelperConf&>(host.service()); }
  std::vector<std::tuple<Text, JsCallConsentRequest>> Prompts() {
    host.Run();
    return host.ui->Calls(&IVexaServiceUISink::ShowJsCallConsent);
  }
  void TryAll(std::initializer_list<std::array<const char*, 3>> calls) {
    for (const auto& [api, args, error] : calls) {
      const size_t prompts = Prompts().size();
      const tests::Reply reply = page->Call(api, Parse(args));
      if (Prompts().size() > prompts) {
        const auto [id, request] = Prompts().back();
        host.service().OnJsSdkCallConsentResultFromUI(id, 0, request);
      }
      tests::AnswerTokenRequests(host);
      EXPECT_EQ(reply.error(), error) << api << args;
    }
  }

  std::optional<tests::Page> page;
  bool takesPart = false;
};

TEST_F(CollaboratingPages, StartJoinLeaveAndEnd) {
  TryAll({{"joinCollaborate", "{}", "10085"},
          {"endCollaborate", "{}", "10085"},
          {"startCollaborateSidecar", "{}", "10085"},
          {"endCollaborateSidecar", "{}", "10282"},
          {"startCollaborate", R"({"messageText": "Come"})", ""},
          {"startCollaborate", "{}", "10084"},
          {"joinCollaborate", "{}", "10086"},
          {"leaveCollaborate", "{}", "10088"}});
  const Json::Value context = page->Call("getCollaborateContext").result();
  EXPECT_EQ(context["isActiveCollaboration"], true);
  EXPECT_EQ(context["collaborationInitiator"]["participantUUID"], Meeting::ParticipantUUID(1).Str());

  // Somebody else's can be joined once, and left by those who are in it.
  Meeting::Lock()->Here().collaboration[0].contentActorId = Meeting::NodeId(ada);
  TryAll({{"leaveCollaborate", "{}", "10087"}, {"joinCollaborate", "{}", ""}});
  takesPart = true;
  TryAll({{"joinCollaborate", "{}", "10086"}, {"leaveCollaborate", "{}", ""}, {"endCollaborate", "{}", ""}});
  EXPECT_EQ(Meeting::Lock()->Here().collaboration[0].text, "");
}

TEST_F(CollaboratingPages, ConfirmWhatTheUserBegan) {
  TryAll({{"qxConfirmCollaborate", R"({"startCollaborate": true})", "10293"}});
  GetMeetingJsSdkHandler()->AddCollaborateInvitationTimer("shared");
  TryAll({{"qxConfirmCollaborate", R"({"startCollaborate": "true"})", "10002"},
          {"qxConfirmCollaborate", R"({"startCollaborate": true})", ""},
          {"qxConfirmCollaborate", R"({"startCollaborate": true})", "10293"},
          {"startCollaborate", "{}", "10084"},
          {"qxSetCollaborateButtonState", R"({"setState": "Enabled"})", "10002"},
          {"qxSetCollaborateButtonState", R"({"setState": "hidden"})", ""},
          {"qxStartFileScreenShare", R"({"fileUrl": 5})", "10002"},
          {"qxAddParticipantToCollaboration", R"({"email": "ada@example.com", "collaborate": true})", "10269"}});
}

}  // namespace
