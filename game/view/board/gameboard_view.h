// Base class for a layer of the board. It collects changed tiles and draws them once at the end of the frame; each
// layer decides how a tile looks.
#pragma once

#include <map>
#include <set>
#include <unordered_map>

#include "engine/scene/component.h"
#include "game/view/board/tile_models.h"
#include "game/view/colors/material_mapper.h"

namespace game {

class GameboardView : public engine::Component {
 public:
  static constexpr int kLateOrder = engine::UpdateOrder::Layers;
  struct Data {
    engine::Ref<engine::SceneObject> object;  // null: this layer shows nothing here
    TilePtr data;                             // as last drawn
    bool isMarked = false;                    // the current tool affects it
  };

  void Initialize(const BoardModels& models, engine::Ref<BoardLook> look);
  // Adds projects' decorations to the streets.
  void ShowSights(StreetSights& sights);
  // Call during a loading screen, with the number of frames left to draw everything.
  void HandleLoadingSlice(int32_t approximateNumberOfFrames);
  const Data* Find(TileCoordinates tile) const;
  template <class F>
  void ForEach(F&& visit) const {
    for (const auto& [tileIndex, tileView] : tileViews_) visit(TileCoordinates(tileIndex), tileView);
  }
  size_t WaitingCount() const { return changedTiles_.size(); }
  // Overlay for tiles that the current tool affects, Board for all others.
  int GetLayer(TileCoordinates tile, const TileData& data) const;
  // Changes the materials of the object on a tile, and of its replacements, until they are restored.
  void SwapMaterials(TileCoordinates tile, MaterialMapType type);
  void RestoreMaterials(TileCoordinates tile);
  void RestoreAllMaterials();

  // Lowers a building of this layer onto its plot. Its lawn moves with it, so another one covers the plot meanwhile.
  void AnimateLowering(TileCoordinates tile, engine::SceneObject& object, const glm::vec3& from, float delay = 0);

  void onLateUpdate() override;

 protected:
  virtual void onInitialized() {}
  virtual TilePtr tileAtPlace(TileCoordinates tile) const { return models_->Board.Get(tile); }
  // Shows the tile in this layer, or removes it from there: `tileView` has what the layer shows so far.
  virtual void Set(TileCoordinates tile, const TilePtr& data, Data& tileView, bool initialChange) = 0;
  virtual void RealizeChanges(bool /*anyChangesLeft*/) {}
  void redraw(TileCoordinates tile) { changedTiles_.insert(tile.index); }
  static void clear(Data& tileView);
  void reswapMaterials(TileCoordinates tile);  // gives a new object its tile's swapped materials
  std::optional<MaterialMapType> swappedMaterialsAt(TileCoordinates tile) const;

  const BoardModels& models() const { return *models_; }
  const BoardLook& look() const { return *look_; }
  const TileModels& tileModels() const { return *tileModels_; }
  Data* tileViewAt(TileCoordinates tile);
  // True if the plan draws this tile, as it changes the building here, or how a road joins the next.
  bool isDrawnByPlan(TileCoordinates tile) const;

 private:
  void processChange(TileCoordinates tile, bool initialChange);
  void refreshLayer(TileCoordinates tile, Data& tileView) const;
  void refreshLayers();
  bool isAffectedByTool(TileCoordinates tile, const TileData& data) const;

  std::optional<BoardModels> models_;
  engine::Ref<BoardLook> look_;
  std::optional<TileModels> tileModels_;
  std::unordered_map<int32_t, Data> tileViews_;
  std::map<int32_t, MaterialMapType> swappedMaterials_;
  std::set<int32_t> changedTiles_;
  bool redrawsAll_ = false, isInitialDrawing_ = false;
  size_t tilesPerFrame_ = 0;  // 0: all
  base::Subscriptions subscriptions_;
};

}  // namespace game
