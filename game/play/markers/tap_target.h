// Runs a function when a bubble is tapped, for owners without a class of their own.
#pragma once

#include <functional>

#include "engine/scene/component.h"
#include "engine/ui/pointer/pointer_handlers.h"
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
