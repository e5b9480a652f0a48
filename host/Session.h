// A session that is played without a person.
//
// It is a file of steps, each opened by a line with "@":
//   @press Mute me        the button or tab of that name is pressed, as soon as it is there
//   @run command          the shell runs the command
//   @close                the user closes the window, whatever is going on
//   @page notes           the lines below run in the page of the app "notes"; the step fails when they throw
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "host/Client.h"

namespace host {

class Session {
 public:
  // After the last step the client stays for as long as `mayEnd` says no.
  Session(Client& client, const std::string& file, std::function<bool()> mayEnd = nullptr);
  void Play();  // ends the main loop when it is over, or after the first step that fails
  bool Failed() const { return failed_; }

 private:
  struct Step {
    std::string action;
    std::string argument;
    std::string script;
  };

  bool Try(const Step& step);  // false: not possible yet
  void Fail(const std::string& why);
  void Next();
  static void OnScriptDone(GObject* view, GAsyncResult* result, gpointer session);

  Client& client_;
  const std::function<bool()> mayEnd_;
  std::vector<Step> steps_;
  size_t step_ = 0;
  int attempts_ = 0;
  bool failed_ = false;
};

}  // namespace host
