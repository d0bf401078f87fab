// Previews land that the player inspects before unlocking it: a thin sheet with a visible edge covers its paper,
// lightly tinted in the lawn's green.
#pragma once

#include "engine/scene/object.h"
#include "game/city/land/land_subdivision_system.h"
#include "game/shell/bindable.h"
#include "game/view/board/board_look.h"

namespace game {

class InspectedLand final : public engine::Component {
 public:
  void Initialize(LandSubdivisionSystem& land, const engine::Ref<BoardLook>& look);

 private:
  void coverWithSheet(const std::vector<TileCoordinates>& tiles);
  void removeSheet();

  engine::Ref<BoardLook> look_;
  engine::Ref<engine::SceneObject> sheet_;
};

// Hides the signs on locked land during big announcements.
void ShowLandSigns(bool areShown);

}  // namespace game

AUTHORED(InspectedLand);
