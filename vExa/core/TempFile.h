// Files that the module makes for a while.
#pragma once

#include <filesystem>
#include <functional>
#include <memory>
#include <utility>

#include "platform/KorString.h"

namespace quol_apps {

// Goes with the last who keeps it.
struct TempFile {
  explicit TempFile(Text path) : path(std::move(path)) {}
  TempFile(const TempFile&) = delete;
  ~TempFile();

  const Text path;
};
using TempFilePtr = std::shared_ptr<const TempFile>;

// A place for a picture or a photo; null without a data folder. The name is a GUID of ours.
TempFilePtr NewTempPicture(const Text& name);
TempFilePtr NewTempPicture();
TempFilePtr NewTempPhoto();

// What a process that was killed has left: files that `isTemporary` knows and nobody has written for a day.
void RemoveAbandonedFiles(const std::filesystem::path& folder,
                          const std::function<bool(const std::filesystem::path&)>& isTemporary);

}  // namespace quol_apps
