// Buildings that are only planned, offered or moved show what they will be: their marked parts in a look of its own.
// Smoke and whatever else moves there is left out.
//
//   {"name": "Sign", "GhostedHouse": {"preserveMaterial": true}}  // is there too, and keeps its colours
#pragma once

#include <functional>

#include "engine/draw/mesh_renderer.h"
#include "game/shell/bindable.h"

namespace game {

class GhostedHouse final : public engine::Component {
 public:
  bool preserveMaterial = false;
};

// `others`: unmarked parts stay, too. Buildings without marks are shown whole.
void MakeGhost(engine::SceneObject& building, bool others, const std::function<void(engine::MeshRenderer&)>& paint);

}  // namespace game

AUTHORED(GhostedHouse, preserveMaterial);
