#include "sdk/forms/tracking.h"

namespace sdk::forms {

TrackEventBuilder& TrackEventBuilder::Datum(const std::string& key, base::Value value) {
  if (Preconditions::NotNullOrEmpty(key, "key")) data_.asMap().set(key, std::move(value));
  return *this;
}

track::EventPtr TrackEventBuilder::Build() {
  MultiPreconditions checks;
  checks.NotNullOrEmpty(name_, "eventName");
  checks.NotNullOrEmpty(version_, "eventVersion");
  checks.True(data_.size() > 0, "track data is valid");
  if (!checks.IsSuccessful()) return nullptr;
  data_.asMap().set("clientDeviceTs", clientDeviceTs_.value_or(TimeUtil::CurrentTimestamp()));
  const std::string text = Json::Serialize(data_);
  return std::make_shared<track::Event>(track::Event{
      .Name = name_, .Version = version_, .Data = text.substr(1, text.size() - 2), .HighPriority = highPriority_});
}

}  // namespace sdk::forms
