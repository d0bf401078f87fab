// What all layers of the board share: the models that they follow, and the pieces that they build with.
#pragma once

#include "base/data/field_table.h"
#include "engine/draw/material_asset.h"
#include "engine/motion/curve.h"
#include "game/city/land/land_subdivision_system.h"
#include "game/city/planning/build_mode_model.h"
#include "game/view/building_asset.h"
#include "game/view/color_profile.h"

namespace game {

struct BoardModels {
  const IProtoDatabase& db;
  GameboardModel& board;
  BuildModeModel& plan;
  LandSubdivisionSystem& land;
  ClientTransactionProcessor* processor = nullptr;  // finishes buildings; without one their sites stay
};

// What a project brings to a street once it is finished; or to all homes, then one of its things to each kind.
struct StreetSight {
  std::string Project;
  std::vector<engine::Ref<engine::SceneObject>> Things;  // in turns
  std::vector<std::string> Homes;                        // the buildings that get them
  int32_t Length = 1;                                    // tiles of one street
  bool BothSides = false;                                // of it, or only one
  float Away = 9;                                        // tiles, at most about so far from the middle of the town
};

// Written as data: board/look.
class BoardLook final : public engine::Asset {
 public:
  engine::Ref<engine::SceneObject> RoadE, RoadC, RoadI, RoadL, RoadT, RoadX;
  std::string EmptyLand, EmptyLocked;  // building assets; open land takes turns like a chess board
  engine::Ref<engine::SceneObject> EmptyLockedSign, EmptyLockedPremiumSign;
  std::vector<engine::Ref<engine::SceneObject>> Roadside;  // lamps and trees on the pavement, in turns
  std::vector<StreetSight> Sights;                         // the first has the first choice of a place
  std::vector<engine::Ref<engine::SceneObject>> Digits;    // for the price on a sign
  engine::Ref<engine::SceneObject> MergeEffect, FinishEffect, DemolishEffect;
  engine::Ref<engine::SceneObject> GlowArm, GlowKnot, GlowEnd, GlowSource;  // of the light on the streets
  engine::Ref<engine::SceneObject> DraftRoad, Rim;  // on locked land: a street in pencil, the cut edge of the city
  std::vector<std::string> DraftHouses;             // building assets that stand there in card
  engine::Ref<engine::SceneObject> Offer;           // the plot under a house that is offered
  engine::Ref<engine::MaterialAsset> PlanMaterial;  // of buildings that are only planned
  // Shared by all walls that are drawn with its shader; each keeps its own pattern. None: walls stay as they are.
  engine::Ref<engine::MaterialAsset> TilingMaterial;
  std::vector<engine::Ref<engine::SceneObject>> Wild, WildLocked;  // trees where nobody lives near
  std::vector<engine::Ref<engine::SceneObject>> Meadow,
      Spots;                                            // on free land: low plants, and where people spend an evening
  engine::Ref<ColorProfile> GroundCheckerColorProfile;  // of free land; none: as its models are
  engine::Ref<SingleColorPalette> SubdivisionColor;     // its first is that of the borders of land

  // ---- how new land turns over, tile by tile ----
  float TileUnlockTileFlipInitialDelay = 1, TileUnlockTileFlipDuration = 1, TileUnlockTileSwapDelay = 0.5f,
        TileUnlockDelayBetweenTiles = 0.3f;                            // seconds
  engine::Curve TileUnlockYOffsetCurve, TileUnlockXRotationCurve;      // by the share of its time; degrees
  engine::Ref<engine::SceneObject> HolePlugPrefab, TileUnlockLandVfx;  // under it meanwhile; where it lands
};

struct RoadPiece {
  engine::Ref<engine::SceneObject> BoardLook::*piece;
  float turn;
};
// For the road mask of a tile.
const RoadPiece& roadPiece(int32_t mask);

// ---- places: a tile's corner lies at whole numbers of the board, buildings stand on the middle of their footprint
// ----
TileCoordinates tileAt(const engine::Transform& board, const glm::vec3& world);
glm::vec3 middleOf(const engine::Transform& board, TileCoordinates tile);  // in the world
glm::vec3 footprintCentre(TileCoordinates tile, const ProtoBuilding& building, int32_t rotation);
float yawOf(int32_t rotation);

}  // namespace game

CITY_FIELDS_OF(game, StreetSight);
CITY_FIELDS_OF(game, BoardLook);
