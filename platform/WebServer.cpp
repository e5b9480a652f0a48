/*
 * Plays the web service inside the process: emitted requests, downloads and image requests are
 * recorded in one locked state, and what that state holds decides how they are answered. The API
 * object is reached through a message-queue module, and its services write into the state that
 * WebServer::Lock exposes. Requests are answered through WebRequest::Reply, downloads end in
 * FinishDownload, and images wait for AnswerImages. Functions taken from the state, sinks and
 * callbacks are called after the state lock is released, so they may lock the state themselves.
 */
#include "platform/WebServer.h"

#include <unistd.h>

#include <algorithm>
#include <condition_variable>
#include <cstdlib>
#include <cstring>
#include <deque>
#include <fstream>
#include <regex>
#include <thread>

#include "platform/Control.h"
#include "platform/Encoding.h"
#include "platform/Guid.h"
#include "platform/MessageQueue.h"

void SensitiveString::Clear() {
  // The wipe has to come before clear(), which sets the size to 0 and would leave nothing to
  // overwrite. A plain memset could be dropped by the optimizer because the text is not read
  // again.
  explicit_bzero(mText.data(), mText.size());
  mText.clear();
}

namespace platform {
namespace {

constexpr size_t kKeptRequests = 10000;  // a client runs for days

// Everything here outlives whatever still calls at exit.
Locked<WebServerState>& TheState() {
  Enter("WebService");
  static auto* state = new Locked<WebServerState>;
  return *state;
}

// The server's own thread.
class ServerThread {
 public:
  // The first call starts the detached thread, later ones only queue. The Busy object is made on
  // the caller's thread and stays in the Work until run has returned, so it spans the wait in the
  // queue as well as the work itself.
  void Run(std::function<void()> work) {
    std::lock_guard guard(mMutex);
    if (!mStarted) std::thread([this] { Loop(); }).detach(), mStarted = true;
    mWork.push_back({std::move(work), Busy()});
    mWake.notify_one();
  }

 private:
  struct Work {
    std::function<void()> run;
    Busy busy;
  };

  void Loop() {
    for (;;) {
      std::unique_lock guard(mMutex);
      // The predicate covers work queued before this thread began to wait, and spurious wake-ups.
      mWake.wait(guard, [this] { return !mWork.empty(); });
      Work work = std::move(mWork.front());
      mWork.pop_front();
      // Work runs without the mutex, so it may call Run again and other threads can queue
      // meanwhile. Items still run one at a time, in the order they were queued.
      guard.unlock();
      work.run();
    }
  }

  std::mutex mMutex;
  std::condition_variable mWake;
  std::deque<Work> mWork;
  bool mStarted = false;
};

void RunOnServer(std::function<void()> work) {
  static auto* thread = new ServerThread;
  // The choice is made anew for each piece of work, so a change of the flag affects only what is
  // emitted afterwards.
  if (TheState().Lock()->answersOnOwnThread) {
    thread->Run(std::move(work));
  } else {
    Answer(std::move(work));
  }
}

// Those who hear of finished downloads.
template <class Sink>
class Sinks {
 public:
  void Add(Sink* sink) {
    std::lock_guard guard(mMutex);
    // Null and a sink already present are ignored, so a sink is told once per download and a
    // single Remove is enough.
    if (sink && std::find(mSinks.begin(), mSinks.end(), sink) == mSinks.end()) mSinks.push_back(sink);
  }
  void Remove(Sink* sink) {
    std::lock_guard guard(mMutex);
    std::erase(mSinks, sink);
  }
  // Callers walk this snapshot without holding the mutex; a sink can therefore add or remove sinks
  // from inside its own callback without a deadlock.
  std::vector<Sink*> Copy() {
    std::lock_guard guard(mMutex);
    return mSinks;
  }

