// An event for the tracking service: a record with a name, a version and data. Records of the older interface, here
// called "calls", have their type as name and no version.
//
//   service.Log(Count{.Counter = "dialog", .Value = 1, .Levels = {.Kingdom = "settings"}});
//
// For all events see calls.h and typed_events.h. To define one, write a struct with a `kind` and `void Write(Data&)
// const`.
#pragma once

#include "sdk/services/track/data.h"

namespace sdk::track {

// How a call that is sent on its own identifies the sender.
enum class SenderIds : uint8_t {
  Standard,
  WithoutPlayerId,
  OwnIds,
  Auth,
  Transition,
  Message,
  MessageSendKey,
  Click,
  ClickSendKey
};

struct Kind {
  std::string_view Name, Version = {};
  bool NamesPlayer = true;  // the player's id is added to the data
  track::SenderIds SenderIds = SenderIds::Standard;
};

struct Event {
  std::string Name, Version;
  std::string Data;  // JSON members without braces
  bool HighPriority = false;
  bool IsHeartbeat = false;  // the time of sending is added

  // The server recognises repeated events by these two.
  std::string BatchUuid;
  int32_t BatchIndex = -1;
  int64_t File = 0;  // the file of its copy on the device

  bool IsCall() const { return Version.empty(); }
  std::string FullName() const { return IsCall() ? Name : Name + "." + Version; }
};
bool isHighPriority(std::string_view callType);
using EventPtr = std::shared_ptr<Event>;  // change it only on the main thread, and not once it is queued

template <class T>
concept Trackable = requires(const T& event, Data& data) {
  { event.kind.Name } -> std::convertible_to<std::string_view>;
  event.Write(data);
};

// Null if the event is incomplete.
template <Trackable T>
EventPtr MakeEvent(const T& event, std::optional<base::Date> at = {}) {
  Data data(at);
  event.Write(data);
  if (!data.IsComplete()) return nullptr;
  if (!event.kind.Version.empty()) data.PutTime();
  return std::make_shared<Event>(Event{.Name = std::string(event.kind.Name),
                                       .Version = std::string(event.kind.Version),
                                       .Data = data.Take(),
                                       .HighPriority = isHighPriority(event.kind.Name)});
}

}  // namespace sdk::track
