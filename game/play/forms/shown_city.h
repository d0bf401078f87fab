// The promised API for the city on show, whatever draws it. Does nothing while no city is shown.
#pragma once

#include "game/ui/pickups/flyoff.h"
#include "game/view/board/shown_board.h"

namespace game::forms {

// Calls for the board.
struct ShownCity {
  static engine::SceneObject* GetBuilding(TileCoordinates tile);
  static engine::SceneObject* GetEmptyBuilding(TileCoordinates tile);  // free or locked land
  // Hides the tile's building and lays lawn there; the caller must destroy the lawn.
  static engine::SceneObject* ForceSpawnEmpty(TileCoordinates tile);
  static void LoadingSlice(int32_t frames);  // draw pending changes within about this many frames

  static void SwapMaterials(int32_t tile, MaterialMapType type);
  static void RestoreAllMaterials();
  static void SetRoadGlow(int32_t road, int32_t level);
  static void SpawnRoadGlowTerminator(int32_t road, TileCoordinates towards, bool source, int32_t level);
  static void RestoreAllRoads();

  static void Sparkle(TileCoordinates tile);
  static void SpawnMovingTruckBurstVFX(const glm::vec3& place);
  static void HeartBlipPlus(TileCoordinates tile);
  static void HeartBlipMinus(TileCoordinates tile);

  static void OnDismissPick(TileCoordinates tile);  // closes the bubble over its building
  static void SpawnComplaintHappiness(int32_t tile);
  static void SpawnComplaintCrowded(int32_t tile);
  static void SpawnComplaintIsolated(int32_t tile);
  static void TryCloseComplaint(int32_t tile);
  static void SpawnGhostCupcake(int32_t tile, const ProtoBuilding& building, int32_t rotation,
                                const base::OptText& paletteId, bool immortal);
  // `heard` is called when an offer appears or ends. Stays silent while no city is shown.
  static base::Subscription GhostCupcakesChanged(std::function<void()> heard);

  // ---- rising texts ----
  static FlyoffTextSimple& SpawnCityFlyoff(engine::SceneObject& over, std::string locKey, int32_t amount);
  static void SpawnCityVisitorFlyoff(engine::SceneObject& over, std::string locKey, int64_t visitor);
  static FlyOffProgressBar& SpawnCityProgressBarFlyoff(engine::SceneObject& over, std::string locKey, int32_t current,
                                                       int32_t max, int32_t delta, int32_t buildingLevel,
                                                       std::string spriteName);
  static void SpawnCityDiscoveryFlyoff(TileCoordinates tile, const TileData& building);
  static void SpawnCityRelocateFlyoff(TileCoordinates tile);
};

// Calls for the plan over the board. Any tile of a building will do.
struct ShownPlan {
  static engine::SceneObject* GetMergeBuilding(int32_t tile);
  static void SwapPlanningMaterials(int32_t tile, MaterialMapType type);
  static void RestorePlanningMaterials(int32_t tile);
  static void RestorePlanningAllMaterials() { ShownCity::RestoreAllMaterials(); }
  static void TrySwapMaterials(int32_t tile);  // marks it if it can merge with the held building
  static base::Subscription OnMergedBuildingSpawned(std::function<void()> heard);  // at most once per frame
  // Buildings that can merge with the held one are framed, and lean towards it by 0 to 1.
  static void SpawnMergeHighlight(TileCoordinates tile);
  static void ClearMergeHighlight(TileCoordinates tile);
  static void ClearMergeHighlights();
  static void SetBend(int32_t tile, float bend);
  // Previews a building there, rotated like the one on that tile.
  static void SpawnMoveGhost(TileCoordinates tile, const TileData* building);
  static void ClearMoveGhost();
};

}  // namespace game::forms
