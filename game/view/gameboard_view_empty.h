// The land on which nothing stands: lawn where the player may build, paper with its signs where he may not yet.
#pragma once

#include <map>

#include "game/view/gameboard_view.h"

namespace game {

class GameboardViewEmpty final : public GameboardView {
 public:
  // Newly opened land turns over tile by tile; this shows all of it at once, for a screen that needs it.
  void FinishUnlocks();

 private:
  void onFollow() override;
  void Set(TileCoordinates tile, const TilePtr& data, Data& shown, bool initialChange) override;
  engine::SceneObject* spawnLocked(TileCoordinates tile, GameboardRandom& random);
  void writePrice(engine::SceneObject& sign, int32_t price) const;
  void onPlanned(TileCoordinates tile, int32_t neighborhood);
  void RealizeChanges(bool anyChangesLeft) override;
  void unlock(const std::string& subdivisionId);
  bool flip(TileCoordinates tile, double from, double to);

  std::map<int32_t, double> flips_;  // tile to the seconds since it began to turn; below 0: it still waits
  base::Subscriptions land_;
};

}  // namespace game
