#include "platform/Settings.h"

#include <fcntl.h>
#include <json/json.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cstdio>
#include <fstream>
#include <map>
#include <mutex>
#include <tuple>

#include "platform/Control.h"
#include "platform/Convert.h"

namespace {

using Values = std::map<std::pair<Text, Text>, Text>;  // by section and key

// Holds the file for this process, against the others, as long as it lives.
class FileLock {
 public:
  FileLock(const Text& path, int kind) : mFile(open((path + ".lock").c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600)) {
    while (mFile >= 0 && flock(mFile, kind) != 0 && errno == EINTR) {
    }
  }
  ~FileLock() {
    if (mFile >= 0) close(mFile);
  }
  FileLock(const FileLock&) = delete;

 private:
  int mFile;
};

class Store {
 public:
  static Store& Get() {
    platform::Enter("Settings");
    static Store* store = new Store;
    return *store;
  }

  void Use(const Text& path) {
    std::lock_guard guard(mMutex);
    mPath = path;
    mVersion = {};
    mValues.clear();
  }

  bool Read(const Text& section, const Text& key, Text& out) {
    std::lock_guard guard(mMutex);
    if (!mPath.IsEmpty()) {
      FileLock lock(mPath, LOCK_SH);
      Load();
    }
    const auto found = mValues.find({section, key});
    if (found == mValues.end()) return false;
    out = found->second;
    return true;
  }

  // With `expected`, only while the key holds it.
  bool Write(const Text& section, const Text& key, const Text& value, const Text* expected = nullptr) {
    std::lock_guard guard(mMutex);
    if (mPath.IsEmpty()) return Change(section, key, value, expected);
    FileLock lock(mPath, LOCK_EX);
    Load();
    return Change(section, key, value, expected) && Save();
  }

 private:
  using Version = std::tuple<ino_t, off_t, time_t, long>;

  bool Change(const Text& section, const Text& key, const Text& value, const Text* expected) {
    const auto found = mValues.find({section, key});
    if (expected && (found == mValues.end() ? !expected->IsEmpty() : found->second != *expected)) return false;
    mValues[{section, key}] = value;
    return true;
  }

  void Load() {
    struct stat info {};
    if (stat(mPath.c_str(), &info) != 0) return mValues.clear();
    const Version version{info.st_ino, info.st_size, info.st_mtim.tv_sec, info.st_mtim.tv_nsec};
    if (version == mVersion) return;
    mValues.clear();
    mVersion = version;
    std::ifstream file(mPath.c_str());
    Json::Value root;
    if (!Json::parseFromStream(Json::CharReaderBuilder(), file, &root, nullptr) || !root.isObject()) return;
    for (const std::string& section : root.getMemberNames())
      if (root[section].isObject())
        for (const std::string& key : root[section].getMemberNames())
          if (root[section][key].isString()) mValues[{section, key}] = root[section][key].asString();
  }

  // Beside the file first, so that a reader never sees half of it.
  bool Save() {
    mVersion = {};  // whatever comes of it, the file is what counts
    Json::Value root(Json::objectValue);
    for (const auto& [name, value] : mValues) root[name.first.Str()][name.second.Str()] = value.Str();
    Json::StreamWriterBuilder writer;
    writer["emitUTF8"] = true;
    const std::string text = Json::writeString(writer, root);
    const Text next = mPath + ".new";
    std::FILE* file = std::fopen(next.c_str(), "w");
    if (!file) return false;
    bool good = std::fwrite(text.data(), 1, text.size(), file) == text.size();
    good = good && std::fflush(file) == 0 && fsync(fileno(file)) == 0;
    good = std::fclose(file) == 0 && good;
    return good && std::rename(next.c_str(), mPath.c_str()) == 0;
  }

  std::mutex mMutex;
  Text mPath;
  Version mVersion;  // of the file that mValues came from
  Values mValues;
};

const platform::OnReset g_reset([] { Store::Get().Use({}); });

}  // namespace

bool Kor::PropDataApi::ReadText(const Text& key, Text& out, const Text& section, int, int) {
  return Store::Get().Read(section, key, out);
}

bool Kor::PropDataApi::ReadBool(const Text& key, bool& out, const Text& section, int, int) {
  Text text;
  return Store::Get().Read(section, key, text) && StringToBool(text, out);
}

bool Kor::PropDataApi::WriteText(const Text& key, const Text& value, const Text& section, int, const Text&) {
  return Store::Get().Write(section, key, value);
}

bool Kor::PropDataApi::WriteBool(const Text& key, const bool& value, const Text& section, int, const Text&) {
  return Store::Get().Write(section, key, BoolToString(value));
}

bool Kor::PropDataApi::ReplaceText(const Text& key, const Text& expected, const Text& value, const Text& section) {
  return Store::Get().Write(section, key, value, &expected);
}

Kor::PropDataApi* Kor::GetQuolAppPropDataApi(int) {
  static PropDataApi api;
  return platform::IsAvailable(platform::Service::Settings) ? &api : nullptr;
}

void platform::SetSettingsFile(const Text& path) { Store::Get().Use(path); }