 private:
  std::mutex mMutex;
  std::vector<Sink*> mSinks;
};

Sinks<KX_webservice::IKXWebServiceSink>& GeneralSinks() {
  static auto* sinks = new Sinks<KX_webservice::IKXWebServiceSink>;
  return *sinks;
}
Sinks<KX_webservice::IQuolFileServiceSink>& FileSinks() {
  static auto* sinks = new Sinks<KX_webservice::IQuolFileServiceSink>;
  return *sinks;
}

// A reader of the target sees the old file or the whole new one, never a part.
bool WriteWhole(const Text& path, const std::string& bytes) {
  // The fresh GUID keeps two downloads to the same target from sharing a partial file. Staying in
  // the target's directory keeps both names on one file system, which rename needs to replace the
  // target in one step.
  const Text beside = path + "." + Kor::KorGUID().ToText() + ".part";
  std::ofstream file(beside.c_str(), std::ios::binary);
  file.write(bytes.data(), static_cast<std::streamsize>(bytes.size()));
  // Closing flushes the last bytes, so a full disk shows up in good() before the rename. A failed
  // open also ends there.
  file.close();
  if (file.good() && std::rename(beside.c_str(), path.c_str()) == 0) return true;
  unlink(beside.c_str());
  return false;
}

// Returns false, leaving requestId alone, when the source or the path is empty. Otherwise the id
// is set before the download is queued, so the caller's variable is filled before FinishDownload
// can find the entry.
bool StartDownload(WebDownload download, Text& requestId) {
  if (download.source.IsEmpty() || download.localPath.IsEmpty()) return false;
  requestId = download.requestId = Kor::KorGUID().ToText();
  bool isHeld;
  {
    auto state = TheState().Lock();
    state->downloads.push_back(std::move(download));
    isHeld = state->holdsDownloads;
  }
  // Only the id travels to the later call, which looks the download up again and does nothing if
  // it has been finished in between. A held download stays in the list until someone calls
  // FinishDownload.
  if (!isHeld) Answer([id = Text(requestId)] { WebServer::FinishDownload(id); });
  return true;
}

class FileService final : public KX_webservice::IQuolFileService {
 public:
  void RegisterSink(KX_webservice::IQuolFileServiceSink* sink) override { FileSinks().Add(sink); }
  void UnregisterSink(KX_webservice::IQuolFileServiceSink* sink) override { FileSinks().Remove(sink); }
  bool Start(const KX_webservice::FileDownloadRecord& download, Text& requestId) override {
    return StartDownload({{}, download.source, download.localPath, true}, requestId);
  }
};

class DigestUtil final : public KX_webservice::IDigestUtil {
 public:
  bool ComputeHash(const void* bytes, uint32_t length, uint8_t digest[32]) override {
    // Null bytes count as empty input whatever the length says. The digest must have room for 32
    // bytes.
    const auto sum = platform::Sha256({static_cast<const char*>(bytes), bytes ? length : 0});
    std::copy(sum.begin(), sum.end(), digest);
    return true;
  }
  bool Sha256OfFile(const Text& path, Text& digest) override {
    const auto sum = platform::Sha256OfFile(path);
    // On failure the caller's digest keeps its old value.
    if (sum) digest = Text(*sum);
    return static_cast<bool>(sum);
  }
};

class ImageService final : public qWebService_Biz::IImageService {
 public:
  // Only records the request; its callback runs in AnswerImages. After a 0 the request has not
  // been stored and gets no id.
  int32_t Emit(const std::shared_ptr<qWebService_Biz::qGenerateVBImageRequestHandler>& request) override {
    auto state = TheState().Lock();
    if (!request || state->refusesRequests) return 0;
    request->requestId = Kor::KorGUID().ToText();
    state->imageRequests.push_back(request);
    return 1;
  }
};

}  // namespace

class WebSide final : public KX_webservice::ISideService {
 public:
  explicit WebSide(bool isMeeting) : mIsMeeting(isMeeting) {}

  void SetDomain(const Text& domain, int32_t flag) override { TheState().Lock()->domains[mIsMeeting] = {domain, flag}; }
  void Stop() override { TheState().Lock()->stopped[mIsMeeting] = true; }
  void OnLauncherTokenAnswered(uint32_t runningEnv) override {
    TheState().Lock()->launcherTokenNotices.push_back(runningEnv);
  }

  // A 0 leaves the request with the caller. After a 1 it belongs to the service, and the caller
  // may no longer count on the pointer, since an answer on another thread can lead to its deletion
  // before Emit returns.
  int32_t Emit(KX_webservice::BaseRequest* request) override {
    WebRequest emitted;
    {
      auto state = TheState().Lock();
      if (!request || state->refusesRequests) return 0;
      request->mRequestId = Kor::KorGUID().ToText();
      emitted.mKept = std::make_shared<WebRequest::Kept>();
      emitted.mKept->id = request->mRequestId;
      emitted.mKept->type = request->mRequestType;
      emitted.mKept->isMeetingSide = mIsMeeting;
      emitted.mKept->request = request;
      // At 10000 entries the oldest makes room for the new one. Dropping it from the list does not
      // invalidate copies held elsewhere, because they share the same Kept.
      if (state->requests.size() == kKeptRequests) state->requests.erase(state->requests.begin());
      state->requests.push_back(emitted);
    }
    RunOnServer([emitted] {
      // The function is copied out so that it runs without the state lock. Someone who found the
      // request in the list may have replied by now, hence the check; with no function set, the
      // request simply stays in the list.
      const auto answer = TheState().Lock()->answer;
      if (answer && !emitted.IsAnswered()) answer(emitted);
    });
    return 1;
  }

