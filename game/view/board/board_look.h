// The pieces that all layers of the board are built of.
#pragma once

#include "base/data/field_table.h"
#include "engine/draw/material_asset.h"
#include "engine/motion/curve.h"
#include "game/data/records/building.h"
#include "game/view/buildings/building_asset.h"
#include "game/view/colors/color_profile.h"

namespace game {

// Decorations that a finished project adds to a street, or to all homes, with one of its `Things` for each kind of
// home.
struct StreetSight {
  std::string Project;
  std::vector<engine::Ref<engine::SceneObject>> Things;  // used in turn
  std::vector<std::string> Homes;                        // ids of buildings that get them
  int32_t Length = 1;                                    // street length in tiles
  bool BothSides = false;                                // on both pavements, or only one
  float Away = 9;  // approximate maximum distance from the city's centre, in tiles
};

// Authored as an asset: board/look.
class BoardLook final : public engine::Asset {
 public:
  engine::Ref<engine::SceneObject> RoadE, RoadC, RoadI, RoadL, RoadT, RoadX;
  std::string EmptyLand, EmptyLocked;  // building assets; open land alternates like a chess board
  engine::Ref<engine::SceneObject> EmptyLockedSign, EmptyLockedPremiumSign;
  std::vector<engine::Ref<engine::SceneObject>> Roadside;  // lamps and trees on the pavement, in turns
  std::vector<StreetSight> Sights;                         // earlier entries choose their places first
  std::vector<engine::Ref<engine::SceneObject>> Digits;    // for prices on signs
  engine::Ref<engine::SceneObject> MergeEffect, FinishEffect, DemolishEffect;
  engine::Ref<engine::SceneObject> GlowArm, GlowKnot, GlowEnd, GlowSource;  // light effect along the streets
  engine::Ref<engine::SceneObject> DraftRoad, Rim;  // on locked land: a pencilled street, and the city's cut edge
  std::vector<std::string> DraftHouses;             // building assets shown on locked land as cardboard models
  engine::Ref<engine::SceneObject> Offer;           // the plot under a house that is offered
  engine::Ref<engine::MaterialAsset> PlanMaterial;  // for planned buildings
  // Shared by all walls with the same shader; each keeps its own pattern. Null: walls keep their materials.
  engine::Ref<engine::MaterialAsset> TilingMaterial;
  std::vector<engine::Ref<engine::SceneObject>> Wild, WildLocked;  // trees away from buildings
  std::vector<engine::Ref<engine::SceneObject>> Meadow;            // low plants on free land
  std::vector<engine::Ref<engine::SceneObject>> Spots;             // places there where people meet
  engine::Ref<ColorProfile> GroundCheckerColorProfile;             // for free land; null: keep the models' colours
  engine::Ref<SingleColorPalette> SubdivisionColor;                // first colour: borders of land areas

  // ---- flipping tiles of unlocked land ----
  float TileUnlockTileFlipInitialDelay = 1, TileUnlockTileFlipDuration = 1, TileUnlockTileSwapDelay = 0.5f,
        TileUnlockDelayBetweenTiles = 0.3f;  // seconds
  // By fraction of the duration; the rotation is in degrees.
  engine::Curve TileUnlockYOffsetCurve, TileUnlockXRotationCurve;
  engine::Ref<engine::SceneObject> HolePlugPrefab, TileUnlockLandVfx;  // shown under the flipping tile; where it lands
};

struct RoadPiece {
  engine::Ref<engine::SceneObject> BoardLook::*piece;
  float turn;
};
// The road model for a tile's road mask.
const RoadPiece& RoadPieceAt(int32_t mask);

// ---- positions: tile corners have integer board coordinates; buildings are placed at their footprint's centre ----
TileCoordinates TileAt(const engine::Transform& board, const glm::vec3& world);
glm::vec3 TileCentre(TileCoordinates tile);                                  // on the board
glm::vec3 TileCentre(const engine::Transform& board, TileCoordinates tile);  // in world coordinates
glm::vec3 FootprintCentre(TileCoordinates tile, const ProtoBuilding& building, int32_t rotation);
float YawOf(int32_t rotation);

}  // namespace game

CITY_FIELDS_OF(game, StreetSight);
CITY_FIELDS_OF(game, BoardLook);
