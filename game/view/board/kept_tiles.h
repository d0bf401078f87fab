// Keeps tiles of a layer as they are shown, even if the board changes. Ends when another city is loaded.
//
//   base::Hold asBefore = KeptTiles::Keep(shown.buildings.object(), group);
#pragma once

#include <algorithm>

#include "base/data/hold.h"
#include "engine/scene/object.h"
#include "game/shell/bindable.h"

namespace game {

class KeptTiles final : public engine::Component {
 public:
  static base::Hold Keep(engine::SceneObject& layer, std::vector<int32_t> tiles) {
    KeptTiles& keptTiles = layer.getOrAdd<KeptTiles>();
    keptTiles.tiles_ = std::move(tiles);
    return base::Hold([keptTiles = engine::Ref<KeptTiles>(&keptTiles)] {
      if (keptTiles) keptTiles->Clear();
    });
  }
  bool Contains(int32_t tileIndex) const { return std::ranges::find(tiles_, tileIndex) != tiles_.end(); }
  void Clear() { tiles_.clear(); }

 private:
  std::vector<int32_t> tiles_;
};

}  // namespace game

AUTHORED(KeptTiles);
