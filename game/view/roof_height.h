// How high a building stands over the middle of its plot: a chimney at its edge may be much higher.
#pragma once

#include "engine/scene/object.h"

namespace game {

float HeightOfRoof(const engine::SceneObject& building);  // in the building's own space

}  // namespace game
