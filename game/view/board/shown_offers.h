// Shows the houses that the city offers: each rotates slowly in white cardboard until the player taps it, and then
// vanishes for its building site.
#pragma once

#include <map>

#include "engine/scene/component.h"
#include "game/city/city_systems.h"
#include "game/city/planning/offered_houses.h"
#include "game/shell/bindable.h"
#include "game/view/board/board_look.h"

namespace game {

class ShownOffers final : public engine::Component {
 public:
  void Initialize(const CitySystems& systems, engine::Ref<BoardLook> look);

  template <class F>
  void ForEach(F&& visit) const {  // without those that the player has accepted
    if (!systems_) return;
    for (const OfferedHouses::House& house : systems_->OfferedHouses->Houses()) {
      const auto offer = offers_.find(house.tile.index);
      if (!house.acceptedAt && offer != offers_.end() && offer->second.plot) visit(house.tile, *offer->second.plot);
    }
  }

  void onUpdate() override;

 private:
  struct Offer {
    engine::Ref<engine::SceneObject> plot, turning;
  };
  void add(const OfferedHouses::House& house);
  void animate(const OfferedHouses::House& house, Offer& offer);

  const CitySystems* systems_ = nullptr;
  engine::Ref<BoardLook> look_;
  std::map<int32_t, Offer> offers_;  // by tile
};

}  // namespace game

AUTHORED(ShownOffers);
