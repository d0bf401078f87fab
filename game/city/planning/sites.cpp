/*
 * Commits a copy of the tile without a construction time, which makes the building finished;
 * whether its time is really over is for the caller to check.
 */
#include "game/city/planning/sites.h"

#include "game/transactions/actions/modify_city.h"
#include "game/transactions/processor/detached.h"

namespace game {

void FinishSite(ClientTransactionProcessor* processor, const GameboardModel& board, TileCoordinates site,
                std::function<void()> onEnd) {
  const TilePtr tileData = board.Get(site);
  // `onEnd` must hold a function, as it is called unchecked.
  if (!tileData || IsBuilt(*tileData)) return onEnd();
  const auto finished = tileData->Clone();
  finished->ConstructionTime = {};
  CommitDetached(
      processor,
      std::make_shared<ModifyCity>(board.CityId.Value(), std::vector{ModifyCityAction{site.x, site.y, finished}}),
      std::move(onEnd));
}

}  // namespace game
