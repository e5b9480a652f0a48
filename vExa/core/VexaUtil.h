// Helpers without a state of their own: files, texts, JSON, URLs, images, tokens.
#pragma once

#include <json/json.h>

#include <algorithm>
#include <functional>
#include <memory>
#include <vector>

#include "platform/KorString.h"
#include "platform/Telemetry.h"
#include "platform/Time.h"
#include "platform/UrlTools.h"
#include "vExa/services/ServiceRecords.h"

namespace quol_apps {

struct VexaAppTokenInfo;

// An app was opened from its local package.
struct LocalAppTrackingEvent {
  int32_t eventId = 0;
  int32_t appIdx = 0;
  int32_t openByMpResult = 0;
  int64_t error = -1;  // -1 for none
  Text webviewId;
};

// Deletes a file, if it is one that the client may delete.
void RemoveFile(const Text& path);

namespace VexaUtil {

// Raw files. 0 and -1 are no open file.
void OpenFile(int& file, const Text& path);
size_t WriteFile(int file, const void* bytes, size_t length);
uint64_t GetFileSize(int file);
void CloseFile(int& file);

bool Base64Encode(const char* bytes, uint32_t length, Text& encoded);
// `cut` ends the result at its first zero byte.
bool Base64Decode(const Text& encoded, Text& bytes, bool cut);
// A reply or an event may have 20 MiB: so much of it may be files, which leaves some room for the rest.
inline constexpr size_t kMostEncodedBytes = 20 * 1024 * 1024 - 64 * 1024;
bool Base64EncodeByFile(const Text& path, Text& encoded);  // false for a file that is too large for that
Text CalcSha256(const Text& path);

Text GetAppIconFolder();
Text GetAppResourceZipPath(const Text& name);
Text GetTempBmpPath(const Text& name);

// The service's own domain; the client's setting "com.quol.client.vexa.service.domain" replaces it.
Text GetServiceDomain();
bool GetHttpsHostAndPort(const Text& url, Text& hostAndPort);
// Both have one, and it is the same.
bool SameHttpsHost(const Text& url, const Text& other);
// Scheme, host and port, whatever the scheme; empty for what is no URL.
Text OriginOf(const Text& url);
bool SameOrigin(const Text& url, const Text& other);  // both have one, and it is the same
// Which of the words the text is, whatever its case: the place in the list, or the list's length for none. `wordOf` finds
// the word in an entry.
template <class Words, class WordOf = std::identity>
size_t IndexOfWord(const Text& text, const Words& words, WordOf wordOf = {}) {
  const auto is = [&](const auto& entry) { return text.CompareNoCase(std::invoke(wordOf, entry)) == 0; };
  return std::ranges::find_if(words, is) - std::ranges::begin(words);
}

// "*.a.com" stands for every sub-domain of a.com.
bool IsUrlHostInDomainList(const std::vector<Text>& domains, const Text& url);
bool GetUrlStructure(const Text& url, UrlStructure& parts);
// Not empty, and only what an entry of a domain list may hold: nothing that could end the quotes in a script.
bool IsHostPattern(const Text& text);
// Percent-encoded, so that it stays one segment of a path or one value of a query.
Text EscapeUrlPart(const Text& text);
// The template with the escaped id for each placeholder. Empty for "." and "..", which no escaping keeps in their segment.
Text FillUrlTemplate(Text urlTemplate, const char* placeholder, const Text& id);
bool IsHttpOrHttps(const Text& url);

// Reading or writing this much JSON takes so long that others are to go on meanwhile, where nothing forbids it.
inline constexpr size_t kLongText = 64 * 1024;
// A value of two bytes takes a hundred once it is read. What is large by right, a picture or a document, is a long text.
inline constexpr size_t kMostJsonValues = 1'000'000;
// False when the text is no JSON, has more values than that, or is no object where one is required. Never throws, whatever a
// page sends.
bool ParseJsonData(const Text& text, Json::Value& value, bool objectRequired, size_t mostValues = kMostJsonValues);
// What was read may take long to delete as well: others go on meanwhile, if the text was long.
std::shared_ptr<const Json::Value> KeepJson(Json::Value&& value, bool isLong);
// Indented, unless the indentation would be out of all proportion to what is written.
Text JsonToString(const Json::Value& value);

Text FormatDateTime(Kor::Time time);
std::vector<Text> SplitString(const Text& text, const Text& separator);
std::vector<Text> SplitDomains(const Text& joined);  // a list with commas, as the client writes it
bool EndsWith(const Text& text, const Text& suffix);
void ReplaceChar(Text& text, char from, char to);

// The reply to a page's call; empty when `result` is no JSON.
Text ComposeJsApiRespJson(const Text& jsCallId, int32_t code, const Text& result, const Text& extraErrMsg,
                          const Text& apiName);

bool ParseJ2CImageParas(const Json::Value& params, VexaImageParas& image);
bool SaveAsBmpFile(const Text& path, const VexaImageParas& image);
// Fills the token only when its expiry could be read.
void DecodeAppToken(const Text& token, VexaAppTokenInfo& info);
bool ParseJ2CQxLogVirtualBackgroundTelemetry(const Text& params, VBTelemetryEvent& event);
void TrackingLocalAppEvents(const LocalAppTrackingEvent& event);

}  // namespace VexaUtil
}  // namespace quol_apps
