// An event of the tracking client by the names of its first versions, made of data that was written before.
#pragma once

#include <vector>

#include "sdk/services/track/stored_events.h"

namespace sdk::forms {

struct TrackEvent : track::Event {
  explicit TrackEvent(track::Event event) : Event(std::move(event)) {}
  // `serializedData`: a whole JSON object. None without a name, a version and such data.
  static std::shared_ptr<TrackEvent> Make(const std::string& eventName, const std::string& eventVersion,
                                          const std::string& serializedData, bool highPriority);
  const std::string& EventName() const { return Name; }
  const std::string& EventVersion() const { return Version; }
  const std::string& SerializeData() const { return Data; }
  void BatchUuidAndIndex(std::string batchUuid, int32_t batchIndex) {
    BatchUuid = std::move(batchUuid);
    BatchIndex = batchIndex;
  }
  // Whether they say the same, whatever their batches.
  friend bool operator==(const TrackEvent& a, const TrackEvent& b) {
    return a.Name == b.Name && a.Version == b.Version && a.Data == b.Data;
  }
  size_t GetHashCode() const {
    const std::hash<std::string> hash;
    return (((hash(Data) * 397) ^ hash(Name)) * 397) ^ hash(Version);
  }
};

// The words of an event as it is kept on the device.
struct TrackJobSerializer : track::StoredForm {
  static constexpr const char *Version1 = "v1", *Version2 = "v2", *KeyTrackCall = "trackCall",
                              *KeyTrackEvent = "trackEvent", *KeyEventName = "eventName",
                              *KeyEventVersion = "eventVersion", *KeyIsHighPriorityEvent = "isHPEvent",
                              *KeyBatchUuid = "bUuid", *KeyBatchIndex = "bIndex", *KeyTag = "tag";
  static constexpr char AdditionalAttributesDelimiter = '|';
};
using IBatchedTrackStorage = track::StoredEvents;

// "Kingdom = a, Genus = g": the levels that are given.
std::string ToString(const track::Taxonomy& levels);

}  // namespace sdk::forms
