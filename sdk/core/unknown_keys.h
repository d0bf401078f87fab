// Logs the members of a service's response that a record does not know, without their secrets.
//
//   LogUnknownKeys<GuildsService>(response, "GuildCreateSuccess", {"objects"});
#pragma once

#include <algorithm>

#include "base/data/value.h"
#include "sdk/tasks/logging/log.h"

namespace sdk {

// The value as the log may show it; the key decides whether it is secret.
std::string LogText(std::string_view key, const base::Value& value);

// T names the log.
template <class T>
void LogUnknownKey(std::string_view key, std::string_view record, const base::Value& value) {
  Log<T>::Info("Unknown key '{0}' in parsing {1} with value '{2}'", key, record, [&] { return LogText(key, value); });
}
template <class T>
void LogUnknownKeys(const base::Value& json, std::string_view record,
                    std::initializer_list<std::string_view> knownKeys) {
  for (const auto& [key, value] : json.asMap()) {
    const std::string_view name(key);
    if (std::ranges::find(knownKeys, name) == knownKeys.end()) LogUnknownKey<T>(name, record, value);
  }
}

}  // namespace sdk
