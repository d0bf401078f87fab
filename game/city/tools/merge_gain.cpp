#include "game/city/tools/merge_gain.h"

#include "game/transactions/actions/merge_tiles.h"

namespace game {

int32_t MergeGain(const IProtoDatabase& db, const ITileGetter& board, const CitySimFast& rates,
                  const std::vector<int32_t>& group) {
  const TilePtr first = group.empty() ? nullptr : board.Get(group.front());
  const ProtoBuilding* next = first ? first->Building(db).GetUpgradeTo(db) : nullptr;
  if (!next) return 0;
  GameboardModelWrapper::Changes merged;
  const auto results = static_cast<size_t>(MergeYield::Of(static_cast<int32_t>(group.size())).results);
  for (size_t i = 0; i < group.size(); ++i) merged.set(group[i], i < results ? next->id : "");
  return rates.CoinsPerHourGained(merged);
}

}  // namespace game
