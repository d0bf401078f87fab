#include "game/city/rates/gameboard_model_wrapper.h"

namespace game {

const GameboardModelWrapper::BoardSnapshot& GameboardModelWrapper::readBoard() const {
  if (snapshot_) return *snapshot_;
  BoardSnapshot snapshot;
  if (board_.GhostTileList) snapshot.offered = board_.GhostTileList();
  for (const auto& [tileIndex, id] : assumed_) snapshot.offered.set(tileIndex, id);
  snapshot.outingTargets = withOffered(board_.OutingTargets(), snapshot,
                                       [](const ProtoBuilding& building) { return building.OutingData.OutingTarget; });
  snapshot.outingSources = withOffered(board_.OutingSources(), snapshot, [](const ProtoBuilding& building) {
    return building.NumCars > 0 && !building.RoutingData;
  });
  return snapshot_.emplace(std::move(snapshot));
}

std::vector<int32_t> GameboardModelWrapper::withOffered(
    const std::vector<int32_t>& builtTiles, const BoardSnapshot& snapshot,
    const std::function<bool(const ProtoBuilding&)>& belongs) const {
  std::vector<int32_t> tiles = builtTiles;
  if (snapshot.offered.empty()) return tiles;
  std::erase_if(tiles, [&](int32_t tileIndex) { return snapshot.offered.contains(tileIndex); });
  for (const auto& [tileIndex, id] : snapshot.offered) {
    if (belongs(ProtoBuilding::Find(db_, id))) tiles.push_back(tileIndex);
  }
  std::ranges::sort(tiles);
  return tiles;
}

GameboardModelWrapper::Place GameboardModelWrapper::Get(int32_t tileIndex) const {
  if (const std::string* offered = readBoard().offered.find(tileIndex))
    return {&ProtoBuilding::Find(db_, *offered), {}};
  const TilePtr tileData = board_.Get(tileIndex);
  if (!tileData) return {};
  const ProtoBuilding& building = tileData->Building(db_);
  return {&building, Footprint(building, tileData->Rotation)};
}

std::vector<int32_t> GameboardModelWrapper::GetDeliveryTargets(int32_t targetTags) const {
  return withOffered(board_.GetDeliveryTargets(targetTags).items(), readBoard(),
                     [&](const ProtoBuilding& building) { return (building.MyTags & targetTags) != 0; });
}

}  // namespace game
