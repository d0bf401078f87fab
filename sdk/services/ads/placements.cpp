/*
 * Drives four kinds of ads through one class, and wraps rewards and credits of the native library
 * in shared objects. A table gives the library's method names for each kind; creating, showing and
 * destroying an ad all look them up there. Messages come back through HandleMessage, which picks
 * the event to raise. Rewards and credits are found by hash code, so the game meets the same
 * instance again as long as it holds it.
 */
#include "sdk/services/ads/placements.h"

namespace sdk::ads {

namespace {

// The library's methods for each kind of ad; null if not supported.
struct Methods {
  const char *create, *precache, *available, *show, *destroy;
};
// Indexed by the value of Kind, so the rows must follow the order of that enum: Rewarded is 3 and
// finds the fourth row. A new kind needs a row at its own position.
constexpr Methods kMethods[] = {
    {"createBannerView", nullptr, nullptr, "showBannerAd", "destroyBannerAd"},
    {"createInterstitialAd", "precacheInterstitialAd", "isInterstitialAdAvailable", "showInterstitialAd",
     "destroyInterstitialAd"},
    {"createPrestitialAd", "precachePrestitialAd", "isPrestitialAdAvailable", "showIfAvailable", "destroyPrestitialAd"},
    {"createRewardedAd", "precacheRewardedAd", "isAvailable", "showRewardedAd", "destroyRewardedAd"}};
const Methods& methodsOf(Kind kind) { return kMethods[static_cast<size_t>(kind)]; }

// Returns one shared instance for each object of the library while the game keeps it. Unknown objects share an empty
// one.
template <class T>
std::shared_ptr<T> sharedInstance(const NativeObjectPtr& object, int32_t hash) {
  // Its handle is empty, so it counts as disposed. It is never put into the map.
  static const auto none = std::make_shared<T>(Handle());
  static std::map<int32_t, std::weak_ptr<T>> instances;
  // Keeps the map from growing with dead entries. The lookup below also relies on it, since it
  // uses the result of lock() without a test.
  std::erase_if(instances, [](const auto& entry) { return entry.second.expired(); });
  if (const auto found = instances.find(hash); found != instances.end()) {
    // A disposed instance is passed over even if the game still holds it; a fresh one then takes
    // its place in the map.
    if (auto instance = found->second.lock(); !instance->IsDisposed()) return instance;
  }
  if (!object) return none;
  const auto instance = std::make_shared<T>(Handle(object, hash));
  // Stored as a weak pointer, so the map alone keeps nothing alive.
  instances[hash] = instance;
  return instance;
}

Handle make(Kind kind, const base::OptText& slot) {
  // Without a slot or a library the placement still exists, but with an empty handle.
  if (!slot || !GetLibrary()) return {};
  NativeObjectPtr context = NativePlugins::Current().CurrentActivity();
  // A rewarded ad may outlive the screen.
  if (kind == Kind::Rewarded && !(context = CallNative<NativeObjectPtr>(context, "getApplicationContext"))) return {};
  return {CallNative<NativeObjectPtr>(GetLibrary(), methodsOf(kind).create, {context, *slot}), methodsOf(kind).destroy};
}

}  // namespace

Placement::Placement(Kind kind, const base::OptText& slot)
    : kind_(kind), handle_(make(kind, slot)), messageReceiver_(*this, handle_, static_cast<int>(kind)) {}

// skip
void Placement::Precache() {
  if (methodsOf(kind_).precache) handle_.Call(methodsOf(kind_).precache);
}
bool Placement::Available() const {
  // Always false for a banner, whose row has no such method, so do not wait for it before calling
  // Show.
  return methodsOf(kind_).available && handle_.Call<bool>(methodsOf(kind_).available);
}
void Placement::Show() {
  // A rewarded ad was created with the application's context, so it is given the current screen
  // only now.
  if (kind_ == Kind::Rewarded)
    handle_.Call(methodsOf(kind_).show, {NativePlugins::Current().CurrentActivity()});
  else
    handle_.Call(methodsOf(kind_).show);
}

bool Placement::HandleMessage(const std::string& event, const std::vector<std::string>& fields) {
  // `event` comes without its prefix: "OnRewardedAdLoaded" arrives as "Loaded". The first field is
  // the hash code, so a detail is in fields[1].
  if (event == "FailedMemoryThreshold") {
    if (fields.size() > 1) AdFailedMemoryThreshold.raise(fields[1]);
    return true;
  }
  // Must precede the table below, which also lists "Dismissed" and would raise the event without a
  // result. Only "1" means a reward; if the field is missing, the message counts as known but
  // raises nothing.
  if (event == "Dismissed" && kind_ == Kind::Rewarded) {
    if (fields.size() > 1) AdDismissedWithResult.raise(fields[1] == "1");
    return true;
  }
  const std::pair<const char*, base::Event<>*> plain[] = {{"Loaded", &AdLoaded},
                                                          {"Displayed", &AdDisplayed},
                                                          {"Clicked", &AdClicked},
                                                          {"Dismissed", &AdDismissed},
                                                          {"Skipped", &AdSkipped},
                                                          {"FailedToDisplay", &AdFailedToDisplay},
                                                          {"FailedToLoad", &AdFailedToLoad}};
  for (const auto& [name, happened] : plain) {
    if (event != name) continue;
    happened->raise();
    return true;
  }
  return false;
}

RewardPtr RewardedAd::Reward() const {
  const auto reward = handle_.Call<NativeObjectPtr>("getReward");
  // The hash code identifies the reward, so repeated calls give the same instance while the game
  // keeps it.
  return reward ? ads::Reward::Of(reward, CallNative<int32_t>(reward, "hashCode")) : nullptr;
}
RewardPtr Reward::Of(const NativeObjectPtr& object, int32_t hash) { return sharedInstance<Reward>(object, hash); }

// ---- credits ----

base::Event<const std::shared_ptr<Credit>&>& Credit::Available() {
  static base::Event<const std::shared_ptr<Credit>&> event;
  return event;
}

std::shared_ptr<Credit> Credit::of(int32_t hash) {
  return sharedInstance<Credit>(CallNative<NativeObjectPtr>(GetLibrary(), "getCreditFromMap", {hash}), hash);
}

void Credit::Validate(SuccessCallback onSuccess, FailureCallback onFailure) {
  // Queued before the library is called, so that the response finds the callbacks. Several calls
  // may wait together, and one response answers them all.
  pendingCalls_.calls.emplace_back(std::move(onSuccess), std::move(onFailure));
  // The credit holds itself until onValidated empties `pendingCalls_`. With an empty handle
  // CallOnScreen sends nothing, so no such cycle is made.
  if (handle_) pendingCalls_.self = weak_from_this().lock();
  handle_.CallOnScreen("validateCredit");
}

// ---- ads drawn by the game ----

CustomContentLoader::CustomContentLoader()
    : handle_(CallNative<NativeObjectPtr>(GetLibrary(), "createCustomContentLoader"), "destroyCustomContentLoader"),
      messageReceiver_(*this, handle_) {}

}  // namespace sdk::ads
