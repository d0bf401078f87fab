// For scenes without a board: builds their sites one after the other, in random order. Tapping a site unwraps it.
#pragma once

#include "game/shell/bindable.h"
#include "game/view/board/construction_state.h"

namespace game {

class BuildingManager final : public engine::Component {
 public:
  static BuildingManager* Instance();                    // the first that started
  engine::Ref<ConstructionState> CurrentlyConstructing;  // the site itself knows when it is done

  void onStarted() override;
  void onUpdate() override;

 private:
  void check3DObjectClicked() const;
  std::vector<engine::Ref<ConstructionState>> buildings_;
};

}  // namespace game

AUTHORED(BuildingManager);
