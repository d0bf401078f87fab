/*
 * Connects the ads code to the native library: handles own its objects, and Receive sorts its
 * messages. Receive looks at the start of a message's name, splits the payload at the separator
 * used for that group, and passes the fields to the runner's events, a placement, a credit or a
 * content loader. Except for the runner's messages, the first field is a hash code that tells
 * which object is meant. Messages with too few fields or for an object no longer registered are
 * mostly dropped without a trace.
 */
#include "sdk/services/ads/plugin.h"

#include "base/data/hash.h"
#include "base/error/error.h"
#include "sdk/services/ads/placements.h"
#include "sdk/services/ads/runner.h"

namespace sdk::ads {

// Hands out a changeable reference to the one library object. It is null until someone assigns it,
// so callers such as `make` test it first.
NativeObjectPtr& GetLibrary() {
  static NativeObjectPtr object;
  return object;
}
static bool& loggingEnabled() {
  static bool isEnabled = false;
  return isEnabled;
}
bool Logger::Enabled() { return loggingEnabled(); }
// The assignment inside the argument list stores the flag and passes the same value on, so
// Enabled() can answer without a native call.
void Logger::SetEnabled(bool enabled) { CallNative(GetLibrary(), "enableLog", {loggingEnabled() = enabled}); }
void Logger::SetMemoryLogEnabled(bool enabled) { CallNative(GetLibrary(), "enableMemoryLog", {enabled}); }

Handle::Handle(NativeObjectPtr object, const char* destroy)
    : object_(std::move(object)), hash_(CallNative<int32_t>(object_, "hashCode")), destroyMethod_(destroy) {}

Handle& Handle::operator=(Handle&& other) noexcept {
  // Without this test end() would run on the very object that is to be kept.
  if (this == &other) return *this;
  end();
  // Leaves the other handle without an object, so only this one is responsible for it from now on.
  object_ = std::exchange(other.object_, nullptr);
  hash_ = other.hash_;
  destroyMethod_ = other.destroyMethod_;
  return *this;
}

void Handle::CallOnScreen(const char* method, const NativeArguments& extraArguments) const {
  if (!object_) return;
  // The method belongs to the library, not to the object, which is therefore an argument:
  // "setFrame" receives screen, banner, x, y, width, height.
  NativeArguments arguments{NativePlugins::Current().CurrentActivity(), object_};
  arguments.insert(arguments.end(), extraArguments.begin(), extraArguments.end());
  CallNative(GetLibrary(), method, arguments);
}

// ---- messages ----

namespace {

using Fields = std::vector<std::string>;

// Keeps empty fields: "a::b" gives "a", "" and "b", and an empty payload gives one empty field. So
// the result always has at least one element.
Fields fieldsOf(const std::string& payload, char separator) {
  Fields fields;
  for (size_t start = 0;;) {
    const size_t end = payload.find(separator, start);
    // At the last field `end` is npos; the huge count that results makes substr take all that is
    // left.
    fields.push_back(payload.substr(start, end - start));
    if (end == std::string::npos) return fields;
    start = end + 1;
  }
}
// Empty both for a missing field and for one that is not a number, so callers need a single test.
std::optional<int32_t> hashIn(const Fields& fields, size_t index = 0) {
  int32_t hash = 0;
  return index < fields.size() && base::parse(fields[index], hash) == base::Parse::Ok ? std::optional(hash)
                                                                                      : std::nullopt;
}

void handleRunnerMessage(const std::string& event, const Fields& fields) {
  if (fields.size() < 2) return;
  // Any first field other than "mopub" counts as orlin.
  const auto network = fields[0] == "mopub" ? AdsRunner::Network::mopub : AdsRunner::Network::orlin;
  AdsRunner::Events& events = AdsRunner::SharedEvents();
  (event == "OnSessionStartSuccess"   ? events.SessionStartSuccess
   : event == "OnSessionStartFailure" ? events.SessionStartFailure
                                      : events.MediatorSdkInitializationFinished)
      .raise(network, fields[1]);
}

}  // namespace

std::optional<std::vector<CustomContent>> ContentsIn(const Fields& fields) {
  std::vector<CustomContent> contents;
  // Fields 0 and 1 are the hash code and the slot. From "7|shop|12:shop:e30=" comes one content
  // with line item "12", slot "shop" and JSON "{}". One entry with fewer than three parts discards
  // the whole list.
  for (size_t i = 2; i < fields.size(); ++i) {
    const Fields parts = fieldsOf(fields[i], ':');
    if (parts.size() < 3) return std::nullopt;
    contents.push_back({parts[0], parts[1], base::fromBase64(parts[2])});
  }
  return contents;
}

namespace {

void handleLoaderMessage(CustomContentLoader& loader, const std::string& event, const Fields& fields) {
  if (event == "OnCustomContentLoaded") {
    // A message without entries still gives a list, an empty one, and ContentLoaded is raised with
    // it.
    if (const auto contents = ContentsIn(fields); contents && fields.size() > 1)
      loader.ContentLoaded.raise(fields[1], *contents);
  } else if (event == "OnCustomContentFailedToLoad") {
    if (fields.size() > 2) loader.ContentFailedToLoad.raise(fields[1], fields[2]);
  } else {
    const bool wasHandled = event == "OnHandledClick";
    CustomContentLoader::Click click;  // stays empty if a field is missing
    // The count must match exactly: hash code, slot, line item and url, plus the error text for a
    // failure. The event is raised in either case.
    if (fields.size() == (wasHandled ? 4u : 5u)) click = {fields[1], fields[2], fields[3], wasHandled ? "" : fields[4]};
    (wasHandled ? loader.HandledClick : loader.FailedHandleClick).raise(click);
  }
}

}  // namespace

void Credit::onAvailable(const Fields& fields) {
  const auto hash = hashIn(fields);
  // Six fields are the hash code and the five texts. `of` never gives null, so the test below
  // stops only messages that are too short or have no readable hash code.
  const auto credit = hash && fields.size() >= 6 ? of(*hash) : nullptr;
  if (!credit) return;
  // The order is that of the message: fields[1] is ImpressionId, fields[5] is
  // RewardClaimSignature.
  std::string* const texts[] = {&credit->ImpressionId, &credit->ProviderPayload, &credit->ProviderPayloadSignature,
                                &credit->RewardClaim, &credit->RewardClaimSignature};
  for (size_t i = 0; i < std::size(texts); ++i) *texts[i] = fields[i + 1];
  Available().raise(credit);
}

void Credit::onValidated(bool hasSucceeded, const Fields& fields) {
  const auto hash = hashIn(fields);
  const auto credit = hash && fields.size() >= 2 ? of(*hash) : nullptr;
  if (!credit) return;
  const auto reward = hasSucceeded ? hashIn(fields, 1) : std::nullopt;
  if (hasSucceeded && !reward) return;  // keeps waiting for a readable message
  // Taken out before any callback runs, so a Validate made inside one waits for the next response.
  // `waiting` also holds the credit's reference to itself until the end of this method.
  const PendingCalls waiting = std::exchange(credit->pendingCalls_, {});
  if (!hasSucceeded) {
    // "timeout-No connection" gives the code "timeout" and the message "No connection"; anything
    // after a second dash is dropped.
    const Fields words = fieldsOf(fields[1], '-');
    const bool hasReason = words.size() >= 2;
    for (const auto& [_, onFailure] : waiting.calls) {
      if (onFailure) onFailure(hasReason ? words[0] : "Unknown", hasReason ? words[1] : "System error");
    }
  } else if (!waiting.calls.empty()) {
    // Looked up only if somebody waits, and once, so all callbacks receive the same reward.
    const RewardPtr earnedReward =
        Reward::Of(CallNative<NativeObjectPtr>(GetLibrary(), "getRewardFromMap", {*reward}), *reward);
    for (const auto& [onSuccess, _] : waiting.calls) {
      if (onSuccess) onSuccess(earnedReward);
    }
  }
}

void Receive(const std::string& name, const std::string& payload) try {
  for (const char* runner : {"OnSessionStart", "OnMediatorSdk"}) {
    if (name.starts_with(runner)) return handleRunnerMessage(name, fieldsOf(payload, ':'));
  }
  static constexpr std::pair<std::string_view, Kind> kinds[] = {{"OnBannerAd", Kind::Banner},
                                                                {"OnInterstitialAd", Kind::Interstitial},
                                                                {"OnPrestitialAd", Kind::Prestitial},
                                                                {"OnRewardedAd", Kind::Rewarded}};
  for (const auto& [start, kind] : kinds) {
    if (!name.starts_with(start)) continue;
    const Fields fields = fieldsOf(payload, ':');
    const auto hash = hashIn(fields);
    // The kind is part of the key along with the hash code, matching how Placement registers its
    // receiver.
    Placement* placement = hash ? MessageReceiver<Placement>::Find(*hash, static_cast<int>(kind)) : nullptr;
    if (placement) placement->HandleMessage(name.substr(start.size()), fields);
    // Returns even if no placement was found, so an ad's message never reaches the loader code
    // below.
    return;
  }
  if (name == "OnCreditAvailable") return Credit::onAvailable(fieldsOf(payload, ':'));
  // Every name with this start except "OnValidationFailure" is taken as a success.
  if (name.starts_with("OnValidation"))
    return Credit::onValidated(name != "OnValidationFailure", fieldsOf(payload, ','));
  // Whatever is left is meant for a content loader. Its fields are split at '|' because the
  // entries themselves contain colons.
  const Fields fields = fieldsOf(payload, '|');
  const auto hash = hashIn(fields);
  CustomContentLoader* loader = hash ? MessageReceiver<CustomContentLoader>::Find(*hash) : nullptr;
  if (loader) handleLoaderMessage(*loader, name, fields);
} catch (const base::BadFormat&) {
  // Not a message of this library.
}

std::function<void()>& ReceiverFactory() {
  // Holds an empty function until one is assigned; calling it before that throws
  // std::bad_function_call.
  static std::function<void()> factory;
  return factory;
}

}  // namespace sdk::ads
