#include "game/city/happiness/influences.h"

#include "game/city/routing/road_mask.h"
#include "game/data/records/building.h"

namespace game {

namespace {
int32_t weaker(int32_t strength) { return strength < 0 ? strength + 1 : strength - 1; }
}  // namespace

int32_t HappinessInfluence::rangeOfBuilding() const {
  const TilePtr tileData = board_.Get(source);
  return tileData ? tileData->Building(db_).HappinessRange : 0;
}

bool ParkInfluence::SourceExists() const { return board_.happinessSources.contains(source.index); }
bool FactoryInfluence::SourceExists() const { return board_.blightSources.contains(source.index); }

bool ParkInfluence::Update() {
  if (const int32_t range = rangeOfBuilding(); range > 0) range_ = range;
  if (range_ == 0) {  // it has never been a park
    isObsolete_ = true;
    return false;
  }
  const bool isGrowing = SourceExists();
  const int32_t atSource = isGrowing ? range_ + 1 : -(range_ + 1);
  wave_.set(source.index, atSource);
  const Wave before = wave_;
  Wave next;
  next.set(source.index, atSource);
  isObsolete_ = !isGrowing;  // keep a park that no home is near yet, for homes that are built later
  const TileCoordinates origin = board_.GetOriginTile(source);
  // A larger park may have taken the place of several, which have counted by themselves.
  const bool isAnotherPark = isGrowing && std::exchange(park_, origin) != origin;
  for (const auto& [tileIndex, strength] : wave_) spread(tileIndex, strength, atSource, origin, isGrowing, next);
  wave_ = std::move(next);
  if (isAnotherPark) {
    for (const auto& [tileIndex, strength] : wave_) report_(tileIndex, strength > 0);
  }
  return reportChanges(before);
}

// The effect of a park spreads as a wave: in each step, every tile that it has just reached passes a weaker one on to
// its neighbours. When the park is demolished, a negative wave follows the same way and removes it again.
void ParkInfluence::spread(int32_t tileIndex, int32_t strength, int32_t atSource, TileCoordinates origin,
                           bool isGrowing, Wave& next) {
  const TileCoordinates from(tileIndex);
  const ZoneType fromZone = board_.Has(tileIndex) ? board_.ZoneAt(tileIndex) : ZoneType::EMPTY;
  for (const TileCoordinates& step : TileCoordinates::AllNeighbors) {
    const TileCoordinates to = from + step;
    if (!board_.Has(to.index)) continue;
    const ZoneType zone = board_.ZoneAt(to.index);
    // A diagonal step is only possible between a road and a tile beside it.
    if (step.x && step.y && (fromZone == ZoneType::ROAD) == (zone == ZoneType::ROAD)) continue;
    const bool isThisPark = zone > ZoneType::ROAD && board_.GetOriginTile(to) == origin;
    const int32_t arriving = isThisPark   ? atSource
                             : !isGrowing ? weaker(strength)
                                          : strengthAfterStep(strength, fromZone, from, to, zone);
    if (arriving == 0 || std::abs(next.valueOr(to.index, 0)) > std::abs(arriving)) continue;
    next.set(to.index, arriving);
    if (arriving > 0) isObsolete_ = false;
  }
}

int32_t ParkInfluence::strengthAfterStep(int32_t strength, ZoneType fromZone, TileCoordinates from, TileCoordinates to,
                                         ZoneType toZone) const {
  if (toZone == ZoneType::EMPTY) return 0;
  if (toZone != ZoneType::ROAD)  // strength 1 at most, so that a home does not pass it on to its neighbours
    return board_.happinessTargets.contains(to.index) ? weaker(std::clamp(strength, -2, 2)) : 0;
  if (fromZone == ZoneType::ROAD) {
    int32_t direction = 0;
    while (direction < 4 && !(from + TileCoordinates::CardinalNeighbors[static_cast<size_t>(direction)] == to))
      ++direction;
    if (AreSeparated(RoadMask(board_, from.index), direction, RoadMask(board_, to.index))) return 0;
  }
  return weaker(strength);
}

// Reports each tile that has gained or lost happiness. Returns true if any strength has changed.
bool ParkInfluence::reportChanges(const Wave& before) const {
  bool hasChanged = false;
  for (const auto& [tileIndex, old] : before) {
    const int32_t now = wave_.valueOr(tileIndex, 0);
    hasChanged |= now != old;
    if (!(old > 0 && now > 0) && !(old < 0 && now < 0)) report_(tileIndex, now > 0);
  }
  for (const auto& [tileIndex, now] : wave_) {
    if (before.contains(tileIndex)) continue;
    hasChanged = true;
    report_(tileIndex, now > 0);
  }
  return hasChanged;
}

int32_t ParkInfluence::GetEffectiveness() const {
  int32_t homes = 0;
  for (const auto& [tileIndex, strength] : wave_) homes += strength > 0 && board_.happinessTargets.contains(tileIndex);
  return homes;
}

base::OrderedMap<int32_t, int32_t> ParkInfluence::GetCoords() const {
  Wave happy;
  for (const auto& [tileIndex, strength] : wave_) {
    if (strength > 0) happy.set(tileIndex, strength);
  }
  return happy;
}

bool FactoryInfluence::Update() {
  const int32_t before = range_;
  if (const int32_t range = -rangeOfBuilding(); range > 0) range_ = range;
  const int32_t reach = std::max(before, range_);  // an upgrade may have reduced the range
  const bool isStanding = SourceExists();
  isObsolete_ = !isStanding;
  const TilePtr tileData = board_.Get(source);
  const bool isBlighted = isStanding && tileData && IsBuilt(*tileData);
  for (int32_t x = -reach; x <= reach && reach > 0; ++x) {
    for (int32_t y = -reach; y <= reach; ++y) {
      const bool isInRange = std::max(std::abs(x), std::abs(y)) <= range_;
      report_((source + TileCoordinates(x, y)).index, isBlighted && isInRange);
    }
  }
  return false;
}

}  // namespace game
