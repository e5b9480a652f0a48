// The pictures behind the user: what pages set, add, delete and read, once the meeting allows it.
#include <algorithm>

#include "platform/FileName.h"
#include "platform/HostContext.h"
#include "platform/Time.h"
#include "vExa/core/Log.h"
#include "vExa/core/ModuleParts.h"
#include "vExa/core/VexaUtil.h"
#include "vExa/hosting/VexaInterfaceImplV2.h"
#include "vExa/jssdk/QuolAppJsSdkHandler.h"
#include "vExa/jssdk/VExaCommonJsSdkHandler.h"
#include "vExa/meeting/IConfAppDelegate.h"
#include "vExa/services/IVexaServiceUISink.h"
#include "vExa/services/JsEvents.h"
#include "vExa/services/VexaServiceHelperPt.h"
#include "vExa/webservice/IWebServiceDelegate.h"
#include "vExa/webservice/QuolAppWebService.h"

namespace quol_apps {
namespace {

constexpr uint32_t kImageGenerator = 2;  // an app location: its pictures are made by a machine

// The arguments of "setVirtualBackground" and "addVirtualBackground".
struct VirtualBackgroundParam {
  bool blur = false;
  Text backgroundId;  // one of the user's list
  VexaImageParas image;
  Text name;  // of the image
};

HostPtr<IVexaServiceUISink> GetMeetingUISink() {
  QuolAppJsSdkHandler* sdk = GetQuolAppJsSdkHandler();
  return sdk ? sdk->GetVexaServiceUISink(kMeetingEnv) : nullptr;
}

Text ComposeVirtualBackgroundName(const Text& appDisplayName) {
  static constexpr const char* kMonths[] = {"Jan", "Feb", "Mar", "Apr", "May", "Jun",
                                            "Jul", "Aug", "Sep", "Oct", "Nov", "Dec"};
  const Kor::Time::Exploded today = Kor::Time::Now().Explode(true);
  Text name;
  name.Format("Set by %s_%s %d %d", appDisplayName.c_str(), kMonths[std::clamp(today.month, 1, 12) - 1], today.dayOfMonth,
              today.year);
  return name;
}

Text ReadName(const ApiCall& call) {
  Text name;
  return call.args.ReadNonEmpty("name", name) ? name : ComposeVirtualBackgroundName(call.appDisplayName);
}

bool ReadImage(const ApiCall& call, VirtualBackgroundParam& param) {
  param.name = ReadName(call);
  return VexaUtil::ParseJ2CImageParas(call.args.Json(), param.image);
}

bool ParseJ2CSetVirtualBackgroundParas(const ApiCall& call, VirtualBackgroundParam& param) {
  if (!call.args.IsObject()) return false;
  call.args.Read("blur", param.blur);
  call.args.Read("backgroundId", param.backgroundId);
  return param.blur || !param.backgroundId.IsEmpty() || ReadImage(call, param);
}

bool ParseJ2CAddVirtualBackground(const ApiCall& call, VirtualBackgroundParam& param) {
  Text type;
  return call.args.ReadNonEmpty("type", type) && ReadImage(call, param);
}

uint32_t GetLaunchAppLocation(const ApiCall& call) {
  OpenPurposeInfo purpose;
  if (!VexaInterfaceImplV2::GetInstance().GetAppOpenPurpose(call.webviewId, purpose))
    call.Sink().Call(&IVexaServiceUISink::GetWebviewOpenPurpose, call.webviewId, purpose);
  Log(kLogInfo, "GetLaunchAppLocation") << ", location: " << purpose.appLocation;
  return purpose.appLocation;
}

bool IsGeneratedImage(const Text& file) {
  IWebServiceDelegate* web = VexaInterfaceImpl::GetWebServiceDelegate();
  const Text hash = web ? web->ComputeHash(file.c_str(), static_cast<uint32_t>(file.GetLength())) : Text();
  return !hash.IsEmpty() && std::ranges::count(Cache()->mDeliveredImageIds, hash) > 0;
}

bool SaveOriginalImageFile(const Text& path, const Text& bytes) {
  ModuleLock::Release away;
  int file = -1;
  VexaUtil::OpenFile(file, path);
  const bool isWritten = file != -1 && VexaUtil::WriteFile(file, bytes.c_str(), bytes.GetLength()) == bytes.GetLength();
  VexaUtil::CloseFile(file);
  if (!isWritten) Log(kLogFailure, "SaveOriginalImageFile") << " failed to write original image file";
  return isWritten;
}

// Any page may give pixels. A whole image file is taken only when the client's own generator made it.
int32_t PrepareVirtualBackgroundResource(const VexaImageParas& image, const TempFilePtr& file) {
  if (!file) return JsError::NoBackgroundPath;
  if (image.imageData.IsEmpty())
    return VexaUtil::SaveAsBmpFile(file->path, image) ? JsError::Ok : JsError::BadBackgroundData;
  if (!IsGeneratedImage(image.imageData)) {
    Log(kLogFailure, "PrepareVirtualBackgroundResource") << " original image hash mismatch";
    return JsError::BadBackgroundData;
  }
  return SaveOriginalImageFile(file->path, image.imageData) ? JsError::Ok : JsError::BadBackgroundData;
}

// The meeting has been asked already when the page is the main client's.
int32_t CheckCanShowImage(const ApiCall& call) {
  if (!IsMeetingEnv(call.runningEnv)) return JsError::Ok;
  IConfAppDelegate* meeting = call.Meeting();
  return meeting ? meeting->CanSupportSetVirtualBackgroundResource(false) : int32_t{JsError::Failed};
}

// Whether the user is asked, and who sets the background then.
JsCallConsentRequest NewSetRequest(const ApiCall& call, bool blur) {
  const bool isInMeeting = IsMeetingEnv(call.runningEnv), isWaiting = call.runningEnv == kWaitingRoomEnv;
  JsCallConsentRequest request = NewConsentRequest(call, blur ? ConsentItem::BlurBackground : ConsentItem::SetBackground);
  request.needsConsent = blur ? !isWaiting : call.popup != 0;
  request.hostPerforms = isInMeeting || (isWaiting && !blur);
  request.forMeetingProcess = !isInMeeting && !isWaiting;
  request.background.isGenerated = GetLaunchAppLocation(call) == kImageGenerator;
  if (request.background.isGenerated) Log(kLogInfo, "ShowConsentForSetVB") << ", cis_ai_gen: " << true;
  return request;
}

// Main client: the meeting's process shows, blurs or removes it, and answers.
Answered ChangeInMeeting(ApiCall& call, VexaServiceHelperPt::VBAction action) {
  VexaServiceHelperPt* services = call.MainClientServices();
  const bool isSent = services && services->SendIpcToConfToSetVB(call.requestId, action, call.consent);
  return isSent ? call.Later() : call.Fail(JsError::Failed);
}

Answered Ask(ApiCall& call, ConsentItem item, const Text& itemName = {}) {
  return AskConsent(call, item, [&](JsCallConsentRequest& request) {
    request.forMeetingProcess = call.runningEnv == kMainClientEnv;
    request.background.name = itemName;
  });
}

}  // namespace

bool ParseJ2CVirtualBackgroundId(const Text& params, Text& backgroundId) {
  Json::Value json;
  return VexaUtil::ParseJsonData(params, json, true) && Read(json, "backgroundId", backgroundId) && !backgroundId.IsEmpty();
}

int32_t CheckCanSetVirtualBackground(bool removing) {
  IConfAppDelegate* meeting = Meeting();
  return meeting ? meeting->CheckCanRemoveVirtualBackground(removing) : int32_t{JsError::Failed};
}

// --- Setting

Answered VExaCommonJsSdkHandler::ShowConsentForSetVB(ApiCall& call) {
  VirtualBackgroundParam param;
  if (!ParseJ2CSetVirtualBackgroundParas(call, param)) {
    Log(kLogFailure, "ShowConsentForSetVB") << " Image parse failed.";
    return call.Fail(JsError::BadArguments);
  }

  JsCallConsentRequest request = NewSetRequest(call, param.blur);
  if (param.blur) return AskConsent(call, request);
  request.background.id = param.backgroundId;
  if (!param.backgroundId.IsEmpty()) return AskConsent(call, request);

  const TempFilePtr file = NewBackgroundFile(call.requestId);
  int32_t code = CheckCanShowImage(call);
  if (!code) code = PrepareVirtualBackgroundResource(param.image, file);
  if (code) {
    Log(kLogFailure, "ShowConsentForSetVB") << " SetVirtualBackground, errType = " << code;
    return call.Fail(code);
  }
  request.background.filePath = file->path;
  request.background.name = param.name;
  return AskConsent(call, request);
}

// The client has set the picture; a blur is ours to set.
Answered VExaCommonJsSdkHandler::FinishSetBackground(ApiCall& call) {
  using Pt = VexaServiceHelperPt;
  const ConsentItem item = call.consent.consentItem;
  if (call.consent.forMeetingProcess)
    return ChangeInMeeting(call, item == ConsentItem::SetBackground ? Pt::kSetVB : Pt::kSetBlur);
  if (item != ConsentItem::BlurBackground) return call.Ok();
  IConfAppDelegate* meeting = call.Meeting();
  if (!meeting) return call.Fail(JsError::Failed);
  if (const int32_t code = meeting->SetBlurBackground()) return call.Fail(code);
  call.Sink().Call(&IVexaServiceUISink::NotifyVirtualBackgroundChange, kStateBlurSet);
  return call.Ok();
}

TempFilePtr VExaCommonJsSdkHandler::NewBackgroundFile(const Text& requestId) {
  const TempFilePtr file = NewTempPicture(requestId);
  KeepPicture(requestId, file);
  return file;
}

TempFilePtr VExaCommonJsSdkHandler::TakePicture(const Text& requestId) {
  const auto picture = mSetVBTempFiles.extract(requestId);
  return picture ? picture.mapped() : nullptr;
}

void VExaCommonJsSdkHandler::KeepPicture(const Text& requestId, const TempFilePtr& picture) {
  if (picture) mSetVBTempFiles.emplace(requestId, picture);
}

void VExaCommonJsSdkHandler::FinishSetVirtualBackground(const Text& requestId, int32_t code) {
  const TempFilePtr finished = TakePicture(requestId);
  // The latest one counts: a page may try again until the package is there.
  if (finished && code == JsError::NoSmartBackgroundPackage) mPictureForPackage = finished;
  if (const auto foreground = mForegrounds.extract(requestId)) FinishSetVirtualForeground(foreground.mapped(), code);
}

// The setting says whether the user has a saved picture; it was turned on for one that shall stay.
void VExaCommonJsSdkHandler::FinishSetVirtualForeground(bool isSaved, int32_t code) {
  const bool isShown = code == JsError::Ok || JsError::IsWarning(code);
  if (isShown && isSaved) return;    // the client has written its file
  if (!isShown && !isSaved) return;  // nothing has changed
  const Text saved = Kor::GetQuolVideoForegroundCustomFilePath();
  if (isShown) RemoveFile(saved);  // the new one takes its place
  const int32_t isThere = Kor::CFileName(saved).IsExists();
  const HostPtr<Kor::AppContext> settings = Kor::GetAppContext();
  settings.Call(&Kor::AppContext::WriteInt, "persistent_virtual_foreground", "QuolSDKChat", isThere);
}

Answered VExaCommonJsSdkHandler::j2cRemoveVirtualBackground(ApiCall& call) {
  return Ask(call, ConsentItem::RemoveBackground);
}

Answered VExaCommonJsSdkHandler::FinishRemoveBackground(ApiCall& call) {
  if (call.consent.forMeetingProcess) return ChangeInMeeting(call, VexaServiceHelperPt::kRemoveVB);
  IConfAppDelegate* meeting = call.Meeting();
  if (!meeting) return call.Fail(JsError::Failed);
  if (!meeting->RemoveVirtualBackground()) return call.Fail(JsError::BackgroundNotChanged);
  call.Sink().Call(&IVexaServiceUISink::NotifyVirtualBackgroundChange, kStateBackgroundRemoved);
  return call.Ok();
}

// --- The user's list

// Apps that the user has authorised, and the client's own, add without a question.
Answered VExaCommonJsSdkHandler::HandleAddVBBeforeShowConsent(ApiCall& call) {
  VexaLabAppInfo labApp;
  const bool isAuthorized = QuolAppWebService::GetInstance()->IsAuthorizedApp(call.appId);
  const bool isLabApp = Cache()->FindLabApp(call.appId, labApp, call.runningEnv);
  Log(kLogInfo, "HandleAddVBBeforeShowConsent")
      << "reqId:" << call.requestId << ", appId:" << call.appId << ", runningEnv:" << call.runningEnv
      << ", isAuthorizedApp:" << isAuthorized << ", isLabApp:" << isLabApp;
  if (isAuthorized || isLabApp)
    return call.runningEnv == kMainClientEnv ? HandleVBInPt(call, VexaServiceHelperPt::kAddVB)
                                             : ContinueAddVirtualBackground(call);
  return call.args.IsObject() ? Ask(call, ConsentItem::AddBackground, ReadName(call)) : call.Fail(JsError::BadArguments);
}

Answered VExaCommonJsSdkHandler::FinishAddBackground(ApiCall& call) {
  return call.consent.forMeetingProcess ? HandleVBInPt(call, VexaServiceHelperPt::kAddVB)
                                        : ContinueAddVirtualBackground(call);
}

Answered VExaCommonJsSdkHandler::ContinueAddVirtualBackground(ApiCall& call) {
  const TempFilePtr file = NewBackgroundFile(call.requestId);
  VirtualBackgroundParam param;
  if (!ParseJ2CAddVirtualBackground(call, param)) return call.Fail(JsError::BadArguments);
  if (const int32_t code = PrepareVirtualBackgroundResource(param.image, file)) return call.Fail(code);
  const uint32_t location = IsMeetingEnv(call.runningEnv) ? GetLaunchAppLocation(call) : 0;
  return AddVirtualBackground(file->path, param.name, location) ? call.Ok() : call.Fail(JsError::Failed);
}

bool VExaCommonJsSdkHandler::AddVirtualBackground(const Text& path, const Text& name, uint32_t appLocation) {
  IConfAppDelegate* meeting = Meeting();
  if (!meeting || !meeting->AddVirtualBackgroundItem(path, name, appLocation == kImageGenerator)) return false;
  GetMeetingUISink().Call(&IVexaServiceUISink::NotifyVirtualBackgroundChange, kStateBackgroundAdded);
  return true;
}

Answered VExaCommonJsSdkHandler::j2cDeleteVirtualBackground(ApiCall& call, const Text& itemName) {
  return Ask(call, ConsentItem::DeleteBackground, itemName);
}

Answered VExaCommonJsSdkHandler::FinishDeleteBackground(ApiCall& call) {
  if (call.consent.forMeetingProcess) return HandleVBInPt(call, VexaServiceHelperPt::kDeleteVB);
  Text id;
  if (!call.args.ReadNonEmpty("backgroundId", id)) return call.Fail(JsError::BadArguments);
  return call.Answer(DeleteVirtualBackground(id));
}

int32_t VExaCommonJsSdkHandler::DeleteVirtualBackground(const Text& backgroundId) {
  IConfAppDelegate* meeting = Meeting();
  const HostPtr<IVexaServiceUISink> sink = GetMeetingUISink();
  if (!meeting || !sink) return JsError::Failed;
  if (const int32_t code = meeting->DeleteVirtualBackground(backgroundId)) return code;
  sink.Call(&IVexaServiceUISink::NotifyVirtualBackgroundChange, kStateBackgroundDeleted);
  return JsError::Ok;
}

// --- Reading

Answered VExaCommonJsSdkHandler::j2cGetVirtualBackgroundData(ApiCall& call) {
  return Ask(call, ConsentItem::ReadBackground);
}

Answered VExaCommonJsSdkHandler::FinishReadBackground(ApiCall& call) {
  if (call.consent.forMeetingProcess) return HandleVBInPt(call, VexaServiceHelperPt::kGetVBData);
  Text id;
  if (!call.args.ReadNonEmpty("backgroundId", id)) return call.Fail(JsError::BadArguments);
  IConfAppDelegate* meeting = call.Meeting();
  if (!meeting) return call.Fail(JsError::Failed);
  if (!meeting->HasVirtualBackgroundItem(id)) return call.Fail(JsError::BadArguments);
  Text thumbnail, image, json;
  if (!meeting->GetVirtualBackgroundItemInfo(id, thumbnail, image)) return call.Fail(JsError::Failed);
  const int32_t code = ComposeVirtualBackgroundDataJson(thumbnail, image, json);
  return code ? call.Fail(code) : call.Ok(json);
}

int32_t ComposeVirtualBackgroundDataJson(const Text& thumbnailPath, const Text& imagePath, Text& json) {
  Json::Value data;
  Text thumbnail, image;
  if (!imagePath.IsEmpty()) {
    if (!VexaUtil::Base64EncodeByFile(imagePath, image)) return JsError::Failed;
    data["imageData"]["data"] = ToJson(image);
  }
  // Some clients have no small one, and name the image twice.
  if (VexaUtil::Base64EncodeByFile(thumbnailPath, thumbnail) &&
      image.GetLength() + thumbnail.GetLength() <= VexaUtil::kMostEncodedBytes)
    data["thumbnailImageData"]["data"] = ToJson(thumbnail);
  if (data.isNull()) return JsError::Failed;
  json = VexaUtil::JsonToString(data);
  return JsError::Ok;
}

bool VExaCommonJsSdkHandler::ComposeCurrentVirtualBackgroundJson(Text& json) {
  IConfAppDelegate* meeting = Meeting();
  VirtualBackgroundItem item;
  if (!meeting || !meeting->GetCurrentVirtualBackground(item)) return false;
  Json::Value answer;
  answer["currentBackgroundSetting"] = item.isNone ? "none" : item.isBlur ? "blur" : "background";
  if (!item.isNone && !item.isBlur) answer["currentBackground"] = DescribeBackground(item);
  json = VexaUtil::JsonToString(answer);
  return true;
}

// --- For the main client's pages, the meeting's process does it

Answered VExaCommonJsSdkHandler::HandleVBInPt(ApiCall& call, int32_t action) {
  VexaServiceHelperPt* services = call.MainClientServices();
  if (!services) return call.Fail(JsError::Failed);
  Json::Value request;
  if (action == VexaServiceHelperPt::kAddVB) {
    const TempFilePtr file = NewBackgroundFile(call.requestId);
    VirtualBackgroundParam param;
    if (!ParseJ2CAddVirtualBackground(call, param)) return call.Fail(JsError::BadArguments);
    if (const int32_t code = PrepareVirtualBackgroundResource(param.image, file)) return call.Fail(code);
    request["vbPath"] = ToJson(file->path);
    request["vbName"] = ToJson(param.name);
  } else {
    Text id;
    if (!call.args.ReadNonEmpty("backgroundId", id)) return call.Fail(JsError::BadArguments);
    request["vbId"] = ToJson(id);
  }
  const Text data = VexaUtil::JsonToString(request);
  const bool isSent = services->SendIpcToConfToHandleVB(call.requestId, data, action, call.webviewId);
  return isSent ? call.Later() : call.Fail(JsError::Failed);
}

}  // namespace quol_apps
