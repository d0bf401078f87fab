#include "game/view/life/bounce.h"

#include "engine/scene/frame_time.h"
#include "engine/scene/object.h"
#include "game/view/shared_size.h"

namespace game {

namespace {
struct Key {
  float time, size;
};
constexpr Key kKeys[] = {{0, 1}, {0.07f, 0.9f}, {0.17f, 1.08f}, {0.34f, 1}};

float sizeAt(float time) {
  for (size_t i = 1; i < std::size(kKeys); ++i) {
    const Key &from = kKeys[i - 1], &to = kKeys[i];
    if (time >= to.time) continue;
    const float share = (time - from.time) / (to.time - from.time);
    return from.size + (to.size - from.size) * share * share * (3 - 2 * share);
  }
  return 1;
}
}  // namespace

void Bounce::Begin(engine::SceneObject& building) { building.getOrAdd<Bounce>().elapsed_ = 0; }

void Bounce::onUpdate() {
  if (elapsed_ < 0) return;
  elapsed_ += static_cast<float>(engine::frameTime().delta);
  SharedSize::Set(object(), SharedSize::By::Touch, glm::vec3(sizeAt(elapsed_)));
  if (elapsed_ >= std::rbegin(kKeys)->time) elapsed_ = -1;
}

}  // namespace game
