#include "sdk/device/kiln_preferences.h"

#include "base/text/number.h"
#include "engine/device/preferences.h"
#include "sdk/core/preconditions.h"
#include "sdk/tasks/logging/log.h"

namespace sdk {
namespace {

bool checkKey(std::string_view key) { return Preconditions::NotNullOrEmpty(key); }

}  // namespace

KilnPreferences::KilnPreferences() : store_(engine::preferences()) {}

template <class V>
void KilnPreferences::set(std::string_view key, V value) {
  if (!checkKey(key)) return;
  store_.set(key, std::move(value));
  isChanged_ = true;
}

int32_t KilnPreferences::GetInt(std::string_view key, int32_t defaultVal) {
  return checkKey(key) ? store_.getInt(key).value_or(defaultVal) : defaultVal;
}
float KilnPreferences::GetFloat(std::string_view key, float defaultVal) {
  return checkKey(key) ? store_.getFloat(key).value_or(defaultVal) : defaultVal;
}
std::string KilnPreferences::GetString(std::string_view key, std::string defaultVal) {
  return checkKey(key) ? store_.getText(key).value_or(std::move(defaultVal)) : defaultVal;
}
bool KilnPreferences::GetBool(std::string_view key, bool defaultVal) { return GetInt(key, defaultVal) != 0; }

int64_t KilnPreferences::GetLong(std::string_view key, int64_t defaultVal) {
  const auto text = checkKey(key) ? store_.getText(key) : std::nullopt;
  if (text && base::parse(*text, defaultVal) != base::Parse::Ok) {
    throw base::BadFormat("The preference " + std::string(key) + " is not an integer.");
  }
  return defaultVal;
}

double KilnPreferences::GetDouble(std::string_view key, double defaultVal) {
  const auto text = checkKey(key) ? store_.getText(key) : std::nullopt;
  if (text) base::parse(*text, defaultVal);
  return defaultVal;
}

void KilnPreferences::SetInt(std::string_view key, int32_t val) { set(key, val); }
void KilnPreferences::SetFloat(std::string_view key, float val) { set(key, val); }
void KilnPreferences::SetString(std::string_view key, std::string_view val) { set(key, std::string(val)); }
void KilnPreferences::SetLong(std::string_view key, int64_t val) { set(key, base::toText(val)); }
void KilnPreferences::SetDouble(std::string_view key, double val) { set(key, base::toExactText(val)); }

bool KilnPreferences::HasKey(std::string_view key) { return checkKey(key) && store_.has(key); }

void KilnPreferences::DeleteKey(std::string_view key) {
  if (!checkKey(key)) return;
  store_.remove(key);
  isChanged_ = true;
}

void KilnPreferences::DeleteAll() {
  store_.removeAll();
  isChanged_ = true;
}

// A failed write keeps the values in memory for the next try; a login must not fail because of it.
static base::Task<> logFailure(base::Task<> saving) {
  try {
    co_await saving;
  } catch (const base::IoError& error) {
    Log<KilnPreferences>::Error("The settings cannot be written now: {0}", error.message());
  }
}

void KilnPreferences::Save() {
  logFailure(store_.saveInBackground());
  isChanged_ = false;
}

}  // namespace sdk
