// Pictures that the client's web service makes from a page's words: the request, the downloads, and the event with the
// pictures.
#include "platform/Guid.h"
#include "vExa/core/JsonRead.h"
#include "vExa/core/Log.h"
#include "vExa/core/ModuleParts.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/jssdk/ApiCall.h"
#include "vExa/meeting/IConfAppDelegate.h"
#include "vExa/services/VexaServiceHelper.h"
#include "vExa/webservice/QuolAppWebService.h"
#include "vExa/webservice/VexaWebServiceDelegate.h"

namespace quol_apps {
namespace {

constexpr int32_t kGenerationFailed = 10274;  // the message is all that the page reads

using Generation = qWebService_Biz::qGenerateVBImageRequestHandler;

// The web service has accepted the generation, or refused it. The pictures come later.
void OnGenerationAnswered(const Text& requestId, const Generation& answer) {
  J2CAPIInfo call;
  if (!Core()->GetPendingJsCall(requestId, call)) return;  // the page's user has signed off
  if (!answer.answered) return DeliverJsSdkCallResult(requestId, JsError::Failed);
  // A refusal keeps the web service's own code and text inside the message: code 7 with the text
  // busy becomes [error from web: code:7, msg:'busy'].
  if (answer.webErrorCode != 0) {
    Text message;
    message.Format("[error from web: code:%d, msg:'%s']", answer.webErrorCode, answer.webErrorMsg.c_str());
    return DeliverJsSdkCallResult(requestId, {kGenerationFailed, {}, message});
  }
  const Text generationId = answer.result.kind == 1 && answer.result.present ? answer.result.id : Text();
  Json::Value reply;
  reply["requestId"] = ToJson(generationId);
  DeliverJsSdkCallResult(requestId, JsError::Ok, VexaUtil::JsonToString(reply));

  // The timer holds a copy of the id and nothing else of this call, which is long over when it
  // fires.
  const auto timeOut = std::make_shared<TimeOut>(kAnswerIsLostAfterMs, [generationId] {
    AIGenerateVBResult lost;
    lost.uniqueId = generationId;
    lost.errorCode = JsError::Failed;
    lost.errorMessage = JsError::TextOf(JsError::Failed);
    VexaServiceHelper::TriggerJsEventOnTextToImage(lost);
  });
  QuolAppDataCache* cache = Cache();
  GenerateImageRequestInfo generation;
  // Calls can share a generationId. The entry then keeps the timer it has, and the new one goes
  // with its last shared_ptr at return. What is changed here is a local copy, so without the store
  // below FinishTextToImage would not know this page.
  if (!cache->GetGenerateImageRequest(generationId, generation)) generation.timeOut = timeOut;
  generation.pages.insert(call.Page());
  cache->AddGenerateImageRequest(generationId, generation);
}

// One event, unless the pictures are too large for one. A single picture may be too large for any.
std::vector<Text> ComposeEvents(const Text& generationId, const std::vector<TempFilePtr>& pictures) {
  std::vector<Text> events;
  Json::Value images(Json::arrayValue);
  size_t size = 0;
  // total_results has to be read before the exchange empties images. It counts the pictures of
  // this event, not those of the whole generation.
  const auto finishEvent = [&] {
    Json::Value data;
    data["requestId"] = ToJson(generationId);
    data["total_results"] = images.size();
    data["images"] = std::exchange(images, Json::arrayValue);
    events.push_back(VexaUtil::JsonToString(data));
    size = 0;
  };
  for (const TempFilePtr& picture : pictures) {
    Text content;
    if (!VexaUtil::Base64EncodeByFile(picture->path, content)) continue;
    const Text digest = VexaUtil::CalcSha256(picture->path);
    if (digest.IsEmpty()) {
      Log(kLogFailure, "ComposeQxOnTextToImage") << " skip image without attesting hash";
      continue;
    }
    // Only the Base64 text is counted, not the JSON around it. With a limit of 10 and lengths of
    // 6, 3, 4 and 12, the first two share an event (9), the third would make 13 and starts a new
    // one, and the fourth goes alone, since an event that is still empty takes a picture of any
    // length.
    if (size > 0 && size + content.GetLength() > VexaUtil::kMostEncodedBytes) finishEvent();
    size += content.GetLength();
    Json::Value& image = images.append(Json::objectValue);
    image["id"] = ToJson(Kor::KorGUID().ToText());
    image["imageData"] = ToJson(content);
    Cache()->AddDeliveredImageId(digest);
  }
  // No pictures at all still give one event, with total_results 0. If there were pictures but each
  // was skipped, events stays empty and the failure event below takes their place, so the page
  // hears something in either case.
  if (!images.empty() || pictures.empty()) finishEvent();
  if (events.empty())
    events.push_back(QuolAppWebService::GetInstance()->ComposeQxOnTextToImage(JsError::TextOf(JsError::Failed),
                                                                              JsError::Failed, generationId));
  return events;
}

}  // namespace

bool VexaWebServiceDelegate::RequestGenerateVBImage(const Text& appId, int32_t meetingFlag,
                                                    const GenerateAIImageParam& param) {
  HostPtr<IKXWebServiceAPI> api = GetWebServiceAPI();
  if (!api) return false;
  constexpr int32_t kServiceText = 102;
  auto request = std::make_shared<Generation>();
  if (meetingFlag) request->clientName = kClientName;
  request->serviceText = api.Call(&IKXWebServiceAPI::GetServiceText, meetingFlag, 0, kServiceText);
  request->query = param.query;
  request->orientation = param.orientation;
  request->size = param.size;
  request->color = param.color;
  request->locale = param.locale;
  request->isMeeting = meetingFlag;
  request->appId = appId;
  request->jsCallId = param.requestId;
  // The callback captures nothing: the delegate may be gone when the answer comes, so it is looked
  // up then, with the lock already held.
  request->callback = [](const Generation& answer) {
    ModuleLock::Hold hold;
    if (IWebServiceDelegate* delegate = VexaInterfaceImpl::GetWebServiceDelegate())
      static_cast<VexaWebServiceDelegate*>(delegate)->mGenerations.Finish(answer.jsCallId, answer);
  };
  HostPtr<qWebService_Biz::IImageService> images = api.Call(&IKXWebServiceAPI::GetImageService, meetingFlag);
  // The id given here is the jsCallId that the callback passes to Finish, which is how an answer
  // finds its way to OnGenerationAnswered. A true result means that the request went out, not that
  // the web service accepted it.
  const bool sent = mGenerations.Start(
      [&](Text& id) {
        id = request->jsCallId;
        return images.Call(&qWebService_Biz::IImageService::Emit, request) != 0;
      },
      [requestId = param.requestId](const Generation& answer) { OnGenerationAnswered(requestId, answer); });
  Log(sent ? kLogInfo : kLogFailure, "RequestGenerateVBImage") << (sent ? "Emit request:" : "Failed to emit request");
  return sent;
}

// Nobody knows here whose download this is, so each handler gets every result and has to ignore
// the ids that are not its own.
void VexaWebServiceDelegate::OnDownloadResult(const Text& downloadId, const Text& localPath, int32_t result) {
  QuolAppWebService* web = QuolAppWebService::GetInstance();
  web->OnVexaIconDownloaded(downloadId, localPath, result);
  web->OnAppResourceDownloaded(downloadId, localPath, result);
  web->OnGeneratedImageDownloaded(downloadId, localPath, result);
}

void QuolAppWebService::OnGeneratedImageDownloaded(const Text& downloadId, const Text& localPath, int32_t result) {
  QuolAppDataCache* cache = Cache();
  GenerateImageRequestInfo generation;
  const Text generationId = cache->FindGenerateImageRequest(downloadId, generation);
  // A download of another handler must be left before the TempFile below takes charge of its file.
  // For the id a1, a path that ends in /a1.bmp counts as a picture even if no generation claims
  // it.
  if (generationId.IsEmpty() && !VexaUtil::EndsWith(localPath, "/" + downloadId + ".bmp")) return;  // it is no picture
  const auto picture = std::make_shared<TempFile>(localPath);
  if (generationId.IsEmpty()) return;  // its user has signed off, and it goes at once, as half a picture does
  if (result == 0) generation.pictures.push_back(picture);
  generation.pendingDownloads.erase(downloadId);
  // FinishTextToImage reads the entry from the cache again, so the last picture has to be stored
  // first. A failed download also leaves pendingDownloads: if one of two fails, the event goes out
  // with the other picture.
  cache->AddGenerateImageRequest(generationId, generation);
  if (generation.pendingDownloads.empty()) FinishTextToImage(generationId);
}

void QuolAppWebService::FinishTextToImage(const Text& generationId) {
  QuolAppDataCache* cache = Cache();
  GenerateImageRequestInfo generation;
  if (!cache->GetGenerateImageRequest(generationId, generation)) return;
  cache->RemoveGenerateImageRequest(generationId);  // now: the web service may tell it again
  // This thread may be the user interface's, and large pictures take time.
  Core()->PostTask([generationId, generation] {
    // The task has its own copy of the entry, whose shared pointers keep the picture files until
    // they are encoded.
    for (const Text& data : ComposeEvents(generationId, generation.pictures))
      for (const PageRef& page : generation.pages) Core()->TriggerJsEventToPage(page, "qxOnTextToImage", data);
    if (IConfAppDelegate* meeting = Meeting()) meeting->NotifyTextToImageDone();
  });
}

// The failure form of the event has code and message instead of total_results and images. The
// requestId is what ties it to the page's call.
Text QuolAppWebService::ComposeQxOnTextToImage(const Text& message, int32_t code, const Text& generationId) const {
  Json::Value data;
  data["requestId"] = ToJson(generationId);
  data["code"] = code;
  data["message"] = ToJson(message);
  return VexaUtil::JsonToString(data);
}

}  // namespace quol_apps
