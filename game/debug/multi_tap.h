// Detects several quick taps in one part of the screen, which no player makes by chance. They open developers' tools.
#pragma once

#include <glm/vec2.hpp>
#include <vector>

#include "game/data/records/i_proto_database.h"

namespace game {

class MultiTapHelper {
 public:
  // Both are called at each tap, and are true for the one that completes the taps. Their number and speed are in the
  // settings "taptoggle_debug_numpresses" and "taptoggle_debug_time".
  bool AddTap(const IProtoDatabase* db);
  // The area is given in fractions of the screen; a tap elsewhere resets the count.
  bool TestPosition(const glm::vec2& position, float left, float right, float bottom, float top,
                    const IProtoDatabase* db);

 private:
  std::vector<int64_t> tapTimes_;  // in seconds
};

}  // namespace game
