// Shows the houses that the city offers: each rotates slowly in white cardboard until the player taps it, and then
// vanishes for its building site.
#pragma once

#include <map>

#include "engine/scene/component.h"
#include "game/shell/bindable.h"
#include "game/view/board_look.h"

namespace game {

class GhostHouses final : public engine::Component {
 public:
  void Initialize(const BoardModels& models, engine::Ref<BoardLook> look);

  template <class F>
  void ForEach(F&& visit) const {  // without those that the player has accepted
    if (!models_) return;
    for (const OfferedHouses::House& house : models_->Offers.Houses()) {
      const auto ghost = ghosts_.find(house.tile.index);
      if (!house.acceptedAt && ghost != ghosts_.end() && ghost->second.plot) visit(house.tile, *ghost->second.plot);
    }
  }

  void onUpdate() override;

 private:
  struct Ghost {
    engine::Ref<engine::SceneObject> plot, turning;
  };
  void add(const OfferedHouses::House& house);
  void animate(const OfferedHouses::House& house, Ghost& ghost);

  std::optional<BoardModels> models_;
  engine::Ref<BoardLook> look_;
  std::map<int32_t, Ghost> ghosts_;  // by tile
};

}  // namespace game

AUTHORED(GhostHouses);
