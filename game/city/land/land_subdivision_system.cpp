/*
 * Maps each tile of a land area to that area's id and keeps the sets of tiles where signs stand.
 * OnGameboardInitialized fills both from the records and the player's city, then listens for newly
 * unlocked areas. A tap goes through TryUnlockSubdivision, which only commits a transaction. The
 * signs move on later, in OnSubdivisionUnlocked, when the city's set of unlocked areas reports the
 * addition. The lookups at the end read the same map and sets, so they need the initialization to
 * have run.
 */
#include "game/city/land/land_subdivision_system.h"

#include "game/data/save/player_blob.h"
#include "game/shell/statistics.h"
#include "game/transactions/actions/unlock_land_subdivision.h"
#include "game/transactions/processor/detached.h"

namespace game {

namespace {
constexpr size_t kMaxSigns = 3;
TileCoordinates tileOf(const ProtoTileCoordinate& tile) { return {tile.X, tile.Z}; }
}  // namespace

int32_t LandSubdivisionSystem::signOf(const ProtoSubdivision& area) {
  return area.SignCoordinate ? tileOf(*area.SignCoordinate).index : -1;
}

// The empty list is static so that the returned reference stays valid when the board's city has no
// record.
const std::vector<ProtoSubdivision>& LandSubdivisionSystem::areas() const {
  static const std::vector<ProtoSubdivision> noAreas;
  const auto* city = db_.GetDataByTypeAndId<ProtoCity>(board_.CityProtoDataId);
  return city ? city->Subdivisions : noAreas;
}

const CityData* LandSubdivisionSystem::ownCity() const {
  const auto* cityData = session_.LocalBlob.Cities.TryGetValue(board_.CityId.Value());
  return cityData ? cityData->get() : nullptr;
}

// The pointers lead into the list that areas() returns. The sort is stable, so areas with equal
// amounts keep the order of the records. Without the player's city data the result is empty, as if
// nothing were locked.
LandSubdivisionSystem::Areas LandSubdivisionSystem::lockedAreas(SubdivisionType type) const {
  Areas locked;
  const CityData* cityData = ownCity();
  for (const ProtoSubdivision& area : areas()) {
    if (area.LandType == type && cityData && !cityData->UnlockedSubdivisions.Contains(area.SubdivisionId))
      locked.push_back(&area);
  }
  std::ranges::stable_sort(locked, {}, [](const ProtoSubdivision* area) { return area->UnlockAmount; });
  return locked;
}

void LandSubdivisionSystem::OnGameboardInitialized() {
  areaByTile_.clear();
  for (const ProtoSubdivision& area : areas()) {
    for (const ProtoTileCoordinate& tile : area.Tiles) areaByTile_.set(tileOf(tile).index, area.SubdivisionId);
  }
  updateSigns();
  // Subscribing comes last, so that the handler finds the tile map and the signs filled. It
  // handles single additions and whole ranges, and other modifications leave the signs as they
  // are.
  unlockSubscription_ = board_.City()->UnlockedSubdivisions.CollectionModified.on([this](const auto& change) {
    if (change.Modification == HashSetModification::Add) OnSubdivisionUnlocked(change.SingleItem.value_or(""));
    if (change.Modification != HashSetModification::AddRange) return;
    for (const base::OptText& id : change.MultipleItems) OnSubdivisionUnlocked(id.value_or(""));
  });
}

void LandSubdivisionSystem::updateSigns() {
  activeSigns_.clear();
  activePremiumSigns_.clear();
  const CityData* cityData = ownCity();
  // Both sets are already cleared here, so a visited city shows no signs at all.
  if (board_.IsVisiting() || !cityData) return;
  // Premium land only gets a sign when the board starts, and if the score is higher than its amount, not equal.
  for (const ProtoSubdivision& area : areas()) {
    const bool isLocked = !cityData->UnlockedSubdivisions.Contains(area.SubdivisionId);
    if (isLocked && area.LandType == SubdivisionType::Premium && area.UnlockAmount < board_.CityScore.Value())
      activePremiumSigns_.add(signOf(area));
  }
  const Areas next = lockedAreas(SubdivisionType::LockedCityScore);
  if (!next.empty()) nextUnlockSign_ = signOf(*next.front());
  // With locked amounts of 400, 100, 300 and 200, the signs go to the areas for 100, 200 and 300.
  // The area for 100 is also the next unlock.
  for (size_t i = 0; i < std::min(next.size(), kMaxSigns); ++i) activeSigns_.add(signOf(*next[i]));
}

// A tile without an active sign returns false before anything is counted. True means that the
// score was high enough and the transaction was handed over, not that it has finished.
bool LandSubdivisionSystem::TryUnlockSubdivision(TileCoordinates sign) {
  const ProtoSubdivision* area = IsActiveSign(sign.index) ? GetSubdivision(sign.index) : nullptr;
  if (!area || !ownCity()) return false;
  // Reaching the amount exactly is enough here: a score of 500 opens an area that needs 500.
  const bool opens = board_.CityScore.Value() >= area->UnlockAmount;
  TrackCount({.counter = "game_action",
              .kingdom = "expansion",
              .phylum = area->SubdivisionId,
              .class_ = opens ? "unlock" : "click",
              .family = "",
              .genus = std::to_string(board_.CityScore.Value())});
  if (opens)
    CommitDetached(session_.Processor,
                   std::make_shared<UnlockLandSubdivision>(board_.CityId.Value(), area->SubdivisionId));
  return opens;
}

void LandSubdivisionSystem::OnInspect(TileCoordinates sign, bool isInspected) {
  const ProtoSubdivision* area = IsActiveSign(sign.index) ? GetSubdivision(sign.index) : nullptr;
  if (area) OnSubdivisionInspect.raise(area->Tiles, isInspected);
}

// Takes away the sign of the unlocked area and lets the next locked area move up. The signs change
// only after SubdivisionUnlock has been raised, so its listeners still find the old sign active.
void LandSubdivisionSystem::OnSubdivisionUnlocked(const std::string& subdivisionId) {
  const auto signIn = [&](const TileSet& signs) {
    for (const int32_t sign : signs) {
      // The match goes from the sign's tile to its area through the tile map, so a sign is found
      // only if its tile is among the tiles of its area.
      if (GetSubdivisionId(sign) == subdivisionId) return std::optional(sign);
    }
    return std::optional<int32_t>();
  };
  const auto sign = signIn(activeSigns_);
  const auto premium = sign ? std::nullopt : signIn(activePremiumSigns_);
  SubdivisionUnlock.raise(subdivisionId);  // also for areas without a sign, which quests unlock
  if (!sign && !premium) return;
  // Premium signs have no successor: the sign goes, and the signs for score land stay untouched.
  if (premium) {
    activePremiumSigns_.remove(*premium);
    return;
  }
  activeSigns_.remove(*sign);
  // The list is built anew from the city's unlocked set, so an area already in that set no longer
  // takes one of the places.
  const Areas next = lockedAreas(SubdivisionType::LockedCityScore);
  if (next.empty()) return;
  nextUnlockSign_ = signOf(*next.front());
  if (next.front()->SignCoordinate)
    SubdivisionVisualChange.raise({*next.front()->SignCoordinate}, SubdivisionVisualUpdate::EnlargeScale);
  for (size_t i = 0; i < std::min(next.size(), kMaxSigns); ++i) {
    // Adding fails for signs that already stand, so only a newcomer is announced. If the first of
    // four areas opens, the second and third keep their signs and the fourth gets a refresh and a
    // border.
    if (!activeSigns_.add(signOf(*next[i]))) continue;
    SubdivisionVisualRefresh.raise(TileCoordinates(signOf(*next[i])));
    SubdivisionVisualChange.raise(next[i]->Tiles, SubdivisionVisualUpdate::AddBorder);
  }
}

const ProtoSubdivision* LandSubdivisionSystem::NextArea() const {
  // Premium land is considered only when no score land is left, even if it would be cheaper.
  for (const SubdivisionType type : {SubdivisionType::LockedCityScore, SubdivisionType::Premium}) {
    if (const Areas next = lockedAreas(type); !next.empty()) return next.front();
  }
  return nullptr;
}

base::OptText LandSubdivisionSystem::GetSubdivisionId(int32_t tileIndex) const {
  const std::string* area = areaByTile_.find(tileIndex);
  // Tiles outside all areas give null, so IsCoordInSubdivision with a null id is true for exactly
  // those tiles.
  return area ? base::OptText(*area) : std::nullopt;
}

const ProtoSubdivision* LandSubdivisionSystem::GetSubdivision(int32_t tileIndex) const {
  const std::string* area = areaByTile_.find(tileIndex);
  return area ? GetSubdivision(*area) : nullptr;
}

const ProtoSubdivision* LandSubdivisionSystem::GetSubdivision(std::string_view id) const {
  for (const ProtoSubdivision& area : areas()) {
    if (area.SubdivisionId == id) return &area;
  }
  return nullptr;
}

std::vector<const ProtoSubdivision*> LandSubdivisionSystem::GetActiveSignSubdivisions() const {
  Areas found;
  for (const int32_t sign : activeSigns_) {
    if (const ProtoSubdivision* area = GetSubdivision(sign)) found.push_back(area);
  }
  return found;
}

// Accepts any tile of the area, not just the one with the sign, and answers with the sign's tile.
std::optional<int32_t> LandSubdivisionSystem::GetReadySign(int32_t tileIndex) const {
  const ProtoSubdivision* area = GetSubdivision(tileIndex);
  const bool isReady = area && IsActiveSign(signOf(*area)) && board_.CityScore.Value() >= area->UnlockAmount;
  return isReady ? std::optional(signOf(*area)) : std::nullopt;
}

bool LandSubdivisionSystem::IsUnlocked(int32_t tileIndex) const {
  const std::string* area = areaByTile_.find(tileIndex);
  const CityData* cityData = ownCity();
  // Land that belongs to no area counts as unlocked, and so does all land when the player's city
  // data is not found.
  return !area || !cityData || cityData->UnlockedSubdivisions.Contains(*area);
}

}  // namespace game
