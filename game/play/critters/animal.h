// An animal of the open land, until it lives in a park. Taps please it, and after some of them it flies to a park.
#pragma once

#include <glm/gtc/quaternion.hpp>
#include <optional>

#include "engine/scene/routine.h"
#include "game/city/critters/critter.h"
#include "game/shell/bindable.h"

namespace game {

class Animal final : public Critter {
 public:
  float tapReactFlashDuration = 0.15f;

  void Init(const ProtoCritter& protoData, CritterSystem* system) override;
  void OnPointerClicked() override;
  void onLateUpdate() override;
  void SetParkDetails(int32_t rotation, const ParkOffset* offset);
  bool IsBoundForPark() const;     // flying to a park, or waiting for one
  void OnParkRemoved();            // the park was removed while it flew there: it looks for another one, or stays wild
  void Leap(float height = 1.3f);  // lifts only its model
  bool IsFlyingToPark() const { return isFlyingToPark_; }
  void StartInspect();
  void StopInspect();

 private:
  engine::Routine react(engine::Ref<Animal> self);
  bool flyToPark();  // greets the player, then flies to a park; false if there is none
  void greet();
  int32_t tapCount_ = 0;
  std::optional<glm::quat> modelRotation_;  // rotation of its model, which follows the animal's own
  bool canTap_ = false, isLeaping_ = false, isFlyingToPark_ = false;
};

}  // namespace game

BINDABLE(Animal, Critter, tapReactFlashDuration);
