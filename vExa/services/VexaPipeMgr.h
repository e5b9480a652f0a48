// The pipe through which the meeting hands out frames of my camera, for photos.
#pragma once

#include <cstdint>
#include <functional>

#include "platform/meeting/HostRecords.h"
#include "vExa/services/ServiceRecords.h"

namespace quol_apps {

class VexaPipeMgr final : public tqv_media_pipe_it {
 public:
  static VexaPipeMgr* GetInstance();  // never freed: the meeting may hold it for as long as the process lives

  // Between the two, frames go to the meeting's service helper. A start that fails leaves the pipe closed.
  // So does one that is no longer wanted at its end: a stop in the meantime found nothing to close yet.
  static bool StartTakeMyPhoto(const std::function<bool()>& isStillWanted);
  static bool StopTakeMyPhoto();

  uint32_t OnData(uint32_t pipeType, uint32_t, void* data, uint32_t length) override;  // on a thread of the meeting's
};

// False for a frame without a picture. Lets the module's lock go meanwhile.
bool Yuv420ToBitmap(const VexaCameraFrame& frame, VexaPhotoBitmap& bitmap);

}  // namespace quol_apps
