// Reads the marketplace's replies. A member of the wrong type counts as absent.
#pragma once

#include <json/json.h>

#include <cstdint>
#include <vector>

#include "platform/KorString.h"
#include "vExa/core/JsApiControl.h"
#include "vExa/core/JsonRead.h"
#include "vExa/webservice/VexaContext.h"
#include "vExa/webservice/VexaHead.h"
#include "vExa/webservice/VexaJsConfig.h"

namespace quol_apps {

struct VexaAppFeatureInfo;
struct VexaAppTokenInfo;

// False for a text that is no JSON object, with a line in the log under the parser's name.
bool ParseReply(const char* parser, const Text& body, Json::Value& root);

template <class T>
bool ReadFlag(const Json::Value& object, const char* key, T& out) {
  bool flag;
  if (!Read(object, key, flag)) return false;
  out = flag;
  return true;
}
// Calls `take` with each object of an array. False when the member is no array.
template <class Take>
bool ForEachObject(const Json::Value& object, const char* key, Take&& take) {
  const Json::Value* list = FindMember(object, key);
  if (!list || !list->isArray()) return false;
  for (const Json::Value& element : *list)
    if (element.isObject()) take(element);
  return true;
}

// What all lists of apps have in common. False for an entry without an id.
bool ReadAppItem(const Json::Value& entry, const char* nameKey, VexaHead& head);

// What comes with an app context and is kept for later.
struct AppContextExtras {
  Text shareLink;
  Text cid;
  bool hasFeatures = false;
  VexaJsConfigResult jsConfig;
};

namespace VexaApiParser {

bool ParseVerifyJsSdkConfigResult(const Text& body, VexaJsConfigResult& out);
// The "cache_control" and the "ratelimit" of a verdict.
void ParseRatelimit(const Json::Value& root, JsApiControl& out);

// False when the reply gives no context that can be opened. The context's request fields are filled in before,
// and what it says nothing of stays as it is.
bool ParseAppContext(const Text& body, VexaAppListItem& item, VexaContext& context, VexaAppTokenInfo& token,
                     VexaAppFeatureInfo& features, AppContextExtras& extras);
int32_t LaunchModeFromString(const Text& word);
const char* LaunchModeWord(int32_t mode);  // empty for an unknown one

// A reply without "items" is an empty list. Only one with them (`isList`) says that an app is not installed.
bool ParseGetInstallAppsListInfo(const Text& body, Text& nextPageToken, std::vector<VexaAppListItem>& items,
                                 bool* isList = nullptr);

}  // namespace VexaApiParser
}  // namespace quol_apps
