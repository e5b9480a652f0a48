// File names, and the folders that the client keeps its data in.
#pragma once

#include "platform/KorString.h"

namespace Kor {

class CFileName : public Text {
 public:
  CFileName() = default;
  explicit CFileName(const Text& path) : Text(path) {}

  static constexpr int kDataFolder = 5;
  // The client's data folder, which exists; empty when there is none. This client has no other kind.
  static Text GetSpecialDirectory(int kind, int flag);
  bool IsExists() const;
};

}  // namespace Kor

// One directory that only its owner may enter. False when it exists already or its parent doesn't.
bool MakeDirectory(const Text& path);

// Whether a file may be removed: an absolute path without ".." that leads, links followed, into one of the client's folders.
bool kor_safe_path(const char* path);

namespace platform {

// Where the special folders lie; empty for "none". Until it is set, a folder that goes away with the process.
void SetDataFolder(const Text& path);

}  // namespace platform
