#include "game/city/planning/sites.h"

#include "base/data/random.h"
#include "base/tasks/clock.h"
#include "game/data/records/building.h"
#include "game/transactions/actions/modify_city.h"
#include "game/transactions/processor/detached.h"

namespace game {

static void replaceTile(ClientTransactionProcessor* processor, const GameboardModel& board, TileCoordinates site,
                        const TilePtr& tileData, std::function<void()> onEnd) {
  CommitDetached(
      processor,
      std::make_shared<ModifyCity>(board.CityId.Value(), std::vector{ModifyCityAction{site.x, site.y, tileData}}),
      std::move(onEnd));
}

void FinishSite(ClientTransactionProcessor* processor, const GameboardModel& board, TileCoordinates site,
                std::function<void()> onEnd) {
  const TilePtr currentTile = board.Get(site);
  if (!currentTile || IsBuilt(*currentTile)) return onEnd();
  const TilePtr finished = currentTile->Clone();
  finished->ConstructionTime = {};
  replaceTile(processor, board, site, finished, std::move(onEnd));
}

void BuildOffered(ClientTransactionProcessor* processor, const GameboardModel& board, TileCoordinates plot,
                  const ProtoBuilding& house, int32_t rotation, const base::OptText& palette) {
  const auto site = std::make_shared<TileData>(house.id, base::random().between(0, TileData::kSeedLimit));
  site->Rebuild = true;
  site->Rotation = rotation;
  site->PaletteId = palette;
  site->ConstructionTime =
      base::offsetNow().plus(base::TimeSpan::exactSeconds(house.ConstructionData.ConstructionSeconds));
  replaceTile(processor, board, plot, site, {});
}

}  // namespace game
