#include "vExa/core/NamedTask.h"

#include "vExa/core/ModuleLock.h"

namespace quol_apps {

std::shared_ptr<QuolTask> PostNamedTask(const char* baseName, uint64_t delayMs, int64_t repeat, uint64_t intervalMs,
                                        std::function<void()> body, std::source_location from) {
  const Text name = MakeTaskName(":", from.file_name(), static_cast<int>(from.line()), baseName);
  HostPtr<TaskManager> manager = GetQXTManager();
  if (!manager) return nullptr;
  std::shared_ptr<QuolTask> task = CreateQuolTask(TaskAttr(name, delayMs, repeat, intervalMs), [body = std::move(body)] {
    ModuleLock::Hold hold;
    // Somebody may have stopped it, and ended what it uses, while it waited for the lock.
    const std::shared_ptr<QuolTask> self = GetCurrentRunningTask();
    if (!self || self->IsRunning()) body();
  });
  if (task) manager.Call(&TaskManager::PostTask, "main.thread.runner", task);
  return task;
}

}  // namespace quol_apps
