// Whether a stream holds what was written into it, read from where it stands.
#pragma once

#include <cstdint>
#include <istream>
#include <string>

#include "base/text/text.h"

namespace game {

struct DataVerificationHelper {
  // Texts are UTF-8; the mark at the head of a file is passed over.
  static bool StreamContainsString(std::istream* stream, const base::OptText& str, bool allowExcessDataInStream);
  static bool StreamContainsStream(std::istream* stream1, std::istream* stream2, int64_t length, bool allowExcessData);
};

}  // namespace game
