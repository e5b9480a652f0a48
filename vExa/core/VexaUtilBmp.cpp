// Pictures of pages as bitmap files, for the client to use as a background.
#include <algorithm>
#include <cstring>
#include <string>

#include "vExa/core/Log.h"
#include "vExa/core/ModuleLock.h"
#include "vExa/core/VexaUtil.h"

namespace quol_apps::VexaUtil {
namespace {

constexpr uint32_t kFileHeaderSize = 14;
constexpr uint32_t kDibHeaderSize = 40;
constexpr uint32_t kPixelsPerMetre = 2835;  // 72 dpi

// For each byte of a stored pixel (blue, green, red, alpha) the byte of the page's pixel.
struct ColorModel {
  uint32_t bytes;
  uint8_t from[4];
};
constexpr ColorModel kColorModels[] = {
    {3, {2, 1, 0}}, {3, {0, 1, 2}}, {4, {2, 1, 0, 3}}, {4, {0, 1, 2, 3}}, {4, {3, 2, 1, 0}}};

// Numbers stand in the file with their lowest byte first.
class Header {
 public:
  Header& Put(uint64_t value, int bytes) {
    for (int i = 0; i < bytes; ++i) bytes_.push_back(static_cast<char>(value >> (8 * i)));
    return *this;
  }
  const std::string& Bytes() const { return bytes_; }

 private:
  std::string bytes_;
};

bool WriteAll(int file, const std::string& bytes) {
  for (size_t done = 0; done < bytes.size();) {
    const size_t written = WriteFile(file, bytes.data() + done, bytes.size() - done);
    if (written == 0) return false;
    done += written;
  }
  return true;
}

}  // namespace

bool SaveAsBmpFile(const Text& path, const VexaImageParas& image) {
  const bool known = image.colorModel >= 0 && size_t(image.colorModel) < std::size(kColorModels);
  if (!known || image.width < 1 || image.height < 1) {
    Log(kLogFailure, "SaveAsBmpFile") << " bad image, color model index: " << image.colorModel;
    return false;
  }
  const ColorModel& model = kColorModels[image.colorModel];
  const uint64_t width = image.width, height = image.height;
  const uint64_t sourceRow = uint64_t(std::max(image.stride, image.width)) * model.bytes;
  const uint64_t storedRow = (width * model.bytes + 3) / 4 * 4;
  const uint64_t imageSize = width * height * model.bytes;
  const uint64_t pixels = image.bitmap.GetLength();
  // The last row needs no padding behind it.
  if ((height - 1) > pixels / sourceRow || (height - 1) * sourceRow + width * model.bytes > pixels ||
      storedRow * height > UINT32_MAX - kFileHeaderSize - kDibHeaderSize) {
    Log(kLogFailure, "SaveAsBmpFile") << "bitmap size mismatch: expected at least " << imageSize << ", but got " << pixels;
    return false;
  }

  ModuleLock::Release away;
  int file = -1;
  OpenFile(file, path);
  if (file == -1) {
    Log(kLogFailure, "SaveAsBmpFile") << " cannot create the file";
    return false;
  }
  Header header;
  header.Put('B' | 'M' << 8, 2).Put(imageSize + kFileHeaderSize + kDibHeaderSize, 4).Put(0, 4);
  header.Put(kFileHeaderSize + kDibHeaderSize, 4);
  header.Put(kDibHeaderSize, 4).Put(width, 4).Put(height, 4).Put(1, 2).Put(8 * model.bytes, 2).Put(0, 4).Put(imageSize, 4);
  header.Put(kPixelsPerMetre, 4).Put(kPixelsPerMetre, 4).Put(0, 8);
  bool written = WriteAll(file, header.Bytes());

  std::string row(storedRow, '\0');
  for (uint64_t y = height; written && y-- > 0;) {  // the last row comes first
    const char* source = image.bitmap.c_str() + y * sourceRow;
    char* target = row.data();
    for (uint64_t x = 0; x < width; ++x, source += model.bytes)
      for (uint32_t k = 0; k < model.bytes; ++k) *target++ = source[model.from[k]];
    written = WriteAll(file, row);
  }
  CloseFile(file);
  Log(written ? kLogInfo : kLogFailure, "SaveAsBmpFile")
      << (written ? " Wrote " : " could not write ") << storedRow * height << " bytes of pixel data";
  return written;
}

}  // namespace quol_apps::VexaUtil
