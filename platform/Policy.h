// The policies that the account or the administrator sets, by number.
#pragma once

#include <cstdint>
#include <set>

namespace qpref {

class IPolicyUpdateObserver {
 public:
  virtual void OnPolicyReserved1() {}
  virtual void OnPolicyUpdated(const std::set<int32_t>& changed) = 0;
  virtual void OnPolicyReserved2() {}
  virtual void OnPolicyReserved3() {}

 protected:
  ~IPolicyUpdateObserver() = default;
};

class PolicyProvider {
 public:
  // Hears of changes of these policies, on the main thread.
  void AddObserver(IPolicyUpdateObserver* observer, const std::set<int32_t>& policies, int = 0, int = 0);
  // Not called afterwards. Waits for a call that is running on another thread: call it without a lock.
  void RemoveObserver(IPolicyUpdateObserver* observer);
};
PolicyProvider* GetPolicyProvider();  // may be null

}  // namespace qpref

namespace Kor {

bool QueryBooleanPolicyValueFromMemory(int32_t policy);  // an unset policy is false, or 0
int32_t QueryInt32PolicyValueFromMemory(int32_t policy);
bool UpdateUserSettingAsInt32(int32_t policy, int32_t value, int, void*);

}  // namespace Kor

namespace platform {

void SetPolicy(int32_t policy, int32_t value);  // tells the observers

}  // namespace platform
