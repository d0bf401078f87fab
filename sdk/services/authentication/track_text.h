// The words by which tracking names the values of an enumeration.
#pragma once

#include <string>

#include "sdk/tasks/logging/log.h"

namespace sdk {

// `texts` are in the order of the values; a value beyond them is logged by `Source` and becomes `otherwise`.
template <class Source, class E, size_t N>
std::string TextForTracking(E value, const char* const (&texts)[N], const char* enumeration, const char* otherwise) {
  const auto index = static_cast<size_t>(value);
  if (index < N) return texts[index];
  Log<Source>::Error("Unexpected {0}: {1}", enumeration, static_cast<int32_t>(value));
  return otherwise;
}

}  // namespace sdk
