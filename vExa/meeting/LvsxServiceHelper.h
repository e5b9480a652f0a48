// Answers the meeting's window about the apps that stream the meeting's media.
#pragma once

#include "vExa/core/SinkSlot.h"
#include "vExa/meeting/ILvsxService.h"
#include "vExa/meeting/LvsxRecordBook.h"

namespace quol_apps {

// What a line of diagnosis is about.
enum LvsxDiagCode : int32_t {
  kDiagRuns = 0,
  kDiagFeatureOff = 1,
  kDiagForbidden = 2,
  kDiagHostAbsent = 3,
  kDiagHostTooOld = 4,
  kDiagNoSession = 5,
  kDiagDenied = 6,
  kDiagTimedOut = 7,
  kDiagBlocked = 8,
};

class LvsxServiceHelper : public ILvsxService {
 public:
  LvsxServiceHelper();
  ~LvsxServiceHelper() override;

  LvsxRecordBook& Records() { return mBook; }  // hears whatever the meeting reports of streams

  bool GetLvsxAANListInfo(std::vector<LvsxAANAppInfo>& apps) override;
  uint32_t UpdateLvsxAppState(uint32_t ownerIndex, const Text& appId, uint32_t action) override;
  void GetLvsxAppList(std::vector<Text>& appIds) override;
  uint32_t GetLvsxMode() override;
  void SetLvsxMode(uint32_t mode) override;
  bool RespondLvsxPermissionRequests(const std::vector<Text>& appIds, uint32_t ownerIndex, bool allow) override;
  bool RequestLvsxAppsInfo(const std::vector<Text>& appIds) override;
  uint32_t GetLvsxAppAccessState() override;
  bool IsLvsxFeatureEnabled() override;
  void SetLvsxUISink(ILvsxUISink* sink) override;
  void RemoveLvsxUISink() override;
  void UpdateLvsxAANInfoForOwner(uint32_t ownerIndex, std::vector<LvsxAANAppInfo>& apps) override;
  uint32_t GetAANState() override;
  uint32_t SetAANState(uint32_t value) override;

  // One line of diagnosis, in the meeting's own record. kDiagRuns has no reason.
  void WriteLvsxDiagLog(int32_t code, const Text& appId, const Text& reason);

 private:
  SinkSlot<ILvsxUISink> mUiSink;
  LvsxRecordBook mBook;
};

}  // namespace quol_apps
