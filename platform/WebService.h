// The client's web-service module: marketplace requests, downloads, generated images, the access key, and small utilities.
// Found in the message-queue service as module "com.Kelbrix.module.WebService", interface "quolus.class.IKXWebServiceAPI".
//
// Replies and download results never come inside the call that caused them; they may come on any thread.
#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <memory>

#include "platform/KorString.h"
#include "platform/Time.h"

inline constexpr const char* kWebServiceModule = "com.Kelbrix.module.WebService";
inline constexpr const char* kWebServiceInterface = "quolus.class.IKXWebServiceAPI";

// A secret. Its characters are overwritten before the memory goes back.
class SensitiveString {
 public:
  SensitiveString() = default;
  explicit SensitiveString(const Text& secret) : mText(secret.Str()) {}
  SensitiveString(const SensitiveString&) = default;
  SensitiveString& operator=(const SensitiveString& other) {
    if (this != &other) Clear(), mText = other.mText;
    return *this;
  }
  ~SensitiveString() { Clear(); }

  const char* c_str() const { return mText.c_str(); }
  bool IsEmpty() const { return mText.empty(); }
  Text ToText() const { return Text(mText); }
  void Clear();

 private:
  std::string mText;
};

namespace KX_webservice {

// A request is made by its sender and taken over by the service that emits it. The service fills in the reply and calls
// OnResponse once, whatever happened; whoever answers OnResponse deletes the request. The service itself deletes a request
// that was cancelled meanwhile.
class BaseRequest {
 public:
  BaseRequest() = default;
  virtual ~BaseRequest() = default;
  virtual int32_t Reserved() { return 0; }
  virtual void OnResponse() {}

  const Text& GetRequestID() const { return mRequestId; }

  Text mRequestId;  // given when the request is emitted
  int32_t mStatusCode = -1;
  uint32_t mRequestType = 0;  // selects the endpoint
  bool mCancelled = false;
  int32_t mIsMeetingEnv = 0;

 protected:
  BaseRequest(const BaseRequest&) = default;
};

class MarketplaceBaseRequest : public BaseRequest {
 public:
  const Text& GetTrackingId() const { return mTrackingId; }
  int32_t GetHttpRetCode() const { return mHttpRetCode; }

  Text mTrackingId;
  int32_t mHttpRetCode = -1;
  int32_t mClientErrorCode = 0;
};

class VexaMarketplaceBaseRequest : public MarketplaceBaseRequest {
 public:
  explicit VexaMarketplaceBaseRequest(uint32_t requestType) { mRequestType = requestType; }
  virtual bool IsSuccessHttpStatus(int32_t status) const { return status == 200 || status == 308; }

  // What the sender fills.
  Text mVexaGuid;
  Text mToken;
  Text mAppId;
  Text mFromAppId;
  int32_t mTokenKinds = 0;
  int32_t mTokenState = 0;
  Text mWebviewVersion;
  Text mFeatureOption;
  Text mProductName;
  Text mOsName;
  Text mDeviceType;
  Text mRefText;
  Text mRefText2;

  // What the service fills.
  int32_t mSuccess = 0;
  Text mResponseBody;
  int32_t mWebErrorCode = -1;
  Text mWebErrorMsg;
  int32_t mHostNotice = 0;
  int32_t mAppStatusError = 0;
  int32_t mWebviewNotice = 0;
  int32_t mTokenRefreshDone = 1;  // 0: the token was refused

