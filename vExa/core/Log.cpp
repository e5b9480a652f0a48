#include "vExa/core/Log.h"

#include <string>

namespace quol_apps {
namespace {

constexpr size_t kLongestText = 512;

bool ContinuesCharacter(char byte) { return (byte & 0xC0) == 0x80; }

// The length of the character at the front of `text` if a reader would take it for the end of a line, or a terminal for
// a command; else 0.
size_t ControlLength(std::string_view text) {
  const auto first = static_cast<unsigned char>(text.front());
  if (first < ' ' || first == '\x7F') return 1;
  for (std::string_view lineEnd : {"\u0085", "\u2028", "\u2029"})
    if (text.starts_with(lineEnd)) return lineEnd.size();
  return 0;
}

}  // namespace

void Log::Begin(const char* method) {
  mLine.emplace();
  *this << method << ":";
}

void Log::AddText(std::string_view text) {
  const bool isCut = text.size() > kLongestText;
  if (isCut) {
    size_t end = kLongestText;
    while (end > 0 && ContinuesCharacter(text[end])) --end;
    text = text.substr(0, end);
  }
  std::string shown;
  while (!text.empty()) {
    const size_t control = ControlLength(text);
    shown += control ? '?' : text.front();
    text.remove_prefix(control ? control : 1);
  }
  *mLine << shown << (isCut ? kMasked : "");
}

void Log::End() {
  if (mIsLogged) logging::LogMessage(mFrom.file_name(), static_cast<int>(mFrom.line()), mLevel).stream() << mLine->view();
  if (mMemory.label) tqv::MEMORY_LOG(mMemory.label, mLine->str());
}

}  // namespace quol_apps
