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

// Buildings without marked parts are shown completely.
enum class UnmarkedParts : uint8_t { Hide, Keep };
void MakeGhost(engine::SceneObject& object, UnmarkedParts others,
               const std::function<void(engine::MeshRenderer&)>& paint);

}  // namespace game

AUTHORED(GhostedHouse, preserveMaterial);
