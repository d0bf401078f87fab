// The player's city: roads, buildings, and sites where buildings go up.
#pragma once

#include <map>

#include "game/view/gameboard_view.h"
#include "game/view/material_mapper.h"

namespace game {

class GameboardViewCity final : public GameboardView {
 public:
  engine::SceneObject* GetBuilding(TileCoordinates tile) const;
  // Shows an empty plot in place of a building that is lifted; the city itself stays.
  void ForceSpawnEmpty(TileCoordinates tile);
  // A tap on a site whose time is over unwraps the building. False when there is none.
  bool HandlePop(TileCoordinates tile);
  // Something has been put there: whoever sent it may move it.
  base::Event<TileCoordinates, engine::SceneObject&> Spawned;
  // Another look for a building, kept while its tile changes, until all are as before.
  void SwapMaterials(TileCoordinates tile, MaterialMapType type);
  void RestoreMaterials(TileCoordinates tile);
  void RestoreAllMaterials();

 private:
  void onFollow() override;
  void makeWay(TileCoordinates tile) const;
  void Set(TileCoordinates tile, const TilePtr& data, Data& shown, bool initialChange) override;
  void RealizeChanges(bool anyChangesLeft) override;
  bool changeInPlace(TileCoordinates tile, const TilePtr& data, Data& shown);
  engine::SceneObject* open(TileCoordinates tile, const TileData& data, GameboardRandom random);  // it is finished
  engine::SceneObject* spawnConstruction(TileCoordinates tile, const TileData& data, GameboardRandom random);
  void popFinished();
  void doPop(TileCoordinates tile);
  double secondsLeft(const TileData& data) const;

  std::map<int32_t, MaterialMapType> looks_;
  base::Subscription planned_;
  std::set<int32_t> sites_;            // whose buildings come out by themselves
  bool startedConstruction_ = false, startedMerge_ = false;
};

}  // namespace game
