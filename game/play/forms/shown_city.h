// What older code lets the city on show do for it, whoever draws it. While none is on show nothing happens.
#pragma once

#include "game/ui/pickups/flyoff.h"
#include "game/view/shown_board.h"

namespace game::forms {

// Of the board.
struct ShownCity {
  static engine::SceneObject* GetBuilding(TileCoordinates tile);
  static engine::SceneObject* GetEmptyBuilding(TileCoordinates tile);  // free or locked land
  // Its building steps aside, and lawn lies there: whoever asked for it takes it away again.
  static engine::SceneObject* ForceSpawnEmpty(TileCoordinates tile);
  static void LoadingSlice(int32_t frames);  // what has changed is drawn within about so many

  static void SwapMaterials(int32_t tile, MaterialMapType type);
  static void RestoreAllMaterials();
  static void SetRoadGlow(int32_t road, int32_t level);
  static void SpawnRoadGlowTerminator(int32_t road, TileCoordinates towards, bool source, int32_t level);
  static void RestoreAllRoads();

  static void Sparkle(TileCoordinates tile);
  static void SpawnMovingTruckBurstVFX(const glm::vec3& place);
  static void HeartBlipPlus(TileCoordinates tile);
  static void HeartBlipMinus(TileCoordinates tile);

  static void OnDismissPick(TileCoordinates tile);  // the bubble over its building
  static void SpawnComplaintHappiness(int32_t tile);
  static void SpawnComplaintCrowded(int32_t tile);
  static void SpawnComplaintIsolated(int32_t tile);
  static void TryCloseComplaint(int32_t tile);
  static void SpawnGhostCupcake(int32_t tile, const ProtoBuilding& building, int32_t rotation,
                                const base::OptText& paletteId, bool immortal);
  // One is offered now, or no longer. Nothing is heard while no city is on show.
  static base::Subscription GhostCupcakesChanged(std::function<void()> heard);

  // ---- words that rise from something ----
  static FlyoffTextSimple& SpawnCityFlyoff(engine::SceneObject& over, std::string locKey, int32_t amount);
  static void SpawnCityVisitorFlyoff(engine::SceneObject& over, std::string locKey, int64_t visitor);
  static FlyOffProgressBar& SpawnCityProgressBarFlyoff(engine::SceneObject& over, std::string locKey, int32_t current,
                                                       int32_t max, int32_t delta, int32_t buildingLevel,
                                                       std::string spriteName);
  static void SpawnCityDiscoveryFlyoff(TileCoordinates tile, const TileData& building);
  static void SpawnCityRelocateFlyoff(TileCoordinates tile);
};

// Of the plan that lies over it. Any tile of a building will do.
struct ShownPlan {
  static engine::SceneObject* GetMergeBuilding(int32_t tile);
  static void SwapPlanningMaterials(int32_t tile, MaterialMapType type);
  static void RestorePlanningMaterials(int32_t tile);
  static void RestorePlanningAllMaterials() { ShownCity::RestoreAllMaterials(); }
  static void TrySwapMaterials(int32_t tile);  // if it can merge with the building that was picked up
  static base::Subscription OnMergedBuildingSpawned(std::function<void()> heard);  // once in a frame
  // What is held may join those in a frame; they lean towards it, from 0 to 1.
  static void SpawnMergeHighlight(TileCoordinates tile);
  static void ClearMergeHighlight(TileCoordinates tile);
  static void ClearMergeHighlights();
  static void SetBend(int32_t tile, float bend);
  // A building where it would go, turned as the one that stands there now.
  static void SpawnMoveGhost(TileCoordinates tile, const TileData* building);
  static void ClearMoveGhost();
};

}  // namespace game::forms
