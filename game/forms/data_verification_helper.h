// Checks whether a stream contains the expected data from its current position on.
#pragma once

#include <cstdint>
#include <istream>
#include <string>

#include "base/text/text.h"

namespace game {

struct DataVerificationHelper {
  // Text is UTF-8; a byte order mark is skipped.
  static bool StreamContainsString(std::istream* stream, const base::OptText& str, bool allowExcessDataInStream);
  static bool StreamContainsStream(std::istream* stream1, std::istream* stream2, int64_t length, bool allowExcessData);
};

}  // namespace game
