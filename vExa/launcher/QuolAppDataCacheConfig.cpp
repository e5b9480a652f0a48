// What a page is told once its configuration has been accepted: where it runs, how it was opened, what it may do.
#include <algorithm>
#include <iterator>

#include "platform/WebView.h"
#include "vExa/core/JsonRead.h"
#include "vExa/core/Log.h"
#include "vExa/core/ModuleParts.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/hosting/VexaInterfaceImplV2.h"
#include "vExa/launcher/MimeTypes.h"
#include "vExa/meeting/IConfAppDelegate.h"
#include "vExa/services/IVexaServiceUISink.h"

namespace quol_apps {
namespace {

// The places of an app in the client's user interface that have rules of their own. kLaunchPlaces has the others.
enum AppLocation : int32_t {
  kFirstStoreLocation = 3,  // the cloud stores in screen sharing and in the chats
  kLastStoreLocation = 14,
  kChatTabLocation = 15,
  kKweLocation = 16,
  kNewChatTabLocation = 17,
  kFaxLocation = 18,
  // The next two names share the value 19: one marks where the places that get a file filter
  // begin, the other the one place whose filter lists MIME types.
  kFirstFaxStoreLocation = 19,
  kMimeTypePickerLocation = 19,
};

// A purpose without a case counts as opened by the user, so a new automatic purpose needs a case
// here or the page is told "user".
const char* OpenByWord(int32_t purpose) {
  switch (purpose) {
    case kOpenByConnect:
    case kOpenSidecar:
    case kOpenQuietly:
      return "apiAuto";
    case kOpenAutomatically:
      return "uiToggleAuto";
    case kOpenByDeepLink:
      return "deeplink";
    default:
      return "user";
  }
}

// Where in the client an app can be opened, by app location. Null: not told.
struct LaunchPlace {
  int32_t location;
  // Set in every row, because ComposeLaunchContext assigns and compares it without a null test.
  const char* origin;
  // May be null only outside locations 3 to 14: the store branch of ComposeLaunchContext assigns
  // it untested, while elsewhere null leaves the key out.
  const char* section;
  const char* action;
};
// Locations 16 and 18 have no row. An app opened there is told only "openBy", unless its
// configuration names a chat as launch origin.
constexpr LaunchPlace kLaunchPlaces[] = {
    {1, "App Launcher", nullptr, nullptr},
    {2, "Client Setting", "Virtual Backgrounds", "open"},
    {3, "Screen Share", "Google Drive", "File Picker"},
    {4, "Screen Share", "Microsoft OneDrive", "File Picker"},
    {5, "Screen Share", "Microsoft SharePoint", "File Picker"},
    {6, "Team Chat", "Google Drive", nullptr},
    {7, "Team Chat", "Microsoft OneDrive", nullptr},
    {8, "Team Chat", "Microsoft SharePoint", nullptr},
    {9, "Meeting Chat", "Google Drive", nullptr},
    {10, "Meeting Chat", "Microsoft OneDrive", nullptr},
    {11, "Meeting Chat", "Microsoft SharePoint", nullptr},
    {12, "Screen Share", "Box", "File Picker"},
    {13, "Team Chat", "Box", nullptr},
    {14, "Meeting Chat", "Box", nullptr},
    {15, "Team Chat", "Tab", "open"},
    {17, "Team Chat", "New tab", "add"},
    {19, "Fax", "Google Drive", "selectFile"},
    {20, "Fax", "Microsoft OneDrive", "selectFile"},
    {21, "Fax", "Microsoft SharePoint", "selectFile"},
    {22, "Fax", "Box", "selectFile"},
};

// What a cloud store's picker lets the user choose: Google's wants MIME types, the others extensions.
Text ComposeFileFilter(int32_t location, const Text& extensionsJson) {
  Json::Value extensions, filter(Json::objectValue);
  // A failed parse may have left something in extensions, so it is set back to null. The stores
  // that take extensions then get {"extensions":null}.
  if (!VexaUtil::ParseJsonData(extensionsJson, extensions, false)) extensions = Json::Value();
  if (location != kMimeTypePickerLocation) {
    filter["extensions"] = extensions;
    return VexaUtil::JsonToString(filter);
  }
  // This creates the key with a null value and keeps a reference into filter, so what is appended
  // below is already in the result.
  Json::Value& types = filter["mimeTypes"];
  // An array without a single known extension thus gives an empty list and not null. Names for
  // which FindMimeType has no type are skipped without a word to the page.
  if (extensions.isArray()) types = Json::Value(Json::arrayValue);
  std::vector<Text> names;
  ReadValue(extensions, names);
  for (const Text& name : names)
    if (const char* type = FindMimeType(name)) types.append(type);
  return VexaUtil::JsonToString(filter);
}

// "collaborationSupported": the main meeting, or a breakout room of it.
bool IsCollaborationSupported() {
  IConfAppDelegate* meeting = Meeting();
  return meeting && (meeting->IsMeetingKindOne() || meeting->IsInBreakoutRoom());
}

// Goes from the general to the particular and returns as soon as nothing more is known. Location
// 20 without a chat origin, for example, gives origin "Fax", section "Microsoft OneDrive", action
// "selectFile" and a query with the extensions.
Json::Value ComposeLaunchContext(VExaRunningEnv env, const OpenPurposeInfo& open, const VexaJsConfigResult& config) {
  Json::Value context(Json::objectValue);
  context["openBy"] = OpenByWord(open.openPurpose);
  // Compares appLocation with the location of each row. Without a match, place is the end of the
  // table and must not be dereferenced, which is why isStore tests isKnown first.
  const auto* place = std::ranges::find(kLaunchPlaces, open.appLocation, &LaunchPlace::location);
  const bool isKnown = place != std::end(kLaunchPlaces);
  // The stores are told whatever the origin; the other sections belong to their origin.
  const bool isStore = isKnown && place->location >= kFirstStoreLocation && place->location <= kLastStoreLocation;
  // Has to come before the chat branch, which returns early: location 6 with launch origin "Team
  // Chat" still gets the section "Google Drive".
  if (isStore) context["section"] = place->section;
  // A chat named by the configuration outweighs the table. Location 15 with "Team Chat" gets the
  // unfurling URL as its query and no section, not the routing URL and "Tab" of its row.
  if (config.launchOrigin == "Team Chat" || config.launchOrigin == "Meeting Chat") {
    context["origin"] = ToJson(config.launchOrigin);
    context["query"] = ToJson(config.unfurlingUrl);
    context["action"] = "open";
    return context;
  }
  if (!isKnown) return context;
  context["origin"] = place->origin;
  if (place->section) context["section"] = place->section;
  if (place->action) context["action"] = place->action;
  // The string_view makes this a comparison of characters; two plain pointers would be compared by
  // address. In other environments the key is absent, not false.
  if (place->origin == std::string_view("Screen Share") && env == kMeetingEnv)
    context["collaborationSupported"] = IsCollaborationSupported();
  if (place->location == kChatTabLocation) context["query"] = ToJson(config.routingUrl);
  if (place->location == kNewChatTabLocation) context["query"] = "";
  // True for the rows 19 to 22, and for any row added with a higher number. The filter is JSON
  // text inside a string, so the page has to parse it separately.
  if (place->location >= kFirstFaxStoreLocation)
    context["query"] = ToJson(ComposeFileFilter(place->location, open.fileFilter));
  return context;
}

// Asks the environment's sink first, but only for an old-layers CEF webview, and turns to the
// webview service when that gives no text.
Text GetUserAgent(const Text& webviewId, VExaRunningEnv env) {
  auto& facade = VexaInterfaceImplV2::GetInstance();
  Text userAgent;
  if (HostPtr<IVexaServiceUISink> sink = facade.GetRenderingContextHandler(env);
      sink && facade.IsOldLayersCefWebview(webviewId)) {
    userAgent = sink.Call(&IVexaServiceUISink::GetWebviewUserAgent, webviewId);
    Log(kLogInfo, "GetOriginalUserAgent") << " webviewId:" << webviewId << "userAgent:" << userAgent;
  }
  if (!userAgent.IsEmpty()) return userAgent;
  return HostPtr(Kor::GetTolvaWebViewServiceEx()).Call(&ITolvaWebViewServiceEx::GetUserAgent, webviewId);
}

}  // namespace

// The place where the webview was opened decides first, then the environment. Only kMeetingEnv
// goes on to the tests below the switch, where the first match wins: a webinar hides collaborate
// mode, and both hide the waiting room.
Text QuolAppDataCache::GetRunningContextName(VExaRunningEnv env, const Text& appId, const Text& webviewId) {
  auto& facade = VexaInterfaceImplV2::GetInstance();
  OpenPurposeInfo open;
  // Location 18 gives "inFax" whatever env is, even in a meeting.
  if (!webviewId.IsEmpty() && facade.GetAppOpenPurpose(webviewId, open)) {
    if (open.appLocation == kFaxLocation) return "inFax";
    if (open.appLocation == kKweLocation) return "inKWE";
  }
  switch (env) {
    case kPhoneEnv:
    case kSmsDirectEnv:
    case kSmsChannelEnv:
      return "inPhone";
    case kChatEnv:
    case kChannelEnv:
      return "inChat";
    case kMeetingChatEnv:
    case kMeetingDirectChatEnv:
      return "inMeetingChat";
    case kRoomSystemEnv:
      return "inDigitalSignage";
    case kContactCenterEnv:
      return "inContactCenter";
    case kFaxEnv:
      return "inFax";
    case kPlainMeetingEnv:
      return "inMeeting";
    case kMeetingEnv:
      break;
    default:
      return "inMainClient";
  }
  const RenderedAppRecord rendered = GetRenderingContext(appId);
  // The record is kept by app, but only the webview that does the rendering is in camera or
  // immersive mode; another webview of the same app goes on to the tests below. An empty id is
  // refused, as it would equal an empty renderingWebviewId.
  if (rendered.mode != RenderingMode::None && !webviewId.IsEmpty() && rendered.renderingWebviewId == webviewId)
    return rendered.mode == RenderingMode::Camera ? "inCamera" : "inImmersive";
  IConfAppDelegate* meeting = Meeting();
  if (meeting && meeting->IsWebinar()) return "inWebinar";
  if (GetServiceHelperByEnv(kMeetingEnv) && facade.IsAppOfPurpose24(webviewId)) return "inCollaborateSidecar";
  if (GetServiceUISink(kMeetingEnv).Call(&IVexaServiceUISink::IsAppInCollaborateMode, appId, webviewId))
    return "inCollaborate";
  return meeting && meeting->IsInWaitingRoom() ? "inWaitingRoom" : "inMeeting";
}

// Adds to the caller's object. Keys set directly are present even when their text is empty, those
// set through addText only with a value. The launch context must stay last, because the function
// returns early where there is none.
void QuolAppDataCache::GetJsConfigResponseCommonPart(VExaRunningEnv env, const Text& appId, const Text& webviewId,
                                                     const VexaJsConfigResult& config, Json::Value& response) {
  auto& facade = VexaInterfaceImplV2::GetInstance();
  VexaInterfaceImpl* core = Core();
  const auto addText = [&](const char* key, const Text& text) {
    if (!text.IsEmpty()) response[key] = ToJson(text);
  };

  response["runningContext"] = ToJson(GetRunningContextName(env, appId, webviewId));
  if (VexaLabAppInfo app; FindLabApp(appId, app, env)) {
    response["ability"] = 1;
    Log(kLogInfo, "GetJsConfigResponseCommonPart") << "appId:" << appId << ", ability:" << 1;
  }
  response["auth"]["status"] = ToJson(config.status);
  response["auth"]["upgradable"] = config.upgradable;
  // A copy, so it does not depend on how long the open data lives.
  const VexaLaunchAction launch = GetOpenData(appId, env, webviewId)->launch;
  addText("action", launch.action);
  addText("invitationId", launch.invitationId);
  // Starts as an array, so an app with nothing unsupported gets [] and not null.
  Json::Value& unsupported = response["unsupportedApis"] = Json::Value(Json::arrayValue);
  for (const auto& [name, entry] : core->GetRunningAppInfo(appId, webviewId, env).apiList)
    if (entry.kind == VexaJsApiEntry::kNotSupported) unsupported.append(ToJson(name));
  response["clientVersion"] = ToJson(GetClientVersion());
  addText("browserVersion", GetWebviewVersionFromUISink(core->GetUISink(), webviewId, env));
  addText("themeMode", GetThemeModeFromUISink(core->GetUISink(), env));
  response["userAgent"] = ToJson(GetUserAgent(webviewId, env));
  addText("product", config.product);

  // The launcher itself gets no launch context.
  if (IsKnownLauncherApp(appId, env)) return;
  OpenPurposeInfo open;
  // If the facade has no record of the purpose, the environment's sink is asked; without a sink
  // the key is left out. The file filter is taken from the facade's record alone and cleared
  // otherwise.
  if (!facade.GetAppOpenPurpose(webviewId, open)) {
    HostPtr<IVexaServiceUISink> sink = GetServiceUISink(env);
    if (!sink) return;
    sink.Call(&IVexaServiceUISink::GetWebviewOpenPurpose, webviewId, open);
    open.fileFilter = {};
  }
  response["launchContext"] = ComposeLaunchContext(env, open, config);
}

Text QuolAppDataCache::ComposeRunRenderingContextJson(VExaRunningEnv env, const Text& appId, const Text& webviewId,
                                                      const VexaJsConfigResult& config) {
  Json::Value response(Json::objectValue);
  GetJsConfigResponseCommonPart(env, appId, webviewId, config, response);
  if (env != kMeetingEnv) return VexaUtil::JsonToString(response);

  // Both references point into response and stay valid while other keys are added. In a meeting
  // "video" is there even if it remains an empty object.
  Json::Value& media = response["media"];
  Json::Value& video = media["video"] = Json::Value(Json::objectValue);
  IConfAppDelegate* meeting = Meeting();
  uint32_t videoOn = 0, hasVideoSource = 0;
  const bool isVideoKnown = meeting && meeting->GetMyVideoStatus(videoOn, hasVideoSource);
  // videoOn stays 0 without a meeting, so the size is asked for only while the video is known to
  // be on.
  if (uint32_t width = 0, height = 0; videoOn != 0 && GetMeetingRenderSize(width, height)) {
    video["width"] = width;
    video["height"] = height;
  }
  const VexaJsApiList apis = Core()->GetRunningAppInfo(appId, webviewId, kMeetingEnv).apiList;
  // The size set above is told even to an app without APIs. What follows depends on the app's API
  // list, so it ends here without one.
  if (!meeting || apis.empty()) return VexaUtil::JsonToString(response);

  // Each state goes only to an app that has the matching getter in its list, and only if the
  // meeting could supply it.
  if (isVideoKnown && IsNameInApiList("getVideoState", apis)) video["state"] = videoOn != 0;
  if (uint32_t muted = 0, connected = 0;
      IsNameInApiList("getAudioState", apis) && meeting->GetMyAudioStatus(muted, connected))
    media["audio"]["state"] = muted == 0;
  if (IsNameInApiList("runRenderingContext", apis) && meeting->IsLayersApiV1Enabled()) {
    // The target is fixed and independent of the width and height told under "video".
    constexpr int kTargetWidth = 1280, kTargetHeight = 720;
    media["renderTarget"]["width"] = kTargetWidth;
    media["renderTarget"]["height"] = kTargetHeight;
    if (const char* cutout = CutoutWord(GetRenderingContext(appId).cutout)) media["defaultCutout"] = cutout;
  }
  return VexaUtil::JsonToString(response);
}

}  // namespace quol_apps
