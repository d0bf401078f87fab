/*
 * Keeps one factor for each By on an object and writes their product to its local scale, so that
 * one effect doesn't overwrite another's.
 */
#include "game/view/combined_scale.h"

#include "engine/scene/object.h"

namespace game {

void CombinedScale::Set(engine::SceneObject& building, By who, const glm::vec3& size) {
  auto* shared = building.get<CombinedScale>();
  if (!shared) {
    shared = &building.add<CombinedScale>();
    // Taken once, at the first Set; a scale assigned directly afterwards is lost at the next Set.
    shared->baseScale_ = building.transform().localScale();
  }
  shared->sizes_[static_cast<size_t>(who)] = size;
  glm::vec3 all = shared->baseScale_;
  for (const glm::vec3& one : shared->sizes_) all *= one;
  building.transform().setLocalScale(all);
}

glm::vec3 CombinedScale::Get(const engine::SceneObject& building, By who) {
  const auto* shared = building.get<CombinedScale>();
  return shared ? shared->sizes_[static_cast<size_t>(who)] : glm::vec3(1);
}

}  // namespace game
