#include "game/view/animation/random_start.h"

#include "game/city/board/gameboard_model.h"
#include "game/shell/model_root.h"

namespace game {

void RandomStartingTransform::onStarted() {
  const ModelRoot* root = ModelRoot::Current();
  if (!root || !root->GameboardModel) return;
  const glm::vec3 at = transform().position();
  const auto index = [&](float scale) {
    return static_cast<int32_t>(at.x * scale) * 256 + static_cast<int32_t>(at.z * scale) + 32896;
  };
  GameboardRandom random = root->GameboardModel->GetRNG(index(1) + std::abs(index(1000)));
  for (int32_t skipped = 1; skipped < randomOffset; ++skipped) random.Next();
  glm::vec3 value{0};
  for (int axis = 0; axis < 3; ++axis) {
    const float least = std::min(Min[axis], Max[axis]), most = std::max(Min[axis], Max[axis]);
    value[axis] = std::clamp(least + (most - least) * static_cast<float>(random.Next(1000000)) / 1000000, least, most);
  }
  switch (Type) {
    case TransformType::POSITION:
      return transform().setLocalPosition(value);
    case TransformType::ROTATION:
      return transform().setLocalEuler(value);
    case TransformType::SCALE:
      return transform().setLocalScale(value);
  }
}

}  // namespace game
