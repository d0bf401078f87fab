// Records hours that were paid at once when the player returned. They are not paid again if another device reports
// later that the player used it then, or if a clock was wrong and shows the same hours once more.
//
// What a wrong clock has paid in advance still lies ahead. It only counts once its end has passed, so that the city
// earns something until then.
#pragma once

#include <cstdint>
#include <optional>

namespace base {
struct OffsetDate;
}

namespace game {

class PlayerBlob;

struct PaidHours {
  static void Keep(PlayerBlob& blob, const base::OffsetDate& from, const base::OffsetDate& to);
  // When the payment that includes this time ended, in unix seconds; the first one, if there are several.
  static std::optional<int32_t> EndOf(const PlayerBlob& blob, const base::OffsetDate& time);
  // `latest`: payments that end later were made in advance.
  static int32_t SecondsBetween(const PlayerBlob& blob, const base::OffsetDate& from, const base::OffsetDate& to,
                                const base::OffsetDate& latest);
};

}  // namespace game
