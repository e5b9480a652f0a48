// The meeting's process, as the main client sees it. The module hears when it begins and ends, however it ends.
#pragma once

#include <glib.h>

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "platform/KorString.h"
#include "vExa/services/IVexaService.h"

namespace host {

class MeetingProcess {
 public:
  enum class Ending { Well, Killed, Badly };

  // The process is this program again, with `arguments` and "--meeting <socket>". `say` tells the user what happens.
  MeetingProcess(quol_apps::IVexaService& service, std::vector<std::string> arguments, std::function<void(const Text&)> say);
  MeetingProcess(const MeetingProcess&) = delete;

  void Start();  // one that runs comes to the front
  bool End();    // asks it to end, and serves it until it has; false when it ended badly, now or before
  std::optional<Ending> HowItEnded() const { return mEnding; }  // nothing before the first meeting and during one

 private:
  void OnEnded(int status);

  quol_apps::IVexaService& mService;
  const std::vector<std::string> mArguments;
  const std::function<void(const Text&)> mSay;
  GPid mPid = 0;
  std::optional<Ending> mEnding;
  bool mHasFailed = false;  // this meeting or an earlier one
};

}  // namespace host
