/*
 * Decides which animal or balloon appears and on which tile, and remembers the park tiles among
 * which a flying critter finds its destination. Each spawn goes through the registered view: a
 * critter is drawn by weight or looked up by id, a tile is found, and the view is told to show it;
 * without a view the request is dropped. Only the animals that return after an absence wait, as a
 * count, until a view registers. A change of a park updates the two tile sets before the view
 * hears of it.
 */
#include "game/city/critters/critter_system.h"

#include <cmath>

#include "base/data/random.h"
#include "base/tasks/clock.h"
#include "game/data/records/agents.h"
#include "game/data/records/building.h"
#include "game/data/save/player_blob.h"

namespace game {

namespace {
constexpr int32_t kOutsideBorderTiles = 3, kFromCornersTiles = 5;  // distance of a new balloon in tiles
}

void CritterSystem::OnGameboardInitialized(const base::OffsetDate& lastCityPlayedTime) {
  const double awaySeconds = (base::offsetNow() - lastCityPlayedTime).totalSeconds();
  if (awaySeconds < db_.SettingAsFloat("critterReturningMinTime")) return;
  returningCount_ = base::random().between(db_.SettingAsInt("critterReturningMinSpawnAmount"),
                                           db_.SettingAsInt("critterReturningMaxSpawnAmount"));
  spawnReturning();
}

void CritterSystem::SetView(ICritterView* view) {
  view_ = view;
  spawnReturning();
}

void CritterSystem::spawnReturning() {
  // Without a view the count stays untouched for a later `SetView`. With one, it is set to 0
  // before the first attempt, so that registering another view does not bring the animals twice.
  // An attempt that finds no place is not repeated.
  if (!view_) return;
  for (int32_t left = std::exchange(returningCount_, 0); left > 0; --left) TrySpawnWildernessCritter();
}

const ProtoCritter* CritterSystem::pickRandomCritter(CritterType type) const {
  const auto critters = db_.GetDataByType<ProtoCritter>();
  const auto fits = [&](const ProtoCritter& critter) { return critter.CritterType == type; };
  float total = 0;
  for (const ProtoCritter& critter : critters) total += fits(critter) ? critter.SpawnWeight : 0;
  // Each fitting critter owns a stretch of the range as long as its weight. With weights 1 and 3,
  // a draw of 0.5 returns the first, as 1 > 0.5; a draw of 2.5 passes it and returns the second,
  // as 4 > 2.5.
  const float draw = base::random().between(0.0f, total);
  float sum = 0;
  for (const ProtoCritter& critter : critters) {
    if (fits(critter) && (sum += critter.SpawnWeight) > draw) return &critter;
  }
  // Reached if no critter of this type has a positive weight; the callers then spawn nothing.
  return nullptr;
}

int32_t CritterSystem::PauseBetweenAnimals() const {
  return base::random().between(db_.SettingAsInt("critterMinSpawnTime"), db_.SettingAsInt("critterMaxSpawnTime"));
}

int32_t CritterSystem::PauseBetweenBalloons() {
  return base::random().between(kMinBetweenBalloonsSeconds, kMaxBetweenBalloonsSeconds);
}

void CritterSystem::TrySpawnWildernessCritter() {
  if (!view_ || !view_->CanSpawnWildernessCritters() || !HasWilderness()) return;
  const ProtoCritter* critter = pickRandomCritter(CritterType::Animal);
  if (!critter) return;
  // `HasWilderness` has made sure that this list is not empty, so the random index has a tile to
  // choose.
  const std::vector<int32_t> tiles = board_.empty.items();
  view_->SpawnWildernessCritter(*critter, TileCoordinates(tiles[base::random().index(tiles.size())]));
}

void CritterSystem::SpawnParkCritter(const std::string& critterId, TileCoordinates tile) {
  const auto* critter = db_.GetDataByTypeAndId<ProtoCritter>(critterId);
  if (view_ && critter) view_->SpawnParkCritter(*critter, tile);
}

// The first balloon comes from the west, where a new player is looking; later ones from any side.
void CritterSystem::SpawnHotAirBalloon(bool usePresetColors) {
  const ProtoCritter* balloon = view_ ? pickRandomCritter(CritterType::Balloon) : nullptr;
  if (!balloon) return;
  const CityDimensions& border = board_.CityDimensions;
  const auto randomBetween = [](int32_t from, int32_t to) {
    return base::random().between(from + kFromCornersTiles, to - kFromCornersTiles);
  };
  TileCoordinates start;
  // Until this flag is above 0, or if there is no blob, balloons keep starting in the west, level
  // with the town centre.
  if (board_.Blob() && board_.Blob()->GetFlag("has_tapped_balloon") > 0) {
    const TileCoordinates sides[] = {{border.MaxX + kOutsideBorderTiles, randomBetween(border.MinZ, border.MaxZ)},
                                     {border.MinX - kOutsideBorderTiles, randomBetween(border.MinZ, border.MaxZ)},
                                     {randomBetween(border.MinX, border.MaxX), border.MaxZ + kOutsideBorderTiles},
                                     {randomBetween(border.MinX, border.MaxX), border.MinZ - kOutsideBorderTiles}};
    start = sides[base::random().between(0, 4)];
  } else {
    const auto centre = FindNamedTile(db_, kTownCentre);
    start = {border.MinX - 1, centre ? centre->y : 0};
  }
  view_->SpawnHotAirBalloon(*balloon, start, usePresetColors);
  if (Critter* activeBalloon = view_->ActiveBalloon()) BalloonSpawned.raise(*activeBalloon);
}

bool CritterSystem::IsInland(TileCoordinates tile) const {
  const auto isLand = [&](int32_t step) { return board_.Has(tile.index + step); };
  return std::ranges::all_of(TileCoordinates::CardinalNeighborIndices, isLand) &&
         std::ranges::all_of(TileCoordinates::CornerNeighborIndices, isLand);
}

std::optional<glm::vec3> CritterSystem::FindPark(const glm::vec3& from, bool skipFullyUpgraded) const {
  const TileCoordinates fromTile = TileCoordinates::At(from.x, from.z);
  const auto canGrow = [&](int32_t park) {
    const TilePtr tileData = board_.Get(park);
    return tileData && !tileData->Building(db_).ConstructionData.UpgradeTo.empty();
  };
  std::optional<int32_t> best;
  std::tuple<bool, bool, float> least;
  for (const int32_t park : parks_) {
    // Tuples compare from left to right, and false comes before true, so distance only decides
    // between parks that are equal in the first two values. An empty park 10 tiles away, (false,
    // false, 100), beats an occupied one next door, (false, true, 1).
    const std::tuple rank{skipFullyUpgraded && !canGrow(park), !emptyParks_.contains(park),
                          (TileCoordinates(park) - fromTile).sqrMagnitude()};
    // `least` means nothing until there is a `best`. On a tie, the park found earlier stays.
    if (best && rank >= least) continue;
    best = park;
    least = rank;
  }
  if (!best) return std::nullopt;
  const TileCoordinates tile(*best);
  return glm::vec3(static_cast<float>(tile.x) + 0.5f, 0, static_cast<float>(tile.y) + 0.5f);
}

void CritterSystem::UpdateFilledParks(TileCoordinates tile, bool isPark, bool isFilled) {
  if (isPark && !isFilled)
    emptyParks_.add(tile.index);
  else
    emptyParks_.remove(tile.index);
  if (isPark) {
    parks_.add(tile.index);
  } else {
    parks_.remove(tile.index);
    // Must follow the changes to both sets, so that a view that calls `IsPark` in response gets
    // the new answer.
    CheckForHabitatLoss(tile);
  }
}

void CritterSystem::CheckForHabitatLoss(TileCoordinates tile) {
  if (view_) view_->OnParkTileChanged(tile);
}

void CritterSystem::OnEmptyTileFilled(TileCoordinates tile) {
  if (view_) view_->OnEmptyTileFilled(tile);
}

void CritterSystem::ClearAllParks() {
  parks_.clear();
  emptyParks_.clear();
}

void CritterSystem::Clear() {
  if (view_) view_->ClearAllCritters();
  ClearAllParks();
}

}  // namespace game
