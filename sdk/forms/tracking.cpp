/*
 * Builds events from names, versions and JSON text, sends single events, and prepares the client's
 * default settings. A builder gathers members in a map, serializes them and hands the text to the
 * event factory, which checks it and stores it without the outer braces. Calls made from ready
 * JSON take the members without braces from the start, so both kinds hold their data in the same
 * form. Bad arguments give null or an event left unfilled, while malformed JSON throws.
 */
#include "sdk/forms/tracking.h"

#include "base/data/json.h"

namespace sdk::forms {

Task<Result<track::EventError>> TrackServiceJson::LogEvent(track::EventPtr event) {
  using R = Result<track::EventError>;
  const auto sending = LogEvents({std::move(event)});
  const track::SendResult sent = co_await sending.inlined();
  // The request as a whole failed, so there is no verdict to read. The error value stays empty and
  // the cause travels in the error info.
  if (!sent.IsSuccessful()) co_return R::Error({}, std::nullopt, sent.ErrorInfo());
  // One event was sent, so its verdict is the first. An empty verdict means success; otherwise it
  // holds the error.
  const track::EventVerdict verdict = EventResults(sent).front();
  co_return verdict ? R::Error(*verdict) : R::Success();
}

std::optional<TrackSettings> TrackPackage::CreateDefaultTrackSettings(
    const base::OptText& storagePath, const std::optional<forms::BatchedTrackSettings>& batchedTrackSettings,
    const ServiceClientPtr& client, const std::string& appVersion, bool initializeForServer,
    int32_t trackHeartbeatIntervalSecs) {
  // The client is just tested for null; nothing of it goes into the settings.
  if (!client) return std::nullopt;
  TrackSettings::Builder builder;
  // A path that is set but empty counts as given and is kept.
  builder.StoragePath = storagePath ? storagePath : DeviceInfo::PersistentDataPath();
  builder.AppVersion = appVersion;
  builder.InitializeForServer = initializeForServer;
  builder.TrackHeartbeatIntervalSecs = trackHeartbeatIntervalSecs;
  if (batchedTrackSettings) builder.BatchedTrackSettings = forms::BatchedTrackSettings::Builder(*batchedTrackSettings);
  return builder.Build();
}

// The text of each constant is its own identifier. The constants are built at program start, so
// static initializers in other source files must not read them: the order between files is not
// fixed.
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
  // If the check returns false, the member is left out and the chain goes on.
  if (Preconditions::NotNullOrEmpty(key, "key")) data_.asMap().set(key, std::move(value));
  return *this;
}

track::EventPtr TrackEventBuilder::Build() {
  // Must come before the time stamp is added, or the data would never be empty.
  if (!Preconditions::True(data_.size() > 0, "track data is valid")) return nullptr;
  data_.asMap().set("clientDeviceTs", clientDeviceTs_.value_or(TimeUtil::CurrentTimestamp()));
  return TrackEvent::Make(name_, version_, Json::Serialize(data_), highPriority_);
}

std::shared_ptr<TrackEvent> TrackEvent::Make(const std::string& eventName, const std::string& eventVersion,
                                             const std::string& serializedData, bool highPriority) {
  MultiPreconditions checks;
  checks.NotNullOrEmpty(eventName, "eventName");
  checks.NotNullOrEmpty(eventVersion, "eventVersion");
  // Demands a JSON object; an array, a bare value or a space before the brace fails.
  checks.True(serializedData.starts_with('{') && serializedData.ends_with('}'), "serializedData is valid");
  if (!checks.IsSuccessful()) return nullptr;
  (void)base::parseJson(serializedData);  // throws if it is invalid
  // The outer braces are cut off: {"a":1} has 7 characters, and the 5 from index 1 are kept,
  // "a":1. The check above ensures at least two characters, so the length cannot wrap.
  return std::make_shared<TrackEvent>(track::Event{.Name = eventName,
                                                   .Version = eventVersion,
                                                   .Data = serializedData.substr(1, serializedData.size() - 2),
                                                   .HighPriority = highPriority});
}

// A constructor cannot return null, so after a failed check the event keeps its empty name and
// data. The JSON holds members without outer braces, and an empty text stands for no members.
JsonTrackCall::JsonTrackCall(const std::string& json, const std::string& type, TrackCallTag tag) : TrackEvent({}) {
  if (!Preconditions::True(!type.empty(), "!string.IsNullOrEmpty(type)") ||
      !Preconditions::True(json.empty() || json.starts_with('"'), "serializedData is valid"))
    return;
  (void)base::parseJson("{" + json + "}");  // throws if it is invalid
  Name = type;
  Data = json;
  HighPriority = track::isHighPriority(type);
  IsHeartbeat = static_cast<int32_t>(tag) & static_cast<int32_t>(TrackCallTag::HeartbeatStat);
}
JsonTrackCall::JsonTrackCall(const std::string& json, const std::string& type, const std::string& batchUuid,
                             int32_t batchIndex, TrackCallTag tag)
    : JsonTrackCall(json, type, tag) {
  // Checked even if the first constructor stopped early. The batch is attached when both values
  // pass; index 0 is valid.
  MultiPreconditions checks;
  checks.NotNullOrEmpty(batchUuid, "batchUuid");
  checks.True(batchIndex >= 0, "batchIndex >= 0");
  if (checks.IsSuccessful()) BatchUuidAndIndex(batchUuid, batchIndex);
}

// Returns pointers into the argument, which must outlive the result. Text and hash both walk this
// list, so a new level belongs here.
static auto levelsOf(const track::Taxonomy& levels) {
  return std::to_array<std::pair<const char*, const base::OptText*>>({{"Kingdom", &levels.Kingdom},
                                                                      {"Phylum", &levels.Phylum},
                                                                      {"Class", &levels.Class},
                                                                      {"Family", &levels.Family},
                                                                      {"Genus", &levels.Genus}});
}
std::string ToString(const track::Taxonomy& levels) {
  std::string text;
  for (const auto& [name, level] : levelsOf(levels)) {
    // Unset levels are skipped: Kingdom "a" and Class "b" give "Kingdom = a, Class = b".
    if (*level) text += (text.empty() ? "" : ", ") + std::string(name) + " = " + **level;
  }
  return text;
}
size_t GetHashCode(const track::Taxonomy& levels) {
  size_t code = 0;
  // Unset levels take part too, which keeps each level at its own weight: the first of the five is
  // multiplied by 31 four times, the last not at all. The same text thus counts differently as
  // Kingdom and as Genus.
  for (const auto& [name, level] : levelsOf(levels)) code = code * 31 + std::hash<base::OptText>()(*level);
  return code;
}

}  // namespace sdk::forms
