// What pages and the marketplace send, turned into records of ours.
#include <algorithm>
#include <initializer_list>
#include <utility>

#include "platform/MessageQueue.h"
#include "vExa/core/JsonRead.h"
#include "vExa/core/Log.h"
#include "vExa/core/ModuleLock.h"
#include "vExa/core/VexaInterfaceImpl.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/launcher/QuolAppDataCache.h"
#include "vExa/webservice/IWebServiceDelegate.h"

namespace quol_apps::VexaUtil {
namespace {

constexpr const char* kPixelsPrefix = "data:object/Uint8ClampedArray;base64,";
constexpr int32_t kLocalAppChannel = 14;  // of telemetry

// A dimension has to be a whole number of at least 1 that a 32-bit integer holds.
bool ReadDimension(const Json::Value& params, const char* key, int32_t& out) {
  const Json::Value* value = FindMember(params, key);
  if (!value || !value->isNumeric()) {
    Log(kLogFailure, "ParseJ2CImageParas") << " bad image " << key << " in json";
    return false;
  }
  const double number = value->asDouble();
  if (!(number >= 1 && number <= INT32_MAX)) {
    Log(kLogFailure, "ParseJ2CImageParas") << " bad image " << key << ": " << number;
    return false;
  }
  out = static_cast<int32_t>(number);
  return true;
}

bool ReadOptions(const Json::Value& options, VexaImageParas& image, Text& model) {
  if (Read(options, "colorModel", model)) {
    if (model == "RGBA" || model == "RGBA32" || model == "R8G8B8A8") {
      image.colorModel = VexaImageParas::kRgba;
      image.bitsPerPixel = 32;
    } else {
      Log(kLogFailure, "ParseJ2CImageParas") << " Unrecognized color model: " << model;
    }
  }
  const Json::Value* padding = FindMember(options, "padding");
  if (!padding || !padding->isNumeric()) return true;
  const double number = padding->asDouble();
  if (!(number >= 0 && number <= INT32_MAX - image.width)) {
    Log(kLogFailure, "ParseJ2CImageParas") << " Padding is negative or too large: " << number;
    return false;
  }
  if (number >= 1) image.stride = image.width + static_cast<int32_t>(number);
  return true;
}

// What a page may report, and the number that telemetry knows for it.
using Codes = std::initializer_list<std::pair<int32_t, int32_t>>;
bool ReadCode(const Json::Value& properties, const char* key, Codes codes, int32_t& out) {
  int32_t value;
  if (!Read(properties, key, value)) return true;
  const auto* code = std::find_if(codes.begin(), codes.end(), [&](const auto& code) { return code.first == value; });
  if (code == codes.end()) return false;
  out = code->second;
  return true;
}

}  // namespace

bool ParseJ2CImageParas(const Json::Value& params, VexaImageParas& image) {
  if (!params.isObject()) return false;
  if (params.isMember("imageData")) {
    IWebServiceDelegate* delegate = VexaInterfaceImpl::GetWebServiceDelegate();
    Text encoded;
    if (Read(params, "imageData", encoded) && !encoded.IsEmpty() && delegate &&
        delegate->Base64DecodeBytes(encoded, image.imageData))
      return true;
    Log(kLogFailure, "ParseJ2CImageParas") << " Could not decode original image data";
    return false;
  }

  if (!ReadDimension(params, "width", image.width) || !ReadDimension(params, "height", image.height)) return false;
  Text model = "RGBA32";
  const Json::Value* options = FindMember(params, "options");
  if (options && options->isObject() && !ReadOptions(*options, image, model)) return false;

  Text pixels;
  if (!Read(params, "bitmap", pixels)) {
    Log(kLogFailure, "ParseJ2CImageParas") << " Could not get pixels from json";
    return false;
  }
  if (pixels.Str().starts_with(kPixelsPrefix))
    pixels = Text(pixels.Str().substr(std::char_traits<char>::length(kPixelsPrefix)));
  if (!Base64Decode(pixels, image.bitmap, false)) {
    Log(kLogFailure, "ParseJ2CImageParas") << " Could not decode pixels from base64 encoded string";
    return false;
  }
  if (image.stride == 0) image.stride = image.width;

  const uint64_t needed = uint64_t(image.stride) * uint64_t(image.height);  // below 2^62
  const uint64_t bytesPerPixel = uint64_t(image.bitsPerPixel) / 8;
  const uint64_t length = image.bitmap.GetLength();
  Log(kLogInfo, "ParseJ2CImageParas") << " imageInfo:\n   width:     " << image.width
                                      << " pixels\n   height:    " << image.height
                                      << " pixels\n   stride:    " << image.stride << " pixels\n   model:     " << model
                                      << "\n   bitsPP:    " << image.bitsPerPixel << "\n   numBytes:  " << length
                                      << "\n   calcBytes:     " << needed * bytesPerPixel;
  if (bytesPerPixel == 0 || needed <= length / bytesPerPixel) return true;
  Log(kLogFailure, "ParseJ2CImageParas") << " Mismatch in sizes between the calculated number of pixels and data size: "
                                         << needed << " x " << bytesPerPixel << " != " << length;
  return false;
}

// A JSON Web Token. Only its payload is read: what it says about its expiry is for refreshing in time, not for trust.
void DecodeAppToken(const Text& token, VexaAppTokenInfo& info) {
  const std::string& whole = token.Str();
  const size_t first = whole.find('.');
  const size_t last = whole.rfind('.');
  if (first == std::string::npos || last - first < 5) {
    Log(kLogFailure, "DecodeAppToken") << "invalid appToken";
    return;
  }
  std::string payload = whole.substr(first + 1, last - first - 1);
  if (payload.size() % 4 >= 2) payload.append(4 - payload.size() % 4, '=');
  Text encoded = std::move(payload);
  ReplaceChar(encoded, '_', '/');
  ReplaceChar(encoded, '-', '+');

  Text decoded;
  Json::Value claims;
  if (!Base64Decode(encoded, decoded, false)) return;
  if (!ParseJsonData(decoded, claims, true)) {
    Log(kLogFailure, "ParseAppToken") << "fail to parse json data";
    return;
  }
  int64_t seconds;
  if (!Read(claims, "exp", seconds)) return;
  Log(kLogInfo, "ParseAppToken") << "tokenInfo.expireTimeFromServer:" << seconds;
  Log(kLogInfo, "ParseAppToken") << "Server:" << Kor::Time::Now().ToMicroseconds() / 1000;
  info.expireTimeFromServer = seconds;
  const int64_t limit = INT64_MAX / 1000;
  info.expireTime = Kor::Time::FromTimeTInMS(std::clamp(seconds, -limit, limit) * 1000);
  info.token = token;
}

bool ParseJ2CQxLogVirtualBackgroundTelemetry(const Text& params, VBTelemetryEvent& event) {
  Json::Value root;
  if (!ParseJsonData(params, root, true)) {
    Log(kLogFailure, "ParseJ2CQxLogVirtualBackgroundTelemetry") << "fail to parse json data";
    return false;
  }
  const Json::Value* properties = FindMember(root, "properties");
  int32_t productType = 0;
  if (!properties || !Read(*properties, "productType", productType) || productType != 1) return false;
  if (!ReadCode(*properties, "eventSource", {{1, 92}}, event.eventSource) ||
      !ReadCode(*properties, "featureName", {{1, 65}}, event.featureName) ||
      !ReadCode(*properties, "eventType", {{1, 1}, {2, 2}}, event.eventType) ||
      !ReadCode(*properties, "eventLocation", {{1, 211}, {2, 212}}, event.eventLocation) ||
      !ReadCode(*properties, "eventName", {{1, 435}, {2, 442}, {3, 443}, {4, 444}, {5, 445}}, event.eventName))
    return false;
  Read(*properties, "errorReason", event.errorReason);
  Read(*properties, "eventContext", event.eventContext);
  return true;
}

void TrackingLocalAppEvents(const LocalAppTrackingEvent& event) {
  Log(kLogInfo, "TrackingLocalAppEvents") << ",appIdx:" << event.appIdx << ",open_by_mp_result:" << event.openByMpResult
                                          << ",error:" << event.error << ",webviewId:" << event.webviewId;
  HostPtr<iQuoltelemetryBizAPI> telemetry;
  {
    ModuleLock::Release away;
    telemetry =
        FindHostInterface<iQuoltelemetryBizAPI>("com.quolus.module.telemetry.biz", "quolus.class.iQuoltelemetryBizAPI");
  }
  HostPtr<iQuoltelemetryChannel> channel = telemetry.Call(&iQuoltelemetryBizAPI::GetChannel, kLocalAppChannel);
  LocalAppTelemetryRecord record;
  record.seconds = Kor::Time::Now().ToMicroseconds() / 1000000;
  record.eventId = event.eventId;
  record.appIndex = event.appIdx;
  record.result = event.openByMpResult ? 4 : 3;
  record.error = event.error;
  record.hasWebviewId = !event.webviewId.IsEmpty();
  record.webviewId = event.webviewId;
  channel.Call(&iQuoltelemetryChannel::Send, record);
}

}  // namespace quol_apps::VexaUtil
