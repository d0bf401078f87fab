// Makes absences pay no hour twice, even if a wrong clock shows it again.
//
// Hours that no clock has shown before are always paid. Hours that come again are paid only out of a reserve. It holds,
// for each currency, the hours that have passed without being paid: the purse was full, the city did not earn that
// currency yet, or the clock jumped while the player was there. So all absences together never pay more hours than the
// clocks have shown since the city began. After a clock was a year ahead, the city still earns coins, as only a few
// hours of that year fit into the purse.
#pragma once

#include <string>

namespace base {
struct OffsetDate;
}

namespace game {

class PlayerBlob;

struct UnpaidHours {
  // What an absence pays in this currency; 0 if `to` is before `from`.
  static double Between(const PlayerBlob& blob, const std::string& currency, const base::OffsetDate& from,
                        const base::OffsetDate& to);
  // Call it for each currency when the time has passed, with the hours of it that the player was paid for.
  static void Settle(PlayerBlob& blob, const std::string& currency, const base::OffsetDate& from,
                     const base::OffsetDate& to, double paid);
  // The clock was set back: all hours until `until` were shown before.
  static void ComeAgain(PlayerBlob& blob, const base::OffsetDate& until);
};

}  // namespace game
