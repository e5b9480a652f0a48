/*
 * Gets frames of the local camera from the meeting's media pipe and turns them into bitmaps.
 * Starting registers the one sink object, opens the pipe and then asks for frames; stopping goes
 * the other way round. In between, OnData takes the module's lock and passes each frame to the
 * meeting's service helper. The sink keeps no state: start and stop each look the meeting up anew.
 */
#include "vExa/services/VexaPipeMgr.h"

#include <algorithm>

#include "vExa/core/Log.h"
#include "vExa/core/ModuleParts.h"
#include "vExa/meeting/IConfAppDelegate.h"
#include "vExa/services/VexaServiceHelperConf.h"

namespace quol_apps {
namespace {

constexpr uint32_t kCameraPipe = 27;
enum Control : uint32_t { kOpen = 0, kClose = 1 };
enum Command : uint32_t { kStartFrames = 117, kStopFrames = 118 };

struct CameraPayload {
  uint64_t reserved;
  const VexaCameraFrame* frame;
};

// The meeting's media pipe, and whose camera is meant.
struct MyCamera {
  // Without a meeting the pipe stays null, which callers test before they use the rest.
  MyCamera() {
    IConfAppDelegate* meeting = Meeting();
    if (!meeting) return;
    userId = meeting->GetMyUserId();
    pipe = meeting->GetMediaPipe();
  }
  uint32_t Set(Control control) const { return pipe.Call(&IMediaPipe::ControlPipe, kCameraPipe, control, 0u, 0u); }
  bool Send(Command command) const {
    return pipe.Call(&IMediaPipe::SendCommand, command, &userId, uint32_t{sizeof userId}) == 0;
  }

  uint32_t userId = 0;
  HostPtr<IMediaPipe> pipe;
};

// Clamps first, because converting an out-of-range double to a byte is undefined. Fractions are
// cut: 240.75 gives 240.
uint8_t ToByte(double value) { return static_cast<uint8_t>(std::clamp(value, 0.0, 255.0)); }

}  // namespace

VexaPipeMgr* VexaPipeMgr::GetInstance() {
  static VexaPipeMgr* const instance = new VexaPipeMgr;
  return instance;
}

bool VexaPipeMgr::StartTakeMyPhoto(const std::function<bool()>& isStillWanted) {
  const MyCamera camera;
  if (!camera.pipe || camera.pipe.Call(&IMediaPipe::RegisterSink, kCameraPipe, GetInstance()) != 0) return false;
  if (camera.Set(kOpen) != 0) return false;
  if (camera.Send(kStartFrames)) {
    if (isStillWanted()) return true;
    camera.Send(kStopFrames);
  }
  // Reached when the frames did not start or are no longer wanted; the pipe is open by then.
  camera.Set(kClose);
  return false;
}

bool VexaPipeMgr::StopTakeMyPhoto() {
  const MyCamera camera;
  if (!camera.pipe) return false;
  const bool isStopped = camera.Send(kStopFrames);
  // Closes even if the stop command failed; success needs both.
  const uint32_t closed = camera.Set(kClose);
  Log(kLogInfo, "[VexaPipeMgr::StopTakeMyPhoto] control pipe ret") << closed;
  return isStopped && closed == 0;
}

uint32_t VexaPipeMgr::OnData(uint32_t pipeType, uint32_t, void* data, uint32_t length) {
  // The length is checked before the cast below relies on the payload's layout.
  if (pipeType != kCameraPipe || !data || length != sizeof(CameraPayload)) return 0;
  ModuleLock::Hold hold;
  if (VexaServiceHelperConf* services = VexaInterfaceImpl::GetMeetingHelper())
    services->OnTakeMyPhotoData(static_cast<const CameraPayload*>(data)->frame);
  return 0;
}

// Both chroma planes have half the width and half the height; the last column and row of an odd size share the one before.
bool Yuv420ToBitmap(const VexaCameraFrame& frame, VexaPhotoBitmap& bitmap) {
  const size_t width = frame.width, height = frame.height, chromaWidth = width / 2, chromaHeight = height / 2;
  // A side of 1 has no chroma sample, and the "- 1" below would wrap around.
  if (!frame.pixels || chromaWidth == 0 || chromaHeight == 0) {
    Log(kLogFailure, "Yuv420ToBitmap") << "Yuv420 is NULL";
    return false;
  }
  ModuleLock::Release away;
  const uint8_t* luma = frame.pixels;
  const uint8_t* const reds = frame.pixels + width * height;
  // At 640 x 480 the reds start at byte 307200 and the blues at 384000.
  const uint8_t* const blues = frame.pixels + width * height * 5 / 4;
  bitmap.width = frame.width;
  bitmap.height = frame.height;
  bitmap.pixels.resize(width * height * 4);
  uint8_t* out = bitmap.pixels.data();
  for (size_t row = 0; row < height; ++row)
    for (size_t column = 0; column < width; ++column) {
      const size_t chroma = std::min(row / 2, chromaHeight - 1) * chromaWidth + std::min(column / 2, chromaWidth - 1);
      // 128 means no colour: with both samples at 128, all three channels equal y.
      const double y = *luma++, blue = blues[chroma] - 128.0, red = reds[chroma] - 128.0;
      *out++ = ToByte(y + 1.779 * blue);
      *out++ = ToByte(y - 0.3455 * blue - 0.7169 * red);
      *out++ = ToByte(y + 1.4075 * red);
      *out++ = 255;
    }
  return true;
}

}  // namespace quol_apps
