// The land on which nothing stands: lawn where the player may build, paper with its signs where he may not yet.
#pragma once

#include "game/view/gameboard_view.h"

namespace game {

class GameboardViewEmpty final : public GameboardView {
 private:
  void onFollow() override;
  void Set(TileCoordinates tile, const TilePtr& data, Data& shown, bool initialChange) override;
  engine::SceneObject* spawnLocked(TileCoordinates tile, GameboardRandom& random);
  void writePrice(engine::SceneObject& sign, int32_t price) const;
  void onPlanned(TileCoordinates tile, int32_t neighborhood);
  base::Subscriptions land_;
};

}  // namespace game
