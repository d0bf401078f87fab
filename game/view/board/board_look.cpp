/*
 * Supplies the geometry shared by the board's layers: which road model a tile gets and how it is
 * turned, and where tiles and buildings lie. Positions are computed in board coordinates, where a
 * tile is one unit wide and its y runs along the board's z axis; the board's transform converts
 * them from or to world coordinates. The tables at the end pair the fields of the authored records
 * with their names.
 */
#include "game/view/board/board_look.h"

#include <cmath>

#include "game/city/board/footprint.h"

namespace game {

// The four low bits select the model: none gives RoadE, one RoadC, two opposite bits (5 or 10)
// RoadI, two neighbouring bits RoadL, three RoadT and all four RoadX. Moving a pattern up by one
// bit turns it by -90 degrees, so mask 3 is RoadL at -90 and mask 6 is RoadL at 180. The order of
// the entries must therefore follow the mask.
const RoadPiece& RoadPieceAt(int32_t mask) {
  using L = BoardLook;
  static const RoadPiece pieces[16] = {{&L::RoadE, 0},  {&L::RoadC, -90}, {&L::RoadC, 180}, {&L::RoadL, -90},
                                       {&L::RoadC, 90}, {&L::RoadI, 90},  {&L::RoadL, 180}, {&L::RoadT, 180},
                                       {&L::RoadC, 0},  {&L::RoadL, 0},   {&L::RoadI, 0},   {&L::RoadT, -90},
                                       {&L::RoadL, 90}, {&L::RoadT, 0},   {&L::RoadT, 90},  {&L::RoadX, 0}};
  // Higher bits are dropped, which keeps the index within the table: 22 gives the same piece as 6.
  return pieces[mask & 15];
}

TileCoordinates TileAt(const engine::Transform& board, const glm::vec3& world) {
  // Converting first lets the board be moved or turned; the height above it is then ignored.
  const glm::vec3 position = board.toLocal(world);
  return TileCoordinates::At(position.x, position.z);
}

glm::vec3 TileCentre(TileCoordinates tile) {
  // Tile (2, 3) has its centre at (2.5, 0, 3.5).
  return {static_cast<float>(tile.x) + 0.5f, 0, static_cast<float>(tile.y) + 0.5f};
}

glm::vec3 TileCentre(const engine::Transform& board, TileCoordinates tile) { return board.toWorld(TileCentre(tile)); }

glm::vec3 FootprintCentre(TileCoordinates tile, const ProtoBuilding& building, int32_t rotation) {
  // The footprint is built with the rotation, so the centre fits the building as turned; offsets
  // of 1 and 0.5 from tile (4, 7) give (5, 0, 7.5).
  const Footprint ground(building, rotation);
  return {static_cast<float>(tile.x) + ground.CentreX(), 0, static_cast<float>(tile.y) + ground.CentreZ()};
}

float YawOf(int32_t rotation) {
  static constexpr float yaws[] = {-90, 0, 90, 180};
  // Rotation 0 is -90 degrees, not 0; the mask wraps other values, so 4 equals 0 and -1 equals 3.
  return yaws[rotation & 3];
}

}  // namespace game

CITY_TABLE_OF(game, StreetSight, field<&T::Project>("Project"), field<&T::Things>("Things"),
              field<&T::Length>("Length"), field<&T::BothSides>("BothSides"), field<&T::Homes>("Homes"),
              field<&T::Away>("Away"));
// The strings are independent of the member pointers, so renaming a member leaves its name in the
// table unchanged.
CITY_TABLE_OF(game, BoardLook, field<&T::RoadE>("RoadE"), field<&T::RoadC>("RoadC"), field<&T::RoadI>("RoadI"),
              field<&T::RoadL>("RoadL"), field<&T::RoadT>("RoadT"), field<&T::RoadX>("RoadX"),
              field<&T::EmptyLand>("EmptyLand"), field<&T::EmptyLocked>("EmptyLocked"),
              field<&T::EmptyLockedSign>("EmptyLockedSign"),
              field<&T::EmptyLockedPremiumSign>("EmptyLockedPremiumSign"), field<&T::Roadside>("Roadside"),
              field<&T::Sights>("Sights"), field<&T::Digits>("Digits"), field<&T::MergeEffect>("MergeEffect"),
              field<&T::FinishEffect>("FinishEffect"), field<&T::DemolishEffect>("DemolishEffect"),
              field<&T::GlowArm>("GlowArm"), field<&T::GlowKnot>("GlowKnot"), field<&T::GlowEnd>("GlowEnd"),
              field<&T::GlowSource>("GlowSource"), field<&T::Offer>("Offer"), field<&T::DraftRoad>("DraftRoad"),
              field<&T::Rim>("Rim"), field<&T::DraftHouses>("DraftHouses"), field<&T::PlanMaterial>("PlanMaterial"),
              field<&T::TilingMaterial>("TilingMaterial"), field<&T::Wild>("Wild"), field<&T::WildLocked>("WildLocked"),
              field<&T::Meadow>("Meadow"), field<&T::Spots>("Spots"),
              field<&T::GroundCheckerColorProfile>("GroundCheckerColorProfile"),
              field<&T::SubdivisionColor>("SubdivisionColor"),
              field<&T::TileUnlockTileFlipInitialDelay>("TileUnlockTileFlipInitialDelay"),
              field<&T::TileUnlockTileFlipDuration>("TileUnlockTileFlipDuration"),
              field<&T::TileUnlockTileSwapDelay>("TileUnlockTileSwapDelay"),
              field<&T::TileUnlockDelayBetweenTiles>("TileUnlockDelayBetweenTiles"),
              field<&T::TileUnlockYOffsetCurve>("TileUnlockYOffsetCurve"),
              field<&T::TileUnlockXRotationCurve>("TileUnlockXRotationCurve"),
              field<&T::HolePlugPrefab>("HolePlugPrefab"), field<&T::TileUnlockLandVfx>("TileUnlockLandVfx"));
