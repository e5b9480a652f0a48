/*
 * Keeps the newest frame of each named sender in one map behind a lock. InitSharedMemoryBuffers
 * has to run before SaveToSharedMemory accepts frames; the destructor closes the entry but leaves
 * its last picture, and GetVideoBuffer hands out a copy made under the lock.
 */
#include "platform/VideoTransfer.h"

#include <map>

#include "platform/Control.h"
#include "platform/Locked.h"

namespace {

using Buffers = std::map<Text, platform::VideoBuffer>;

platform::Locked<Buffers>& TheBuffers() {
  static auto* buffers = new platform::Locked<Buffers>;
  return *buffers;
}

const platform::OnReset g_reset([] { TheBuffers().Lock()->clear(); });

}  // namespace

VideoTransferSender::~VideoTransferSender() {
  mQuitting = true;
  (*TheBuffers().Lock())[mName].isOpen = false;
}

bool VideoTransferSender::InitSharedMemoryBuffers() {
  (*TheBuffers().Lock())[mName] = {.isOpen = true};
  return true;
}

bool VideoTransferSender::SaveToSharedMemory(const std::vector<VideoDirtyRect>& dirty, const void* pixels, int32_t width,
                                             int32_t height) {
  if (!pixels || width <= 0 || height <= 0 || dirty.empty()) return false;
  auto buffers = TheBuffers().Lock();
  platform::VideoBuffer& buffer = (*buffers)[mName];
  if (!buffer.isOpen) return false;
  ++buffer.frames;
  buffer.width = width;
  buffer.height = height;
  // A 1280 x 720 frame copies 4 * 1280 * 720 = 3686400 bytes; multiplying as size_t keeps large
  // sizes from overflowing int32_t.
  buffer.pixels.assign(static_cast<const char*>(pixels),
                       size_t{4} * static_cast<size_t>(width) * static_cast<size_t>(height));
  return true;
}

platform::VideoBuffer platform::GetVideoBuffer(const Text& name) { return (*TheBuffers().Lock())[name]; }
