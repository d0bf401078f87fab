// Makes absences pay no hour twice, even if a wrong clock shows it again.
//
// Hours that no clock has shown before are always paid. Hours that come again are paid only out of a reserve. It holds,
// for each currency, the hours that have passed without being paid: the purse was full, the city did not earn that
// currency yet, or the clock jumped while the player was there. After a clock was a year ahead, the city still earns
// coins, as only a few hours of that year fit into the purse.
//
// For example, the player leaves on Monday at 10:00 and returns two hours later, but the clock shows Tuesday, 12:00: 26
// hours are paid. The clock is then set right. The 24 hours until Tuesday, 12:00, come again, and pay only what the
// reserve holds; all later hours are new.
//
// Hours before the city was founded are new, too: the clock was ahead then, or is behind now. They are paid as they
// pass. If the clock then jumps over most of them, it was behind, and what they have paid is deducted from the next
// hours. So all absences together never pay more hours than the clocks have shown, from the earliest to the latest.
#pragma once

#include <string>

#include "base/data/ordered.h"

namespace base {
struct OffsetDate;
}

namespace game {

class PlayerBlob;

struct UnpaidHours {
  // Call it before the end of the last absence changes: the first time, that is when the city was founded.
  static void Begin(PlayerBlob& blob, const base::OffsetDate& last);
  // What an absence pays in this currency; 0 if `to` is before `from`.
  static double Between(const PlayerBlob& blob, const std::string& currency, const base::OffsetDate& from,
                        const base::OffsetDate& to);
  // Call it when the time has passed, with the hours of it that the player was paid for, by currency.
  static void OnTimePassed(PlayerBlob& blob, const base::OffsetDate& from, const base::OffsetDate& to,
                           const base::OrderedMap<std::string, double>& paid = {});
  // The clock was set back: all hours until `until` were shown before.
  static void OnClockSetBack(PlayerBlob& blob, const base::OffsetDate& until, const base::OffsetDate& now);
};

}  // namespace game
