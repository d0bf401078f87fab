// A layer of the board. It notes which tiles have changed and draws them once at the end of the frame; what a tile
// looks like is up to the layer.
#pragma once

#include <map>
#include <set>
#include <unordered_map>

#include "engine/scene/component.h"
#include "game/view/board_look.h"
#include "game/view/material_mapper.h"

namespace game {

class StreetSights;

class GameboardView : public engine::Component {
 public:
  static constexpr int kLateOrder = engine::UpdateOrder::Layers;
  static constexpr const char* kSight = "Sight";  // what a project has brought, below the street
  struct Data {
    engine::Ref<engine::SceneObject> go;  // none: nothing of this layer stands there
    TilePtr data;                         // as it was drawn
    bool marked = false;                  // the tool in hand acts on it
  };

  void attach(const BoardModels& models, engine::Ref<BoardLook> look);
  // Its streets show what projects have brought there.
  void FurnishWith(StreetSights& sights);
  // So many frames are left behind a loading screen: each draws its share.
  void HandleLoadingSlice(int32_t approximateNumberOfFrames);
  const Data* find(TileCoordinates tile) const;
  template <class F>
  void each(F&& visit) const {
    for (const auto& [tile, shown] : tiles_) visit(TileCoordinates(tile), shown);
  }
  size_t waiting() const { return changes_.size(); }
  // Overlay for what the tool in hand acts on, Board for all else.
  int GetLayer(TileCoordinates tile, const TileData& data) const;
  // Another look for what stands on a tile, kept while that changes, until all are as before.
  void SwapMaterials(TileCoordinates tile, MaterialMapType type);
  void RestoreMaterials(TileCoordinates tile);
  void RestoreAllMaterials();

  // A building of this layer comes down onto its plot. Its lawn comes with it, so another one lies there meanwhile.
  void PutDown(TileCoordinates tile, engine::SceneObject& building, const glm::vec3& from, float delay = 0);

  void onLateUpdate() override;

 protected:
  virtual void onAttached() {}
  virtual TilePtr tileAtPlace(TileCoordinates tile) const { return models_->board.Get(tile); }
  virtual void Set(TileCoordinates tile, const TilePtr& data, Data& shown, bool initialChange) = 0;
  virtual void RealizeChanges(bool /*anyChangesLeft*/) {}
  void redraw(TileCoordinates tile) { changes_.insert(tile.index); }
  static void clear(Data& shown);
  void reswapMaterials(TileCoordinates tile);  // a newcomer takes over the look that his tile has for now
  std::optional<MaterialMapType> lookOf(TileCoordinates tile) const;
  engine::SceneObject* place(const engine::Ref<engine::SceneObject>& original, const glm::vec3& at, float yaw);
  engine::SceneObject* spawnOpenLand(TileCoordinates tile, GameboardRandom& random, bool bare = false);
  // 3: nothing stands within two tiles, 2: nothing beside it, 1: somebody lives next door.
  int32_t wilderness(TileCoordinates tile) const;
  void addWild(engine::SceneObject& land, TileCoordinates tile,
               const std::vector<engine::Ref<engine::SceneObject>>& kinds, GameboardRandom& random);
  bool addSpot(engine::SceneObject& land, GameboardRandom& random) const;
  static void plant(engine::SceneObject& land, const std::vector<engine::Ref<engine::SceneObject>>& kinds, float height,
                    GameboardRandom& random);

  const BoardModels& models() const { return *models_; }
  const BoardLook& look() const { return *look_; }
  Data* shownAt(TileCoordinates tile);
  engine::SceneObject* spawnRoad(const ITileGetter& tiles, TileCoordinates tile);
  void furnish(engine::SceneObject& road, TileCoordinates tile) const;
  void dress(engine::SceneObject& building, const TileData& data) const;
  static engine::SceneObject* stand(const engine::Ref<engine::SceneObject>& thing, engine::SceneObject& road, bool far);
  engine::SceneObject* spawnBuilding(TileCoordinates tile, const TileData& data, GameboardRandom random);
  // The plan draws this tile: it changes what stands here, or how a road joins the next one.
  bool drawnByPlan(TileCoordinates tile) const;

 private:
  void processChange(TileCoordinates tile, bool initialChange);
  void refreshLayer(TileCoordinates tile, Data& shown) const;
  void refreshLayers();
  bool actsOn(TileCoordinates tile, const TileData& data) const;

  std::optional<BoardModels> models_;
  engine::Ref<BoardLook> look_;
  engine::Ref<StreetSights> sights_;
  std::unordered_map<int32_t, Data> tiles_;
  std::map<int32_t, MaterialMapType> looks_;
  std::set<int32_t> changes_;
  bool initialize_ = false, wasInitialize_ = false;
  size_t toSlice_ = 0;  // 0: all
  base::Subscriptions subscriptions_;
};

}  // namespace game
