// A place in the meeting's picture, as the host and the meeting take it.
#pragma once

#include <array>
#include <cstdint>

namespace quol_apps {

struct Rect64 {
  int64_t left = 0;
  int64_t top = 0;
  int64_t right = 0;
  int64_t bottom = 0;
};

// What the host makes of an image that the meeting draws over the camera; the module only carries it.
using CameraImageDescriptor = std::array<uint8_t, 32>;

}  // namespace quol_apps
