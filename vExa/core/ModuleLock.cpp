#include "vExa/core/ModuleLock.h"

#include <mutex>

namespace quol_apps {
namespace {

std::mutex& TheMutex() {
  static std::mutex* mutex = new std::mutex;  // outlives every static object that may still hold it at exit
  return *mutex;
}
thread_local int t_depth = 0;

}  // namespace

ModuleLock::Hold::Hold() {
  if (t_depth == 0) TheMutex().lock();
  ++t_depth;
}

ModuleLock::Hold::~Hold() {
  if (--t_depth == 0) TheMutex().unlock();
}

ModuleLock::Release::Release() : depth_(std::exchange(t_depth, 0)) {
  if (depth_ > 0) TheMutex().unlock();
}

ModuleLock::Release::~Release() {
  if (depth_ > 0) TheMutex().lock();
  t_depth = depth_;
}

bool ModuleLock::IsHeld() { return t_depth > 0; }

}  // namespace quol_apps
