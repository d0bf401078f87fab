/*
 * Carries a ball in an arc from a car to a house or back, one step per frame. Initialize has to
 * come first, because it records the car and hides the ball; Trigger then launches the routine.
 * The object removes itself when the flight is over or has lost one of its participants.
 */
#include "game/view/life/delivery.h"

#include <cmath>
#include <glm/matrix.hpp>

#include "engine/scene/frame_time.h"
#include "engine/scene/world.h"

namespace game {

using engine::Ref;
using engine::SceneObject;

// Without a visible house (lifted, folded or still growing) there is no target.
bool CarBuildingInteraction::hasHouse() const {
  return object().active() && std::abs(glm::determinant(glm::mat3(transform().matrix()))) > 1e-9f;
}

void CarBuildingInteraction::throwBall(const Ref<SceneObject>& ball, float seconds, To target) {
  // With no target the object goes at once, and the ball is never activated.
  if (!hasHouse()) return engine::destroy(object());
  start(fly(ball, seconds, target));
}

engine::Routine CarBuildingInteraction::fly(Ref<SceneObject> ball, float seconds, To target) {
  constexpr float kArcHeight = 0.55f;
  if (ball) ball->setActive(true);
  const glm::vec3 building = transform().position();
  // The time is compared before the division, so a share stays below 1 and the exact end point is
  // not drawn.
  for (float time = 0; time < seconds && ball && car_ && hasHouse();
       time += static_cast<float>(engine::frameTime().delta)) {
    const float share = time / seconds;
    const glm::vec3 car = car_->transform().position();
    // The car's end of the path is refreshed each frame, so the ball homes in on a moving car.
    const glm::vec3 position = target == To::Car ? glm::mix(building, car, share) : glm::mix(car, building, share);
    ball->transform().setPosition(position + glm::vec3(0, kArcHeight * 4 * share * (1 - share), 0));
    co_yield engine::NextFrame{};
  }
  engine::destroy(object());
}

static void hide(const Ref<SceneObject>& ball) {
  if (ball) ball->setActive(false);
}

void CarBuildingSuck::Initialize(SceneObject& car) {
  // The flight loop needs the car that this call stores.
  CarBuildingInteraction::Initialize(car);
  hide(ball);
}

void CarBuildingToss::Initialize(SceneObject& car) {
  CarBuildingInteraction::Initialize(car);
  hide(ball);
}

void CarBuildingDestroy::Trigger() { engine::destroy(object()); }

}  // namespace game
