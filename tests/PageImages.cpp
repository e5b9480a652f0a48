// The pictures of pages: how they are read, and the bitmap files that the client shows.
#include <fstream>
#include <sstream>

#include "platform/Encoding.h"
#include "tests/support/HostTest.h"
#include "vExa/core/VexaUtil.h"

using namespace quol_apps;

namespace {

using PageImages = tests::HostTest;

// The bytes count up from 0, four to a pixel, so a value tells its own place: pixel 3 holds 12,
// 13, 14 and 15. The bitmap test below relies on this to see where each byte went.
std::string Pixels(size_t pixels) {
  std::string bytes;
  for (size_t i = 0; i < 4 * pixels; ++i) bytes.push_back(static_cast<char>(i));
  return bytes;
}

TEST_F(PageImages, AreReadOrRefused) {
  const std::string six = platform::Base64Encode(Pixels(6));
  const struct {
    const char* params;  // "bitmap" is added: 3 x 2 pixels
    bool ok;
    // Counted in pixels, not bytes: a width of 2 with a padding of 1 gives 3. A padding of
    // 2147483647 is refused because the sum with the width does not fit this type.
    int32_t stride;
  } cases[] = {
      {R"({"width":3,"height":2})", true, 3},
      {R"({"width":3,"height":2,"options":{"colorModel":"rgba"}})", true, 3},
      {R"({"width":2,"height":2,"options":{"padding":1}})", true, 3},
      {R"({"width":3,"height":3})", false, 0},
      {R"({"width":0,"height":2})", false, 0},
      {R"({"width":3,"height":-3})", false, 0},
      {R"({"width":"3","height":2})", false, 0},
      {R"({"width":1e10,"height":2})", false, 0},
      {R"({"width":1073741824,"height":1073741824})", false, 0},  // its size has more than 32 bits
      {R"({"width":3,"height":2,"options":{"padding":-1}})", false, 0},
      {R"({"width":3,"height":2,"options":{"padding":2147483647}})", false, 0},
  };
  for (const char* prefix : {"", "data:object/Uint8ClampedArray;base64,"}) {
    for (const auto& [params, ok, stride] : cases) {
      Json::Value json = tests::Parse(params);
      json["bitmap"] = prefix + six;
      // A new image for each case, so a stride left by an earlier case cannot pass for this one's.
      VexaImageParas image;
      EXPECT_EQ(VexaUtil::ParseJ2CImageParas(json, image), ok) << params;
      if (ok) {
        EXPECT_EQ(image.stride, stride) << params;
      }
    }
  }
  VexaImageParas image;
  // Here the sizes are good and the picture itself is absent.
  EXPECT_FALSE(VexaUtil::ParseJ2CImageParas(tests::Parse(R"({"width":3,"height":2})"), image));
  EXPECT_FALSE(VexaUtil::ParseJ2CImageParas(tests::Parse(R"({"imageData":5,"width":1,"height":1})"), image));
}

TEST_F(PageImages, BecomeBitmapsFromTheLastRowUp) {
  VexaImageParas image;
  image.width = 2;
  image.height = 2;
  image.stride = 3;  // the third pixel of a row is padding
  image.bitmap = Pixels(6);
  const Text path = VexaUtil::GetTempBmpPath("picture");
  ASSERT_TRUE(VexaUtil::SaveAsBmpFile(path, image));
  std::stringstream file;
  file << std::ifstream(path.c_str(), std::ios::binary).rdbuf();
  const std::string bytes = file.str();
  // 54 bytes of headers, then 2 x 2 pixels of four bytes. The padding pixel of each row is not
  // written.
  ASSERT_EQ(bytes.size(), 54u + 16u);
  // 0x46 is 70, the size of the whole file, lowest byte first. The length is given because the
  // text contains zeros.
  EXPECT_EQ(bytes.substr(0, 6), std::string("BM\x46\0\0\0", 6));
  // The last row begins at pixel 3, after two pixels and one of padding. Its bytes 0C 0D 0E 0F
  // come out as 0E 0D 0C 0F: the first and third change places, the fourth stays.
  EXPECT_EQ(bytes.substr(54), std::string("\x0E\x0D\x0C\x0F\x12\x11\x10\x13\x02\x01\x00\x03\x06\x05\x04\x07", 16));

  // Three rows of three pixels need 36 bytes, and the bitmap has 24.
  image.height = 3;
  EXPECT_FALSE(VexaUtil::SaveAsBmpFile(path, image));
  // With the height right again, the path is the one thing left to fail: it leads through a file
  // as if that were a folder.
  image.height = 2;
  EXPECT_FALSE(VexaUtil::SaveAsBmpFile(path + "/below/a/file", image));
  EXPECT_TRUE(VexaUtil::GetTempBmpPath("../picture").IsEmpty());
}

}  // namespace