  uint32_t mRunningEnv = 0;
};

// One side of the service: 1 is the meeting's, 0 the main client's.
class ISideService {
 public:
  virtual ~ISideService() = default;
  virtual void SetDomain(const Text& domain, int32_t flag) = 0;
  virtual void Stop() = 0;
  virtual int32_t Emit(BaseRequest* request) = 0;  // non-zero: taken over
  virtual void RefreshAccessKey() = 0;
  virtual void OnLauncherTokenAnswered(uint32_t runningEnv) = 0;
};

struct FileDownloadRecord {
  Text source;
  Text localPath;
};

struct FileDownloadResult {
  Text requestId;
  int32_t result = 0;  // 0 is success
  int32_t reserved = 0;
  Text localPath;
};

class IQuolFileServiceSink {
 public:
  virtual ~IQuolFileServiceSink() = default;
  virtual void OnDownloadFinished(const FileDownloadResult& result) = 0;
};

// The target appears whole or not at all: a download is written beside it and renamed.
class IQuolFileService {
 public:
  virtual ~IQuolFileService() = default;
  virtual void RegisterSink(IQuolFileServiceSink* sink) = 0;
  virtual void UnregisterSink(IQuolFileServiceSink* sink) = 0;
  virtual bool Start(const FileDownloadRecord& download, Text& requestId) = 0;
};

class IKXWebServiceSink {
 public:
  virtual ~IKXWebServiceSink() = default;
  virtual void OnDownloadResult(const Text& requestId, const Text& localPath, int32_t result) = 0;  // 0 is success
};

struct DownloadOptions {
  int32_t a = 1;
  int32_t b = 0;
  void* c = nullptr;
  int32_t d = 0;
  int32_t e = 0;
  int32_t f = 0;
  int32_t g = -1;
};

class IDigestUtil {
 public:
  virtual ~IDigestUtil() = default;
  virtual bool ComputeHash(const void* bytes, uint32_t length, uint8_t digest[32]) = 0;  // SHA-256
  virtual bool Sha256OfFile(const Text& path, Text& digest) = 0;                         // lower-case hex
};

}  // namespace KX_webservice

namespace qWebService_Biz {

// A request for pictures made from a text. The service keeps it until it has called `callback`.
struct qGenerateVBImageRequestHandler {
  Text requestId;  // given when the request is emitted
  int32_t answered = 0;
  int32_t webErrorCode = 0;
  Text clientName;
  Text serviceText;
  Text query;
  Text orientation;
  Text size;
  Text color;
  Text locale;
  struct Result {
    uint8_t kind = 0;  // the id counts when this is 1
    uint8_t present = 0;
    Text id;
  } result;
  Text webErrorMsg;
  int32_t isMeeting = 0;
  Text appId;
  Text jsCallId;
  std::function<void(const qGenerateVBImageRequestHandler&)> callback;
};

class IImageService {
 public:
  virtual ~IImageService() = default;
  virtual int32_t Emit(const std::shared_ptr<qGenerateVBImageRequestHandler>& request) = 0;  // non-zero: taken over
};

}  // namespace qWebService_Biz

class IKXWebServiceAPI {
 public:
  virtual ~IKXWebServiceAPI() = default;
  virtual Text GetLanguage() = 0;
  virtual Text GetClientCap() = 0;
  virtual Text GetClientId() = 0;
  virtual Text GetDeviceId() = 0;
  virtual Text GetClientProp() = 0;
  virtual void SetClientName(const Text& name, int32_t flag) = 0;

  virtual KX_webservice::ISideService* GetSideService(int32_t isMeeting) = 0;
  virtual SensitiveString GetWux(Kor::Time& expiry) = 0;
  virtual int32_t GetWuxState(int32_t kind) = 0;  // 1: the access key is valid

  virtual void RegisterSink(KX_webservice::IKXWebServiceSink* sink) = 0;
  virtual void UnregisterSink(KX_webservice::IKXWebServiceSink* sink) = 0;
  virtual KX_webservice::IQuolFileService* GetFileService() = 0;
  // Non-zero: started; the result comes to the registered sinks.
  virtual int32_t DownloadFile(const Text& url, const Text& localPath, const KX_webservice::DownloadOptions& options,
                               Text& requestId) = 0;

  virtual Text GetServiceText(int32_t isMeeting, int32_t, int32_t kind) = 0;
  virtual qWebService_Biz::IImageService* GetImageService(int32_t isMeeting) = 0;

  virtual KX_webservice::IDigestUtil* GetDigestUtil() = 0;
  // Non-zero with a buffer: success. The buffer goes back through FreeBuffer in every case.
  virtual int32_t Base64Encode(const void* bytes, uint32_t length, void*& buffer, uint32_t& bufferLength) = 0;
  virtual int32_t Base64Decode(const void* text, uint32_t length, void*& buffer, uint32_t& bufferLength) = 0;
  virtual int32_t Base64DecodeBytes(const void* text, uint32_t length, void*& buffer, uint32_t& bufferLength) = 0;
  virtual void FreeBuffer(void* buffer) = 0;

  virtual bool IsValidJoinMeetingLink(const Text& url) = 0;
  virtual uint64_t IsRegexMatch(const Text& text, const Text& pattern) = 0;  // non-zero: the pattern occurs in the text
};
