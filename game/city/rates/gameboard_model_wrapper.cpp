/*
 * Lays the assumed changes over the lists and tiles of the board, so that a calculation can use
 * either the real city or an imagined one. The outing lists are read once and kept until Clear,
 * while single tiles and delivery targets are looked up at each call.
 */
#include "game/city/rates/gameboard_model_wrapper.h"

namespace game {

const GameboardModelWrapper::BoardSnapshot& GameboardModelWrapper::readBoard() const {
  if (snapshot_) return *snapshot_;
  BoardSnapshot snapshot;
  snapshot.outingTargets = withAssumed(board_.OutingTargets(),
                                       [](const ProtoBuilding& building) { return building.OutingData.OutingTarget; });
  snapshot.outingSources = withAssumed(board_.OutingSources(), [](const ProtoBuilding& building) {
    return building.NumCars > 0 && !building.RoutingData;
  });
  return snapshot_.emplace(std::move(snapshot));
}

std::vector<int32_t> GameboardModelWrapper::withAssumed(
    const std::vector<int32_t>& builtTiles, const std::function<bool(const ProtoBuilding&)>& belongs) const {
  // Example: with 3, 7 and 9 built, assuming an unfit building on 7 and a fitting one on 5 gives
  // 3, 5, 9.
  std::vector<int32_t> tiles = builtTiles;
  if (assumed_.empty()) return tiles;
  std::erase_if(tiles, [&](int32_t tileIndex) { return assumed_.contains(tileIndex); });
  for (const auto& [tileIndex, id] : assumed_) {
    if (belongs(ProtoBuilding::Find(db_, id))) tiles.push_back(tileIndex);
  }
  std::ranges::sort(tiles);
  return tiles;
}

GameboardModelWrapper::Place GameboardModelWrapper::Get(int32_t tileIndex) const {
  if (const std::string* assumed = assumed_.find(tileIndex)) return {&ProtoBuilding::Find(db_, *assumed), {}};
  const TilePtr tileData = board_.Get(tileIndex);
  // Without a tile the building stays null, so callers have to check it.
  if (!tileData) return {};
  const ProtoBuilding& building = tileData->Building(db_);
  return {&building, Footprint(building, tileData->Rotation)};
}

std::vector<int32_t> GameboardModelWrapper::GetDeliveryTargets(int32_t targetTags) const {
  return withAssumed(board_.GetDeliveryTargets(targetTags).items(),
                     [&](const ProtoBuilding& building) { return (building.MyTags & targetTags) != 0; });
}

}  // namespace game
