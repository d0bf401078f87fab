// A construction site: shows when the building is ready, and the effects when it is unwrapped.
#pragma once

#include "base/data/field_table.h"
#include "engine/scene/component.h"
#include "engine/scene/object.h"

namespace game {

class ConstructionState final : public engine::Component {
 public:
  float ConstructionTime = 4;  // seconds that are left
  engine::Ref<engine::SceneObject> ReadyVFX, CompleteVFX, CornerVFX;
  engine::Ref<engine::SceneObject> UpgradesTo;  // replaces the unwrapped site, with a random rotation

  void onCreated() override;
  void Construct();  // its parts appear one after the other
  // `x` and `z`: the footprint as placed on the board, in tiles. Without `UpgradesTo` the site stays, and its owner
  // must replace it.
  void Tap(int32_t x, int32_t z);
  bool IsConstructed() const { return isConstructed_; }

 private:
  static engine::Routine finishAfterDelay(engine::Ref<ConstructionState> self, double delay);
  engine::SceneObject* spawnEffect(const engine::Ref<engine::SceneObject>& effect, const glm::vec3& offset);
  bool isConstructed_ = false;
  engine::Ref<engine::SceneObject> readyEffect_;
};

}  // namespace game

CITY_FIELDS_OF(game, ConstructionState);
