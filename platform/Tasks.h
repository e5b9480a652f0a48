// Named tasks on the client's runners. There is one runner, "main.thread.runner": the main thread (platform/Control.h).
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <set>
#include <vector>

#include "platform/KorString.h"
#include "platform/Time.h"

Text JoinStrings(const char* separator, const std::vector<Text>& texts);

// A task is called by where it was posted: "file:line:BaseName".
Text MakeTaskName(const char* separator, const char* file, int line, const Text& baseName);

struct TaskAttr {
  static constexpr uint64_t kModuleGroup = 47;  // by which the module's tasks are stopped

  TaskAttr(Text name, uint64_t delay, int64_t repeatCount, uint64_t interval, std::set<uint64_t> ids = {});

  Text name;
  uint64_t delay;  // ms before the first run
  bool flag1 = false;
  int64_t repeatCount;  // 0 runs once, -1 without end
  uint64_t interval;    // ms
  bool flag2 = true;
  uint64_t value1 = 0;
  uint64_t value2 = 0;
  std::set<uint64_t> ids;
  Text idsText;  // in ascending order, joined by "-"
};

class QuolTask {
 public:
  QuolTask(TaskAttr attributes, std::function<void()> body);

  uint64_t GetId() const { return mId; }
  bool IsRunning() const;  // posted, and neither stopped nor at its end
  // It does not run again. A run that is going on ends by itself.
  void Stop(int = 0);

 private:
  friend class TaskManager;
  enum Phase { kNew, kPosted, kEnded };
  void End();

  const uint64_t mId;
  const TaskAttr mAttributes;
  std::shared_ptr<std::function<void()>> mBody;  // gone with the end
  Phase mPhase = kNew;
};

class TaskManager {
 public:
  // A task is posted once.
  void PostTask(const char* runner, std::shared_ptr<QuolTask> task);
  // No task of the group runs afterwards. Waits for one that is running on another thread: call it without a lock.
  void StopModuleTasks(uint64_t group, int = 0);

 private:
  static void Schedule(std::shared_ptr<QuolTask> task, Kor::Time due, int64_t runsLeft);
  static void Run(const std::shared_ptr<QuolTask>& task, Kor::Time due, int64_t runsLeft);
};

// Empty without a body.
std::shared_ptr<QuolTask> CreateQuolTask(TaskAttr&& attributes, std::function<void()>&& body);
TaskManager* GetQXTManager();                       // may be null
std::shared_ptr<QuolTask> GetCurrentRunningTask();  // empty outside a task's body
