// The names of the desktop-link messages that the client's components exchange over the app bridge, with their fixed ids.
#pragma once

#include <cstdint>

#include "platform/KorString.h"

namespace quol_apps {

// Two tables tie numeric ids to the texts that cross the bridge, and two lookups translate between
// them in opposite directions. A request arrives as a name and DesktopLinkActionId turns it into
// an id for the code, while an event starts as an id and DesktopLinkEventName turns it into the
// text to send. Both scan their table from the start and share no state that changes. An id
// without a row in its table is unknown to the lookup, even when the enum has it.
struct DesktopLinkName {
  int32_t id;
  // Points to a string literal, which lives as long as the process, so the tables can be built at
  // compile time.
  const char* name;
};

// Numbering starts at 1 because DesktopLinkActionId returns 0 for an unknown name. Actions and
// events are numbered apart: 2 is kActOpenOtherApp here and kEvOnChatMessage among the events.
enum DesktopLinkAction : int32_t {
  kActUploadDumpFile = 1,
  kActOpenOtherApp = 2,
  kActSendMessageToOtherApp = 3,
  kActCloseApp = 4,
  kActBulletReady = 5,
  kActJoinSpot = 6,
  kActMousePenetrate = 7,
  kActJumpMessage = 8,
  kActOpenFileSelector = 9,
  kActRemoveSelectedFiles = 10,
  kActSendMessageToSearchAppSelf = 11,
  kActJoinHuddleByChannel = 12,
  kActGetPomelAppsListInfo = 13,
  kActViewApp = 14,
  kActGetAppInfo = 15,
  kActDownloadAppIcon = 16,
  kActSetHuddleActiveAlertGroup = 17,
  kActGetChannelsHuddleInfo = 18,
};

// Requests to the module.
inline constexpr DesktopLinkName kDesktopLinkActions[] = {
    {kActUploadDumpFile, "UploadDumpFile"},
    {kActOpenOtherApp, "DLAct_OpenOtherApp"},
    {kActSendMessageToOtherApp, "DLAct_SendMessageToOtherApp"},
    {kActCloseApp, "DLAct_CloseApp"},
    {kActBulletReady, "DLAct_BulletReady"},
    {kActJoinSpot, "DLAct_JoinSpot"},
    {kActMousePenetrate, "DLAct_MousePenetrate"},
    {kActJumpMessage, "DLAct_JumpMessage"},
    {kActOpenFileSelector, "DLAct_OpenFileSelector"},
    {kActRemoveSelectedFiles, "DLAct_RemoveSelectedFiles"},
    {kActSendMessageToSearchAppSelf, "DLAct_SendMessageToSearchAppSelf"},
    {kActJoinHuddleByChannel, "DLAct_JoinHuddleByChannel"},
    {kActGetPomelAppsListInfo, "DLAct_GetPomelAppsListInfo"},
    {kActViewApp, "DLAct_ViewApp"},
    {kActGetAppInfo, "DLAct_GetAppInfo"},
    {kActDownloadAppIcon, "DLAct_DownloadAppIcon"},
    {kActSetHuddleActiveAlertGroup, "DLAct_SetHuddleActiveAlertGroup"},
    {kActGetChannelsHuddleInfo, "DLAct_GetChannelsHuddleInfo"},
};

// 13 has no event, so DesktopLinkEventName(13) gives an empty text.
enum DesktopLinkEvent : int32_t {
  kEvOnDumpFileUploaded = 1,
  kEvOnChatMessage = 2,
  kEvReceiveMessageFromOtherApp = 3,
  kEvCloseApp = 4,
  kEvOnFileSelected = 5,
  kEvOnSendMessageToSearchAppSelf = 6,
  kEvOnRedPackage = 7,
  kEvOnGetPomelAppsListInfo = 8,
  kEvOnGetAppInfo = 9,
  kEvOnDownloadAppIcon = 10,
  kEvSetHuddleActiveAlertGroup = 11,
  kEvGetChannelsHuddleInfo = 12,
  kEvDeeplink = 14,
  kEvSelectFilePicker = 15,
  kEvUpdateVideoTile = 16,
};

// What the module tells the others. The peers know the misspelt name of event 3.
inline constexpr DesktopLinkName kDesktopLinkEvents[] = {
    {kEvOnDumpFileUploaded, "OnDumpFileUploaded"},
    {kEvOnChatMessage, "OnChatMessage"},
    {kEvReceiveMessageFromOtherApp, "DLEv_RecieveMessageFromOtherApp"},
    {kEvCloseApp, "DLEv_CloseApp"},
    {kEvOnFileSelected, "DLEv_OnFileSelected"},
    {kEvOnSendMessageToSearchAppSelf, "DLEv_OnSendMessageToSearchAppSelf"},
    {kEvOnRedPackage, "DLEv_OnRedPackage"},
    {kEvOnGetPomelAppsListInfo, "DLEv_OnGetPomelAppsListInfo"},
    {kEvOnGetAppInfo, "DLEv_OnGetAppInfo"},
    {kEvOnDownloadAppIcon, "DLEv_OnDownloadAppIcon"},
    {kEvSetHuddleActiveAlertGroup, "DLEv_SetHuddleActiveAlertGroup"},
    {kEvGetChannelsHuddleInfo, "DLEv_GetChannelsHuddleInfo"},
    {kEvDeeplink, "DLEv_Deeplink"},
    {kEvSelectFilePicker, "DLEv_SelectFilePicker"},
    {kEvUpdateVideoTile, "DLEv_UpdateVideoTile"},
};

// 0 for a name that is no action.
inline int32_t DesktopLinkActionId(const Text& name) {
  // The whole name has to match, prefix included: "DLAct_CloseApp" gives 4, "DLEv_CloseApp" gives
  // 0. The dump upload is listed without a prefix, so "DLAct_UploadDumpFile" gives 0 too.
  for (const DesktopLinkName& action : kDesktopLinkActions)
    if (name == action.name) return action.id;
  return 0;
}

// Empty for an id that is no event.
inline Text DesktopLinkEventName(int32_t id) {
  // Compares ids instead of using the id as an index, because the gap shifts the rows: id 14
  // stands at index 12.
  for (const DesktopLinkName& event : kDesktopLinkEvents)
    if (id == event.id) return event.name;
  return Text();
}

}  // namespace quol_apps
