// Services may tell more than we know. What a record leaves aside stands in the log, without its secrets.
//
//   tellUnknownKeys<GuildsService>(answer, "GuildCreateSuccess", {"objects"});
#pragma once

#include <algorithm>

#include "base/data/value.h"
#include "sdk/tasks/logging/log.h"

namespace sdk {

// The value as the log may show it where its name no longer stands beside it.
std::string logText(std::string_view key, const base::Value& value);

// T names the log.
template <class T>
void tellUnknownKey(std::string_view key, std::string_view record, const base::Value& value) {
  Log<T>::Info("Unknown key '{0}' in parsing {1} with value '{2}'", key, record, [&] { return logText(key, value); });
}
template <class T>
void tellUnknownKeys(const base::Value& json, std::string_view record, std::initializer_list<std::string_view> known) {
  for (const auto& [key, value] : json.asMap()) {
    const std::string_view name(key);
    if (std::ranges::find(known, name) == known.end()) tellUnknownKey<T>(name, record, value);
  }
}

}  // namespace sdk
