// The client's settings store: values by key and section, shared by all processes of the client.
#pragma once

#include "platform/KorString.h"

namespace Kor {

// The trailing number and text of each operation are the store's own options; callers pass 0 or 1 and an empty text.
class PropDataApi {
 public:
  // False, with `out` untouched, when nothing is kept under the key.
  bool ReadBool(const Text& key, bool& out, const Text& section, int = 0, int = 0);
  bool ReadText(const Text& key, Text& out, const Text& section, int = 0, int = 0);
  bool WriteBool(const Text& key, const bool& value, const Text& section, int = 0, const Text& = {});
  bool WriteText(const Text& key, const Text& value, const Text& section, int = 0, const Text& = {});

  // Writes only while the key still holds `expected`; an absent one holds the empty text. For values that two processes
  // change in part: read, change, try again when it answers false.
  bool ReplaceText(const Text& key, const Text& expected, const Text& value, const Text& section);
};

PropDataApi* GetQuolAppPropDataApi(int clientKind = 0);  // may be null

}  // namespace Kor

namespace platform {

// The file that the processes share. Without one the settings live in this process only.
void SetSettingsFile(const Text& path);

}  // namespace platform
