#include "sdk/forms/tracking.h"

namespace sdk::forms {

Task<Result<track::EventError>> TrackServiceJson::LogEvent(track::EventPtr event) {
  using R = Result<track::EventError>;
  const auto sending = LogEvents({std::move(event)});
  const track::SendResult sent = co_await sending.inlined();
  if (!sent.IsSuccessful()) co_return R::Error({}, std::nullopt, sent.ErrorInfo());
  const track::EventVerdict verdict = sent.SuccessValue().front();
  co_return verdict ? R::Error(*verdict) : R::Success();
}

#define PROVIDER(name) const PaymentProvider PaymentProvider::name(#name)
PROVIDER(AMAZON);
PROVIDER(APPLE);
PROVIDER(APPLE_ITUNES);
PROVIDER(FACEBOOK);
PROVIDER(FB_CREDITS);
PROVIDER(GAME_CARD);
PROVIDER(GOOGLE_IAB);
PROVIDER(GOOGLE_PLAY);
PROVIDER(ITUNES);
PROVIDER(KINDLE);
PROVIDER(MICROSOFT);
PROVIDER(PAYMENTECH);
PROVIDER(PAYMENTECH_INTL);
PROVIDER(PAYPAL_EXO);
PROVIDER(STRIPE);
#undef PROVIDER

TrackEventBuilder& TrackEventBuilder::Datum(const std::string& key, base::Value value) {
  if (Preconditions::NotNullOrEmpty(key, "key")) data_.asMap().set(key, std::move(value));
  return *this;
}

track::EventPtr TrackEventBuilder::Build() {
  if (!Preconditions::True(data_.size() > 0, "track data is valid")) return nullptr;
  data_.asMap().set("clientDeviceTs", clientDeviceTs_.value_or(TimeUtil::CurrentTimestamp()));
  return TrackEvent::Make(name_, version_, Json::Serialize(data_), highPriority_);
}

std::shared_ptr<TrackEvent> TrackEvent::Make(const std::string& eventName, const std::string& eventVersion,
                                             const std::string& serializedData, bool highPriority) {
  MultiPreconditions checks;
  checks.NotNullOrEmpty(eventName, "eventName");
  checks.NotNullOrEmpty(eventVersion, "eventVersion");
  checks.True(serializedData.starts_with('{') && serializedData.ends_with('}'), "serializedData is valid");
  if (!checks.IsSuccessful()) return nullptr;
  (void)Json::Deserialize(serializedData);  // throws where it cannot be read
  return std::make_shared<TrackEvent>(track::Event{.Name = eventName,
                                                   .Version = eventVersion,
                                                   .Data = serializedData.substr(1, serializedData.size() - 2),
                                                   .HighPriority = highPriority});
}

std::string ToString(const track::Taxonomy& levels) {
  const std::pair<const char*, const base::OptText*> all[] = {{"Kingdom", &levels.Kingdom},
                                                              {"Phylum", &levels.Phylum},
                                                              {"Class", &levels.Class},
                                                              {"Family", &levels.Family},
                                                              {"Genus", &levels.Genus}};
  std::string text;
  for (const auto& [name, level] : all) {
    if (*level) text += (text.empty() ? "" : ", ") + std::string(name) + " = " + **level;
  }
  return text;
}

}  // namespace sdk::forms
