/*
 * ShowAt makes the arrows when first needed and sets the goal and the state; onUpdate does the
 * moving. Each frame it slides the whole group towards the goal, swings the arrows in and out, and
 * grows or shrinks each one to suit the state. Hiding is therefore just a change of state, and the
 * arrows shrink away over the next frames.
 */
#include "game/play/tools/road_arrows.h"

#include <algorithm>
#include <cmath>

#include "engine/scene/assets.h"
#include "engine/scene/frame_time.h"
#include "game/view/board/board_look.h"

namespace game {

namespace {
constexpr float kArrowTiles = 0.68f, kSwingTiles = 0.05f, kArrowHeight = 0.06f, kArrowSize = 0.55f;
constexpr float kSwingSpeed = 5;    // radians a second
constexpr float kFollowSpeed = 20;  // share of the way to another tile, per second
constexpr float kAppearSeconds = 0.15f, kVanishSeconds = 0.1f;
}  // namespace

void RoadArrows::onCreated() { engine::singleton<RoadArrows> = this; }

void RoadArrows::ShowAt(TileCoordinates tile, State state) {
  for (int i = 0; arrows_.size() < 4; ++i) {
    engine::SceneObject* arrow = engine::spawn("models/arrow", &object());
    if (!arrow) break;
    arrow->setActive(false);
    arrow->transform().setLocalRotation(engine::fromEuler({0, 90.0f * static_cast<float>(i), 0}) *
                                        engine::fromEuler({90, 0, 0}));
    arrows_.push_back({arrow});
  }
  // With no arrow visible there is nothing to slide, so the group jumps to the tile. With no
  // arrows at all this is true as well.
  const bool appears = !place_ || std::ranges::all_of(arrows_, [](const Arrow& arrow) { return arrow.size <= 0; });
  place_ = TileCentre(tile) + glm::vec3(0, kArrowHeight, 0);
  if (appears) transform().setLocalPosition(*place_);
  SetState(state);
}

void RoadArrows::onUpdate() {
  const auto seconds = engine::frameSeconds();
  elapsedSeconds_ += seconds;
  // The exponential makes the speed independent of the frame rate: at 60 frames a second
  // exp(-20/60) is about 0.72, so each frame covers some 28% of the way left.
  if (place_)
    transform().setLocalPosition(glm::mix(*place_, transform().localPosition(), std::exp(-kFollowSpeed * seconds)));
  const float away = kArrowTiles + kSwingTiles * std::sin(elapsedSeconds_ * kSwingSpeed);
  for (size_t i = 0; i < arrows_.size(); ++i) {
    auto& [arrow, size] = arrows_[i];
    if (!arrow) continue;
    // Arrow 0 lies at angle 0, which is along z, and arrow 1 a quarter turn on, along x; so odd
    // ones belong to X and even ones to Z.
    const bool isShown = state_ == State::ALL || state_ == (i % 2 ? State::X : State::Z);
    size = std::clamp(size + (isShown ? seconds / kAppearSeconds : -seconds / kVanishSeconds), 0.0f, 1.0f);
    arrow->setActive(size > 0);
    const float angle = static_cast<float>(i) * 1.5707963f;
    arrow->transform().setLocalPosition({std::sin(angle) * away, 0, std::cos(angle) * away});
    arrow->transform().setLocalScale(glm::vec3(kArrowSize * size));
  }
}

}  // namespace game
