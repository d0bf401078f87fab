// The ring that fills while the player holds a finger on a building to pick it up.
#pragma once

#include <glm/vec2.hpp>

#include "engine/scene/component.h"
#include "game/shell/bindable.h"

namespace game {

class HoldRing final : public engine::Component {
 public:
  static HoldRing* Instance();

  void Show(float percent, glm::vec2 screenPoint);
  float Percent() const { return percent_; }
  float Fill() const { return fill_; }        // stays as it is while the ring fades
  float Alpha() const { return alpha_; }      // fades once the ring is full or the finger has left
  glm::vec2 Place() const { return place_; }  // on the interface
  base::Event<> Changed;

  void onCreated() override;
  void onUpdate() override;

 private:
  float percent_ = 0, fill_ = 0, alpha_ = 0;
  glm::vec2 place_{0};
};

}  // namespace game

AUTHORED(HoldRing);
