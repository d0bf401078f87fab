// What the player plans, over the city as it is: streets, buildings of card, and bare land where something shall go.
#pragma once

#include "game/view/gameboard_view.h"

namespace game {

class GameboardViewBuild final : public GameboardView {
 private:
  void onAttached() override;
  TilePtr tileAtPlace(TileCoordinates tile) const override { return models().plan.GetInternal(tile.index); }
  void Set(TileCoordinates tile, const TilePtr& data, Data& shown, bool initialChange) override;
  void showAsPlan(engine::SceneObject& building) const;
  base::Subscriptions planned_;
};

}  // namespace game
