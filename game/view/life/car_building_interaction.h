// Objects that fly between a vehicle and a building on its route. The component waits at the building, and starts when
// the vehicle arrives. Example of a template with its flying object:
//
//   {"name": "Parcel", "CarBuildingToss": {"ball": {"node": "Box"}}, "children": [{"name": "Box", "use":
//   "models/parcel"}]}
#pragma once

#include "engine/scene/component.h"
#include "engine/scene/routine.h"
#include "game/shell/bindable.h"

namespace game {

class CarBuildingInteraction : public engine::Component {
 public:
  float leadTimeSeconds = 0;  // seconds before the vehicle arrives

  virtual void Initialize(engine::SceneObject& car) { car_ = engine::Ref<engine::SceneObject>(&car); }
  virtual void Trigger() {}

 protected:
  enum class To : uint8_t { Car, Building };
  // Lets it fly, then destroys this object.
  void throwBall(const engine::Ref<engine::SceneObject>& ball, float seconds, To target);

 private:
  engine::Routine fly(engine::Ref<engine::SceneObject> ball, float seconds, To target);
  bool hasBuilding() const;
  engine::Ref<engine::SceneObject> car_;
};

// From the building into the vehicle.
class CarBuildingSuck final : public CarBuildingInteraction {
 public:
  engine::Ref<engine::SceneObject> ball;
  float suckDuration = 0.5f;
  void Initialize(engine::SceneObject& car) override;
  void Trigger() override { throwBall(ball, suckDuration, To::Car); }
};

// From the vehicle into the building.
class CarBuildingToss final : public CarBuildingInteraction {
 public:
  engine::Ref<engine::SceneObject> ball;
  float tossDuration = 0.5f;
  void Initialize(engine::SceneObject& car) override;
  void Trigger() override { throwBall(ball, tossDuration, To::Building); }
};

// Waits at the building and disappears when the vehicle arrives.
class CarBuildingDestroy final : public CarBuildingInteraction {
 public:
  void Trigger() override;
};

}  // namespace game

AUTHORED(CarBuildingInteraction, leadTimeSeconds);
BINDABLE(CarBuildingSuck, CarBuildingInteraction, ball, suckDuration);
BINDABLE(CarBuildingToss, CarBuildingInteraction, ball, tossDuration);
BINDABLE(CarBuildingDestroy, CarBuildingInteraction);
