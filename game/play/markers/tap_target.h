// What a tap on a bubble does, for owners that have no class of their own for it.
#pragma once

#include <functional>

#include "engine/scene/component.h"
#include "engine/ui/pointer/roles.h"
#include "game/shell/bindable.h"

namespace game {

class TapTarget final : public engine::Component, public engine::IClickHandler {
 public:
  std::function<void()> Tapped;
  void OnPointerClicked(engine::PointerEvent&) override {
    if (Tapped) Tapped();
  }
};

}  // namespace game

AUTHORED(TapTarget);
