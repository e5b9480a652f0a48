/*
 * Hands out paths for temporary files and deletes each file when the last holder of its path lets
 * go. Making a path first sweeps two folders for leftovers whose holder never got to do so. Only
 * the path is made here, not the file.
 */
#include "vExa/core/TempFile.h"

#include <cctype>
#include <chrono>
#include <string>
#include <system_error>

#include "platform/Guid.h"
#include "vExa/core/VexaUtil.h"

namespace quol_apps {
namespace fs = std::filesystem;
namespace {

constexpr std::chrono::hours kLongestUse{24};

// "8D2A4A0C-7C5B-4F0E-9E1B-0A5B2C3D4E5F". The folders hold icons too, and files of the client's other modules.
bool IsGuid(const std::string& name) {
  if (name.size() != 36) return false;
  // Positions 8, 13, 18 and 23 must be hyphens, the other 32 hex digits. The cast is needed
  // because isxdigit is undefined for negative chars.
  for (size_t i = 0; i < name.size(); ++i)
    if (i == 8 || i == 13 || i == 18 || i == 23 ? name[i] != '-' : !std::isxdigit(static_cast<unsigned char>(name[i])))
      return false;
  return true;
}

// Whoever adds a file looks after those that nobody removes any more, so that they never pile up.
TempFilePtr Make(const Text& path) {
  if (path.IsEmpty()) return nullptr;
  for (const Text& folder : {VexaUtil::GetAppIconFolder(), VexaUtil::GetTempBmpPath("any")})
    RemoveAbandonedFiles(fs::path(folder.Str()).parent_path(), [](const fs::path& file) {
      return IsGuid(file.stem()) && (!file.has_extension() || file.extension() == ".bmp");
    });
  return std::make_shared<TempFile>(path);
}

}  // namespace

TempFile::~TempFile() { RemoveFile(path); }

TempFilePtr NewTempPicture(const Text& name) { return Make(VexaUtil::GetTempBmpPath(name)); }
TempFilePtr NewTempPicture() { return NewTempPicture(Kor::KorGUID().ToText()); }

TempFilePtr NewTempPhoto() {
  const Text folder = VexaUtil::GetAppIconFolder();
  // With an empty folder the bare GUID would name a file in the working directory, so the path
  // stays empty and Make returns null.
  return Make(folder.IsEmpty() ? Text() : folder + Kor::KorGUID().ToText());
}

void RemoveAbandonedFiles(const fs::path& folder, const std::function<bool(const fs::path&)>& isTemporary) {
  const auto tooOld = fs::file_time_type::clock::now() - kLongestUse;
  std::error_code error;
  // A folder that can't be opened gives an iterator equal to end, so the loop is skipped instead
  // of throwing.
  for (fs::directory_iterator file(folder, error), end; file != end; file.increment(error))
    if (isTemporary(file->path()) && file->last_write_time(error) < tooOld) fs::remove(file->path(), error);
}

}  // namespace quol_apps
