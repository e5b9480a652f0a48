/*
 * Stands between this module and the host's web service: it looks the service up anew for each
 * call and passes questions about the client, URLs, hashes and Base64 on to it. Downloads are the
 * part with state. A start records a callback under the id that the host gives, and the host later
 * reports the end to ResultDoor, which finds the present delegate through g_delegate and lets the
 * record with that id finish. The sinks must therefore be registered before a download starts, and
 * g_delegate has to be cleared before the delegate goes.
 */
#include "vExa/webservice/VexaWebServiceDelegate.h"

#include <json/json.h>

#include <cstdio>

#include "platform/MessageQueue.h"
#include "platform/Telemetry.h"
#include "vExa/core/JsonRead.h"
#include "vExa/core/Log.h"
#include "vExa/core/ModuleParts.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/jssdk/ApiCall.h"
#include "vExa/jssdk/JsError.h"

namespace quol_apps {
namespace {

VexaWebServiceDelegate* g_delegate = nullptr;  // under the module lock

// On failure `parts` stays as it was. A missing parser is logged, a URL that the parser refuses is
// not.
bool SplitUrl(const char* method, const Text& url, UrlStructure& parts) {
  UrlUtils* utils = GetQuolUrlUtils();
  std::unique_ptr<UrlParser> parser = utils ? utils->CreateUrlParser() : nullptr;
  if (!parser) {
    Log(kLogFailure, method) << "CreateUrlParser fail";
    return false;
  }
  if (!parser->SetUrl(url)) return false;
  parts = parser->Parts();
  return true;
}

}  // namespace

// What the web service calls when a download has ended. It stays when the delegate goes.
class VexaWebServiceDelegate::ResultDoor : public KX_webservice::IKXWebServiceSink,
                                           public KX_webservice::IQuolFileServiceSink {
 public:
  static ResultDoor* Get() {
    static ResultDoor* door = new ResultDoor;
    return door;
  }

  // `hostId` is the id under which mDownloads stored the callback at the start. An end that comes
  // after the delegate has gone finds g_delegate null and is dropped.
  void OnDownloadResult(const Text& hostId, const Text& localPath, int32_t result) override {
    ModuleLock::Hold hold;
    if (g_delegate) g_delegate->mDownloads.Finish(hostId, {localPath, result});
  }
  void OnDownloadFinished(const KX_webservice::FileDownloadResult& download) override {
    ModuleLock::Hold hold;
    if (g_delegate) g_delegate->mFileDownloads.Finish(download.requestId, {download.localPath, download.result});
  }
};

VexaWebServiceDelegate::VexaWebServiceDelegate() { g_delegate = this; }

VexaWebServiceDelegate::~VexaWebServiceDelegate() {
  // Cleared first, because GetWebServiceAPI lets go of the module lock: a download that ends
  // meanwhile must not reach a delegate that is half torn down. If a newer delegate has taken the
  // place already, it keeps it.
  if (g_delegate == this) g_delegate = nullptr;
  if (mIsFileSinkRegistered) GetFileService().Call(&KX_webservice::IQuolFileService::UnregisterSink, ResultDoor::Get());
  UnregisterSink();
}

void VexaWebServiceDelegate::Init() {
  if (mIsSinkRegistered) return;
  HostPtr<IKXWebServiceAPI> api = GetWebServiceAPI();
  // The flag is read again, since the lock was open during GetWebServiceAPI and another Init may
  // have registered by now. Without an api the flag stays false, so a later Init can try again.
  if (!api || mIsSinkRegistered) return;
  mIsSinkRegistered = true;
  api.Call(&IKXWebServiceAPI::RegisterSink, ResultDoor::Get());
}

void VexaWebServiceDelegate::UnregisterSink() {
  // The flag is taken back in the same step, so when the destructor comes after Uninit the sink is
  // not unregistered twice.
  if (std::exchange(mIsSinkRegistered, false)) GetWebServiceAPI().Call(&IKXWebServiceAPI::UnregisterSink, ResultDoor::Get());
}

void VexaWebServiceDelegate::Uninit() {
  GetWebServiceAPI().Call(&IKXWebServiceAPI::SetClientName, kClientName, 0);
  UnregisterSink();
}

HostPtr<IKXWebServiceAPI> VexaWebServiceDelegate::GetWebServiceAPI() {
  // The lock stays open until this function returns. Whatever a caller has read under it before
  // must be checked again afterwards, as Init does.
  ModuleLock::Release away;
  KorMQService* service = KorMQ_GetService();
  if (!service) return nullptr;
  Kor::IKorMessageQueueClient* client = service->GetModule(kWebServiceModule);
  void* api = client ? client->QueryInterface(kWebServiceInterface) : nullptr;
  if (!api && logging::IsClientLogEnabled())
    Log(kLogFailure, "GetWebServiceAPI") << (client ? ", failed to get webservice API."
                                                    : ", failed to query webservice module.");
  // QueryInterface gives a bare void*, so the cast holds only as long as kWebServiceInterface
  // stands for this very type.
  return static_cast<IKXWebServiceAPI*>(api);
}

HostPtr<KX_webservice::IQuolFileService> VexaWebServiceDelegate::GetFileService() {
  return GetWebServiceAPI().Call(&IKXWebServiceAPI::GetFileService);
}

// Nothing is kept here: this getter and the four below ask the host each time.
Text VexaWebServiceDelegate::GetLanguage() { return GetWebServiceAPI().Call(&IKXWebServiceAPI::GetLanguage); }
Text VexaWebServiceDelegate::GetClientCap() { return GetWebServiceAPI().Call(&IKXWebServiceAPI::GetClientCap); }
Text VexaWebServiceDelegate::GetClientProp() { return GetWebServiceAPI().Call(&IKXWebServiceAPI::GetClientProp); }
Text VexaWebServiceDelegate::GetClientId() { return GetWebServiceAPI().Call(&IKXWebServiceAPI::GetClientId); }
Text VexaWebServiceDelegate::GetDeviceId() { return GetWebServiceAPI().Call(&IKXWebServiceAPI::GetDeviceId); }

HostPtr<KX_webservice::ISideService> VexaWebServiceDelegate::GetSideService(int32_t meetingSide) {
  return GetWebServiceAPI().Call(&IKXWebServiceAPI::GetSideService, meetingSide);
}

SensitiveString VexaWebServiceDelegate::GetWuxWithExpiry(Kor::Time& expiry) {
  return GetWebServiceAPI().Call(&IKXWebServiceAPI::GetWux, expiry);
}

int32_t VexaWebServiceDelegate::GetWuxState(int32_t kind) {
  return GetWebServiceAPI().Call(&IKXWebServiceAPI::GetWuxState, kind);
}

bool VexaWebServiceDelegate::DownloadFile(const Text& url, const Text& localPath, const Text& requestId) {
  HostPtr<KX_webservice::IQuolFileService> files = GetFileService();
  if (!files) return false;
  // Done before the start, so that the end of a very short download is heard too. The destructor
  // goes by the same flag.
  if (!std::exchange(mIsFileSinkRegistered, true))
    files.Call(&KX_webservice::IQuolFileService::RegisterSink, ResultDoor::Get());

  const KX_webservice::FileDownloadRecord download{url, localPath};
  // The first lambda refers to locals and may run only during Start. The second outlives this
  // call, so it holds a copy of the request id and no pointer to the delegate.
  return mFileDownloads.Start(
      [&](Text& hostId) { return files.Call(&KX_webservice::IQuolFileService::Start, download, hostId); },
      [requestId](const Result& result) { OnFileDownloaded(requestId, result); });
}

void VexaWebServiceDelegate::OnFileDownloaded(const Text& requestId, const Result& result) {
  // Any code but 0 is a failure, and the page then gets no path. With 0 and the path "/tmp/a.pdf"
  // it gets an object whose "savedPath" is "/tmp/a.pdf".
  if (result.code != 0) return DeliverJsSdkCallResult(requestId, JsError::Failed);
  Json::Value saved;
  saved["savedPath"] = ToJson(result.localPath);
  DeliverJsSdkCallResult(requestId, JsError::Ok, VexaUtil::JsonToString(saved));
}

bool VexaWebServiceDelegate::DownloadFileWithParams(const Text& url, const Text& localPath, const Text& downloadId,
                                                    const KX_webservice::DownloadOptions& options) {
  Init();
  struct Wait {
    bool isStarting = true;  // no end is told inside this call
    TimeOut timeOut;
  };
  // Shared with the callback below, so that flag and timer last beyond this call. The timer's own
  // lambda takes just the id: if it held `wait` too, the two would keep each other alive.
  const auto wait = std::make_shared<Wait>();
  // Nobody waits longer than this. If it ends after all, that is told as well: by the id, its file is known and goes.
  wait->timeOut = TimeOut(kAnswerIsLostAfterMs, [downloadId] {
    if (g_delegate) g_delegate->OnDownloadResult(downloadId, {}, Result().code);
  });
  const bool started = mDownloads.Start(
      [&](Text& hostId) {
        return GetWebServiceAPI().Call(&IKXWebServiceAPI::DownloadFile, url, localPath, options, hostId) != 0;
      },
      [wait, downloadId](const Result& result) {
        const auto tell = [downloadId, result] {
          if (g_delegate) g_delegate->OnDownloadResult(downloadId, result.localPath, result.code);
        };
        // An end that is told while Start still runs is posted, so the caller does not hear of it
        // before it knows whether the download started.
        if (wait->isStarting)
          Core()->PostTask(tell);
        else
          tell();
      });
  // From here on the callback tells an end directly.
  wait->isStarting = false;
  return started;
}

Text VexaWebServiceDelegate::ComputeHash(const void* bytes, uint32_t length) {
  uint8_t digest[32];
  HostPtr<KX_webservice::IDigestUtil> util = GetWebServiceAPI().Call(&IKXWebServiceAPI::GetDigestUtil);
  if (!util.Call(&KX_webservice::IDigestUtil::ComputeHash, bytes, length, digest)) return {};
  char hex[sizeof digest * 2 + 1];
  // Each round writes two digits and a terminator that the next round overwrites; the last one
  // lands in hex[64]. The bytes 0x0a and 0xff give "0aff", as %02x keeps the leading zero.
  for (size_t i = 0; i < sizeof digest; ++i) std::snprintf(hex + 2 * i, 3, "%02x", digest[i]);
  return hex;
}

Text VexaWebServiceDelegate::Sha256OfFile(const Text& path) {
  Text digest;
  HostPtr<KX_webservice::IDigestUtil> util = GetWebServiceAPI().Call(&IKXWebServiceAPI::GetDigestUtil);
  // What a failed call may have left in `digest` is not passed on.
  return util.Call(&KX_webservice::IDigestUtil::Sha256OfFile, path, digest) ? digest : Text();
}

bool VexaWebServiceDelegate::Convert(Base64Operation operation, const void* bytes, uint32_t length, Text& out) {
  HostPtr<IKXWebServiceAPI> api = GetWebServiceAPI();
  if (!api) return false;
  void* buffer = nullptr;
  uint32_t bufferLength = 0;
  const bool converted = api.Call(operation, bytes, length, buffer, bufferLength) != 0 && buffer;
  // The text has to be built before FreeBuffer gives the host's buffer back. The length is passed
  // along because decoded bytes may contain zeros. On failure `out` is not touched.
  if (converted) out = Text(static_cast<const char*>(buffer), bufferLength);
  api.Call(&IKXWebServiceAPI::FreeBuffer, buffer);
  return converted;
}

bool VexaWebServiceDelegate::Base64Encode(const void* bytes, uint32_t length, Text& out) {
  return Convert(&IKXWebServiceAPI::Base64Encode, bytes, length, out);
}
bool VexaWebServiceDelegate::Base64Decode(const Text& text, Text& out) {
  return Convert(&IKXWebServiceAPI::Base64Decode, text.c_str(), text.GetLength(), out);
}
bool VexaWebServiceDelegate::Base64DecodeBytes(const Text& text, Text& out) {
  return Convert(&IKXWebServiceAPI::Base64DecodeBytes, text.c_str(), text.GetLength(), out);
}

bool VexaWebServiceDelegate::IsValidJoinMeetingLink(const Text& url) {
  // An empty link is refused without asking the host.
  return !url.IsEmpty() && GetWebServiceAPI().Call(&IKXWebServiceAPI::IsValidJoinMeetingLink, url);
}

bool VexaWebServiceDelegate::GetLogServiceInfo(bool meetingSide, Text& url, int32_t& toggle) {
  constexpr int32_t kMeetingLog = 4, kMainClientLog = 3;
  // Open while the telemetry module is looked up and asked, as in GetWebServiceAPI.
  ModuleLock::Release away;
  iQuoltelemetryAPI* telemetry =
      FindHostInterface<iQuoltelemetryAPI>("com.Kelbrix.module.QuolTelemetry", "quolus.class.iQuoltelemetryAPI");
  return telemetry && telemetry->GetLogServiceRecord(meetingSide ? kMeetingLog : kMainClientLog, url, toggle);
}

Text VexaWebServiceDelegate::GetUrl(const Text& url) {
  UrlStructure parts;
  // The URL is taken apart and put together again; one that cannot be split gives an empty text.
  return SplitUrl("GetUrl", url, parts) ? parts.Compose() : Text();
}

Text VexaWebServiceDelegate::GetUrl(const UrlStructure& parts) { return parts.Compose(); }

bool VexaWebServiceDelegate::GetUrlStructure(const Text& url, UrlStructure& parts) {
  return SplitUrl("GetUrlStructure", url, parts);
}

bool VexaWebServiceDelegate::IsRegexMatch(const Text& text, const Text& pattern) {
  return GetWebServiceAPI().Call(&IKXWebServiceAPI::IsRegexMatch, text, pattern) != 0;
}

}  // namespace quol_apps
