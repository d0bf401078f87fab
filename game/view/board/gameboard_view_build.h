// The player's plan, drawn over the city: streets, cardboard buildings, and open land where something would be removed.
#pragma once

#include "game/view/board/gameboard_view.h"

namespace game {

class GameboardViewBuild final : public GameboardView {
 private:
  void onInitialized() override;
  TilePtr tileAtPlace(TileCoordinates tile) const override { return systems().BuildModeModel->GetInternal(tile.index); }
  void Set(TileCoordinates tile, const TilePtr& data, Data& tileView, bool initialChange) override;
  bool isPlannedHouse(TileCoordinates tile, const Data& tileView) const;
  void showAsPlan(engine::SceneObject& object) const;
  base::Subscriptions planSubscriptions_;
};

}  // namespace game
