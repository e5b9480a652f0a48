#include "vExa/core/Unbuilt.h"
#include "vExa/meeting/VexaConfAppDelegate.h"

namespace quol_apps {

void VexaConfAppDelegate::OnBreakoutRoomsCreated(bool renamed, bool single, uint32_t& handled) {
  UNBUILT((void)0);
}

int32_t VexaConfAppDelegate::CreateBreakoutRooms(const Text& requestId, uint32_t count, const Text& assignment,
                                                 const std::vector<Text>& names) {
  return UNBUILT(10001);
}

int32_t VexaConfAppDelegate::AddBreakoutRoom(const Text& requestId, const Text& name) {
  return UNBUILT(10001);
}

int32_t VexaConfAppDelegate::DeleteBreakoutRoom(const Text& roomId) {
  return UNBUILT(10001);
}

int32_t VexaConfAppDelegate::OpenBreakoutRooms() {
  return UNBUILT(10001);
}

int32_t VexaConfAppDelegate::CloseBreakoutRooms() {
  return UNBUILT(10001);
}

int32_t VexaConfAppDelegate::AddClassicBreakoutRoom(const Text& name, Text& roomId) {
  return UNBUILT(10001);
}

int32_t VexaConfAppDelegate::CreateClassicBreakoutRooms(uint32_t count, const Text& assignment,
                                                        const std::vector<Text>& names) {
  return UNBUILT(10001);
}

int32_t VexaConfAppDelegate::RenameBreakoutRoom(const Text& roomId, const Text& name) {
  return UNBUILT(10001);
}

bool VexaConfAppDelegate::GetBreakoutRoomConfig(BreakoutRoomConfig& config) {
  return UNBUILT(false);
}

int32_t VexaConfAppDelegate::SetBreakoutRoomConfig(const BreakoutRoomConfig& config) {
  return UNBUILT(10001);
}

}  // namespace quol_apps
