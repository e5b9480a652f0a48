/*
 * Finds the client's data folder, answers whether files exist, and decides which paths may be
 * removed. The folder is the one given to SetDataFolder or, while none is set, a temporary one
 * made on first use and deleted at exit. The removal check resolves links in the path's folder and
 * in both permitted roots before comparing them.
 */
#include "platform/FileName.h"

#include <sys/stat.h>
#include <unistd.h>

#include <cstdlib>
#include <filesystem>
#include <optional>
#include <string_view>

#include "platform/Control.h"
#include "platform/HostContext.h"
#include "platform/Locked.h"

namespace {

// A folder of this process alone.
struct TemporaryFolder {
  TemporaryFolder() {
    char name[] = "/tmp/quol-data-XXXXXX";
    if (mkdtemp(name)) path = name;
  }
  ~TemporaryFolder() {
    std::error_code ignored;
    if (!path.IsEmpty()) std::filesystem::remove_all(path.c_str(), ignored);
  }
  Text path;
};

// Unset and empty differ: unset means the temporary folder, empty means that there is none.
platform::Locked<std::optional<Text>> g_dataFolder;
const platform::OnReset g_reset([] { g_dataFolder.Lock()->reset(); });

bool IsBelow(std::string_view path, std::string_view folder) {
  // The slash at the border keeps "/database/" from counting as below "/data".
  return path.size() > folder.size() && path.starts_with(folder) && (folder.ends_with('/') || path[folder.size()] == '/');
}

Text RealPath(const char* path) {
  char* resolved = realpath(path, nullptr);
  const Text real = resolved;
  std::free(resolved);
  return real;
}

}  // namespace

void platform::SetDataFolder(const Text& path) { *g_dataFolder.Lock() = path; }

Text Kor::CFileName::GetSpecialDirectory(int, int) {
  if (const auto folder = g_dataFolder.Copy()) return *folder;
  static const TemporaryFolder temporary;
  return temporary.path;
}

bool Kor::CFileName::IsExists() const { return !IsEmpty() && access(c_str(), F_OK) == 0; }

bool MakeDirectory(const Text& path) { return mkdir(path.c_str(), 0700) == 0; }

bool kor_safe_path(const char* path) {
  if (!path || *path != '/') return false;
  const std::string_view name(path);
  if (name.ends_with('/') || name.ends_with("/..") || name.find("/../") != name.npos) return false;
  // The folder is what has to be real: the file itself may be a link, which is removed and not followed.
  const Text folder = RealPath(Text(name.substr(0, name.rfind('/') + 1)).c_str());
  if (folder.IsEmpty()) return false;
  const Text dataFolder = Kor::CFileName::GetSpecialDirectory(Kor::CFileName::kDataFolder, 1);
  for (const Text& root : {dataFolder, Kor::GetQuolVideoForegroundCustomPath()}) {
    // A root that is empty or doesn't exist can't be resolved and is passed over.
    const Text real = RealPath(root.c_str());
    // The added slash lets a file right inside the root pass: "/data/" is longer than "/data".
    if (!real.IsEmpty() && IsBelow((folder + "/").Str(), real.Str())) return true;
  }
  return false;
}
