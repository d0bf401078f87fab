// Detects several quick taps in one part of the screen, which no player makes by chance.
#pragma once

#include <glm/vec2.hpp>
#include <vector>

#include "game/data/records/i_proto_database.h"

namespace game {

class MultiTapHelper {
 public:
  // Call at each press; the area is given in fractions of the screen. True for the press that completes the taps. Their
  // number and speed are in the settings "taptoggle_debug_numpresses" and "taptoggle_debug_time".
  bool TestPosition(const glm::vec2& position, float left, float right, float bottom, float top,
                    const IProtoDatabase* settings);

 private:
  std::vector<int64_t> pressed_;  // times in seconds
};

}  // namespace game