  void RefreshAccessKey() override {
    Answer([isMeeting = mIsMeeting] {
      const auto refresh = TheState().Lock()->refreshAccessKey;
      if (refresh) refresh(isMeeting);
    });
  }

 private:
  const bool mIsMeeting;
};

bool WebRequest::IsAnswered() const { return mKept->answered; }

bool WebRequest::Reply(const WebReply& reply) const {
  // The atomic exchange lets exactly one caller through, even when two threads reply at once; the
  // others get false and touch nothing.
  if (mKept->answered.exchange(true)) return false;
  // Holding the request in a unique_ptr deletes a cancelled one on the early return, without
  // OnResponse. That still counts as answered, so the result is true.
  std::unique_ptr<KX_webservice::BaseRequest> request(std::exchange(mKept->request, nullptr));
  if (request->mCancelled) return true;
  request->mStatusCode = reply.status;
  // A request that is not of this type receives only the status code.
  if (auto* marketplace = dynamic_cast<KX_webservice::VexaMarketplaceBaseRequest*>(request.get())) {
    marketplace->mTrackingId = reply.trackingId;
    marketplace->mHttpRetCode = reply.status;
    marketplace->mClientErrorCode = reply.clientErrorCode;
    // The request itself judges the status, as the method is virtual: by default 200 and 308
    // succeed, while 404 or -1 gives 0.
    marketplace->mSuccess = marketplace->IsSuccessHttpStatus(reply.status);
    marketplace->mResponseBody = reply.body;
    marketplace->mWebErrorCode = reply.webErrorCode;
    marketplace->mWebErrorMsg = reply.webErrorMsg;
    marketplace->mHostNotice = reply.hostNotice;
    marketplace->mAppStatusError = reply.appStatusError;
    marketplace->mWebviewNotice = reply.webviewNotice;
    if (reply.tokenRefused) marketplace->mTokenRefreshDone = 0;
  }
  // Ownership is given up before the call because whoever handles OnResponse deletes the request;
  // keeping it here would delete it twice.
  request.release()->OnResponse();
  return true;
}

namespace {

class WebServiceApi final : public IKXWebServiceAPI {
 public:
  Text GetLanguage() override { return TheState().Lock()->language; }
  Text GetClientCap() override { return TheState().Lock()->clientCap; }
  Text GetClientId() override { return TheState().Lock()->clientId; }
  Text GetDeviceId() override { return TheState().Lock()->deviceId; }
  Text GetClientProp() override { return TheState().Lock()->clientProp; }
  void SetClientName(const Text& name, int32_t flag) override {}

  KX_webservice::ISideService* GetSideService(int32_t isMeeting) override { return &mSides[isMeeting != 0]; }
  // Key and expiry are read under one lock, so they belong together.
  SensitiveString GetWux(Kor::Time& expiry) override {
    auto state = TheState().Lock();
    expiry = state->accessKeyExpiry;
    return SensitiveString(state->accessKey);
  }
  int32_t GetWuxState(int32_t kind) override {
    auto state = TheState().Lock();
    // A zero expiry means the key does not run out. An empty key gives 0 whatever the expiry.
    return !state->accessKey.IsEmpty() && (state->accessKeyExpiry.IsZero() || state->accessKeyExpiry > Kor::Time::Now());
  }

  void RegisterSink(KX_webservice::IKXWebServiceSink* sink) override { GeneralSinks().Add(sink); }
  void UnregisterSink(KX_webservice::IKXWebServiceSink* sink) override { GeneralSinks().Remove(sink); }
  KX_webservice::IQuolFileService* GetFileService() override { return &mFiles; }
  int32_t DownloadFile(const Text& url, const Text& localPath, const KX_webservice::DownloadOptions& options,
                       Text& requestId) override {
    return StartDownload({{}, url, localPath, false}, requestId);
  }

  Text GetServiceText(int32_t isMeeting, int32_t, int32_t kind) override { return isMeeting ? "meeting" : "client"; }
  qWebService_Biz::IImageService* GetImageService(int32_t isMeeting) override { return &mImages; }

  KX_webservice::IDigestUtil* GetDigestUtil() override { return &mDigests; }
  int32_t Base64Encode(const void* bytes, uint32_t length, void*& buffer, uint32_t& bufferLength) override {
    return Give(platform::Base64Encode({static_cast<const char*>(bytes), bytes ? length : 0}), buffer, bufferLength);
  }
  int32_t Base64Decode(const void* text, uint32_t length, void*& buffer, uint32_t& bufferLength) override {
    return Give(platform::Base64Decode({static_cast<const char*>(text), text ? length : 0}), buffer, bufferLength);
  }
  int32_t Base64DecodeBytes(const void* text, uint32_t length, void*& buffer, uint32_t& bufferLength) override {
    return Base64Decode(text, length, buffer, bufferLength);
  }
  void FreeBuffer(void* buffer) override { std::free(buffer); }

