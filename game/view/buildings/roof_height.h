// The top of a building.
#pragma once

#include "engine/scene/object.h"

namespace game {

// The point over the roof where bubbles and words appear. Null for streets and free land, and if `object` is null.
engine::SceneObject* RoofAnchor(const engine::SceneObject* object);
bool IsBuilding(const engine::SceneObject& object);  // also for a park; false for streets and free land

// The height near the centre of the plot, in the building's local space; a chimney at the edge may be much higher.
float HeightOfRoof(const engine::SceneObject& object);

}  // namespace game
