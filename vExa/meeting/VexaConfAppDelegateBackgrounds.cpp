// What is behind and before my picture: virtual backgrounds, the foreground, video filters.
#include "vExa/core/Log.h"
#include "vExa/jssdk/JsError.h"
#include "vExa/meeting/VexaConfAppDelegate.h"

namespace quol_apps {
namespace {

using Item = HostBackgroundItem;
using Settings = VirtualBackgroundSettings;

// A test with & counts either bit alone, so flags of 1, 2 and 3 all match, while 4 doesn't.
constexpr uint8_t kFixed = 3;  // the two low bits of an item's flags

// An item whose kind is none of the four is neither an image nor a video: it gets an empty type in
// ConvertVirtualBackgroundItem and is refused by CanUseVirtualBackgroundItem.
bool IsImage(const Item& item) { return item.kind == Item::kDefaultImage || item.kind == Item::kImage; }
bool IsVideo(const Item& item) { return item.kind == Item::kDefaultVideo || item.kind == Item::kVideo; }
bool IsDefault(const Item& item) { return item.kind == Item::kDefaultImage || item.kind == Item::kDefaultVideo; }
// Zero is the value with a green screen, so a mode of 0 must not be read as "nothing set".
bool HasGreenScreen(const Settings& settings) { return settings.mode == 0; }

// Under a blur the settings still hold the path of the last picture.
bool IsInUse(const Item& item, const Settings& settings) {
  // The kind has to be tested along with the path: settings of kind kBlur with the path "a.png"
  // don't make the item "a.png" the one in use. Items are matched by path because that is what the
  // settings keep of them.
  return settings.kind != Settings::kNone && settings.kind != Settings::kBlur && settings.imagePath == item.imagePath;
}

}  // namespace

// --- The user's list

std::vector<HostBackgroundItem> VexaConfAppDelegate::GetBackgroundItems() {
  // The list is asked for anew on each call and handed on in the host's order; sorting by orderKey
  // happens only in GetVirtualBackgroundItems.
  return Next(GetSelectedVideoObject(), &IConfVideo::Backgrounds).Call(&IBackgroundList::Items);
}

// The key is a pointer to a member and serves as the projection of the search, so one function
// looks up by id and by path. The first match wins, and it is copied out because the list dies on
// return. When nothing matches, `item` stays as the caller passed it.
bool VexaConfAppDelegate::FindBackground(Text HostBackgroundItem::*key, const Text& value, HostBackgroundItem& item) {
  const std::vector<HostBackgroundItem> items = GetBackgroundItems();
  const auto found = std::ranges::find(items, value, key);
  if (found == items.end()) return false;
  item = *found;
  return true;
}

// The result tells whether one of the admin bits is set, not whether the conversion worked;
// callers that look up an item return their own success instead. The isBlur and isNone fields
// aren't touched here, so what GetCurrentVirtualBackground wrote into them survives.
bool VexaConfAppDelegate::ConvertVirtualBackgroundItem(const HostBackgroundItem& hostItem, VirtualBackgroundItem& item) {
  item.id = hostItem.id;
  item.name = hostItem.name;
  item.type = IsImage(hostItem) ? "image" : IsVideo(hostItem) ? "video" : "";
  // Only adminFlags count here, whereas deletion also looks at fixedFlags. An item can therefore
  // be reported as not uploaded by an admin and still not be deletable.
  item.uploadedByAdmin = (hostItem.adminFlags & kFixed) != 0;
  item.lastSet = hostItem.lastSet;
  item.orderKey = hostItem.orderKey;
  return item.uploadedByAdmin != 0;
}

bool VexaConfAppDelegate::GetVirtualBackgroundItems(std::vector<VirtualBackgroundItem>& items) {
  // A missing list is a failure, but an empty one is a success that adds nothing.
  if (!Next(GetSelectedVideoObject(), &IConfVideo::Backgrounds)) return false;
  for (const HostBackgroundItem& hostItem : GetBackgroundItems())
    ConvertVirtualBackgroundItem(hostItem, items.emplace_back());
  // The sort covers the whole vector, including entries the caller had in it before. It isn't
  // stable, so items with equal keys may come out in either order.
  std::ranges::sort(items, {}, &VirtualBackgroundItem::orderKey);
  return true;
}

bool VexaConfAppDelegate::HasVirtualBackgroundItem(const Text& itemId) {
  HostBackgroundItem item;
  return FindBackground(&HostBackgroundItem::id, itemId, item);
}

bool VexaConfAppDelegate::GetVirtualBackgroundItem(const Text& itemId, VirtualBackgroundItem& item) {
  HostBackgroundItem hostItem;
  if (!FindBackground(&HostBackgroundItem::id, itemId, hostItem)) return false;
  ConvertVirtualBackgroundItem(hostItem, item);
  return true;
}

bool VexaConfAppDelegate::GetVirtualBackgroundItemByPath(const Text& imagePath, VirtualBackgroundItem& item) {
  HostBackgroundItem hostItem;
  // The settings in use name a picture by its path, which is why GetCurrentVirtualBackground needs
  // this way in besides the one by id.
  if (!FindBackground(&HostBackgroundItem::imagePath, imagePath, hostItem)) return false;
  ConvertVirtualBackgroundItem(hostItem, item);
  return true;
}

bool VexaConfAppDelegate::GetVirtualBackgroundItemInfo(const Text& itemId, Text& thumbnailPath, Text& imagePath) {
  HostBackgroundItem item;
  if (!FindBackground(&HostBackgroundItem::id, itemId, item)) return false;
  thumbnailPath = item.thumbnailPath;
  // For a video only the thumbnail is given; `imagePath` keeps the value the caller passed,
  // although the result is true.
  if (IsImage(item)) imagePath = item.imagePath;
  return true;
}

bool VexaConfAppDelegate::GetVirtualBackgroundItemData(const Text& itemId, Text& name) {
  HostBackgroundItem item;
  if (!FindBackground(&HostBackgroundItem::id, itemId, item)) return false;
  name = item.name;
  return true;
}

bool VexaConfAppDelegate::GetSelectedVirtualBackgroundType(const Text& itemId) {
  HostBackgroundItem item;
  // False stands for two cases, an item that isn't an image and an id that isn't in the list.
  return FindBackground(&HostBackgroundItem::id, itemId, item) && IsImage(item);
}

bool VexaConfAppDelegate::AddVirtualBackgroundItem(const Text& imagePath, const Text& name, bool aiGenerated) {
  Log(kLogInfo, "AddVirtualBackgroundItem") << ", cis_ai_gen: " << aiGenerated;
  if (!SelectedItem().addBackground) return false;
  return Next(GetSelectedVideoObject(), &IConfVideo::Backgrounds)
      .Call(&IBackgroundList::AddItem, imagePath, name, aiGenerated);
}

// --- The background in use

bool VexaConfAppDelegate::GetCurrentVirtualBackground(VirtualBackgroundItem& item) {
  HostPtr video = GetSelectedVideoObject();
  if (!video) return false;
  const Settings settings = video.Call(&IConfVideo::ReadBackground);
  // Both flags are written before any lookup, so they hold even when the result is false. With a
  // blur or with nothing, the lookup is skipped and the other fields of `item` stay as they were;
  // a picture that is no longer in the list gives false.
  item.isBlur = settings.kind == Settings::kBlur;
  item.isNone = settings.kind == Settings::kNone;
  return item.isBlur || item.isNone || GetVirtualBackgroundItemByPath(settings.imagePath, item);
}

int32_t VexaConfAppDelegate::CheckCanRemoveVirtualBackground(bool removing) {
  if (!GetCurrentMeetingItem()) return JsError::Failed;
  // The immersive scene is asked about before the meeting's options, so its error code wins when
  // both would refuse. One of the two scene checks is enough to refuse.
  if (IsInImmersiveMode() && HasConfInstFlags()) {
    HostPtr video = GetSelectedVideoObject();
    if (!video) return JsError::Failed;
    HostPtr scene = Next(video, &IConfVideo::BackgroundComponent);
    if (scene.Call(&IBackgroundComponent::InImmersiveScene) || scene.Call(&IBackgroundComponent::InImmersiveSceneToo))
      return JsError::BackgroundInImmersiveScene;
  }
  const MeetingItemInfo item = CurrentItem();
  if (!item.virtualBackground) return JsError::BackgroundsDisabled;
  // The requirement to have a background stands only in the way of removing it: with
  // alwaysVirtualBackground set, `removing` true gives BackgroundRequired and false gives Ok.
  return removing && item.alwaysVirtualBackground ? JsError::BackgroundRequired : JsError::Ok;
}

int32_t VexaConfAppDelegate::CanSupportSetVirtualBackgroundResource(bool isVideo) {
  HostPtr video = GetSelectedVideoObject();
  if (!video || !GetCurrentMeetingItem()) return JsError::Failed;
  const MeetingItemInfo item = CurrentItem();
  const bool greenScreen = HasGreenScreen(video.Call(&IConfVideo::ReadBackground));
  Log(kLogInfo, "CanSupportSetVirtualBackgroundResource") << "isVideo" << isVideo << ", isGreenOn:" << greenScreen;
  // The meeting's option for this kind comes first and has its own code, BackgroundsDisabled. Only
  // then is the video object asked what it can show, and a no from it becomes
  // BackgroundsNotSupported.
  if (!(isVideo ? item.videoBackground : item.imageBackground)) return JsError::BackgroundsDisabled;

  bool can;
  if (isVideo) {
    can = video.Call(&IConfVideo::CanShowVideo, greenScreen);
  } else if (greenScreen) {
    // The call fills three values, of which only `usable` matters here. It must succeed and also
    // leave `usable` nonzero, so a successful call with 0 still means no.
    uint32_t value1 = 0, value2 = 0, usable = 0;
    can = video.Call(&IConfVideo::GreenScreenState, value1, value2, usable) && usable;
  } else {
    can = video.Call(&IConfVideo::CanShowImage);
  }
  return can ? JsError::Ok : JsError::BackgroundsNotSupported;
}

int32_t VexaConfAppDelegate::SetBlurBackground() {
  HostPtr video = GetSelectedVideoObject();
  if (!video) return JsError::Failed;
  // The present settings are read and only their kind is changed, so the mode and the last
  // picture's path outlast the blur.
  Settings settings = video.Call(&IConfVideo::ReadBackground);
  HostPtr component = Next(video, &IConfVideo::BackgroundComponent);
  if (IsInImmersiveMode() && component) {
    uint32_t scene = 0;
    // The scene value is read before anything is switched, so a failure here leaves the background
    // as it was. After that the order counts: each step runs only if the one before it succeeded,
    // and the blur is applied only after all of them.
    if (!video.Call(&IConfVideo::SceneValue, scene)) return JsError::BackgroundsNotSupported;
    if (!component.Call(&IBackgroundComponent::SwitchScene, 0) ||
        !component.Call(&IBackgroundComponent::SwitchBackground, 1, scene) ||
        !component.Call(&IBackgroundComponent::IsReady))
      return JsError::BackgroundNotChanged;
  }
  settings.kind = Settings::kBlur;
  return video.Call(&IConfVideo::ApplyBackground, settings) ? JsError::Ok : JsError::BackgroundNotChanged;
}

bool VexaConfAppDelegate::RemoveVirtualBackground() {
  HostPtr video = GetSelectedVideoObject();
  if (!video) return false;
  Settings settings = video.Call(&IConfVideo::ReadBackground);
  // Nothing to remove counts as success, without a call to the component.
  if (settings.kind == Settings::kNone) return true;
  if (HostPtr component = Next(video, &IConfVideo::BackgroundComponent)) {
    // A picture or video over a green screen is taken away by switching the scene, everything else
    // by switching the background. Mode 0 with kImage goes through SwitchScene; mode 0 with kBlur
    // goes through SwitchBackground.
    const bool bySwitch = HasGreenScreen(settings) && settings.kind != Settings::kBlur;
    const bool done = bySwitch ? component.Call(&IBackgroundComponent::SwitchScene, 0)
                               : component.Call(&IBackgroundComponent::SwitchBackground, 0, 0);
    if (!done) return false;
  }
  // Settings change only after the component has agreed. Unlike a blur, removal also clears the
  // path, so no earlier picture is left in them.
  settings.kind = Settings::kNone;
  settings.imagePath = {};
  return video.Call(&IConfVideo::ApplyBackground, settings);
}

bool VexaConfAppDelegate::CanUseVirtualBackgroundItem(const HostBackgroundItem& item) {
  // The kind is tested first because the check behind it takes just a bool: an item of an unknown
  // kind would pass as an image there.
  return (IsImage(item) || IsVideo(item)) && CanSupportSetVirtualBackgroundResource(IsVideo(item)) == JsError::Ok;
}

// When the background in use goes, the nearest usable one before it takes its place, else the nearest after it.
int32_t VexaConfAppDelegate::DeleteVirtualBackground(const Text& itemId) {
  HostPtr video = GetSelectedVideoObject();
  HostPtr list = Next(video, &IConfVideo::Backgrounds);
  if (!list || !GetSelectedMeetingItem()) return JsError::Failed;
  // `deleted` points into this copy, so the copy must stay alive and unchanged until the last line
  // has used it.
  const std::vector<HostBackgroundItem> items = list.Call(&IBackgroundList::Items);
  const auto deleted = std::ranges::find(items, itemId, &HostBackgroundItem::id);
  if (deleted == items.end()) return JsError::Failed;

  const MeetingItemInfo options = SelectedItem();
  // Default items are protected only while the meeting has default backgrounds.
  const bool isDefault = options.hasDefaultBackgrounds && IsDefault(*deleted);
  // The flags of both fields are joined before the test, so a bit in either protects the item:
  // adminFlags 0 and fixedFlags 2 give 2 & 3 = 2, not deletable.
  if (!options.deleteBackground || isDefault || ((deleted->adminFlags | deleted->fixedFlags) & kFixed))
    return JsError::BackgroundNotDeletable;

  Settings settings = video.Call(&IConfVideo::ReadBackground);
  // The replacement is applied before the item leaves the list, so the settings don't go on naming
  // a removed item, and a failure to apply it leaves the list intact.
  if (IsInUse(*deleted, settings)) {
    // A reverse iterator made from `deleted` starts at the item before it. With A B C D E and C to
    // be deleted, the candidates are B A, then D E from the next line; if B isn't usable, A is
    // taken.
    std::vector<HostBackgroundItem> candidates(std::make_reverse_iterator(deleted), items.rend());
    candidates.insert(candidates.end(), deleted + 1, items.end());
    const auto next = std::ranges::find_if(
        candidates, [this](const HostBackgroundItem& item) { return CanUseVirtualBackgroundItem(item); });
    // With no usable candidate the background is switched off, with kind kNone and an empty path.
    settings.kind = next == candidates.end() ? Settings::kNone : IsVideo(*next) ? Settings::kVideo : Settings::kImage;
    settings.imagePath = next == candidates.end() ? Text() : next->imagePath;
    if (!video.Call(&IConfVideo::ApplyBackground, settings)) return JsError::Failed;
  }
  // The list removes by path, so the id has to be resolved to an item first.
  return list.Call(&IBackgroundList::RemoveItem, deleted->imagePath) ? JsError::Ok : JsError::Failed;
}

// --- The foreground, and filters

int32_t VexaConfAppDelegate::CheckMyVideoOn() { return SelectedItem().myVideoOn ? JsError::Ok : JsError::VideoIsOff; }

bool VexaConfAppDelegate::IsVirtualForegroundApiDisabled() {
  return (CurrentDetails().apiSwitches & MeetingDetailsInfo::kNoForegroundApis) != 0;
}

bool VexaConfAppDelegate::RemoveVirtualForeground() {
  HostPtr component = Next(GetSelectedVideoObject(), &IConfVideo::BackgroundComponent);
  return component.Call(&IBackgroundComponent::RemoveForeground);
}

int32_t VexaConfAppDelegate::CheckVideoFilterSupported() {
  HostPtr video = GetSelectedVideoObject();
  if (!video || !GetSelectedMeetingItem() || !GetActiveMeeting()) return JsError::Failed;
  // The meeting and the app must both allow filters. The avatar is asked about last, so AvatarIsOn
  // tells the caller that filters are otherwise available.
  if (!SelectedItem().videoFilter || !App().videoFilters) return JsError::VideoFiltersDisabled;
  return video.Call(&IConfVideo::IsAvatarOn) ? JsError::AvatarIsOn : JsError::Ok;
}

bool VexaConfAppDelegate::DeleteVideoFilter() {
  HostPtr video = GetSelectedVideoObject();
  HostPtr filters = Next(video, &IConfVideo::Filters);
  ConfVideoFilter current;
  if (!filters) return false;
  // No current filter means the work is already done, hence true.
  if (!filters.Call(&IVideoFilters::CurrentFilter, current)) return true;
  const std::vector<ConfVideoFilter> recent = video.Call(&IConfVideo::RecentFilters);
  // Only the front entry is compared, so a current filter further down leaves the recent ones
  // alone. The test for empty must come first, since front() of an empty vector is undefined. The
  // result of the update is ignored; RemoveFilter alone decides the answer.
  if (!recent.empty() && recent.front() == current)
    video.Call(&IConfVideo::UpdateRecentFilters, std::vector<ConfVideoFilter>(), current.id, current);
  return filters.Call(&IVideoFilters::RemoveFilter, current);
}

}  // namespace quol_apps
