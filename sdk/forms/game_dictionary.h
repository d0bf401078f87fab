// The reads of the game's dictionaries under their promised names, one for each type.
#pragma once

#include <optional>

#include "sdk/core/qorvane_util.h"

namespace sdk::forms {

class QorvaneUtil : public sdk::QorvaneUtil {
 public:
  static bool GetOrDefaultBoolean(Dict dict, Key key, bool other = {}) { return GetOrDefault<bool>(dict, key, other); }
  static float GetOrDefaultSingle(Dict dict, Key key, float other = {}) {
    return GetOrDefault<float>(dict, key, other);
  }
  static double GetOrDefaultDouble(Dict dict, Key key, double other = {}) { return GetOrDefault(dict, key, other); }
  static int32_t GetOrDefaultInt32(Dict dict, Key key, int32_t other = {}) { return GetOrDefault(dict, key, other); }
  static int64_t GetOrDefaultInt64(Dict dict, Key key, int64_t other = {}) { return GetOrDefault(dict, key, other); }
  // A whole number is cut to its low 32 bits; other types must fit.
  static uint32_t GetOrDefaultUInt32(Dict dict, Key key, uint32_t other = {}) {
    return GetNullableUInt32(dict, key).value_or(other);
  }

  // Empty only for a missing key: null gives 0 or false.
  static std::optional<bool> GetNullableBoolean(Dict dict, Key key) { return nullable<bool>(dict, key); }
  static std::optional<float> GetNullableSingle(Dict dict, Key key) { return nullable<float>(dict, key); }
  static std::optional<double> GetNullableDouble(Dict dict, Key key) { return nullable<double>(dict, key); }
  static std::optional<int32_t> GetNullableInt32(Dict dict, Key key) { return nullable<int32_t>(dict, key); }
  static std::optional<int64_t> GetNullableInt64(Dict dict, Key key) { return nullable<int64_t>(dict, key); }
  static std::optional<uint32_t> GetNullableUInt32(Dict dict, Key key);

  // A whole number, or a text that is one; everything else throws.
  static int64_t GetOrParseLongOrThrow(Dict obj, Key key);

  // "Some System 6.1.2" gives 6, 1 and 2.
  static std::vector<std::string> GetVersionNumbers(const std::string& operatingSystem);

 private:
  template <class T>
  static std::optional<T> nullable(Dict dict, Key key) {
    return dict.find(key) ? std::optional(GetOrDefault<T>(dict, key)) : std::nullopt;
  }
};

}  // namespace sdk::forms
