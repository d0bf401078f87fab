// Land that is looked at before it is opened: a thin sheet lies over its paper, in a breath of the green that it will
// have, and one sees the sheet's edge.
#pragma once

#include "engine/scene/object.h"
#include "game/shell/bindable.h"
#include "game/view/board_look.h"

namespace game {

class OfferedLand final : public engine::Component {
 public:
  void attach(LandSubdivisionSystem& land, const engine::Ref<BoardLook>& look);

 private:
  void lay(const std::vector<TileCoordinates>& tiles);
  void take();

  engine::Ref<BoardLook> look_;
  engine::Ref<engine::SceneObject> sheet_;
};

// The signs that stand on closed land make way for the words of a great moment.
void ShowLandSigns(bool on);

}  // namespace game

AUTHORED(OfferedLand);
