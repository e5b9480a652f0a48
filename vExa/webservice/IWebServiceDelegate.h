// The module's door to the client's web service: requests, downloads, the access key, and a few small tools. Without the
// web service every operation answers empty, 0, false or null.
#pragma once

#include <cstdint>

#include "platform/KorString.h"
#include "platform/Time.h"
#include "platform/UrlTools.h"
#include "platform/WebService.h"
#include "vExa/core/ModuleLock.h"
#include "vExa/webservice/MarketplaceRecords.h"

namespace quol_apps {

// What the client's web service is asked for with each kind of download.
inline constexpr KX_webservice::DownloadOptions kPackageDownload{.e = 1};
inline constexpr KX_webservice::DownloadOptions kIconDownload{};
inline constexpr KX_webservice::DownloadOptions kGeneratedImageDownload{.b = 1};

class IWebServiceDelegate {
 public:
  virtual ~IWebServiceDelegate() = default;

  virtual Text GetLanguage() = 0;
  virtual Text GetClientCap() = 0;
  virtual Text GetClientProp() = 0;
  virtual Text GetClientId() = 0;
  virtual Text GetDeviceId() = 0;

  // The service object of a side: 1 the meeting's, 0 the main client's.
  virtual HostPtr<KX_webservice::ISideService> GetSideService(int32_t meetingSide) = 0;

  // The access key. It is valid while GetWuxState(kWuxKind) answers kWuxIsValid.
  static constexpr int32_t kWuxKind = 1, kWuxIsValid = 1;
  virtual SensitiveString GetWuxWithExpiry(Kor::Time& expiry) = 0;
  virtual int32_t GetWuxState(int32_t kind) = 0;

  // Downloads a file for the JS call `requestId`, which the download's end answers. False: not started, answer it yourself.
  virtual bool DownloadFile(const Text& url, const Text& localPath, const Text& requestId) = 0;
  // Downloads a file under an id of the caller's choice; the end comes to OnDownloadResult with that id, never inside this
  // call. False: not started.
  virtual bool DownloadFileWithParams(const Text& url, const Text& localPath, const Text& downloadId,
                                      const KX_webservice::DownloadOptions& options) = 0;
  virtual void OnDownloadResult(const Text& downloadId, const Text& localPath, int32_t result) = 0;

  // SHA-256 of bytes, or of a file's content, as lower-case hexadecimal text; empty on failure.
  virtual Text ComputeHash(const void* bytes, uint32_t length) = 0;
  virtual Text Sha256OfFile(const Text& path) = 0;
  virtual bool Base64Encode(const void* bytes, uint32_t length, Text& out) = 0;
  virtual bool Base64Decode(const Text& text, Text& out) = 0;
  virtual bool Base64DecodeBytes(const Text& text, Text& out) = 0;  // for the image data of a page

  // Asks for generated pictures. True: the JS call param.requestId is answered later.
  virtual bool RequestGenerateVBImage(const Text& appId, int32_t meetingFlag, const GenerateAIImageParam& param) = 0;

  virtual bool IsValidJoinMeetingLink(const Text& url) = 0;
  virtual bool GetLogServiceInfo(bool meetingSide, Text& url, int32_t& toggle) = 0;

  virtual Text GetUrl(const Text& url) = 0;            // as the URL parser reports it
  virtual Text GetUrl(const UrlStructure& parts) = 0;  // put together again
  virtual bool GetUrlStructure(const Text& url, UrlStructure& parts) = 0;
  // Whether the pattern is found in the text.
  virtual bool IsRegexMatch(const Text& text, const Text& pattern) = 0;

  // Before the client ends: takes the module's name and sink back from the web service.
  virtual void Uninit() = 0;
};

}  // namespace quol_apps
