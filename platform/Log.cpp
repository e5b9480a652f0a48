#include "platform/Log.h"

#include <atomic>
#include <cstdio>
#include <cstdlib>
#include <deque>
#include <mutex>

namespace {

constexpr size_t kKeptLines = 20000;

struct Store {
  std::mutex mutex;
  std::deque<std::string> lines, memoryLines;
};

Store& TheStore() {
  static Store* store = new Store;  // never destroyed: objects that end at exit still log
  return *store;
}

std::atomic<int> g_minLevel = 2;
const bool g_echo = std::getenv("VEXA_LOG") != nullptr;

void Keep(std::deque<std::string> Store::*list, std::string line) {
  if (g_echo) std::fprintf(stderr, "%s\n", line.c_str());
  Store& store = TheStore();
  std::lock_guard guard(store.mutex);
  (store.*list).push_back(std::move(line));
  if ((store.*list).size() > kKeptLines) (store.*list).pop_front();
}

std::vector<std::string> Copy(std::deque<std::string> Store::*list) {
  Store& store = TheStore();
  std::lock_guard guard(store.mutex);
  return {(store.*list).begin(), (store.*list).end()};
}

}  // namespace

logging::LogMessage::~LogMessage() {
  Keep(&Store::lines, "[" + std::to_string(mLevel) + "] " + mFile + ":" + std::to_string(mLine) + " " + mText.str());
}

int logging::GetMinLogLevel() { return g_minLevel; }
bool logging::IsTraceLogEnabled() { return g_minLevel <= 1; }
bool logging::IsClientLogEnabled() { return true; }

void tqv::MEMORY_LOG(const char* label, const std::string& text) {
  Keep(&Store::memoryLines, std::string(label) + ": " + text);
}

void platform::Logs::SetMinLevel(int level) { g_minLevel = level; }
std::vector<std::string> platform::Logs::Lines() { return Copy(&Store::lines); }
std::vector<std::string> platform::Logs::MemoryLines() { return Copy(&Store::memoryLines); }
void platform::Logs::Clear() {
  Store& store = TheStore();
  std::lock_guard guard(store.mutex);
  store.lines.clear();
  store.memoryLines.clear();
}
