#include "game/play/quests/newest_building.h"

#include <algorithm>

#include "base/tasks/clock.h"
#include "engine/scene/frame_time.h"
#include "game/city/board/gameboard_model.h"
#include "game/city/city_systems.h"
#include "game/data/records/building.h"
#include "game/view/board/shown_board.h"

namespace game {

bool IsNewestBuildingSeen(const ShownBoard* shown) {
  constexpr double kSeenSeconds = 0.9;  // the pause set in the records follows
  const auto newest = shown ? shown->buildings.GetNewest() : std::nullopt;
  return !newest || newest->paintedAt + kSeenSeconds <= engine::frameTime().now;
}

double SecondsUntilBuilt(const CitySystems& systems, double begunWithinSeconds) {
  constexpr double kShortSeconds = 25, kTogetherSeconds = 15;  // constructions begun together end one after the other
  const GameboardModel& board = *systems.GameboardModel;
  const auto now = base::offsetNow();
  double longestSeconds = 0;
  for (const int32_t site : board.constructing) {
    const TilePtr tileData = board.Get(site);
    const double durationSeconds = board.BuildingAt(TileCoordinates(site)).ConstructionData.ConstructionSeconds;
    const double secondsLeft = tileData ? (tileData->ConstructionTime - now).totalSeconds() : 0;
    // If more is left than it takes in all, the clock was set back.
    const bool takesLong = durationSeconds > kShortSeconds || secondsLeft > durationSeconds + kTogetherSeconds;
    if (!takesLong && durationSeconds - secondsLeft < begunWithinSeconds)
      longestSeconds = std::max(longestSeconds, secondsLeft);
  }
  return longestSeconds;
}

}  // namespace game
