// The apps with access to what is said and shared in the meeting, as its window lists them beside those that stream.
#pragma once

#include <functional>
#include <set>
#include <utility>
#include <vector>

#include "vExa/core/ModuleLock.h"
#include "vExa/meeting/MeetingRecords.h"

namespace quol_apps {

class IVexaServiceUISink;

class ContentApps {
 public:
  explicit ContentApps(std::function<HostPtr<IVexaServiceUISink>()> sink) : mSink(std::move(sink)) {}
  ContentApps(const ContentApps&) = delete;

  std::vector<LvsxAppRecord> List() const;  // those that concern the room where I am

  // What the meeting reports.
  void OnLvsxAANListChanged();
  void OnLvsxAANIconPathChanged(Text appId, Text path);
  void OnLvsxAANExtraTextChanged(Text appId, Text text);
  void OnLvsxAANStateChanged();
  void OnLvsxOwnerStatesChanged();
  void OnBotRelationChange();
  void OnUserPSDKAppListChanged(const std::set<Text>& appIds, uint32_t owner);

 private:
  static LvsxAppRecord* Find(std::vector<LvsxAppRecord>& records, const LvsxAppRecord& like);
  template <class... A>
  void TellWindow(A&&... operationAndArguments) const;

  std::function<HostPtr<IVexaServiceUISink>()> mSink;
  std::vector<LvsxAppRecord> mLvsxAANRecords;
  std::vector<LvsxAppRecord> mLvsxUserAppRecords;  // apps that participants have
};

}  // namespace quol_apps
