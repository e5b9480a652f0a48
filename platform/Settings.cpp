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
  FileLock(const Text& path, int kind) : file_(open((path + ".lock").c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600)) {
    while (file_ >= 0 && flock(file_, kind) != 0 && errno == EINTR) {
    }
  }
  ~FileLock() {
    if (file_ >= 0) close(file_);
  }
  FileLock(const FileLock&) = delete;

 private:
  int file_;
};

class Store {
 public:
  static Store& Get() {
    static Store* store = new Store;
    return *store;
  }

  void Use(const Text& path) {
    std::lock_guard guard(mutex_);
    path_ = path;
    version_ = {};
    values_.clear();
  }

  bool Read(const Text& section, const Text& key, Text& out) {
    std::lock_guard guard(mutex_);
    if (!path_.IsEmpty()) {
      FileLock lock(path_, LOCK_SH);
      Load();
    }
    const auto found = values_.find({section, key});
    if (found == values_.end()) return false;
    out = found->second;
    return true;
  }

  // With `expected`, only while the key holds it.
  bool Write(const Text& section, const Text& key, const Text& value, const Text* expected = nullptr) {
    std::lock_guard guard(mutex_);
    if (path_.IsEmpty()) return Change(section, key, value, expected);
    FileLock lock(path_, LOCK_EX);
    Load();
    return Change(section, key, value, expected) && Save();
  }

 private:
  using Version = std::tuple<ino_t, off_t, time_t, long>;

  bool Change(const Text& section, const Text& key, const Text& value, const Text* expected) {
    const auto found = values_.find({section, key});
    if (expected && (found == values_.end() ? !expected->IsEmpty() : found->second != *expected)) return false;
    values_[{section, key}] = value;
    return true;
  }

  void Load() {
    struct stat info {};
    if (stat(path_.c_str(), &info) != 0) return values_.clear();
    const Version version{info.st_ino, info.st_size, info.st_mtim.tv_sec, info.st_mtim.tv_nsec};
    if (version == version_) return;
    values_.clear();
    version_ = version;
    std::ifstream file(path_.c_str());
    Json::Value root;
    if (!Json::parseFromStream(Json::CharReaderBuilder(), file, &root, nullptr) || !root.isObject()) return;
    for (const std::string& section : root.getMemberNames())
      if (root[section].isObject())
        for (const std::string& key : root[section].getMemberNames())
          if (root[section][key].isString()) values_[{section, key}] = root[section][key].asString();
  }

  // Beside the file first, so that a reader never sees half of it.
  bool Save() {
    version_ = {};  // whatever comes of it, the file is what counts
    Json::Value root(Json::objectValue);
    for (const auto& [name, value] : values_) root[name.first.Str()][name.second.Str()] = value.Str();
    Json::StreamWriterBuilder writer;
    writer["emitUTF8"] = true;
    const std::string text = Json::writeString(writer, root);
    const Text next = path_ + ".new";
    std::FILE* file = std::fopen(next.c_str(), "w");
    if (!file) return false;
    bool good = std::fwrite(text.data(), 1, text.size(), file) == text.size();
    good = good && std::fflush(file) == 0 && fsync(fileno(file)) == 0;
    good = std::fclose(file) == 0 && good;
    return good && std::rename(next.c_str(), path_.c_str()) == 0;
  }

  std::mutex mutex_;
  Text path_;
  Version version_;  // of the file that values_ came from
  Values values_;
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
