/*
 * Tries out merges and shop plans as sets of changed tiles and asks the city's rates what they
 * would earn; the board itself is not changed. AdviseMerge builds on MergeGain and may ask it
 * twice, while AdviseShops raises its plan level by level.
 */
#include "game/city/tools/merge_gain.h"

#include "game/data/records/building.h"
#include "game/transactions/actions/merge_tiles.h"

namespace game {

int32_t MergeGain(const IProtoDatabase& db, const ITileGetter& board, const CitySimFast& rates,
                  const std::vector<int32_t>& group) {
  const TilePtr first = group.empty() ? nullptr : board.Get(group.front());
  const ProtoBuilding* next = first ? first->Building(db).GetUpgradeTo(db) : nullptr;
  if (!next) return 0;
  GameboardModelWrapper::Changes merged;
  const auto results = static_cast<size_t>(MergeYield::Of(static_cast<int32_t>(group.size())).results);
  // The order of the group decides where the results stand: with 5 buildings and 2 results, the
  // first two tiles get the upgrade and the other three an empty id.
  for (size_t i = 0; i < group.size(); ++i) merged.set(group[i], i < results ? next->id : "");
  return rates.CoinsPerHourGained(merged);
}

MergeAdvice AdviseMerge(const IProtoDatabase& db, const GameboardModel& board, const CitySimFast& rates,
                        const std::vector<int32_t>& group) {
  const TilePtr first = group.empty() ? nullptr : board.Get(group.front());
  if (!first) return {};
  const int32_t gain = MergeGain(db, board, rates, group);
  const bool isCheap = first->Building(db).GetUpgradeCost(db, *board.Blob()) < kHighPriceCoins;
  if (isCheap && gain >= 0) return {};
  // Only a pair has a simple reverse, with the result on the other tile. For a gain of 100 the
  // reverse must bring more than 125; for a loss of 40 it must bring more than 0.
  const int32_t reverse = group.size() == 2 ? MergeGain(db, board, rates, {group[1], group[0]}) : 0;
  // A smaller difference isn't worth picking up the other building.
  if (reverse > std::max(0, gain + gain / 4)) return {reverse, true};
  return {gain, false};
}

ShopAdvice AdviseShops(const IProtoDatabase& db, const CitySimFast& rates, const GameboardModelWrapper::Changes& plan) {
  ShopAdvice advice{.gain = rates.CoinsPerHourGained(plan), .paysFromLevel = {}};
  if (advice.gain > 0) advice.paysFromLevel = 1;
  GameboardModelWrapper::Changes better = plan;
  // Each round raises the whole plan by one level and stops at the first that pays. As soon as one
  // building has no next level, the search ends with null. `gain` stays that of the plan as given.
  for (int32_t level = 2; !advice.paysFromLevel; ++level) {
    for (auto& [tile, id] : better) {
      const ProtoBuilding* next = ProtoBuilding::Find(db, id).GetUpgradeTo(db);
      if (!next) return advice;
      id = next->id;
    }
    if (rates.CoinsPerHourGained(better) > 0) advice.paysFromLevel = level;
  }
  return advice;
}

}  // namespace game
