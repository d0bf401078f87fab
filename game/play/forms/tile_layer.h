// A layer of the board that external callers fill themselves, tile by tile, with the same pieces as the board's own
// layers.
#pragma once

#include "game/play/forms/board_forms.h"
#include "game/view/board/gameboard_view.h"

namespace game::forms {

class TileLayer final : public GameboardView {
 public:
  static TileLayer& Make(engine::SceneObject& parent);  // for the city on show
  using GameboardView::tileModels;

 private:
  void Set(TileCoordinates, const TilePtr&, Data&, bool) override {}  // never filled automatically
};

}  // namespace game::forms
