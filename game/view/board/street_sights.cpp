/*
 * Decorates straight streets and certain homes with the sights of finished projects. Changes of
 * roads, of the player's progress or of the whole board only set `isOutdated_`, and the next
 * `onLateUpdate` arranges everything anew and raises `Changed` for tiles that differ. `arrange`
 * goes through the sights in the order of the look, and each one takes tiles that earlier ones
 * have left free. The accessors read the maps filled there, so their pointers should not be kept
 * beyond the next arrangement.
 */
#include "game/view/board/street_sights.h"

#include <algorithm>
#include <cmath>

#include "engine/scene/safely.h"
#include "game/city/board/gameboard_model.h"
#include "game/city/routing/road_mask.h"
#include "game/data/progress/finished_projects.h"
#include "game/data/records/city.h"
#include "game/data/save/player_blob.h"

namespace game {

namespace {
// A tile with any other mask, such as a bend, a crossing or a dead end, gets no decoration.
constexpr int32_t kMaskAlongX = 10, kMaskAlongZ = 5;  // road masks of straight streets

// A fixed pseudo-random number from 0 to 1 for these arguments.
float fixedRandom(std::string_view project, int32_t tileIndex, size_t side) {
  uint32_t mixed = 2166136261u;
  const auto mix = [&mixed](uint32_t value) { mixed = (mixed ^ value) * 16777619u; };
  for (const char letter : project) mix(static_cast<unsigned char>(letter));
  mix(static_cast<uint32_t>(tileIndex));
  mix(static_cast<uint32_t>(side) + 1);
  mixed ^= mixed >> 15;
  // The upper 24 bits fit a float exactly, so the result stays below 1. The same arguments give
  // the same number, which keeps decorations in place when they are arranged again.
  return static_cast<float>(mixed * 2246822519u >> 8) / static_cast<float>(1 << 24);
}

TileCoordinates townCentre(const IProtoDatabase& db) {
  return FindNamedTile(db, kTownCentre).value_or(TileCoordinates());
}

float distance(TileCoordinates a, TileCoordinates b) {
  return std::hypot(static_cast<float>(a.x - b.x), static_cast<float>(a.y - b.y));
}
}  // namespace

void StreetSights::Initialize(const CitySystems& systems, engine::Ref<BoardLook> look) {
  systems_ = &systems;
  look_ = look;
  listen(systems.GameboardModel->RoadsChanged, [this] { isOutdated_ = true; });
  listen(systems.GameboardModel->OnGameboardInitialized, [this] { followPlayer(); });
  followPlayer();
}

void StreetSights::followPlayer() {
  // Called for each newly initialized board, since its blob may be a different one. Assigning the
  // subscription replaces the former one, and without a blob it becomes empty.
  isOutdated_ = true;
  const auto& blob = systems_->GameboardModel->Blob();
  progressSubscription_ =
      blob ? blob->ProjectScheduleProgress.CollectionModified.on(engine::safely([this] { isOutdated_ = true; }))
           : base::Subscription();
}

const StreetSights::Sides* StreetSights::At(TileCoordinates tile) const {
  const auto found = sidesByTile_.find(tile.index);
  return found == sidesByTile_.end() ? nullptr : &found->second;
}

const engine::Ref<engine::SceneObject>* StreetSights::AtHome(const std::string& buildingId) const {
  const auto found = homeSights_.find(buildingId);
  return found == homeSights_.end() ? nullptr : &found->second;
}

std::vector<TileCoordinates> StreetSights::TilesOf(const std::string& project) const {
  const auto found = tilesByProject_.find(project);
  return found == tilesByProject_.end() ? std::vector<TileCoordinates>() : found->second;
}

std::optional<size_t> StreetSights::SideOf(const std::string& project) const {
  const auto found = sideByProject_.find(project);
  return found == sideByProject_.end() ? std::nullopt : std::optional(found->second);
}

void StreetSights::onLateUpdate() {
  // Clearing the flag first joins all changes since the last arrangement into one, and a change
  // reported by a listener below is kept for the next frame.
  if (!std::exchange(isOutdated_, false)) return;
  // The old maps are kept for comparison, while `arrange` starts with empty ones. Events follow
  // only after it, so listeners read the finished result.
  const std::map<int32_t, Sides> before = std::exchange(sidesByTile_, {});
  const auto atHomes = std::exchange(homeSights_, {});
  arrange();
  // Home sights belong to kinds of buildings, so a difference affects all tiles with such a home
  // and not just single ones.
  if (atHomes != homeSights_) {
    for (const TileCoordinates home : homes()) Changed.raise(home);
  }
  for (const auto& [tileIndex, sides] : before) {
    const Sides* now = At(TileCoordinates(tileIndex));
    if (!now || *now != sides) Changed.raise(TileCoordinates(tileIndex));
  }
  // The loop above covers tiles that lost or changed a sight. This one adds those that had none
  // before.
  for (const auto& [tileIndex, sides] : sidesByTile_) {
    if (!before.contains(tileIndex)) Changed.raise(TileCoordinates(tileIndex));
  }
}

std::vector<StreetSights::Piece> StreetSights::pieces() const {
  std::vector<Piece> found;
  const BoardTiles& board = *systems_->GameboardModel;
  for (const int32_t index : board.roads) {
    const int32_t mask = RoadMask(board, index);
    if (mask != kMaskAlongX && mask != kMaskAlongZ) continue;
    const TileCoordinates step = mask == kMaskAlongX ? TileCoordinates(1, 0) : TileCoordinates(0, 1);
    TileCoordinates first(index);
    while (board.IsRoad(first - step)) first = first - step;
    // The start of the road and its direction identify a street. The walk back also passes
    // crossings, so streets along x and z can begin at the same tile: with index 12 they get 25
    // and 24.
    found.push_back({TileCoordinates(index), first.index * 2 + (mask == kMaskAlongX)});
  }
  // Makes the order independent of that in `roads`, which matters where costs are equal.
  std::ranges::sort(found, {}, [](const Piece& piece) { return piece.tile.index; });
  return found;
}

bool StreetSights::isFree(const Piece& piece, const StreetSight& sight, size_t side) const {
  const Sides* sides = At(piece.tile);
  // A sight for both sides needs both of them empty, while others need just their own.
  return !sides || (!(*sides)[side] && !(sight.BothSides && (*sides)[1 - side]));
}

// Chooses the first tile on a long enough street near the city's centre. New streets at the edge do not move existing
// decorations.
StreetSights::Place StreetSights::placeFor(const StreetSight& sight, const std::vector<Piece>& pieces) const {
  constexpr float kMissingTilePenalty = 2;  // as extra distance
  constexpr float kTurnedAwayPenalty = 5;   // for a pavement where it would face away from the player
  const TileCoordinates middle = townCentre(systems_->Session.ProtoDB);
  Place best;
  const Piece* first = nullptr;
  float lowestCost = 0;
  // A sight for both sides needs no second pass, as it fills the opposite side as well.
  for (size_t side = 0; side < (sight.BothSides ? 1u : 2u); ++side) {
    std::map<int32_t, int32_t> room;  // free tiles by street
    for (const Piece& piece : pieces) room[piece.street] += isFree(piece, sight, side);
    for (const Piece& piece : pieces) {
      if (!isFree(piece, sight, side)) continue;
      const auto missing = static_cast<float>(std::max(0, sight.Length - room[piece.street]));
      // The lowest cost wins. On side 0, six tiles from the centre, a sight of length 4 on a
      // street with 3 free tiles costs 6 + 2 + 5 = 13, plus a fixed random share of up to `Away`.
      // A short street is thus possible, but less likely.
      const float cost = distance(piece.tile, middle) + kMissingTilePenalty * missing +
                         (side == 0 ? kTurnedAwayPenalty : 0) +
                         sight.Away * fixedRandom(sight.Project, piece.tile.index, side);
      // With equal costs the earlier piece stays, so the choice is repeatable.
      if (first && cost >= lowestCost) continue;
      first = &piece;
      lowestCost = cost;
      best.side = side;
    }
  }
  if (!first) return best;
  for (const Piece& piece : pieces) {
    // These pointers lead into the caller's list, which must outlive the returned place.
    if (piece.street == first->street && isFree(piece, sight, best.side)) best.pieces.push_back(&piece);
  }
  // Keeps the free tiles nearest to the chosen one, then restores the order by index, so that the
  // things alternate along the street. Occupied tiles are left out, so the result may have gaps.
  std::ranges::stable_sort(best.pieces, {}, [first](const Piece* piece) { return distance(piece->tile, first->tile); });
  if (best.pieces.size() > static_cast<size_t>(sight.Length)) best.pieces.resize(static_cast<size_t>(sight.Length));
  std::ranges::sort(best.pieces, {}, [](const Piece* piece) { return piece->tile.index; });
  return best;
}

std::vector<TileCoordinates> StreetSights::homes() const {
  std::vector<TileCoordinates> found;
  const BoardTiles::Tiles* tiles = systems_->GameboardModel->AllTiles();
  if (!tiles) return found;
  for (const auto& [index, tileData] : *tiles) {
    if (tileData && AtHome(tileData->Id.value_or(""))) found.emplace_back(index);
  }
  return found;
}

// All homes get the decoration; `TilesOf` only lists some near the city's centre.
void StreetSights::arrangeHomes(const StreetSight& sight) {
  // Pairs each home with the thing at the same position. Surplus entries of the longer list are
  // ignored.
  for (size_t i = 0; i < std::min(sight.Homes.size(), sight.Things.size()); ++i)
    homeSights_[sight.Homes[i]] = sight.Things[i];
  // `homes` looks buildings up in `homeSights_`, so the loop above must come first.
  std::vector<TileCoordinates>& places = tilesByProject_[sight.Project] = homes();
  const TileCoordinates middle = townCentre(systems_->Session.ProtoDB);
  std::ranges::stable_sort(places, {}, [middle](TileCoordinates tile) { return distance(tile, middle); });
  if (places.size() > static_cast<size_t>(sight.Length)) places.resize(static_cast<size_t>(sight.Length));
}

void StreetSights::arrange() {
  // `onLateUpdate` has already emptied the other two maps. If this method returns early, all four
  // stay empty and the old decorations disappear.
  tilesByProject_.clear();
  sideByProject_.clear();
  const auto& blob = systems_->GameboardModel->Blob();
  if (!blob || look_->Sights.empty()) return;
  const std::vector<const ProtoProject*> finished = FinishedProjects(systems_->Session.ProtoDB, *blob);
  if (finished.empty()) return;
  // Found once for all sights, as arranging changes which sides are free but not the streets.
  const std::vector<Piece> allPieces = pieces();
  for (const StreetSight& sight : look_->Sights) {
    const auto ownsSight = [&](const ProtoProject* project) { return project->id == sight.Project; };
    if (sight.Things.empty() || std::ranges::none_of(finished, ownsSight)) continue;
    if (!sight.Homes.empty()) {
      arrangeHomes(sight);
      continue;
    }
    const Place place = placeFor(sight, allPieces);
    if (!sight.BothSides) sideByProject_[sight.Project] = place.side;
    // Counts through the things across tiles and sides. With three things on both sides, the first
    // tile gets 0 and 1, the second 2 and 0.
    size_t turn = 0;
    for (const Piece* piece : place.pieces) {
      Sides& sides = sidesByTile_[piece->tile.index];
      sides[place.side] = sight.Things[turn++ % sight.Things.size()];
      if (sight.BothSides) sides[1 - place.side] = sight.Things[turn++ % sight.Things.size()];
      tilesByProject_[sight.Project].push_back(piece->tile);
    }
  }
}

}  // namespace game
