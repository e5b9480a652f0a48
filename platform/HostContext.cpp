/*
 * Holds a few facts about the process, the paths of a picture folder, and a locked map of small
 * integer settings. The process facts and the settings start over whenever platform::Reset runs.
 * The settings object is created once and never destroyed, so a pointer from GetAppContext stays
 * valid even after the service is taken away.
 */
#include "platform/HostContext.h"

#include <atomic>
#include <cstdlib>
#include <filesystem>

#include "platform/Control.h"
#include "platform/FileName.h"

namespace {

std::atomic<int> g_processType = Kor::kMainClientProcess;
std::atomic<bool> g_multiProcess = true;

Kor::AppContext& TheContext() {
  static auto* context = new Kor::AppContext;
  return *context;
}

const platform::OnReset g_reset([] {
  g_processType = Kor::kMainClientProcess;
  g_multiProcess = true;
  TheContext().Clear();
});

}  // namespace

namespace Kor {

int GetProcessType() { return g_processType; }
bool IsMultiProcessArchitect() { return g_multiProcess; }

Text GetCurrentTimeZone() {
  if (const char* zone = std::getenv("TZ"); zone && *zone) return *zone == ':' ? zone + 1 : zone;
  std::error_code error;
  // A failed read leaves the link empty, which ends in "UTC". A link to
  // "/usr/share/zoneinfo/Europe/Berlin" gives "Europe/Berlin".
  const std::string link = std::filesystem::read_symlink("/etc/localtime", error).string();
  constexpr std::string_view kFolder = "zoneinfo/";
  const size_t at = link.find(kFolder);
  return at == link.npos ? Text("UTC") : Text(link.substr(at + kFolder.size()));
}

Text GetQuolVideoForegroundCustomPath() {
  const Text folder = CFileName::GetSpecialDirectory(5, 1);
  // Without a data folder the suffix alone would name a folder at the root.
  return folder.IsEmpty() ? folder : folder + "/VirtualForeground";
}

Text GetQuolVideoForegroundCustomFilePath(const Text& name) {
  const Text folder = GetQuolVideoForegroundCustomPath();
  // A slash in the name could lead out of the folder.
  if (folder.IsEmpty() || name.Str().find('/') != std::string::npos) return {};
  return folder + "/" + (name.IsEmpty() ? Text("custom.png") : name);
}

bool AppContext::ReadInt(const Text& key, const Text& section, int32_t& out) const {
  // Comes before the lock, so that the hook doesn't run while the settings are locked.
  platform::Enter("AppContext");
  std::lock_guard guard(mMutex);
  const auto found = mValues.find({key, section});
  if (found == mValues.end()) return false;
  out = found->second;
  return true;
}

bool AppContext::ReadBool(const Text& key, const Text& section, bool& out) const {
  int32_t value;
  // ReadInt takes the lock, which isn't recursive, so it mustn't be held here.
  if (!ReadInt(key, section, value)) return false;
  out = value != 0;
  return true;
}

bool AppContext::WriteInt(const Text& key, const Text& section, int32_t value) {
  platform::Enter("AppContext");
  std::lock_guard guard(mMutex);
  mValues[{key, section}] = value;
  return true;
}

void AppContext::Clear() {
  platform::Enter("AppContext");
  std::lock_guard guard(mMutex);
  mValues.clear();
}

AppContext* GetAppContext() { return platform::IsAvailable(platform::Service::AppContext) ? &TheContext() : nullptr; }

}  // namespace Kor

void platform::SetProcessType(int type) { g_processType = type; }
void platform::SetMultiProcess(bool multiProcess) { g_multiProcess = multiProcess; }
