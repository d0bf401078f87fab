// Records hours that were paid at once when the player returned. They are not paid again if another device reports
// later that the player used it then, or if a clock was wrong and shows the same hours once more.
//
// What a wrong clock has paid in advance still lies ahead. The first 36 hours of it are not paid again; a purse is
// usually full by then. After that the city must not stop earning for months: the hours are paid once more when they
// come, but at most a day for each absence, as nobody knows whether the clock is right now. Once the clock shows a time
// before the absence that was paid in advance, or after its end, all of it counts as paid.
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
