// How the meeting's window shows the meeting.
#include <algorithm>
#include <iterator>
#include <set>

#include "vExa/core/Log.h"
#include "vExa/jssdk/MeetingJsSdkHandler.h"
#include "vExa/meeting/IConfAppDelegate.h"
#include "vExa/services/IVexaServiceUISink.h"
#include "vExa/services/VexaServiceHelperConf.h"

namespace quol_apps {
namespace {

// The numbers are shared with the window, which reports a set of them, so they can't be renumbered
// here alone. They start above 0, because 0 stands for no view in a wish.
enum MeetingViewCode : int32_t {
  kSpeaker = 1,
  kGallery = 2,
  kFullScreen = 6,
  kStandard = 8,
  kSideBySideSpeaker = 9,
  kSideBySideGallery = 10,
  kContentHighlighted = 11,
  kVideoHighlighted = 12,
  kPresenting = 13,
  kImmersive = 14,
  kUnchangeable = 15,
  kWebinar = 16,
  kImmersiveApp = 18,
  kPresentingToo = 20,
  kFollowsHost = 21,  // the order of the videos is the host's
};

// By the number that the window reports.
constexpr struct {
  // Full screen, unchangeable and the host's order are missing from this table, so
  // GetMeetingViewName gives them no name. Two numbers share the name "presenting".
  MeetingViewCode view;
  const char* name;
} kNames[] = {{kSpeaker, "speaker"},
              {kGallery, "gallery"},
              {kStandard, "standard"},
              {kSideBySideSpeaker, "sidebysideSpeaker"},
              {kSideBySideGallery, "sidebysideGallery"},
              {kContentHighlighted, "sharingContentHighlighted"},
              {kVideoHighlighted, "videoHighlighted"},
              {kPresenting, "presenting"},
              {kImmersive, "immersive"},
              {kWebinar, "webinar"},
              {kImmersiveApp, "immersiveApp"},
              {kPresentingToo, "presenting"}};

// What a page may ask for, and whether it goes with a shared screen or without.
constexpr struct {
  MeetingViewCode view;
  // Must equal whether anybody is sharing, or CheckView answers with the refusal of that row.
  // Asking for "gallery" during a share gives NoGalleryViewInShare, and "standard" without one
  // gives StandardViewOnlyInShare.
  bool withShare;
  int32_t refusal;
} kChoices[] = {{kSpeaker, false, JsError::NoSpeakerViewInShare},
                {kGallery, false, JsError::NoGalleryViewInShare},
                {kStandard, true, JsError::StandardViewOnlyInShare},
                {kSideBySideSpeaker, true, JsError::SideBySideSpeakerOnlyInShare},
                {kSideBySideGallery, true, JsError::SideBySideGalleryOnlyInShare}};

// Three states, because a page that says false wants something, and one that says nothing doesn't.
// No wish is 0, so a wish can be tested like a bool.
enum Wish : uint32_t { kNoWish = 0, kOn = 1, kOff = 2 };

// True when things are already as wished: kOff while it is off, or kOn while it is on. kNoWish
// equals neither, so it is not met in either case.
bool IsMet(uint32_t wish, bool isOn) { return wish == (isOn ? kOn : kOff); }

bool ReadView(const CallArgs& args, JsCallConsentRequest::MeetingView& wanted) {
  auto read = [&](const char* key) -> uint32_t {
    bool on = false;
    return args.Read(key, on) ? (on ? kOn : kOff) : kNoWish;
  };
  wanted.fullScreen = read("fullScreen");
  wanted.followHost = read("followHostsVideoOrder");
  if (Text name; args.ReadNonEmpty("view", name)) {
    // Names are taken from kNames but searched through kChoices alone. "immersive" has a name, yet
    // a page can't ask for it, and the request fails.
    for (const auto& choice : kChoices)
      if (MeetingJsSdkHandler::GetMeetingViewName(choice.view) == name) wanted.view = choice.view;
    if (!wanted.view) return false;
  }
  // A request without a single wish is a bad one.
  return wanted.view || wanted.fullScreen || wanted.followHost;
}

// The order decides which refusal the page hears when several fit: first whether views can be
// changed here at all, then the single wishes, and last the shared screen.
int32_t CheckView(IConfAppDelegate& meeting, const std::set<int32_t>& shown,
                  const JsCallConsentRequest::MeetingView& wanted) {
  const bool isWebinar = meeting.IsWebinar();
  if (shown.contains(kImmersiveApp) || (isWebinar && meeting.IsWebinarAttendee())) return JsError::ContextNotSupported;
  if (shown.contains(kUnchangeable) || shown.contains(kPresenting)) return JsError::ViewNotSupported;
  if (wanted.followHost && (isWebinar || meeting.IsInBreakoutRoom())) return JsError::ViewNotSupported;
  if ((wanted.view || wanted.followHost) && meeting.IsInGreenRoom()) return JsError::ViewNotSupported;
  // One wish that is already met refuses the whole request, even if it also names a view that
  // would be new.
  if (IsMet(wanted.fullScreen, shown.contains(kFullScreen))) return JsError::InThisViewAlready;
  // Before the next test, so somebody who isn't the host hears that, whether or not the order is
  // already followed.
  if (wanted.followHost && !meeting.IsMyselfHost()) return JsError::OnlyHostVideoOrder;
  if (IsMet(wanted.followHost, shown.contains(kFollowsHost))) return JsError::InThisViewAlready;
  // From here on it is just about the named view. Full screen and the video order don't depend on
  // sharing.
  if (!wanted.view) return JsError::Ok;
  if (shown.contains(static_cast<int32_t>(wanted.view))) return JsError::InThisViewAlready;
  const bool isSharing = meeting.IsAnyoneSharing();
  for (const auto& choice : kChoices)
    if (choice.view == static_cast<MeetingViewCode>(wanted.view) && choice.withShare != isSharing) return choice.refusal;
  return JsError::Ok;
}

std::set<int32_t> GetShownViews(const ApiCall& call) {
  // Stays empty without the services, which looks the same as a window that reports no view. Both
  // callers test for the services first.
  std::set<int32_t> shown;
  if (VexaServiceHelperConf* services = call.MeetingServices()) services->GetMeetingViewStates(shown);
  return shown;
}

}  // namespace

Text MeetingJsSdkHandler::GetMeetingViewName(uint32_t view) {
  for (const auto& known : kNames)
    if (known.view == static_cast<MeetingViewCode>(view)) return known.name;
  // An empty name means that the number isn't in the table. j2cGetMeetingView leaves such views
  // out.
  return {};
}

Answered MeetingJsSdkHandler::j2cSetMeetingView(ApiCall& call) {
  JsCallConsentRequest::MeetingView wanted;
  if (!ReadView(call.args, wanted)) return call.Fail(JsError::BadArguments);
  IConfAppDelegate* meeting = call.Meeting();
  if (!call.MeetingServices() || !meeting) return call.Fail(JsError::Failed);
  std::set<int32_t> shown = GetShownViews(call);
  // The order of the videos is asked of the meeting and added under its own number, so that
  // CheckView can judge it from the same set as the rest.
  if (meeting->IsFollowHostsVideoOrder()) shown.insert(kFollowsHost);
  if (const int32_t code = CheckView(*meeting, shown, wanted)) return call.Fail(code);
  // Nothing is changed here: the checked wishes travel with the request, marked as needing no
  // consent and as performed by the host.
  return AskConsent(call, ConsentItem::SetMeetingView, [&](JsCallConsentRequest& request) {
    request.needsConsent = false;
    request.hostPerforms = true;
    request.meetingView = wanted;
  });
}

Answered MeetingJsSdkHandler::j2cGetMeetingView(ApiCall& call) {
  if (!call.MeetingServices()) return call.Fail(JsError::Failed);
  const std::set<int32_t> shown = GetShownViews(call);
  Json::Value answer;
  answer["presenting"] = shown.contains(kPresenting) || shown.contains(kPresentingToo);
  answer["fullScreen"] = shown.contains(kFullScreen);
  answer["sharingContentHighlighted"] = shown.contains(kContentHighlighted);
  answer["videoHighlighted"] = shown.contains(kVideoHighlighted);
  // Without a meeting the key is left out, which says unknown and not false.
  if (call.Meeting()) answer["followHostsVideoOrder"] = call.Meeting()->IsFollowHostsVideoOrder();
  for (const int32_t view : shown) {
    // These views have a key of their own above and don't compete for "view". With 1, 6 and 12
    // shown, the page gets "speaker", fullScreen true and videoHighlighted true, as 6 has no name.
    const bool hasOwnKey =
        view == kPresenting || view == kPresentingToo || view == kContentHighlighted || view == kVideoHighlighted;
    const Text name = GetMeetingViewName(static_cast<uint32_t>(view));
    if (!hasOwnKey && !name.IsEmpty()) answer["view"] = ToJson(name);  // the highest number wins
  }
  return call.Ok(answer);
}

// --- The gallery

Answered MeetingJsSdkHandler::j2cGetGalleryPage(ApiCall& call) {
  const HostPtr<IVexaServiceUISink> sink = call.Sink();
  if (!sink) return call.Fail(JsError::Failed);
  if (!sink.Call(&IVexaServiceUISink::IsInGalleryView)) return call.Fail(JsError::NotInGalleryView);
  uint32_t page = 0, pages = 0;
  sink.Call(&IVexaServiceUISink::GetGalleryCurrentPage, call.requestId, call, page);
  sink.Call(&IVexaServiceUISink::GetGalleryTotalPages, call.requestId, call, pages);
  // The sink may have gone during the two questions. Without this test the zeros from above could
  // be answered as if they were page numbers.
  if (!sink) return call.Fail(JsError::Failed);
  Json::Value answer;
  answer["currentPage"] = page;
  answer["totalPages"] = pages;
  return call.Ok(answer);
}

Answered MeetingJsSdkHandler::j2cSetGalleryPage(ApiCall& call) {
  // Wide and signed, so that a negative number arrives as one and can be refused below.
  int64_t page = 0;
  if (!call.args.Read("page", page)) return call.Fail(JsError::BadArguments);
  const HostPtr<IVexaServiceUISink> sink = call.Sink();
  if (!sink) return call.Fail(JsError::Failed);
  if (!sink.Call(&IVexaServiceUISink::IsInGalleryView)) return call.Fail(JsError::NotInGalleryView);
  uint32_t pages = 0;
  sink.Call(&IVexaServiceUISink::GetGalleryTotalPages, call.requestId, call, pages);
  if (!sink) return call.Fail(JsError::Failed);
  // Pages count from 0: of three pages, 0 to 2 are good and 3 is refused. With no pages every
  // number is refused. After this test the number fits the uint32_t of the next call.
  if (page < 0 || page >= pages) return call.Fail(JsError::BadGalleryPage);
  sink.Call(&IVexaServiceUISink::SetGalleryPage, call.requestId, call, static_cast<uint32_t>(page));
  return call.Ok();
}

Answered MeetingJsSdkHandler::j2cGetGalleryOrderList(ApiCall& call) {
  VexaServiceHelperConf* services = call.MeetingServices();
  const HostPtr<IVexaServiceUISink> sink = call.Sink();
  if (!services || !sink) return call.Fail(JsError::Failed);
  std::vector<uint32_t> order;
  // When the order can't be had the list stays empty, and the page hears the same as for an empty
  // gallery.
  if (services->CanGetGalleryOrder()) sink.Call(&IVexaServiceUISink::GetGalleryOrder, order);
  // Has to come before the test for an empty list, or a lost sink would be reported as not being
  // in the gallery.
  if (!sink) return call.Fail(JsError::Failed);
  if (order.empty()) {
    Log(kLogInfo, "j2cGetGalleryOrderList") << "participantIDs is empty";
    return call.Fail(JsError::VideoOrderOnlyInGallery);
  }
  const Text list = services->ComposeVideoOrderListJson(order);
  return list.IsEmpty() ? call.Fail(JsError::Failed) : call.Ok(list);
}

}  // namespace quol_apps
