// Pictures of pages as bitmap files, for the client to use as a background.
#include <algorithm>
#include <initializer_list>
#include <iterator>
#include <ostream>
#include <string>

#include "vExa/core/Log.h"
#include "vExa/core/ModuleLock.h"
#include "vExa/core/VexaUtil.h"

namespace quol_apps::VexaUtil {
namespace {

constexpr uint32_t kBmpId = 'B' | 'M' << 8;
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

struct HeaderField {
  const char* name;
  int bytes;
  uint64_t value;
};

struct HexForLog {
  uint64_t value;
  friend std::ostream& operator<<(std::ostream& out, HexForLog number) { return out << std::hex << number.value; }
};

// Answers how many bytes were written.
size_t WriteAll(int file, const std::string& bytes) {
  size_t done = 0;
  while (done < bytes.size()) {
    const size_t written = WriteFile(file, bytes.data() + done, bytes.size() - done);
    if (written == 0) break;
    done += written;
  }
  return done;
}

// Numbers stand in the file with their lowest byte first.
bool WriteHeader(int file, const char* title, std::initializer_list<HeaderField> fields) {
  Log(kLogInfo, "SaveAsBmpFile") << title;
  std::string bytes;
  for (const HeaderField& field : fields) {
    Log(kLogInfo, "SaveAsBmpFile") << "    " << field.name << ":\t" << field.value << "\t(0x" << HexForLog{field.value}
                                   << ")";
    for (int i = 0; i < field.bytes; ++i) bytes.push_back(static_cast<char>(field.value >> (8 * i)));
  }
  const size_t written = WriteAll(file, bytes);
  if (written == bytes.size()) return true;
  Log(kLogFailure, "WriteToFile") << (bytes.size() == kDibHeaderSize ? " Bitmap DIB header" : " Bitmap header")
                                  << " write size mismatch: attempted to write " << bytes.size() << " bytes, but wrote "
                                  << written;
  return false;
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
  Log(kLogInfo, "SaveAsBmpFile") << " Creted Bitmap file " << kMasked << " color model index: " << image.colorModel;
  bool written = WriteHeader(file, "Bitmap header:",
                             {{"id", 2, kBmpId},
                              {"size", 4, imageSize + kFileHeaderSize + kDibHeaderSize},
                              {"res1", 2, 0},
                              {"res2", 2, 0},
                              {"dataOffset", 4, kFileHeaderSize + kDibHeaderSize}});
  written = written && WriteHeader(file, "DIB Bitmap header:",
                                   {{"headerSize", 4, kDibHeaderSize},
                                    {"width", 4, width},
                                    {"height", 4, height},
                                    {"colorPlanes", 2, 1},
                                    {"bitsPerPixel", 2, 8 * model.bytes},
                                    {"compression", 4, 0},
                                    {"imageSize", 4, imageSize},
                                    {"horizRes", 4, kPixelsPerMetre},
                                    {"vertRes", 4, kPixelsPerMetre},
                                    {"paletteSize", 4, 0},
                                    {"numImportColors", 4, 0}});

  std::string row(storedRow, '\0');
  for (uint64_t y = height; written && y-- > 0;) {  // the last row comes first
    const char* source = image.bitmap.c_str() + y * sourceRow;
    char* target = row.data();
    for (uint64_t x = 0; x < width; ++x, source += model.bytes)
      for (uint32_t k = 0; k < model.bytes; ++k) *target++ = source[model.from[k]];
    written = WriteAll(file, row) == row.size();
  }
  CloseFile(file);
  Log(written ? kLogInfo : kLogFailure, "SaveAsBmpFile")
      << (written ? " Wrote " : " could not write ") << storedRow * height << " bytes of pixel data";
  return written;
}

}  // namespace quol_apps::VexaUtil
