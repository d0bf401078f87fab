// Thrown by calls of the game server: the player's session has ended. The game logs in again by itself; until then,
// every further call would be refused, too.
#pragma once

#include "base/error/error.h"

namespace game {

class SessionEnded : public base::Error {
 public:
  SessionEnded() : Error("The session has ended.") {}
  std::string_view name() const noexcept override { return "SessionEnded"; }
};

}  // namespace game
