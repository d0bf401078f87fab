// Records absences whose earnings were paid at once when the player returned. Another device may report later that the
// player used it during these hours: they are not paid again.
#pragma once

namespace base {
struct OffsetDate;
}

namespace game {

class PlayerBlob;

struct PaidHours {
  static void Keep(PlayerBlob& blob, const base::OffsetDate& from, const base::OffsetDate& to);
  static bool Contain(const PlayerBlob& blob, const base::OffsetDate& time);
  // Ends all absences by `now` that a wrong clock has extended beyond `latest`. Returns true if there were any.
  static bool Shorten(PlayerBlob& blob, const base::OffsetDate& now, const base::OffsetDate& latest);
};

}  // namespace game
