// The adapter to the client's web-service module, which is looked up afresh for every operation.
#pragma once

#include "vExa/core/HostRequests.h"
#include "vExa/webservice/IWebServiceDelegate.h"

namespace quol_apps {

class VexaWebServiceDelegate : public IWebServiceDelegate {
 public:
  VexaWebServiceDelegate();
  ~VexaWebServiceDelegate() override;
  // Registers for the results of downloads; once, and again later if the web service is not there yet.
  void Init();

  Text GetLanguage() override;
  Text GetClientCap() override;
  Text GetClientProp() override;
  Text GetClientId() override;
  Text GetDeviceId() override;
  HostPtr<KX_webservice::ISideService> GetSideService(int32_t meetingSide) override;
  SensitiveString GetWuxWithExpiry(Kor::Time& expiry) override;
  int32_t GetWuxState(int32_t kind) override;
  bool DownloadFile(const Text& url, const Text& localPath, const Text& requestId) override;
  bool DownloadFileWithParams(const Text& url, const Text& localPath, const Text& downloadId,
                              const KX_webservice::DownloadOptions& options) override;
  void OnDownloadResult(const Text& downloadId, const Text& localPath, int32_t result) override;
  Text ComputeHash(const void* bytes, uint32_t length) override;
  Text Sha256OfFile(const Text& path) override;
  bool Base64Encode(const void* bytes, uint32_t length, Text& out) override;
  bool Base64Decode(const Text& text, Text& out) override;
  bool Base64DecodeBytes(const Text& text, Text& out) override;
  bool RequestGenerateVBImage(const Text& appId, int32_t meetingFlag, const GenerateAIImageParam& param) override;
  bool IsValidJoinMeetingLink(const Text& url) override;
  bool GetLogServiceInfo(bool meetingSide, Text& url, int32_t& toggle) override;
  Text GetUrl(const Text& url) override;
  Text GetUrl(const UrlStructure& parts) override;
  bool GetUrlStructure(const Text& url, UrlStructure& parts) override;
  bool IsRegexMatch(const Text& text, const Text& pattern) override;
  void Uninit() override;

 private:
  class ResultDoor;
  static constexpr const char* kClientName = "vexa";  // by which the web service knows the module

  // How a download ended; 0 is success.
  struct Result {
    Text localPath;
    int32_t code = -1;
  };

  static void OnFileDownloaded(const Text& requestId, const Result& result);  // of a page's call
  static HostPtr<IKXWebServiceAPI> GetWebServiceAPI();
  static HostPtr<KX_webservice::IQuolFileService> GetFileService();
  using Base64Operation = int32_t (IKXWebServiceAPI::*)(const void*, uint32_t, void*&, uint32_t&);
  static bool Convert(Base64Operation operation, const void* bytes, uint32_t length, Text& out);
  void UnregisterSink();

  // By the ids of the web service, and the generations by the page's call. A page may fetch a large file over a slow line.
  static constexpr uint64_t kFileIsLostAfterMs = 24 * 3600 * 1000;
  HostRequests<Text, Result> mFileDownloads{kFileIsLostAfterMs, {}};
  HostRequests<Text, Result> mDownloads{kFileIsLostAfterMs, {}};
  HostRequests<Text, qWebService_Biz::qGenerateVBImageRequestHandler> mGenerations{kAnswerIsLostAfterMs, {}};
  bool mIsFileSinkRegistered = false;
  bool mIsSinkRegistered = false;
};

}  // namespace quol_apps
