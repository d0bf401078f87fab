/*
 * Lets several callers scale one building without overwriting each other: each has a slot of its
 * own, and the building gets its own scale times all slots.
 */
#include "game/view/shared_size.h"

#include "engine/scene/object.h"

namespace game {

void SharedSize::Set(engine::SceneObject& building, By who, const glm::vec3& size) {
  auto* shared = building.get<SharedSize>();
  if (!shared) {
    shared = &building.add<SharedSize>();
    // Read only once, before any factor is applied; later the transform already contains the
    // factors, and they would count twice.
    shared->own_ = building.transform().localScale();
  }
  shared->sizes_[static_cast<size_t>(who)] = size;
  glm::vec3 all = shared->own_;
  // An own scale of 2 with factors 0.5 and 1.5 gives 1.5.
  for (const glm::vec3& one : shared->sizes_) all *= one;
  building.transform().setLocalScale(all);
}

glm::vec3 SharedSize::Get(const engine::SceneObject& building, By who) {
  const auto* shared = building.get<SharedSize>();
  return shared ? shared->sizes_[static_cast<size_t>(who)] : glm::vec3(1);
}

}  // namespace game
