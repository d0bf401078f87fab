#include "game/city/rates/gameboard_model_wrapper.h"

namespace game {

const GameboardModelWrapper::BoardSnapshot& GameboardModelWrapper::readBoard() const {
  if (snapshot_) return *snapshot_;
  BoardSnapshot reading;
  if (board_.GhostTileList) reading.offered = board_.GhostTileList();
  for (const auto& [tileIndex, id] : assumed_) reading.offered.set(tileIndex, id);
  reading.outingTargets = withOffered(board_.OutingTargets(), reading,
                                      [](const ProtoBuilding& building) { return building.OutingData.OutingTarget; });
  reading.outingSources = withOffered(board_.OutingSources(), reading, [](const ProtoBuilding& building) {
    return building.NumCars > 0 && !building.RoutingData;
  });
  return snapshot_.emplace(std::move(reading));
}

std::vector<int32_t> GameboardModelWrapper::withOffered(
    const std::vector<int32_t>& builtTiles, const BoardSnapshot& reading,
    const std::function<bool(const ProtoBuilding&)>& belongs) const {
  std::vector<int32_t> tiles = builtTiles;
  if (reading.offered.empty()) return tiles;
  std::erase_if(tiles, [&](int32_t tileIndex) { return reading.offered.contains(tileIndex); });
  for (const auto& [tileIndex, id] : reading.offered) {
    if (belongs(ProtoBuilding::Find(db_, id))) tiles.push_back(tileIndex);
  }
  std::ranges::sort(tiles);
  return tiles;
}

GameboardModelWrapper::Place GameboardModelWrapper::Get(int32_t index) const {
  if (const std::string* offered = readBoard().offered.find(index)) return {&ProtoBuilding::Find(db_, *offered), {}};
  const TilePtr tileData = board_.Get(index);
  if (!tileData) return {};
  const ProtoBuilding& building = ProtoBuilding::Find(db_, tileData->Id.value_or(""));
  return {&building, Footprint(building, tileData->Rotation)};
}

std::vector<int32_t> GameboardModelWrapper::GetDeliveryTargets(int32_t targetTags) const {
  return withOffered(board_.GetDeliveryTargets(targetTags).items(), readBoard(),
                     [&](const ProtoBuilding& building) { return (building.MyTags & targetTags) != 0; });
}

}  // namespace game