  bool IsValidJoinMeetingLink(const Text& url) override {
    // Copied first, so the check runs without the state lock. With no function set, no link is
    // valid.
    const auto isJoinLink = TheState().Lock()->isJoinLink;
    return isJoinLink && isJoinLink(url);
  }

  // Searches anywhere in the text, so "b+" matches "abbc". Text over 8192 long and a malformed
  // pattern both give 0, the same as no match.
  uint64_t IsRegexMatch(const Text& text, const Text& pattern) override {
    // The matcher's stack grows with the text.
    if (text.GetLength() > 8192) return 0;
    try {
      return std::regex_search(text.Str(), std::regex(pattern.Str()));
    } catch (const std::regex_error&) {
      return 0;
    }
  }

 private:
  // Copies the bytes into malloc memory, to be released by FreeBuffer. The extra byte makes an
  // empty result a non-null buffer of length 0, distinct from failure, which gives null, 0 and a
  // return of 0. That byte is not written, so callers must go by the length: 3 bytes allocate 4
  // and report 3.
  static int32_t Give(const std::optional<std::string>& bytes, void*& buffer, uint32_t& length) {
    buffer = bytes ? std::malloc(bytes->size() + 1) : nullptr;
    length = buffer ? static_cast<uint32_t>(bytes->size()) : 0;
    if (buffer) std::memcpy(buffer, bytes->data(), length);
    return buffer != nullptr;
  }

  WebSide mSides[2] = {WebSide(false), WebSide(true)};
  FileService mFiles;
  ImageService mImages;
  DigestUtil mDigests;
};

class WebServiceModule final : public Kor::IKorMessageQueueClient {
 public:
  void AsyncMessageReceived(const char* id, Kor::KorMQ_Msg* message) override {}
  int SyncMessageReceived(const char* id, Kor::KorMQ_Msg* message) override { return 0; }
  const char* GetModuleName() override { return kWebServiceModule; }
  void* QueryInterface(const char* name) override {
    // The cast to the interface matters because void* loses the type: the caller casts back to
    // IKXWebServiceAPI*, so exactly that pointer must go in.
    return Text(name) == kWebServiceInterface ? static_cast<IKXWebServiceAPI*>(&mApi) : nullptr;
  }

 private:
  WebServiceApi mApi;
};

void Install() {
  static auto* module = new WebServiceModule;
  KorMQ_GetService()->AddModule(module);
}

// The state returns to its defaults, but the module object is the same one as before, so API
// pointers obtained earlier stay valid. It is added again here on each reset.
const OnReset g_reset([] {
  *TheState().Lock() = {};
  Install();
});
// Initializing this constant registers the module during static initialization.
const bool g_installed = (Install(), true);

}  // namespace

Locked<WebServerState>::Access WebServer::Lock() { return TheState().Lock(); }

void WebServer::FinishDownload(const Text& requestId, int32_t result) {
  WebDownload download;
  std::optional<std::string> bytes;
  {
    auto state = TheState().Lock();
    const auto found = std::find_if(state->downloads.begin(), state->downloads.end(),
                                    [&](const WebDownload& waiting) { return waiting.requestId == requestId; });
    // An unknown id is ignored. Since the entry is taken out under the lock, a second call for the
    // same download reports nothing.
    if (found == state->downloads.end()) return;
    download = std::move(*found);
    state->downloads.erase(found);
    if (const auto file = state->files.find(download.source); file != state->files.end()) bytes = file->second;
  }
  // The file is written outside the lock. A non-zero result passed in skips the writing and
  // reaches the sinks unchanged; 0 turns into 1 when the source has no known bytes or the write
  // fails.
  if (result == 0 && (!bytes || !WriteWhole(download.localPath, *bytes))) result = 1;
  if (download.forFileService) {
    for (auto* sink : FileSinks().Copy()) sink->OnDownloadFinished({requestId, result, 0, download.localPath});
  } else {
    for (auto* sink : GeneralSinks().Copy()) sink->OnDownloadResult(requestId, download.localPath, result);
  }
}

void WebServer::AnswerImages(const std::function<void(qWebService_Biz::qGenerateVBImageRequestHandler&)>& fill) {
  // The list is emptied before anything is called, so images emitted from fill or from a callback
  // wait for the next AnswerImages.
  const auto requests = std::exchange(TheState().Lock()->imageRequests, {});
  for (const auto& request : requests) {
    fill(*request);
    if (request->callback) request->callback(*request);
  }
}

}  // namespace platform
