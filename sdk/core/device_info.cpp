/*
 * Answers questions about the device by putting them to one shared implementation object and
 * tidying up what comes back. Nearly every getter goes through `askOrCached`, which tries the
 * cache, then asks the object from `BaseInstance`, then falls back to a fixed default. The
 * instance, the cache and the tablet override sit in one `State` behind a mutex that is released
 * before the platform is called. The instance is created on first use, and installing another one
 * empties the cache, because cached answers belong to the object that gave them.
 */
#include "sdk/core/device_info.h"

#include <any>
#include <map>
#include <mutex>

#include "base/data/guid.h"
#include "base/error/error.h"
#include "base/text/date.h"
#include "sdk/core/authoritative_thread.h"
#include "sdk/core/preconditions.h"
#include "sdk/tasks/logging/type_registry.h"

namespace sdk {
namespace {

using base::OptText;

struct DeviceInfoLog {
  static constexpr std::string_view FullName = "Qorvane.Core.Platform.DeviceInfo";
};
using InfoLog = Log<DeviceInfoLog>;

struct State {
  std::mutex lock;  // never held while the platform answers
  // Null until the first `BaseInstance` call, and again after `Reset`.
  std::shared_ptr<DeviceInfoBase> instance;
  // The keys are views and own no text, so a name passed to `store` must outlive the cache; string
  // literals do.
  std::map<std::string_view, std::any> cache;
  std::optional<bool> overrideIsTablet;
};

// The object is allocated once and not destroyed, so getters called while other statics are torn
// down at exit still find a working mutex and cache.
State& state() {
  static auto* instance = new State;
  return *instance;
}

// Whether an answer is cached. `WithZero`: also a 0. `Always`: also the default value after a bad answer. `Private`:
// not cached, and not logged either.
enum Caching { Private, Never, Accepted, WithZero, Always };

// These say why an answer is refused; empty if it is good.
std::string_view refuseNull(const OptText& value) { return value ? "" : " returned null."; }
// Null is tested before `empty()`, as the text may only be dereferenced when there is one.
std::string_view refuseEmpty(const OptText& value) {
  return value && !value->empty() ? "" : " returned null or empty value.";
}
template <class E>
std::string_view refuseNoValue(const E& value) {
  return value != E::NoValue ? "" : " returned no value.";
}
// Written as `>= 0` rather than `< 0` so that a NaN is refused as well.
template <class N>
std::string_view refuseNegative(const N& value) {
  return value >= 0 ? "" : " returned negative value.";
}
// For answers where each value means something, such as `TriState::Unknown` or the -1 of
// `RemainingMemoryMB`.
template <class V>
std::string_view refuseNothing(const V&) {
  return "";
}

// `V` must be exactly the type that was stored under this name, or `any_cast` throws to the
// caller.
template <class V>
std::optional<V> cached(std::string_view name) {
  const std::lock_guard guard(state().lock);
  const auto found = state().cache.find(name);
  return found == state().cache.end() ? std::nullopt : std::optional(std::any_cast<V>(found->second));
}

void store(std::string_view name, std::any value) {
  const std::lock_guard guard(state().lock);
  state().cache[name] = std::move(value);
}

// `ending` is part of the format string: its `{2}` is where the value goes.
template <class V>
void logAnswer(const DeviceInfoBase& instance, std::string_view name, std::string_view ending, const V& value) {
  InfoLog::Trace("{0}.{1}" + std::string(ending), instance.TypeName(), name, value);
}

// How every fact is read: from the cache, else from the platform, else the default value.
template <class Answer, class V>
V askOrCached(std::string_view name, Answer (DeviceInfoBase::*ask)(), Caching caching,
              std::string_view (*refuse)(const Answer&), V defaultValue) {
  // Relies on the order of `Caching`: `Private` and `Never` come before `Accepted` and skip the
  // cache.
  if (caching >= Accepted) {
    if (auto cachedValue = cached<V>(name)) return *cachedValue;
  }
  // The local shared pointer keeps the object alive while it answers, even if another thread calls
  // `Reset` meanwhile.
  const auto instance = DeviceInfo::BaseInstance();
  const auto messageWith = [&](std::string_view ending) {
    return instance->TypeName() + "." + std::string(name) + std::string(ending);
  };
  try {
    const Answer answer = (instance.get()->*ask)();
    if (const std::string_view reason = refuse(answer); !reason.empty()) {
      InfoLog::Error(messageWith(reason));
    } else {
      V value;
      if constexpr (std::is_same_v<Answer, OptText>) {
        // Needs a `refuse` that rejects null, as `refuseNull` and `refuseEmpty` do;
        // `refuseNothing` would let an empty optional get here.
        value = *answer;
      } else {
        value = static_cast<V>(answer);
      }
      // A screen of size 0 may get its real size later.
      bool isWorthKeeping = caching >= Accepted;
      // Only numbers are held to this, so empty texts and enum values are kept. With `Accepted`, a
      // width of 0 is returned but asked for again next time, while 1080 is stored; `WithZero`
      // stores the 0 too.
      if constexpr (std::is_arithmetic_v<V>) isWorthKeeping = isWorthKeeping && (value > 0 || caching == WithZero);
      if (isWorthKeeping) store(name, value);
      // Must come before `logAnswer`, which would write the value to the log.
      if (caching == Private) return value;
      const bool isMeasured = std::is_arithmetic_v<V> && caching == Accepted;  // sizes of the screen
      logAnswer(*instance, name, isWorthKeeping && !isMeasured ? " {2} cached." : " returned {2}.", value);
      return value;
    }
  } catch (...) {
    InfoLog::Error(std::current_exception(), messageWith(" failed."));
  }
  // Reached after a refused answer and after an exception alike. Without `Always` nothing is
  // stored, so the next call asks the platform again.
  if (caching == Always) store(name, defaultValue);
  return defaultValue;
}

// Fixes the default to "Unknown" and the cached type to `std::string`.
std::string askText(std::string_view name, OptText (DeviceInfoBase::*ask)(), Caching caching = Never,
                    std::string_view (*refuse)(const OptText&) = refuseNull) {
  return askOrCached(name, ask, caching, refuse, std::string(DeviceInfo::UnknownValue));
}

}  // namespace

// An empty path is a good answer here; only null or an exception leads to the default, which is
// also empty. Either way the result is cached.
std::string DeviceInfo::PersistentDataPath() {
  return askOrCached("PersistentDataPath", &DeviceInfoBase::PersistentDataPath, Always, refuseNull, std::string());
}
// With `Always`, a failed answer sticks: "Unknown" is returned from then on until the cache is
// cleared, even if the platform could answer later.
std::string DeviceInfo::DeviceUniqueIdentifier() {
  return askText("DeviceUniqueIdentifier", &DeviceInfoBase::DeviceUniqueIdentifier, Always, refuseEmpty);
}
std::string DeviceInfo::CarrierName() { return askText("CarrierName", &DeviceInfoBase::CarrierName, Accepted); }
std::string DeviceInfo::AndroidId() { return askText("AndroidId", &DeviceInfoBase::AndroidId, Accepted); }
std::string DeviceInfo::OperatingSystem() {
  return askText("OperatingSystem", &DeviceInfoBase::OperatingSystem, Accepted);
}
std::string DeviceInfo::Manufacturer() { return askText("Manufacturer", &DeviceInfoBase::Manufacturer, Accepted); }
std::string DeviceInfo::DeviceModel() { return askText("DeviceModel", &DeviceInfoBase::DeviceModel, Accepted); }
std::string DeviceInfo::ConnectionType() {
  return askText("ConnectionType", &DeviceInfoBase::ConnectionType, Never, refuseEmpty);
}
std::string DeviceInfo::LocaleCode() { return askText("LocaleCode", &DeviceInfoBase::LocaleCode, Never, refuseEmpty); }
std::string DeviceInfo::TimeZone() { return askText("TimeZone", &DeviceInfoBase::TimeZone, Never, refuseEmpty); }
std::string DeviceInfo::GoogleAdvertisingId() {
  return askText("GoogleAdvertisingId", &DeviceInfoBase::GoogleAdvertisingId);
}
std::string DeviceInfo::DeviceName() { return askText("DeviceName", &DeviceInfoBase::DeviceName, Private); }

// The order is cache, override, platform. The override is seen only because `SetOverrideIsTablet`
// erases the cached entry; with true set, a cached `Phone` is dropped and the next read stores
// `Tablet`.
sdk::FormFactor DeviceInfo::FormFactor() {
  if (const auto cachedValue = cached<sdk::FormFactor>("FormFactor")) return *cachedValue;
  if (const auto tablet = OverrideIsTablet()) {
    const auto value = *tablet ? sdk::FormFactor::Tablet : sdk::FormFactor::Phone;
    store("FormFactor", value);
    logAnswer(*BaseInstance(), "FormFactor", " {2} cached.", value);
    return value;
  }
  return askOrCached("FormFactor", &DeviceInfoBase::FormFactor, Accepted, refuseNoValue, sdk::FormFactor::Unknown);
}
// `Unknown` from the platform is accepted and cached. `NoValue` is refused: the caller gets
// `Unknown` too, but nothing is stored.
sdk::ClientId DeviceInfo::ClientId() {
  return askOrCached("ClientId", &DeviceInfoBase::ClientId, Accepted, refuseNoValue, sdk::ClientId::Unknown);
}
sdk::Platform DeviceInfo::Platform() {
  return askOrCached("Platform", &DeviceInfoBase::Platform, Accepted, refuseNoValue, sdk::Platform::Unknown);
}

TriState DeviceInfo::AreRemoteNotificationsEnabled() {
  return askOrCached("AreRemoteNotificationsEnabled", &DeviceInfoBase::AreRemoteNotificationsEnabled, Never,
                     refuseNothing, TriState::Unknown);
}
TriState DeviceInfo::AreNotificationsDisplayed() {
  return askOrCached("AreNotificationsDisplayed", &DeviceInfoBase::AreNotificationsDisplayed, Never, refuseNothing,
                     TriState::Unknown);
}
TriState DeviceInfo::IsAdTrackingEnabled() {
  return askOrCached("IsAdTrackingEnabled", &DeviceInfoBase::IsAdTrackingEnabled, Never, refuseNothing,
                     TriState::Unknown);
}

// The type of the default chooses `V`, so the answer is narrowed to `float` before it is cached
// and returned.
double DeviceInfo::DeviceMemoryMB() {
  return askOrCached("DeviceMemoryMB", &DeviceInfoBase::DeviceMemoryMB, WithZero, refuseNegative, 0.0f);
}
double DeviceInfo::CurrentMemoryMB() {
  return askOrCached("CurrentMemoryMB", &DeviceInfoBase::CurrentMemoryMB, Never, refuseNegative, 0.0);
}
double DeviceInfo::RemainingMemoryMB() {
  return askOrCached("RemainingMemoryMB", &DeviceInfoBase::RemainingMemoryMB, Never, refuseNothing, 0.0);
}
int DeviceInfo::ScreenWidth() {
  return askOrCached("ScreenWidth", &DeviceInfoBase::ScreenWidth, Accepted, refuseNegative, 0);
}
int DeviceInfo::ScreenHeight() {
  return askOrCached("ScreenHeight", &DeviceInfoBase::ScreenHeight, Accepted, refuseNegative, 0);
}
double DeviceInfo::ScreenDpi() {
  return askOrCached("ScreenDpi", &DeviceInfoBase::ScreenDpi, Accepted, refuseNegative, 0.0);
}

// Looks the platform's class up without holding the lock, so two threads may both build an
// instance. The second lock settles it: the first one stored wins and both callers get it.
std::shared_ptr<DeviceInfoBase> DeviceInfo::BaseInstance() {
  constexpr std::string_view name = "Qorvane.Core.Platform.DeviceInfoKilnAndroid";
  {
    const std::lock_guard guard(state().lock);
    if (state().instance) return state().instance;
  }
  // Marks whichever thread gets here first as authoritative.
  MarkAuthoritativeThread();
  auto instance = TypeRegistry::TryResolve<DeviceInfoBase>(name);
  const bool isKnown = instance != nullptr;
  if (!isKnown) {
    instance = std::make_shared<DeviceInfoDefault>();
    InfoLog::Error("Attempt to reflect {0} failed.  Returning DeviceInfoDefault.", name);
  }
  InfoLog::Trace("DeviceInfo instance created: {0}.", instance->TypeName());
  if (!isKnown) {
    InfoLog::Error(
        "Running on an unrecognized platform for DeviceInfo.  Using the default implementation; some values returned "
        "by DeviceInfo will be inaccurate.");
  }
  const std::lock_guard guard(state().lock);
  // An instance set in the meantime, for example by `InitializeWithCustomImplementation`, is kept
  // and the one built here is dropped.
  if (!state().instance) state().instance = std::move(instance);
  return state().instance;
}

// A null is rejected before anything changes, so the current instance and cache remain.
void DeviceInfo::InitializeWithCustomImplementation(std::shared_ptr<DeviceInfoBase> newValue) {
  if (!Preconditions::NotNull(newValue, "newValue")) return;
  MarkAuthoritativeThread();
  {
    // Both change under one lock, so no reader can pair the new instance with the old cache.
    const std::lock_guard guard(state().lock);
    state().instance = newValue;
    state().cache.clear();
  }
  InfoLog::Trace("DeviceInfo instance initialized as: {0}.", newValue->TypeName());
}

void DeviceInfo::InitCachedValues() {
  {
    // These are dropped so the platform is asked again, as an earlier answer may have been a
    // default or an outdated size. `DeviceUniqueIdentifier` is left in place and keeps its value.
    // The lock must end before the getters below, which take it themselves.
    const std::lock_guard guard(state().lock);
    for (const char* name : {"PersistentDataPath", "ScreenWidth", "ScreenHeight", "ScreenDpi"})
      state().cache.erase(name);
  }
  PersistentDataPath();
  DeviceUniqueIdentifier();
  ScreenWidth();
  ScreenHeight();
  ScreenDpi();
}

void DeviceInfo::ClearCache() {
  const std::lock_guard guard(state().lock);
  state().cache.clear();
}

// The tablet override survives this, as it does `ClearCache`.
void DeviceInfo::Reset() {
  const std::lock_guard guard(state().lock);
  state().instance = nullptr;
  state().cache.clear();
}

std::optional<bool> DeviceInfo::OverrideIsTablet() {
  const std::lock_guard guard(state().lock);
  return state().overrideIsTablet;
}

// An empty value removes the override, and the next `FormFactor` call asks the platform.
void DeviceInfo::SetOverrideIsTablet(std::optional<bool> value) {
  {
    const std::lock_guard guard(state().lock);
    state().overrideIsTablet = value;
    state().cache.erase("FormFactor");
  }
  InfoLog::Trace("{0}.OverrideIsTablet set to {1}.", DeviceInfoLog::FullName, value ? (*value ? "True" : "False") : "");
}

// One flag for each thread; it is set but not cleared here, so several threads can be marked over
// a run.
static thread_local bool isAuthoritativeThread = false;
void MarkAuthoritativeThread() { isAuthoritativeThread = true; }
bool IsAuthoritativeThread() { return isAuthoritativeThread; }

base::OptText DeviceInfoDefault::LocaleCode() {
  const std::string name = base::Culture::current().name();
  return name.empty() ? "en-US" : name;
}

// A zone called just "Local" names no place, so it counts as unknown.
base::OptText DeviceInfoDefault::TimeZone() {
  const std::string zone = base::localZone();
  return zone.empty() || zone == "Local" ? unknown() : zone;
}

// Asks the `DeviceInfo` facade rather than its own `FormFactor`, which is fixed at `Unknown`, so
// that the override counts. This call takes the state lock, one reason it must not be held while
// the platform answers. Anything but `Tablet` gives `AndroidPhone`.
sdk::ClientId DeviceInfoDefault::ClientId() {
  return DeviceInfo::FormFactor() == sdk::FormFactor::Tablet ? sdk::ClientId::AndroidTablet
                                                             : sdk::ClientId::AndroidPhone;
}

// A random id made on first request and kept in this object: it survives `ClearCache`, but a new
// instance has a new id.
base::OptText DeviceInfoDefault::DeviceUniqueIdentifier() {
  if (deviceUniqueIdentifier_.empty()) deviceUniqueIdentifier_ = base::Guid::random().text();
  return deviceUniqueIdentifier_;
}

}  // namespace sdk
