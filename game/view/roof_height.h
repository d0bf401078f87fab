// The height of a building near the centre of its plot; a chimney at the edge may be much higher.
#pragma once

#include "engine/scene/object.h"

namespace game {

float HeightOfRoof(const engine::SceneObject& building);  // in the building's local space

}  // namespace game
