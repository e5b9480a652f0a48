#include "platform/Policy.h"

#include <algorithm>
#include <atomic>
#include <map>
#include <memory>
#include <mutex>
#include <vector>

#include "platform/Control.h"
#include "platform/Locked.h"

namespace {

// Locked while its observer is called, so that whoever removes it waits.
struct Observer {
  std::recursive_mutex calling;
  std::atomic<qpref::IPolicyUpdateObserver*> target;
  std::set<int32_t> policies;
};

struct Policies {
  std::map<int32_t, int32_t> values;
  std::vector<std::shared_ptr<Observer>> observers;
};
platform::Locked<Policies>& ThePolicies() {
  platform::Enter("Policies");
  static auto* policies = new platform::Locked<Policies>;
  return *policies;
}
const platform::OnReset g_reset([] { ThePolicies().Lock()->values.clear(); });

void TellObservers(int32_t policy) {
  for (const auto& observer : ThePolicies().Copy().observers) {
    std::lock_guard guard(observer->calling);
    qpref::IPolicyUpdateObserver* target = observer->target;
    if (target && observer->policies.contains(policy)) target->OnPolicyUpdated({policy});
  }
}

}  // namespace

void qpref::PolicyProvider::AddObserver(IPolicyUpdateObserver* observer, const std::set<int32_t>& policies, int, int) {
  auto added = std::make_shared<Observer>();
  added->target = observer;
  added->policies = policies;
  ThePolicies().Lock()->observers.push_back(std::move(added));
}

void qpref::PolicyProvider::RemoveObserver(IPolicyUpdateObserver* observer) {
  for (const auto& entry : ThePolicies().Copy().observers) {
    std::lock_guard guard(entry->calling);
    if (entry->target == observer) entry->target = nullptr;
  }
  std::erase_if(ThePolicies().Lock()->observers, [](const auto& entry) { return !entry->target; });
}

qpref::PolicyProvider* qpref::GetPolicyProvider() {
  static PolicyProvider provider;
  return platform::IsAvailable(platform::Service::Policies) ? &provider : nullptr;
}

bool Kor::QueryBooleanPolicyValueFromMemory(int32_t policy) { return QueryInt32PolicyValueFromMemory(policy) != 0; }

int32_t Kor::QueryInt32PolicyValueFromMemory(int32_t policy) {
  const auto policies = ThePolicies().Lock();
  const auto found = policies->values.find(policy);
  return found == policies->values.end() ? 0 : found->second;
}

bool Kor::UpdateUserSettingAsInt32(int32_t policy, int32_t value, int, void*) {
  if (!platform::IsAvailable(platform::Service::Policies)) return false;
  platform::SetPolicy(policy, value);
  return true;
}

void platform::SetPolicy(int32_t policy, int32_t value) {
  ThePolicies().Lock()->values[policy] = value;
  Answer([policy] { TellObservers(policy); });
}
