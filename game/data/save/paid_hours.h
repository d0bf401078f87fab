// Records absences that were paid when the player returned. Another device may report later that the player used it
// then: those earnings are not paid again.
#pragma once

#include <cstdint>
#include <optional>

namespace base {
struct OffsetDate;
}

namespace game {

class PlayerBlob;

struct PaidHours {
  static void Record(PlayerBlob& blob, const base::OffsetDate& from, const base::OffsetDate& to);
  // When the payment that includes this time ended, in unix seconds; the first one, if there are several.
  static std::optional<int32_t> EndOf(const PlayerBlob& blob, const base::OffsetDate& time);
};

}  // namespace game
