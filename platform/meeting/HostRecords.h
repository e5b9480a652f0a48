// What the meeting process and the module hand to each other, by value.
#pragma once

#include <cstdint>
#include <vector>

#include "platform/KorString.h"

// A participant of a conference instance is known there by an id of that instance. While I am in the green room or in a
// breakout room of the new kind, the main meeting goes on beside it.
enum KorConfInstType : uint32_t { kConfInstMain = 1, kConfInstGreenRoom = 4, kConfInstNewBreakoutRoom = 5 };

namespace tqv {

// A timer or a label that an app shows to the whole meeting. The times are decimal milliseconds.
struct timer_update_data_t {
  Text id;              // the app
  uint32_t userId = 0;  // who set it last, a node id of the main meeting
  uint32_t type = 0;    // 1 counts up, 2 counts down, 0 a label
  uint32_t action = 0;  // 1 start, 2 pause, 3 resume, 4 end, 5 removed
  Text senderTime;      // the meeting's clock when it was changed
  Text time;            // where it starts
  Text data;            // how it looks, as JSON
};

}  // namespace tqv

namespace quol_apps {

struct DynamicIndicatorSetRequest {
  Text id;
  uint32_t type = 0;
  Text senderTime;
  Text time;
  Text data;
};

// The collaboration as the meeting keeps it; the text holds the app and its feature number.
struct MeetingCollaborationRecord {
  Text text;
  uint32_t actorId = 0;
  uint32_t contentActorId = 0;
  uint32_t numbers[4] = {};
};

// A document of an outside service that a participant shares.
struct CollaborateEntry {
  uint32_t kind = 0;
  Text url;
  Text text2;
  Text text3;

  bool IsValid() const { return kind && !url.IsEmpty() && !text2.IsEmpty() && !text3.IsEmpty(); }
  bool operator==(const CollaborateEntry&) const = default;
};

// One report on an app that streams the meeting's media.
struct LvsxAppStatusInfo {
  uint32_t reserved = 0;
  uint32_t appInstId = 0;
  uint32_t ownerIndex = 0;  // the owner's node id in the main meeting
  uint32_t appFeatureOptions = 0;
  uint32_t flags = 0;   // bit 0: started by itself, bit 4: the access that the host sees
  uint32_t state = 0;   // 1 running, 2 paused, 3 stopped, 4 waiting for the host
  uint32_t reason = 0;  // 1: the start timed out
  Text appId;
  Text sessionId;
  Text ownerName;
};

// An app instance of the meeting's own list.
struct LvsxAppInstanceEntry {
  uint32_t instId = 0;
  uint32_t ownerIndex = 0;
  uint32_t appFeatureOptions = 0;
  Text appId;
  uint32_t state = 0;  // 1 to 4
};

// An app that may stream here.
struct LvsxAppListEntry {
  Text appId;
  uint32_t active = 0;
  uint32_t secondActive = 0;
  uint64_t reserved = 0;
};

// How apps start to stream: 2 and 3 are tested, 3 blocks the app.
struct LvsxAppStartModes {
  struct Entry {
    Text appId;
    uint32_t mode = 0;
  };
  uint32_t defaultMode = 0;
  std::vector<Entry> apps;
};

// A request of an app, or the answer to one, on its way through the meeting.
struct KorLVSXRequestInfo {
  uint32_t instId = 0;
  uint32_t ownerIndex = 0;
  uint32_t appFeatureOptions = 0;
  Text appId;
  uint32_t state = 0;  // 0 asks, 1 and 2 answer, 3 and 4 report a change
};

// One of the user's background images or videos.
struct HostBackgroundItem {
  enum Kind : uint32_t {
    kDefaultImage = 0,
    kImage = 1,
    kDefaultVideo = 2,
    kVideo = 3
  };  // the client brings the default ones

  Text id;
  Text name;
  Text imagePath;
  Text thumbnailPath;
  uint32_t kind = kDefaultImage;
  int64_t orderKey = 0;
  int64_t lastSet = 0;
  uint8_t adminFlags = 0;  // either of the two low bits: an administrator's, and not to be deleted
  uint8_t fixedFlags = 0;  // either of the two low bits: not to be deleted
};

}  // namespace quol_apps

// Takes the data of one pipe of the meeting's media.
struct tqv_media_pipe_it {
  virtual ~tqv_media_pipe_it() = default;
  // `data` belongs to the meeting and lives as long as the call.
  virtual uint32_t OnData(uint32_t pipeType, uint32_t reserved, void* data, uint32_t length) = 0;
};

// The meeting's media, pipe by pipe. Every operation answers 0 when it worked.
struct IMediaPipe {
  virtual uint32_t RegisterSink(uint32_t pipeType, tqv_media_pipe_it* sink) = 0;
  virtual uint32_t ControlPipe(uint32_t pipeType, uint32_t close, uint32_t reserved1, uint32_t reserved2) = 0;
  virtual uint32_t SendCommand(uint32_t command, const void* data, uint32_t length) = 0;

 protected:
  ~IMediaPipe() = default;
};
