// Converts texts to numbers without errors, and splits addresses.
#pragma once

#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "base/text/text.h"
#include "sdk/core/convert.h"

namespace sdk {

struct StringUtil {
  static std::string ToStringInvariant(const base::Value& o) { return Convert<std::string>(o); }
  static int32_t ParseInt(std::string_view s, int32_t defaultValue);  // by the player's culture
  static bool ParseBool(std::string_view s, bool defaultValue);
  static float ParseFloat(std::string_view s, float defaultValue);  // any format of the invariant culture
};

// Keys and values keep the encoding that they have in the address.
struct UriUtils {
  using Query = std::vector<std::pair<std::string, std::string>>;
  static Query GetQueryInfoList(std::string_view uri);
  static std::string AddQueryInfoList(std::string_view uri,
                                      const std::vector<std::pair<std::string, base::OptText>>& list);
};

}  // namespace sdk
