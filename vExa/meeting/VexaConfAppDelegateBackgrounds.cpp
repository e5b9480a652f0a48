#include "vExa/core/Unbuilt.h"
#include "vExa/meeting/VexaConfAppDelegate.h"

namespace quol_apps {

bool VexaConfAppDelegate::IsVirtualForegroundApiDisabled() {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::DeleteVideoFilter() {
  return UNBUILT(false);
}

int32_t VexaConfAppDelegate::CheckVideoFilterSupported() {
  return UNBUILT(10001);
}

bool VexaConfAppDelegate::RemoveVirtualForeground() {
  return UNBUILT(false);
}

int32_t VexaConfAppDelegate::SetBlurBackground() {
  return UNBUILT(10001);
}

int32_t VexaConfAppDelegate::CheckCanRemoveVirtualBackground(bool removing) {
  return UNBUILT(10001);
}

int32_t VexaConfAppDelegate::CheckMyVideoOn() {
  return UNBUILT(10001);
}

int32_t VexaConfAppDelegate::CanSupportSetVirtualBackgroundResource(bool isVideo) {
  return UNBUILT(10001);
}

bool VexaConfAppDelegate::RemoveVirtualBackground() {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::GetVirtualBackgroundItems(std::vector<VirtualBackgroundItem>& items) {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::GetCurrentVirtualBackground(VirtualBackgroundItem& item) {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::GetVirtualBackgroundItemInfo(const Text& itemId, Text& thumbnailPath, Text& imagePath) {
  return UNBUILT(false);
}

int32_t VexaConfAppDelegate::DeleteVirtualBackground(const Text& itemId) {
  return UNBUILT(10001);
}

bool VexaConfAppDelegate::AddVirtualBackgroundItem(const Text& imagePath, const Text& name, bool aiGenerated) {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::HasVirtualBackgroundItem(const Text& itemId) {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::GetVirtualBackgroundItemData(const Text& itemId, Text& name) {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::GetVirtualBackgroundItem(const Text& itemId, VirtualBackgroundItem& item) {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::GetVirtualBackgroundItemByPath(const Text& imagePath, VirtualBackgroundItem& item) {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::GetSelectedVirtualBackgroundType(const Text& itemId) {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::IsShareWithApp() {
  return UNBUILT(false);
}

bool VexaConfAppDelegate::ConvertVirtualBackgroundItem(const HostBackgroundItem& hostItem, VirtualBackgroundItem& item) {
  return UNBUILT(false);
}

}  // namespace quol_apps
