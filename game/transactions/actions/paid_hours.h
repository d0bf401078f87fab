// Absences whose earnings were paid at once when the player returned. Another device may report later that the player
// used it during these hours: they are not paid again.
#pragma once

#include <string>

namespace base {
struct OffsetDate;
}

namespace game {

class PlayerBlob;
class Turn;
struct CityData;

struct PaidHours {
  static void Keep(PlayerBlob& blob, const base::OffsetDate& from, const base::OffsetDate& to);
  // Whether the hour of `time` has been paid since the device accepted the action. Call it before the checkpoint.
  static bool WerePaidSince(Turn& turn, const base::OffsetDate& time);
  // Whether the payment included this currency.
  static bool Include(const CityData& city, const std::string& currency);
};

}  // namespace game
