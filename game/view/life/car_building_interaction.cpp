/*
 * Moves a ball along an arc between a building, where this object stands, and a moving car.
 * Initialize stores the car and hides the ball; Trigger later starts the flight as a routine that
 * advances once per frame. Whether the ball arrives or the flight is cut short, the object
 * destroys itself at the end.
 */
#include "game/view/life/car_building_interaction.h"

#include <cmath>
#include <glm/matrix.hpp>

#include "engine/scene/frame_time.h"
#include "engine/scene/world.h"

namespace game {

using engine::Ref;
using engine::SceneObject;

// Without a visible building (lifted, folded or still growing) there is no target.
bool CarBuildingInteraction::hasBuilding() const {
  // The determinant is the volume scale, so a single axis squashed to zero is enough to fail.
  return object().active() && std::abs(glm::determinant(glm::mat3(transform().matrix()))) > 1e-9f;
}

void CarBuildingInteraction::throwBall(const Ref<SceneObject>& ball, float seconds, To target) {
  if (!hasBuilding()) return engine::destroy(object());
  start(fly(ball, seconds, target));
}

engine::Routine CarBuildingInteraction::fly(Ref<SceneObject> ball, float seconds, To target) {
  constexpr float kArcHeight = 0.55f;
  if (ball) ball->setActive(true);
  // Read once, while the car's position is read again in each frame because it drives on.
  const glm::vec3 buildingPosition = transform().position();
  // Tested again after each yield, since the ball, car or building may go in mid-flight. A
  // duration of zero skips the loop and its division.
  for (float elapsedSeconds = 0; elapsedSeconds < seconds && ball && car_ && hasBuilding();
       elapsedSeconds += engine::frameSeconds()) {
    const float share = elapsedSeconds / seconds;
    const glm::vec3 carPosition = car_->transform().position();
    const glm::vec3 position = target == To::Car ? glm::mix(buildingPosition, carPosition, share)
                                                 : glm::mix(carPosition, buildingPosition, share);
    // The arc is 0 at both ends and 0.55 high at a share of 0.5.
    ball->transform().setPosition(position + glm::vec3(0, kArcHeight * 4 * share * (1 - share), 0));
    co_yield engine::NextFrame{};
  }
  engine::destroy(object());
}

static void hide(const Ref<SceneObject>& ball) {
  if (ball) ball->setActive(false);
}

void CarBuildingSuck::Initialize(SceneObject& car) {
  // Stores the car; without it the flight would end before its first frame.
  CarBuildingInteraction::Initialize(car);
  hide(ball);
}

void CarBuildingToss::Initialize(SceneObject& car) {
  CarBuildingInteraction::Initialize(car);
  hide(ball);
}

void CarBuildingDestroy::Trigger() { engine::destroy(object()); }

}  // namespace game
