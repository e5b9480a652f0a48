// The page APIs that manage breakout rooms, of both kinds. The rooms are the meeting's: the adapter checks the caller's
// rights and the page's arguments, and keeps nothing.
#pragma once

#include <cstdint>

#include "vExa/jssdk/ApiCall.h"

namespace quol_apps {

class BOAdapter {
 public:
  // Serves the call by its API's name.
  Answered HandleJsApi(ApiCall& call);

  // A page API's code; with 0 the rooms and who is in them, as JSON.
  int32_t GetBreakoutRoomList(Text& json) const;

  // Each is false without a meeting.
  bool IsBOJsApiEnabled() const;
  bool CanManageBreakoutRooms() const;
  bool CanListBreakoutRooms() const;
  bool CanEditBreakoutRooms() const;  // while they are not open

 private:
  // 0, or why the user may not. With 0 there is a meeting.
  int32_t CheckManagePrivilege() const;
  int32_t CheckEditPrivilege() const;

  Body ListRooms, CreateRooms, AddRoom, DeleteRoom, RenameRoom, OpenRooms, CloseRooms, ConfigureRooms, AssignParticipant,
      ChangeRoom;
};

}  // namespace quol_apps
