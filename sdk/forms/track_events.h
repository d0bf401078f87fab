// An event of the tracking client under the names of its first versions, made from existing JSON.
#pragma once

#include <vector>

#include "sdk/services/track/stored_events.h"

namespace sdk::forms {

struct TrackEvent : track::Event {
  explicit TrackEvent(track::Event event) : Event(std::move(event)) {}
  // `serializedData` is a complete JSON object. Null if the name, the version or valid data is missing.
  static std::shared_ptr<TrackEvent> Make(const std::string& eventName, const std::string& eventVersion,
                                          const std::string& serializedData, bool highPriority);
  const std::string& EventName() const { return Name; }
  const std::string& EventVersion() const { return Version; }
  const std::string& SerializeData() const { return Data; }
  void BatchUuidAndIndex(std::string batchUuid, int32_t batchIndex) {
    BatchUuid = std::move(batchUuid);
    BatchIndex = batchIndex;
  }
  // Compares the contents, but not the batches.
  friend bool operator==(const TrackEvent& a, const TrackEvent& b) {
    return a.Name == b.Name && a.Version == b.Version && a.Data == b.Data;
  }
  size_t GetHashCode() const {
    const std::hash<std::string> hash;
    return (((hash(Data) * 397) ^ hash(Name)) * 397) ^ hash(Version);
  }
};

// How a call was processed; flags.
enum class TrackCallTag : int32_t { None = 0, HeartbeatStat = 1, ProcessedThroughBatchedTrackService = 2 };

// A call made from existing members, without braces around them. Invalid members leave it empty.
struct JsonTrackCall : TrackEvent {
  JsonTrackCall(const std::string& json, const std::string& type, TrackCallTag tag = TrackCallTag::None);
  JsonTrackCall(const std::string& json, const std::string& type, const std::string& batchUuid, int32_t batchIndex,
                TrackCallTag tag = TrackCallTag::None);
  const std::string& TrackType() const { return Name; }
  TrackCallTag Tag() const { return IsHeartbeat ? TrackCallTag::HeartbeatStat : TrackCallTag::None; }
  const std::string& ToString() const { return Data; }
};

// The keys of an event as stored on the device.
struct TrackJobSerializer : track::StoredForm {
  std::string SerializeV1(const track::EventPtr& call) { return Serialize(call); }
  std::string SerializeV2(const track::EventPtr& event) { return Serialize(event); }
  track::EventPtr DeserializeV1(std::string_view data, const std::string& trackType) {
    return Deserialize(data, trackType + "|v1");
  }
  track::EventPtr DeserializeV2(std::string_view data) { return Deserialize(data, "|v2"); }
  static constexpr const char *Version1 = "v1", *Version2 = "v2", *KeyTrackCall = "trackCall",
                              *KeyTrackEvent = "trackEvent", *KeyEventName = "eventName",
                              *KeyEventVersion = "eventVersion", *KeyIsHighPriorityEvent = "isHPEvent",
                              *KeyBatchUuid = "bUuid", *KeyBatchIndex = "bIndex", *KeyTag = "tag";
  static constexpr char AdditionalAttributesDelimiter = '|';
};
using IBatchedTrackStorage = track::StoredEvents;

// "Kingdom = a, Genus = g": the levels that are given.
std::string ToString(const track::Taxonomy& levels);
size_t GetHashCode(const track::Taxonomy& levels);

}  // namespace sdk::forms
