// The city while the player holds a building: matching buildings glow and lean towards it, those that would merge get a
// frame, and a building that would swap places is previewed at its new place.
#pragma once

#include <map>

#include "game/shell/bindable.h"
#include "game/view/board/gameboard_view_city.h"

namespace game {

class GameboardViewMerge final : public engine::Component {
 public:
  void Initialize(const CitySystems& systems, GameboardViewCity& buildings);

  void SwapMaterials(TileCoordinates tile, MaterialMapType type) { buildings_->SwapMaterials(tile, type); }
  void RestoreMaterials(TileCoordinates tile) { buildings_->RestoreMaterials(tile); }

  void SpawnMergeHighlight(TileCoordinates tile);
  void ClearMergeHighlight(TileCoordinates tile);
  void ClearMergeHighlights();
  const std::map<int32_t, engine::Ref<engine::SceneObject>>& MergeHighlights() const { return highlights_; }

  // From 0 to 1, towards the point set by `GlobalShaderManager::SetBend`.
  void SetBend(TileCoordinates tile, float bend);

  void SpawnMoveGhost(TileCoordinates tile, const TileData& tileData);
  void ClearMoveGhost();

  void Reset();  // removes all of these effects

 private:
  const CitySystems* systems_ = nullptr;
  GameboardViewCity* buildings_ = nullptr;
  std::map<int32_t, engine::Ref<engine::SceneObject>> highlights_;
  std::vector<engine::Ref<engine::SceneObject>> ghosts_;
  std::map<int32_t, float> bends_;
};

}  // namespace game

AUTHORED(GameboardViewMerge);
