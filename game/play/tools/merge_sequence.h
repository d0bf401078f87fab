// Animates a merge: the group comes together under the released building and is replaced by the result. The save
// changes at the start.
#pragma once

#include <functional>
#include <memory>

#include "game/city/tools/held_building.h"

namespace game {

struct CityRoot;

// `model`: the held model. `done` is called once the result has been shown.
void PlayMerge(CityRoot& root, std::unique_ptr<HeldBuilding> held, const engine::Ref<engine::SceneObject>& model,
               std::function<void()> done);

}  // namespace game
