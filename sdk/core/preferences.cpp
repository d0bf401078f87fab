/*
 * Gives stores that implement only int and float access a working double and bool, and lets the
 * in-memory store delete keys. The fallbacks warn on each call, then forward to the virtual float
 * or int accessors, so the derived store does the keeping.
 */
#include "sdk/core/preferences.h"

#include "sdk/tasks/logging/log.h"

namespace sdk {

double PreferencesBase::GetDouble(std::string_view key, double defaultVal) {
  Log<PreferencesBase>::Warn("{0}: please implement GetDouble(string key, double defaultVal) method.", TypeName());
  // Precision is lost even for the default: 0.1 comes back as about 0.1000000015.
  return GetFloat(key, static_cast<float>(defaultVal));
}

void PreferencesBase::SetDouble(std::string_view key, double val) {
  Log<PreferencesBase>::Warn("{0}: please implement SetDouble(string key, double val) method.", TypeName());
  SetFloat(key, static_cast<float>(val));
}

bool PreferencesBase::GetBool(std::string_view key, bool defaultVal) {
  Log<PreferencesBase>::Warn("{0}: please implement GetBool(string key, bool defaultVal = false) method.", TypeName());
  return GetInt(key, defaultVal) != 0;
}

void PreferencesBase::SetBool(std::string_view key, bool val) {
  Log<PreferencesBase>::Warn("{0}: please implement SetBool(string key, bool val) method.", TypeName());
  SetInt(key, val);
}

void InMemoryPreferences::DeleteKey(std::string_view key) {
  values_.remove(key);
  // Set even when the key was absent.
  isChanged_ = true;
}

void InMemoryPreferences::DeleteAll() {
  values_.clear();
  isChanged_ = true;
}

}  // namespace sdk
