// Earnings pop up where they were earned: batches of up to five pieces, fanned out, one after the other.
//
//   BlipQueue::Of(house).AddBlip(coin, 8);
#pragma once

#include <deque>
#include <functional>
#include <glm/vec3.hpp>

#include "engine/scene/component.h"
#include "game/data/records/loot.h"
#include "game/shell/bindable.h"

namespace game {

class BlipQueue final : public engine::Component {
 public:
  static constexpr int32_t kMaxBlips = 5;
  static BlipQueue& Of(engine::SceneObject& owner);
  // `then` is called when the batch has its turn, even if it is not visible.
  void AddBlip(const ProtoCityItem& item, int32_t count, std::function<void()> then = {});
  size_t WaitingCount() const { return queue_.size(); }
  void Clear();  // call when the owner object is reused
  void onUpdate() override;
  void onDisabled() override;

 private:
  struct Batch {
    const ProtoCityItem* item;
    int32_t amount;
    std::function<void()> then;
  };
  void show(const Batch& batch);
  std::deque<Batch> queue_;
  float pauseSeconds_ = 0;
};

// A single piece: it rises in a curve and disappears.
class Blip final : public engine::Component {
 public:
  // Piece `index` of `count`: the first goes straight up, the others alternate between the sides.
  void SetBend(int32_t index, int32_t count, float maxBend, float maxDelay);
  void onUpdate() override;
  static int32_t FlyingCount();  // number in the whole scene
  // The scale of what floats there. Close to the camera it would be as large as a truck in the street behind it.
  static float ScaleAt(const glm::vec3& position);
  void onEnabled() override;
  void onDisabled() override;

  float bend = 0, delay = 0;

 private:
  glm::vec3 from_{0};
  float elapsedSeconds_ = 0;
};

}  // namespace game

AUTHORED(BlipQueue);
AUTHORED(Blip);
