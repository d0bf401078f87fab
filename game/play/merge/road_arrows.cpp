/*
 * Places four arrows around a tile and sways them in and out. ShowAt makes them when there are
 * none yet, moves the group and lets SetState choose which are visible; onUpdate keeps them
 * moving. An arrow's index stands for its quarter turn throughout.
 */
#include "game/play/merge/road_arrows.h"

#include <cmath>

#include "engine/scene/assets.h"
#include "engine/scene/frame_time.h"
#include "engine/scene/world.h"

namespace game {

namespace {
constexpr float kAway = 0.68f, kSway = 0.05f, kHigh = 0.06f, kSize = 0.55f;
constexpr float kAges = 5;  // radians a second
}  // namespace

void RoadArrows::onCreated() { engine::theOne<RoadArrows> = this; }

void RoadArrows::ShowAt(TileCoordinates tile, State state) {
  const auto original = engine::load<engine::SceneObject>("models/arrow");
  if (arrows_.empty() && original) {
    for (int i = 0; i < 4; ++i) {
      engine::SceneObject& arrow = engine::copy(*original, &object(), engine::Attach::Fresh);
      arrow.transform().setLocalScale(glm::vec3(kSize));
      arrow.transform().setLocalRotation(engine::fromEuler({0, 90.0f * static_cast<float>(i), 0}) *
                                         engine::fromEuler({90, 0, 0}));
      arrows_.emplace_back(&arrow);
    }
  }
  transform().setLocalPosition({static_cast<float>(tile.x) + 0.5f, kHigh, static_cast<float>(tile.y) + 0.5f});
  SetState(state);
  // Puts the arrows in their places at once instead of leaving that to the next frame.
  onUpdate();
}

void RoadArrows::SetState(State state) {
  state_ = state;
  object().setActive(state != State::NONE);
  for (size_t i = 0; i < arrows_.size(); ++i) {
    // Must agree with the angles in onUpdate: i = 1 lies at (away, 0, 0) and i = 2 at (0, 0,
    // -away), so odd ones are on x.
    const State along = i % 2 ? State::X : State::Z;
    if (arrows_[i]) arrows_[i]->setActive(state == State::ALL || state == along);
  }
}

void RoadArrows::onUpdate() {
  time_ += static_cast<float>(engine::frameTime().delta);
  // Swings between 0.63 and 0.73 from the tile's middle, just outside its edge at 0.5.
  const float away = kAway + kSway * std::sin(time_ * kAges);
  for (size_t i = 0; i < arrows_.size(); ++i) {
    const float angle = static_cast<float>(i) * 1.5707963f;
    if (arrows_[i]) arrows_[i]->transform().setLocalPosition({std::sin(angle) * away, 0, std::cos(angle) * away});
  }
}

}  // namespace game
