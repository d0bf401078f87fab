// Keeps tiles of a layer as they are shown, even if the board changes. Ends when another city is loaded.
//
//   base::Hold asBefore = FrozenTiles::Freeze(shown.buildings.object(), group);
#pragma once

#include <algorithm>

#include "base/data/hold.h"
#include "engine/scene/object.h"
#include "game/shell/bindable.h"

namespace game {

class FrozenTiles final : public engine::Component {
 public:
  static base::Hold Freeze(engine::SceneObject& layer, std::vector<int32_t> tiles) {
    FrozenTiles& frozenTiles = layer.getOrAdd<FrozenTiles>();
    frozenTiles.tiles_ = std::move(tiles);
    return base::Hold([frozenTiles = engine::Ref<FrozenTiles>(&frozenTiles)] {
      if (frozenTiles) frozenTiles->Clear();
    });
  }
  bool Contains(int32_t tileIndex) const { return std::ranges::find(tiles_, tileIndex) != tiles_.end(); }
  void Clear() { tiles_.clear(); }

 private:
  std::vector<int32_t> tiles_;
};

}  // namespace game

AUTHORED(FrozenTiles);
