/*
 * Runs a site from its start to its unwrapping. `Construct` starts a timed routine that shows the
 * ready effect and frees the `BuildingManager` for the next site; `Tap` then plays the closing
 * effects and puts `UpgradesTo` in the site's place.
 */
#include "game/view/board/construction_state.h"

#include "base/data/random.h"
#include "engine/scene/world.h"
#include "game/view/animation/accents.h"
#include "game/view/board/building_manager.h"

namespace game {

void ConstructionState::onCreated() {
  if (auto* accents = object().get<AccentSpawner>()) accents->HideAccents();
}

void ConstructionState::Construct() {
  if (isConstructed_) return;
  if (auto* accents = object().get<AccentSpawner>()) accents->SpawnAccents(ConstructionTime);
  object().root().start(finishAfterDelay(this, ConstructionTime));  // on the root, as a plan may hide the site
}

// Static, with a `Ref` instead of `this`, because the site may be destroyed during the wait; the
// test after it then ends the routine.
engine::Routine ConstructionState::finishAfterDelay(engine::Ref<ConstructionState> self, double delay) {
  if (delay > 0) co_yield engine::RealSeconds{delay};
  if (!self || self->isConstructed_) co_return;
  if (self->ReadyVFX) self->readyEffect_ = engine::copy(*self->ReadyVFX, &self->object(), engine::Attach::Fresh);
  self->isConstructed_ = true;
  if (BuildingManager* manager = BuildingManager::Instance()) manager->CurrentlyConstructing = {};
}

void ConstructionState::Tap(int32_t x, int32_t z) {
  engine::destroy(readyEffect_);
  spawnEffect(CompleteVFX, glm::vec3(0));
  // Half the footprint on each side: 2 by 3 tiles give corners at x = ±1 and z = ±1.5.
  const float halfX = static_cast<float>(x) / 2, halfZ = static_cast<float>(z) / 2;
  for (const glm::vec3& corner : {glm::vec3(-halfX, 0, -halfZ), glm::vec3(halfX, 0, -halfZ), glm::vec3(halfX, 0, halfZ),
                                  glm::vec3(-halfX, 0, halfZ)})
    spawnEffect(CornerVFX, corner);
  engine::SceneObject* finished = spawnEffect(UpgradesTo, glm::vec3(0));
  if (!finished) return;
  const float quarter = 90.0f * static_cast<float>(base::random().between(0, 4));
  finished->transform().setLocalEuler(transform().localEuler() + glm::vec3(0, quarter, 0));
  // Last, as `spawnEffect` and the rotation above still read the site's transform.
  engine::destroy(object());
}

// Copies become siblings of the site, so they outlive it. The offset is added along the parent's
// axes and isn't turned with the site, which is why `Tap` needs the footprint as placed.
engine::SceneObject* ConstructionState::spawnEffect(const engine::Ref<engine::SceneObject>& effect,
                                                    const glm::vec3& offset) {
  if (!effect) return nullptr;
  engine::SceneObject& instance = engine::copy(*effect, object().parent());
  instance.transform().setLocalPosition(transform().localPosition() + offset);
  instance.transform().setLocalEuler(transform().localEuler());
  instance.transform().setLocalScale(transform().localScale());
  instance.setLayers(object().layer());
  return &instance;
}

}  // namespace game

CITY_TABLE_OF(game, ConstructionState, field<&T::ConstructionTime>("ConstructionTime"), field<&T::ReadyVFX>("ReadyVFX"),
              field<&T::CompleteVFX>("CompleteVFX"), field<&T::CornerVFX>("CornerVFX"),
              field<&T::UpgradesTo>("UpgradesTo"));
