// SHA-1 digests as manifests write them: 40 hexadecimal digits, upper case.
#pragma once

#include <string>
#include <string_view>

#include "base/io/stream.h"

namespace sdk::content {

struct HashUtil {
  static std::string ComputeSHA1HashString(std::string_view bytes);
  static std::string ComputeSHA1HashString(base::Stream& stream);  // reads to its end
  static std::string BytesToString(std::string_view digest);
  static bool HashesAreEquivalent(std::string_view text, std::string_view digest);  // ignores case
};

}  // namespace sdk::content
