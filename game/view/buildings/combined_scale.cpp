/*
 * Keeps one factor per cause in a component on the object; each `Set` replaces one factor and
 * rewrites the local scale as the product.
 */
#include "game/view/buildings/combined_scale.h"

#include "engine/scene/object.h"

namespace game {

void CombinedScale::Set(engine::SceneObject& object, Cause cause, const glm::vec3& size) {
  auto* shared = object.get<CombinedScale>();
  if (!shared) {
    shared = &object.add<CombinedScale>();
    // Taken only once, before any factor is applied. Each product starts from it, so repeated
    // calls do not add up.
    shared->baseScale_ = object.transform().localScale();
  }
  shared->sizes_[static_cast<size_t>(cause)] = size;
  glm::vec3 scale = shared->baseScale_;
  for (const glm::vec3& factor : shared->sizes_) scale *= factor;
  object.transform().setLocalScale(scale);
}

glm::vec3 CombinedScale::Get(const engine::SceneObject& object, Cause cause) {
  const auto* shared = object.get<CombinedScale>();
  return shared ? shared->sizes_[static_cast<size_t>(cause)] : glm::vec3(1);
}

}  // namespace game
