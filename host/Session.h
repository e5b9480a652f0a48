// A session that is played without a person.
//
// It is a file of steps, each opened by a line with "@". Every step waits until it can be taken.
//   @press Mute me    the button of that name is pressed
//   @see Allow        a button of that name is there
//   @status Ready     the status line says so
//   @page notes       the lines below run in the page of the app "notes"; the step fails when they throw
//   @reload notes     the user reloads that page
//   @kill notes       the process of that page ends
//   @kill-twice notes it ends again while the page is loaded anew
//   @until ...        one of the facts that the process knows has come true
//   @close            the user closes the window, whatever is going on
//   @crash            the process is killed
//   @stay             the session is over, but the process stays until somebody ends it
#pragma once

#include <functional>
#include <map>
#include <string>
#include <vector>

#include "host/Client.h"

namespace host {

class Session {
 public:
  using Facts = std::map<std::string, std::function<bool()>>;

  // Plays in the main loop, and ends that when it is over or after the first step that fails.
  Session(Client& client, const std::string& file, Facts facts = {});
  Session(const Session&) = delete;

  bool Passed() const { return !mFailed && mNext == mSteps.size(); }

 private:
  struct Step {
    std::string action;
    std::string argument;
    std::string script;
  };
  enum class Progress { NotYet, Begun, Done };

  bool Tick();  // false: no more ticks
  Progress Take(const Step& step);
  Progress TakeInPage(const Step& step);
  void Next();
  void Fail(const std::string& why);
  static void OnScriptDone(GObject* view, GAsyncResult* result, gpointer session);

  Client& mClient;
  const Facts mFacts;
  std::vector<Step> mSteps;
  size_t mNext = 0;
  int mTicks = 0;  // of this step
  bool mScriptRuns = false;
  bool mFailed = false;
};

}  // namespace host
