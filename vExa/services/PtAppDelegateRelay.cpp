// When the client sets a main-client delegate of its own, the module calls it through this relay (see DelegateSlot.h).
#include "vExa/core/DelegateRelay.h"
#include "vExa/services/IPtAppDelegate.h"

namespace quol_apps {
namespace {

// Adds no state of its own: what a relay works with sits in the base, which is built from the slot
// through the inherited constructors. MakeRelay creates an object of this class, so it has to be
// concrete. A pure virtual method of IPtAppDelegate that neither the base nor an entry here
// overrides stops the build there.
class Relay final : public DelegateRelay<IPtAppDelegate> {
 public:
  using DelegateRelay::DelegateRelay;

  // Callers reach these through IPtAppDelegate, so the order of the entries is free, but each name
  // has to be the interface's own.
  RELAY(SendTelemetryEvent, 1)
  RELAY(LogVirtualBackgroundTelemetry, 1)
  RELAY(GetPtAppStatusCode, 0)
  RELAY(GetCurrentUserId, 0)
  RELAY(GetCurrentUserJid, 0)
  RELAY(GetCurrentUserText, 0)
  RELAY(GetCurrentUserName, 0)
  RELAY(GetCurrentUserAvatarPath, 0)
  RELAY(IsNotificationSuppressed, 0)
  RELAY(IsInMeeting, 0)
  RELAY(GetMeetingState, 0)
  RELAY(GetDateFormat, 1)
  RELAY(IsCurrentMeeting, 1)
  RELAY(JoinMeeting, 1)
  RELAY(JoinMeetingByLink, 1)
  RELAY(OpenUrlInSystemBrowser, 1)
  RELAY(GetPendingMeetingParams, 2)
  RELAY(ClearPendingMeetingParams, 1)
  RELAY(GetLobbyDomain, 1)
  RELAY(GetLobbyToken, 1)
  RELAY(GetPtAppState, 0)
  RELAY(SendMessageToConf, 2)
  RELAY(GetUserRecord, 1)
  RELAY(SetClearCacheTime, 1)
  RELAY(GetClearCacheTime, 0)
  RELAY(SetVexaBoolSetting, 2)
  RELAY(SetVexaStringSetting, 2)
  RELAY(GetVexaBoolSetting, 2)
  RELAY(GetVexaStringSetting, 2)
  RELAY(GetMyEmail, 0)
  RELAY(IsContactFlagSet, 1)
  RELAY(JoinSpot, 2)
  RELAY(JoinHuddleByChannel, 2)
  RELAY(SetHuddleActiveAlertGroup, 2)
  RELAY(IsShowHuddleButton, 1)
  RELAY(GetCurrentMeetingInfo, 1)
  RELAY(IsHuddleNotifyWhenActive, 1)
  RELAY(OnTransferredAppContext, 1)
  RELAY(OnTransferredAppContextForApp, 2)
  RELAY(NotifyAppStatusToHost, 1)
  RELAY(IsLoggedIn, 0)
  RELAY(GetEmailByJID, 2)
  RELAY(RefreshContactCards, 1)
  RELAY(ResolvePtUrl, 1)
  RELAY(IsStaticResourceFeatureOn, 1)
  RELAY(GetPtClientText, 0)
  RELAY(IsPtAccountStateTwo, 0)
  RELAY(GetQuolApiDomain, 0)
  RELAY(RunPtUiRequest, 0)
  RELAY(RunPtUiRequestWithArg, 1)
  RELAY(GetCurrentUserHeaderList, 0)
  RELAY(GetPtAppOption, 0)
};

}  // namespace

// Other files cannot name Relay, so they get one here. The caller owns it and knows it only as an
// IPtAppDelegate.
std::unique_ptr<IPtAppDelegate> MakeRelay(const DelegateSlot<IPtAppDelegate>& slot) { return std::make_unique<Relay>(slot); }

}  // namespace quol_apps
