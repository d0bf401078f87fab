/*
 * Turns each type of PrefKey into the matching calls on one preferences store, with switches kept
 * as the integers 0 and 1. Set changes the store and then starts a save in the background; an
 * exception from that save ends as a breadcrumb and does not reach the caller.
 */
#include "game/shell/player_prefs.h"

#include "engine/device/preferences.h"
#include "game/shell/crash_reporting.h"
#include "sdk/device/kiln_preferences.h"

namespace game {

static sdk::KilnPreferences store() { return {}; }  // all of these share the game's one store

template <class T>
T PrefKey<T>::Value() const {
  if constexpr (std::is_same_v<T, PlayerPrefsManager::Switch>) {
    // The key is looked for first, since an unset switch must differ from one that is off.
    return store().HasKey(Name) ? T(store().GetInt(Name) != 0) : std::nullopt;
  } else if constexpr (std::is_same_v<T, std::string>) {
    return store().GetString(Name);
  } else if constexpr (std::is_same_v<T, int64_t>) {
    return store().GetLong(Name);
  } else {
    return store().GetInt(Name);
  }
}

template <class T>
void PrefKey<T>::Set(const T& value) const {
  if constexpr (std::is_same_v<T, PlayerPrefsManager::Switch>) {
    if (value) {
      store().SetInt(Name, *value ? 1 : 0);
    } else {
      store().DeleteKey(Name);
    }
  } else if constexpr (std::is_same_v<T, std::string>) {
    store().SetString(Name, value);
  } else if constexpr (std::is_same_v<T, int64_t>) {
    store().SetLong(Name, value);
  } else {
    store().SetInt(Name, value);
  }
  PlayerPrefsUtils::Save(Name);
}

// The members are defined only in this file, so a key of a further type needs a line here to link.
template class PrefKey<PlayerPrefsManager::Switch>;
template class PrefKey<std::string>;
template class PrefKey<int32_t>;
template class PrefKey<int64_t>;

// Both parameters are copies, because the coroutine may still need them after Save has returned.
static base::Task<> noteFailure(base::Task<> saving, std::string caller) {
  try {
    co_await saving;
  } catch (const std::exception&) {
    JXCrashReportingManager::LeaveBreadcrumb("PlayerPrefsUtils", "Save Exception from " + caller);
  }
}

void PlayerPrefsUtils::Save(const std::string& caller) {
  noteFailure(engine::preferences().saveInBackground(), caller);
}

}  // namespace game
