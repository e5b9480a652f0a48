// Pictures that were generated from a page's words.
#include "platform/Guid.h"
#include "vExa/core/JsonRead.h"
#include "vExa/core/Log.h"
#include "vExa/core/ModuleParts.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/services/VexaServiceHelper.h"
#include "vExa/webservice/IWebServiceDelegate.h"
#include "vExa/webservice/QuolAppWebService.h"

namespace quol_apps {
bool VexaServiceHelper::ParseAIGenerateVB(const Text& text, AIGenerateVBResult& result) {
  Json::Value json;
  if (!VexaUtil::ParseJsonData(text, json, false)) {
    Log(kLogFailure, "ParseAIGenerateVB") << "fail to parse json data";
    return false;
  }
  const Json::Value* event = FindMember(json, "event");
  if (!event || !event->isObject()) return false;
  if (const Json::Value* error = FindMember(*event, "error"); error && error->isObject()) {
    Read(*error, "code", result.errorCode);
    Read(*error, "message", result.errorMessage);
    Log(kLogFailure, "ParseAIGenerateVB") << "error code: " << result.errorCode << "error message: " << result.errorMessage;
  }
  Read(*event, "uniqueId", result.uniqueId);
  Read(*event, "query", result.query);
  Read(*event, "total_results", result.totalResults);
  const Json::Value* images = FindMember(*event, "images");
  if (!images || !images->isArray()) return true;
  for (const Json::Value& entry : *images) {
    if (!entry.isObject()) continue;
    AIGenerateVBResult::Image image;
    Read(entry, "id", image.id);
    if (const Json::Value* links = FindMember(entry, "src")) {
      Read(*links, "original", image.original);
      Read(*links, "small", image.small);
      Read(*links, "big", image.big);
    }
    result.images.push_back(std::move(image));
  }
  return true;
}

void VexaServiceHelper::TriggerJsEventOnTextToImage(const AIGenerateVBResult& result) {
  GenerateImageRequestInfo generation;
  if (!Cache()->GetGenerateImageRequest(result.uniqueId, generation)) return;
  QuolAppWebService* webService = QuolAppWebService::GetInstance();
  if (result.errorCode != 0 || !result.errorMessage.IsEmpty()) {
    const Text data = webService->ComposeQxOnTextToImage(result.errorMessage, result.errorCode, result.uniqueId);
    Cache()->RemoveGenerateImageRequest(result.uniqueId);
    for (const PageRef& page : generation.pages) Core()->TriggerJsEventToPage(page, "qxOnTextToImage", data);
    return;
  }
  if (!generation.pendingDownloads.empty()) return;  // the web service may tell it twice
  IWebServiceDelegate* downloads = VexaInterfaceImpl::GetWebServiceDelegate();
  if (!downloads) return;

  // All ids are known before the first download can end.
  std::vector<Text> ids;
  for (size_t i = 0; i < result.images.size(); ++i) ids.push_back(Kor::KorGUID().ToText());
  generation.timeOut = nullptr;
  generation.pendingDownloads.insert(ids.begin(), ids.end());
  Cache()->AddGenerateImageRequest(result.uniqueId, generation);
  for (size_t i = 0; i < ids.size(); ++i) {
    const Text path = VexaUtil::GetTempBmpPath(ids[i]);  // by which a late one is known
    if (!path.IsEmpty() && downloads->DownloadFileWithParams(result.images[i].big, path, ids[i], kGeneratedImageDownload))
      continue;
    if (!Cache()->GetGenerateImageRequest(result.uniqueId, generation)) return;
    generation.pendingDownloads.erase(ids[i]);
    Cache()->AddGenerateImageRequest(result.uniqueId, generation);
  }
  // None of them is on its way: the page is told at once.
  if (Cache()->GetGenerateImageRequest(result.uniqueId, generation) && generation.pendingDownloads.empty())
    webService->FinishTextToImage(result.uniqueId);
}

}  // namespace quol_apps
