// Video frames for the meeting, handed over in shared memory.
#pragma once

#include <atomic>
#include <cstdint>
#include <string>
#include <vector>

#include "platform/KorString.h"

class VideoTransferBase {
 public:
  explicit VideoTransferBase(Text name) : mName(std::move(name)) {}
  virtual ~VideoTransferBase() = default;
  VideoTransferBase(const VideoTransferBase&) = delete;

  bool IsQuitting() const { return mQuitting; }
  bool IsInited() const { return mInited; }
  virtual bool Init() { return mInited = true; }

 protected:
  const Text mName;
  std::atomic<bool> mQuitting = false;
  std::atomic<bool> mInited = false;
};

struct VideoDirtyRect {
  int32_t x = 0;
  int32_t y = 0;
  int32_t width = 0;
  int32_t height = 0;
};

class VideoTransferSender : public VideoTransferBase {
 public:
  using VideoTransferBase::VideoTransferBase;
  ~VideoTransferSender() override;
  bool InitSharedMemoryBuffers();
  // The pixels are 32-bit BGRA, rows without padding.
  bool SaveToSharedMemory(const std::vector<VideoDirtyRect>& dirty, const void* pixels, int32_t width, int32_t height);
};

namespace platform {

// What the meeting reads from the buffer of a name.
struct VideoBuffer {
  bool isOpen = false;  // a sender has it
  int32_t frames = 0;
  int32_t width = 0;
  int32_t height = 0;
  std::string pixels;  // of the newest frame
};
VideoBuffer GetVideoBuffer(const Text& name);

}  // namespace platform
