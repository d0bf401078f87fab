// Shows planned, offered or moved buildings as ghosts: their marked parts get another material. Smoke and other moving
// parts are left out.
//
//   {"name": "Sign", "GhostedHouse": {"preserveMaterial": true}}  // also shown, with its own material
#pragma once

#include <functional>

#include "engine/draw/mesh_renderer.h"
#include "game/shell/bindable.h"

namespace game {

class GhostedHouse final : public engine::Component {
 public:
  bool preserveMaterial = false;
};

// `keepsOthers`: keep unmarked parts, too. Buildings without marks are shown completely.
void MakeGhost(engine::SceneObject& object, bool keepsOthers, const std::function<void(engine::MeshRenderer&)>& paint);

}  // namespace game

AUTHORED(GhostedHouse, preserveMaterial);
