// So many taps into one place of the screen within a short time: what nobody does by chance.
#pragma once

#include <glm/vec2.hpp>
#include <vector>

#include "game/data/records/i_proto_database.h"

namespace game {

class MultiTapHelper {
 public:
  // A press; the place is given in parts of the screen. True when it completes them. How many, and how fast, stands in
  // the settings "taptoggle_debug_numpresses" and "taptoggle_debug_time".
  bool TestPosition(const glm::vec2& position, float left, float right, float bottom, float top,
                    const IProtoDatabase* settings);

 private:
  std::vector<int64_t> pressed_;  // when, in seconds
};

}  // namespace game
