// The scripts that are put into apps' pages. What varies stands between two "@".
#pragma once

namespace quol_apps {

extern const char* const kPauseMediaScript;

// Lets a page open web sockets to the hosts of its list only. @SKIP@: true lets it open any but the service's own, @DOMAIN@.
// @LIST@: the allowed hosts, as an array of texts.
extern const char* const kWebSocketAllowListScript;

// Defines checkHasSound(), which tells whether the page or a frame in it has a video or audio element.
extern const char* const kCheckHasSoundScript;

extern const char* const kUnregisterServiceWorkersScript;

}  // namespace quol_apps
