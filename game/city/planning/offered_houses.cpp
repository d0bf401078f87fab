/*
 * Keeps a list of offered houses and lets a single routine age it frame by frame. `Offer` adds an
 * entry and starts the routine if it is not running; `Accept` only stamps the entry. The routine
 * takes ended entries off the list and commits a building site for those that were accepted. It
 * finishes when the list is empty. Visits to other cities pause it, so ages do not grow meanwhile.
 */
#include "game/city/planning/offered_houses.h"

#include <algorithm>
#include <cmath>

#include "base/data/random.h"
#include "base/tasks/clock.h"
#include "engine/scene/frame_time.h"
#include "game/data/progress/daily_task_helper.h"
#include "game/data/records/building.h"
#include "game/shell/sound.h"
#include "game/shell/statistics.h"
#include "game/transactions/actions/modify_city.h"
#include "game/transactions/processor/detached.h"

namespace game {

// A one-minute offer aged 45 seconds has 15 left. Infinity lets the check for time left in
// `isOpen` succeed at any age.
float OfferedHouses::House::SecondsLeft() const {
  constexpr float kOfferSeconds = 60;
  return expiry == OfferExpiry::Never ? INFINITY : kOfferSeconds - ageSeconds;
}

void OfferedHouses::Offer(TileCoordinates tile, const ProtoBuilding& building, int32_t rotation,
                          const base::OptText& palette, OfferExpiry expiry) {
  const ZoneType zone = building.ZoneData ? building.ZoneData->Type : ZoneType::EMPTY;
  if (board_.IsVisiting() || !IsHomeOrWorkplace(zone) || !isFree(tile)) return;
  // An accepted house that still waits to be built is found here, too. So a tile is in the list
  // once at most, and `Accept` can look it up by the tile alone.
  if (const auto existing = std::ranges::find(houses_, tile, &House::tile); existing != houses_.end()) {
    // A deadline can be lifted but not set again: a later `OneMinute` leaves the entry as it is.
    if (expiry == OfferExpiry::Never) existing->expiry = expiry;
    return;
  }
  houses_.push_back({tile, building.id, zone, rotation, palette, expiry});
  if (!watchRoutine_.running()) watchRoutine_ = session_.StartRoutine(watch());
  Changed.raise(tile);
  RaiseAudio("GhostCupcakeAppear");
  board_.EconomyChanged.raise(BoardTiles::EconomyChange::OnlyResidents);
}

// During a visit nothing counts as offered, though the list is kept.
bool OfferedHouses::IsOffered(TileCoordinates tile) const {
  const auto isOffer = [&](const House& house) { return house.tile == tile && !house.acceptedAt; };
  return !board_.IsVisiting() && std::ranges::any_of(houses_, isOffer);
}

base::OrderedMap<int32_t, std::string> OfferedHouses::OfferedIds() const {
  base::OrderedMap<int32_t, std::string> ids;
  for (const House& house : houses_) {
    if (IsOffered(house.tile)) ids.set(house.tile.index, house.id);
  }
  return ids;
}

bool OfferedHouses::Accept(TileCoordinates tile) {
  if (!IsOffered(tile)) return false;
  // `IsOffered` guarantees that the search succeeds, and that a second tap cannot restart the
  // delay.
  House& house = *std::ranges::find(houses_, tile, &House::tile);
  // Measured in the house's own age, not by the clock, so a visit pauses this delay as well.
  house.acceptedAt = house.ageSeconds;
  RaiseAudio("GhostCupcakeTapped");
  const auto* building = session_.ProtoDB.GetDataByTypeAndId<ProtoBuilding>(house.id);
  const auto& blob = board_.Blob();
  TrackCount({.counter = "game_action",
              .kingdom = building ? building->GetZoneTrackingName() : "unknown",
              .phylum = house.id,
              .class_ = "replace",
              .genus = std::to_string(blob ? DailyTaskHelper::CalculateCityScore(session_.ProtoDB, *blob) : 0)});
  board_.EconomyChanged.raise(BoardTiles::EconomyChange::OnlyResidents);
  return true;
}

engine::Routine OfferedHouses::watch() {
  while (!houses_.empty()) {
    // Waiting comes first, so that `continue` during a visit cannot loop within one frame.
    co_yield engine::NextFrame{};
    if (board_.IsVisiting()) continue;
    for (House& house : houses_) house.ageSeconds += engine::frameSeconds();
    const auto findEnded = [this] {
      return std::ranges::find_if(houses_, [this](const House& house) { return hasEnded(house); });
    };
    // The search starts anew after each removal, because erasing invalidates iterators, listeners
    // may change the list, and one offer less can mean that the next is no longer surplus.
    for (auto ended = findEnded(); ended != houses_.end(); ended = findEnded()) {
      // Taken out before the event, so listeners see the list without it, while `build` can still
      // use the copy.
      const House house = std::move(*ended);
      houses_.erase(ended);
      Changed.raise(house.tile);
      if (house.acceptedAt)
        build(house);
      else
        board_.EconomyChanged.raise(BoardTiles::EconomyChange::OnlyResidents);
    }
  }
}

bool OfferedHouses::isFree(TileCoordinates tile) const {
  const TilePtr tileData = board_.Get(tile);
  return tileData && tileData->ZoneType(session_.ProtoDB) == ZoneType::EMPTY && land_.IsUnlocked(tile.index);
}

// Offers also close when something else occupies the plot or the land is no longer unlocked, not
// only when their time is up.
bool OfferedHouses::isOpen(const House& house) const {
  return !house.acceptedAt && isFree(house.tile) && house.SecondsLeft() > 0;
}

// True for the oldest offers if the city has no room for more buildings of a zone. An offer that the player has just
// built over no longer counts: its building already takes the room.
bool OfferedHouses::isSurplus(const House& house) const {
  const int32_t limit = board_.GetZoneLimit(house.zone);
  const auto isOffered = [&](const House& other) { return other.zone == house.zone && isOpen(other); };
  // With a limit of 5, 4 built and 3 open offers, there is room for 1: the two oldest go, one
  // after the other, and the third stays. A negative limit never makes an offer surplus.
  return limit >= 0 && std::ranges::count_if(houses_, isOffered) > std::max(0, limit - board_.GetZoneCount(house.zone));
}

bool OfferedHouses::hasEnded(const House& house) const {
  constexpr float kAcceptedSeconds = 0.4f;  // until it is built: the view shows meanwhile that the player has taken it
  // An accepted house is no longer tested for time or surplus; it stays until the delay is over.
  if (house.acceptedAt) return house.ageSeconds - *house.acceptedAt >= kAcceptedSeconds;
  return !isOpen(house) || isSurplus(house);
}

void OfferedHouses::build(const House& house) const {
  // The plot may have been taken since the tap. Then nothing is built.
  if (!isFree(house.tile)) return;
  const auto site = std::make_shared<TileData>(house.id, base::random().between(0, TileData::kSeedLimit));
  site->Rebuild = true;
  site->Rotation = house.rotation;
  site->PaletteId = house.palette;
  // The time stored is the moment when construction ends, not its duration.
  site->ConstructionTime = base::offsetNow().plus(base::TimeSpan::exactSeconds(
      ProtoBuilding::Find(session_.ProtoDB, house.id).ConstructionData.ConstructionSeconds));
  CommitDetached(session_.Processor,
                 std::make_shared<ModifyCity>(board_.CityId.Value(),
                                              std::vector{ModifyCityAction{house.tile.x, house.tile.y, site}}));
}

}  // namespace game
