// Records hours that were paid at once when the player returned. They are not paid again if another device reports
// later that the player used it then, or if a clock was wrong and shows the same hours once more.
//
// What a wrong clock has paid in advance still lies ahead. As much of it as fits into a purse is not paid again. The
// rest never reached the player, and the city must not stop earning for months, so it is paid when it comes. It is at
// most a day for each absence, as nobody knows whether the clock is right now. Once the clock shows a time before the
// absence that was paid in advance, or after its end, all of it counts as paid.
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
  // The hours of an absence that are still to be paid. `latest`: payments that end later were made in advance.
  static double UnpaidBetween(const PlayerBlob& blob, const base::OffsetDate& from, const base::OffsetDate& to,
                              const base::OffsetDate& latest);
};

}  // namespace game
