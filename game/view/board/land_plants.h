// The trees, flowers and sketched houses on a tile of free land.
#pragma once

#include <vector>

#include "engine/scene/object.h"

namespace game {

std::vector<engine::SceneObject*> PlantsOn(const engine::SceneObject& land);
void GrowPlants(const engine::SceneObject& land, float delaySeconds);
// They shrink away below `parent`, even if their land ends before.
void ClearPlants(const std::vector<engine::SceneObject*>& plants, engine::SceneObject& parent);
// After land was drawn again: new plants grow, those that it has lost are cleared, and all others stay. `before` may be
// null.
void Replant(const engine::SceneObject* before, const engine::SceneObject& land, engine::SceneObject& parent);

}  // namespace game
