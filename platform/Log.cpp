#include "platform/Log.h"

#include <unistd.h>

#include <atomic>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <ctime>
#include <deque>
#include <mutex>
#include <string_view>

#include "platform/HostContext.h"
#include "platform/LogOutput.h"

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

// With the time and the process: the client's two write to one output.
void Show(const std::string& line) {
  using namespace std::chrono;
  const auto now = system_clock::now();
  const std::time_t seconds = system_clock::to_time_t(now);
  std::tm time{};
  localtime_r(&seconds, &time);
  char clock[16];
  std::strftime(clock, sizeof clock, "%T", &time);
  const auto milliseconds =
      static_cast<int>(duration_cast<std::chrono::milliseconds>(now.time_since_epoch()).count() % 1000);
  const char* process = Kor::GetProcessType() == Kor::kMeetingProcess ? "meeting" : "client";
  std::fprintf(stderr, "%s.%03d %s %d %s\n", clock, milliseconds, process, getpid(), line.c_str());
}

void Keep(std::deque<std::string> Store::*list, std::string line) {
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
  std::string line = "[" + std::to_string(mLevel) + "] " + mFile + ":" + std::to_string(mLine) + " " + mText.str();
  if (platform::IsLogShown()) Show(line);
  Keep(&Store::lines, std::move(line));
}

int logging::GetMinLogLevel() { return g_minLevel; }
bool logging::IsTraceLogEnabled() { return g_minLevel <= 1; }
bool logging::IsClientLogEnabled() { return true; }

void tqv::MEMORY_LOG(const char* label, const std::string& text) {
  Keep(&Store::memoryLines, std::string(label) + ": " + text);
}

bool platform::IsLogShown() {
  static const char* wish = std::getenv("VEXA_LOG");
  return wish && *wish && std::string_view(wish) != "0";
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
