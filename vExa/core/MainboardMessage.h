// What the host tells every module of itself: that the client has started, and that it is about to end.
#pragma once

#include "platform/Archive.h"

namespace quol_apps {

class MainboardMessage : public Kor::Archive::KorMessageInterface {
 public:
  static constexpr uint32_t kAfterInitId = 20005;
  static constexpr const char* kAfterInit = "com.Quol.app.mainboard.notifyAfterInit";
  static constexpr uint32_t kBeforeTermId = 20006;
  static constexpr const char* kBeforeTerm = "com.Quol.app.mainboard.notifyBeforeTerm";

  MainboardMessage(uint32_t id, const char* name);  // makes the message's template known to the archive, once

  std::unique_ptr<Kor::KorMQ_Msg> Build(uint32_t id) override;
  uint32_t Parse(Kor::KorMQ_Msg* message) override;

  Text appName;  // the host application's

 private:
  uint32_t mId;
  Text mName;
};

}  // namespace quol_apps
