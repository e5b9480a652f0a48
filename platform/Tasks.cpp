/*
 * Runs named tasks on the main thread, once or repeatedly, and stops them singly or by group.
 * PostTask moves a new task to kPosted, and Schedule hands it to platform::PostAt with its due
 * time. Run then calls the body and either schedules the next run or ends the task. Phases, body
 * pointers and the lists of tasks are shared under the registry's lock.
 */
#include "platform/Tasks.h"

#include <algorithm>
#include <atomic>
#include <condition_variable>
#include <cstring>
#include <mutex>
#include <utility>

#include "platform/Control.h"

namespace {

thread_local std::shared_ptr<QuolTask> t_current;
std::atomic<uint64_t> g_lastId = 0;

// All tasks share one lock: it is held for a few steps only, never while a body runs.
struct Registry {
  std::mutex mutex;
  std::condition_variable ended;
  // Weak, so that this list keeps no finished task alive; PostTask sweeps out the expired entries.
  std::vector<std::weak_ptr<QuolTask>> posted;
  std::vector<std::shared_ptr<QuolTask>> running;
};
Registry& Tasks() {
  static Registry* registry = new Registry;
  return *registry;
}

}  // namespace

Text JoinStrings(const char* separator, const std::vector<Text>& texts) {
  Text joined;
  for (size_t i = 0; i < texts.size(); ++i) {
    if (i > 0) joined += separator;
    joined += texts[i];
  }
  return joined;
}

Text MakeTaskName(const char* separator, const char* file, int line, const Text& baseName) {
  return JoinStrings(separator, {file, std::to_string(line), baseName});
}

TaskAttr::TaskAttr(Text name, uint64_t delay, int64_t repeatCount, uint64_t interval, std::set<uint64_t> ids)
    : name(std::move(name)), delay(delay), repeatCount(repeatCount), interval(interval), ids(std::move(ids)) {
  // `this->` matters: the parameter of the same name has been moved from. With {5, 100} the set
  // becomes {5, 47, 100} and the text "5-47-100".
  this->ids.insert(kModuleGroup);
  std::vector<Text> texts;
  for (uint64_t id : this->ids) texts.push_back(std::to_string(id));
  idsText = JoinStrings("-", texts);
}

QuolTask::QuolTask(TaskAttr attributes, std::function<void()> body)
    : mId(++g_lastId), mAttributes(std::move(attributes)), mBody(std::make_shared<std::function<void()>>(std::move(body))) {}

bool QuolTask::IsRunning() const {
  std::lock_guard guard(Tasks().mutex);
  return mPhase == kPosted;
}

void QuolTask::Stop(int) { End(); }

void QuolTask::End() {
  // Declared before the guard, so it is destroyed after the unlock. Destructors of captured
  // objects may call IsRunning or Stop, which take the same non-recursive lock.
  std::shared_ptr<std::function<void()>> body;  // what it holds goes after the lock
  std::lock_guard guard(Tasks().mutex);
  mPhase = kEnded;
  body.swap(mBody);
}

void TaskManager::PostTask(const char* runner, std::shared_ptr<QuolTask> task) {
  if (!runner || std::strcmp(runner, "main.thread.runner") != 0 || !task) return;
  {
    std::lock_guard guard(Tasks().mutex);
    if (task->mPhase != QuolTask::kNew) return;
    task->mPhase = QuolTask::kPosted;
    auto& posted = Tasks().posted;
    std::erase_if(posted, [](const auto& old) { return old.expired(); });
    posted.push_back(task);
  }
  // The cap of 2^40 ms keeps the cast and the conversion to microseconds from overflowing.
  const auto delay = static_cast<int64_t>(std::min<uint64_t>(task->mAttributes.delay, 1ull << 40));
  Schedule(task, Kor::Time::MM_Now() + Kor::TimeDelta::FromMilliseconds(delay), task->mAttributes.repeatCount);
}

void TaskManager::Schedule(std::shared_ptr<QuolTask> task, Kor::Time due, int64_t runsLeft) {
  // The closure owns the task, so a posted task lives on even if the caller drops its pointer.
  platform::PostAt(due, [task, due, runsLeft] { Run(task, due, runsLeft); });
}

void TaskManager::Run(const std::shared_ptr<QuolTask>& task, Kor::Time due, int64_t runsLeft) {
  Registry& tasks = Tasks();
  std::shared_ptr<std::function<void()>> body;
  {
    std::lock_guard guard(tasks.mutex);
    // Checked under the same lock that enters the task as running: a stop either comes first and
    // prevents the run, or finds it in `running` and can wait. The copied pointer keeps the body
    // alive if it stops its own task.
    if (task->mPhase != QuolTask::kPosted) return;
    body = task->mBody;
    tasks.running.push_back(task);
  }
  auto outer = std::exchange(t_current, task);
  (*body)();
  t_current = std::move(outer);
  {
    std::lock_guard guard(tasks.mutex);
    tasks.running.erase(std::find(tasks.running.begin(), tasks.running.end(), task));
    tasks.ended.notify_all();
  }
  // A repeatCount of 2 gives three runs, with 2, 1 and 0 left. A negative count stays as it is.
  if (runsLeft == 0) return task->End();
  // With due at 1000 ms and an interval of 100, a run ending at 1030 is followed by one at 1100;
  // ending at 1550, by one at 1550.
  const auto interval = Kor::TimeDelta::FromMilliseconds(
      static_cast<int64_t>(std::clamp<uint64_t>(task->mAttributes.interval, 1, 1ull << 40)));
  // After a time without the processor, runs that were missed are not made up for.
  const Kor::Time next = std::max(due, Kor::Time::MM_Now() - interval) + interval;
  Schedule(task, next, runsLeft < 0 ? runsLeft : runsLeft - 1);
}

void TaskManager::StopModuleTasks(uint64_t group, int) {
  Registry& tasks = Tasks();
  std::vector<std::shared_ptr<QuolTask>> stopped;
  {
    std::lock_guard guard(tasks.mutex);
    for (const auto& posted : tasks.posted)
      if (auto task = posted.lock(); task && task->mAttributes.ids.contains(group)) stopped.push_back(std::move(task));
  }
  // End takes the lock itself, so it is called only after the scan has released it.
  for (const auto& task : stopped) task->End();
  // Here a running task would be a caller of this very function, and waiting for it would never
  // end.
  if (platform::IsMainThread()) return;
  std::unique_lock lock(tasks.mutex);
  tasks.ended.wait(lock, [&] {
    return std::ranges::none_of(tasks.running, [&](const auto& task) { return task->mAttributes.ids.contains(group); });
  });
}

std::shared_ptr<QuolTask> CreateQuolTask(TaskAttr&& attributes, std::function<void()>&& body) {
  return body ? std::make_shared<QuolTask>(std::move(attributes), std::move(body)) : nullptr;
}

TaskManager* GetQXTManager() {
  static TaskManager manager;
  return platform::IsAvailable(platform::Service::TaskManager) ? &manager : nullptr;
}

std::shared_ptr<QuolTask> GetCurrentRunningTask() { return t_current; }
