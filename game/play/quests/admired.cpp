#include "game/play/quests/admired.h"

#include <algorithm>
#include <cmath>

#include "base/tasks/clock.h"
#include "engine/scene/frame_time.h"
#include "game/city/board/gameboard_model.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/records/building.h"
#include "game/shell/model_root.h"
#include "game/ui/pickups/flyoff.h"
#include "game/view/shown_board.h"

namespace game {

constexpr double kAdmired = 0.9;  // seconds; the pause that the records ask for follows

std::optional<GameboardViewCity::Newest> BuiltJustNow(const ModelRoot& root) {
  const auto newest = root.ShownBoard ? root.ShownBoard->city.newest() : std::nullopt;
  return newest && newest->whole + kAdmired > engine::frameTime().now ? newest : std::nullopt;
}

bool IsNewestAdmired(const ModelRoot& root) { return !BuiltJustNow(root); }

engine::Routine UntilAdmired(const ModelRoot& root) {
  if (const auto newest = BuiltJustNow(root))
    co_yield engine::Seconds{newest->whole + kAdmired - engine::frameTime().now};
  // Its name and what it earns, or the coins of a harvest. In a lively city something always rises.
  constexpr double kRising = 2.4, kRead = 6;
  const engine::Wait seen([since = engine::frameTime().now] {
    const double waited = engine::frameTime().now - since;
    return waited > kRead || !(waited > kRising ? Flyoff::HasToBeRead() : Flyoff::Rises());
  });
  co_yield seen;
}

// Whoever has just begun to build wants to see it. What takes long waits for nobody, nor does anybody for it.
double SecondsUntilJustBegunStands(const ModelRoot& root) {
  constexpr double kJustBegun = 5, kShort = 25;  // seconds
  const GameboardModel& board = *root.GameboardModel;
  const auto now = base::OffsetDate::utc(base::utcNow());
  double longest = 0;
  for (const int32_t site : board.constructing) {
    const TilePtr tile = board.Get(site);
    const ProtoBuilding& building = ProtoBuilding::Find(*root.ProtoDB, tile ? tile->Id.value_or("") : "");
    const double whole = building.ConstructionData.ConstructionSeconds;
    const double left = tile ? (tile->ConstructionTime - now).totalSeconds() : 0;
    // Where his clock was set back meanwhile, it takes long, too.
    if (whole <= kShort && std::abs(whole - left) < kJustBegun) longest = std::max(longest, left);
  }
  return longest;
}

}  // namespace game
