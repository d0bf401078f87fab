#pragma once

#include "engine/scene/component.h"
#include "game/shell/bindable.h"

namespace game {

// Marks an object that is only dragged: a click on it belongs to the button behind.
class LetsClicksPass : public engine::Component {};

}  // namespace game

AUTHORED(LetsClicksPass);
