// The apps that stream the meeting's media, as the meeting's window asks for them.
#pragma once

#include <cstdint>
#include <vector>

#include "platform/KorString.h"
#include "vExa/meeting/MeetingRecords.h"

namespace quol_apps {

struct ILvsxUISink;

class ILvsxService {
 public:
  virtual ~ILvsxService() = default;

  virtual bool GetLvsxAANListInfo(std::vector<LvsxAANAppInfo>& apps) = 0;
  virtual uint32_t UpdateLvsxAppState(uint32_t ownerIndex, const Text& appId, uint32_t action) = 0;
  virtual void GetLvsxAppList(std::vector<Text>& appIds) = 0;
  virtual uint32_t GetLvsxMode() = 0;  // 1 to 3; 0 when the meeting has none
  virtual void SetLvsxMode(uint32_t mode) = 0;
  virtual bool RespondLvsxPermissionRequests(const std::vector<Text>& appIds, uint32_t ownerIndex, bool allow) = 0;
  virtual bool RequestLvsxAppsInfo(const std::vector<Text>& appIds) = 0;
  virtual uint32_t GetLvsxAppAccessState() = 0;
  virtual bool IsLvsxFeatureEnabled() = 0;
  virtual void SetLvsxUISink(ILvsxUISink* sink) = 0;
  // Waits for the calls of other threads, two seconds at most; none begins afterwards (IVexaServiceUISink.h).
  virtual void RemoveLvsxUISink() = 0;
  virtual void UpdateLvsxAANInfoForOwner(uint32_t ownerIndex, std::vector<LvsxAANAppInfo>& apps) = 0;
  virtual uint32_t GetAANState() = 0;
  virtual uint32_t SetAANState(uint32_t value) = 0;
};

}  // namespace quol_apps
