/*
 * Searches the city for two finished buildings of one kind that can merge, and picks a pair by
 * price and then by distance. The two public functions differ only in the price test that they
 * pass to `findBestTwins`, which goes through the kinds and asks `closestPair` for the nearest two
 * of each candidate.
 */
#include "game/city/planning/twins.h"

#include <limits>

#include "game/data/records/building.h"

namespace game {

namespace {

// Needs at least two buildings, or the distance stays at its maximum. Distance is counted along
// the grid: (2, 3) and (5, 1) are 3 + 2 = 5 apart. The first of equally close pairs wins.
Twins closestPair(const std::vector<TileCoordinates>& built, int32_t price) {
  Twins best{.price = price, .distance = std::numeric_limits<int32_t>::max()};
  for (size_t i = 0; i < built.size(); ++i) {
    for (size_t j = i + 1; j < built.size(); ++j) {
      const int32_t distance = std::abs(built[i].x - built[j].x) + std::abs(built[i].y - built[j].y);
      if (distance < best.distance) best = {built[i], built[j], price, distance};
    }
  }
  return best;
}

template <class Better>
std::optional<Twins> findBestTwins(const IProtoDatabase& db, const GameboardModel& board, std::optional<ZoneType> zone,
                                   Better isBetter) {
  std::optional<Twins> best;
  if (!board.Blob() || board.MergeCap() < 2) return best;
  for (const ProtoBuilding& kind : db.GetDataByType<ProtoBuilding>()) {
    if (zone && !(kind.ZoneData && kind.ZoneData->Type == *zone)) continue;
    const ProtoBuildingConstruction& construction = kind.ConstructionData;
    // Kinds that advance by XP are left out, even if they have a next level.
    const bool merges =
        !construction.UpgradeTo.empty() && construction.UpgradeXpProgression == BuildingXPProgression::NONE;
    const TileSet* tiles = merges ? board.GetTilesById(kind.id) : nullptr;
    if (!tiles) continue;
    std::vector<TileCoordinates> built;
    for (const int32_t tileIndex : *tiles) {
      // Buildings under construction cannot be half of a pair.
      if (IsBuilt(*board.Get(tileIndex))) built.emplace_back(tileIndex);
    }
    const int32_t price = kind.GetUpgradeCost(db, *board.Blob());
    // `isBetter` must also accept an equal price, or the distance below would never decide between
    // kinds.
    if (built.size() < 2 || !isBetter(price, best ? &*best : nullptr)) continue;
    const Twins pair = closestPair(built, price);
    // If the best pair costs 100 at distance 6, another for 100 at distance 4 replaces it. At a
    // different price that passed the test, the distance does not matter.
    if (!best || best->price != price || pair.distance < best->distance) best = pair;
  }
  return best;
}

}  // namespace

std::optional<Twins> CheapestTwins(const IProtoDatabase& db, const GameboardModel& board,
                                   std::optional<ZoneType> zone) {
  return findBestTwins(db, board, zone, [](int32_t price, const Twins* best) { return !best || price <= best->price; });
}

std::optional<Twins> MostExpensiveTwins(const IProtoDatabase& db, const GameboardModel& board, int32_t coins) {
  return findBestTwins(db, board, {}, [&](int32_t price, const Twins* best) {
    return price <= coins && (!best || price >= best->price);
  });
}

}  // namespace game
