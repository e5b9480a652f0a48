// Facts about the process, and the client's own small settings.
#pragma once

#include <cstdint>
#include <map>
#include <mutex>
#include <utility>

#include "platform/KorString.h"

namespace Kor {

enum ProcessType { kMainClientProcess = 1, kMeetingProcess = 2, kNoRelayProcess = 8, kEmbeddedProcess = 33 };

int GetProcessType();
bool IsMultiProcessArchitect();  // the meeting runs in a process of its own
Text GetCurrentTimeZone();       // "Europe/Berlin"

// The folder of the picture that stays in front of the user's video from meeting to meeting, and the picture.
Text GetQuolVideoForegroundCustomPath();
Text GetQuolVideoForegroundCustomFilePath(const Text& name = {});

// Numbers by key and section.
class AppContext {
 public:
  bool ReadInt(const Text& key, const Text& section, int32_t& out) const;  // false, `out` untouched, without the entry
  bool ReadBool(const Text& key, const Text& section, bool& out) const;
  bool WriteInt(const Text& key, const Text& section, int32_t value);
  void Clear();

 private:
  mutable std::mutex mMutex;
  std::map<std::pair<Text, Text>, int32_t> mValues;
};
AppContext* GetAppContext();  // may be null

}  // namespace Kor

namespace platform {

void SetProcessType(int type);
void SetMultiProcess(bool multiProcess);

}  // namespace platform
