/*
 * Keeps at most one site under construction and passes touches on to the sites. Each frame without
 * a running site picks one at random and starts it; the site's own routine clears
 * `CurrentlyConstructing` through `Instance` when it is done.
 */
#include "game/view/board/building_manager.h"

#include <limits>

#include "base/data/random.h"
#include "engine/device/input.h"
#include "engine/scene/world.h"
#include "game/view/board/board_touch.h"

namespace game {

BuildingManager* BuildingManager::Instance() { return engine::singleton<BuildingManager>.get(); }

void BuildingManager::onStarted() {
  if (!Instance()) engine::singleton<BuildingManager> = this;
  // Sites are gathered only once, so one that is created later is neither built nor tapped here.
  for (ConstructionState* site : engine::World::current().all<ConstructionState>()) buildings_.emplace_back(site);
}

void BuildingManager::onUpdate() {
  check3DObjectClicked();
  if (CurrentlyConstructing || buildings_.empty()) return;
  const engine::Ref<ConstructionState>& next = buildings_[base::random().index(buildings_.size())];
  // A destroyed or finished pick is not replaced at once; the next frame draws again.
  if (!next || next->IsConstructed()) return;
  // Set before the start, so that the site's routine can only clear it afterwards.
  CurrentlyConstructing = next;
  next->Construct();
}

void BuildingManager::check3DObjectClicked() const {
  const engine::Camera* camera = engine::Camera::main();
  for (const engine::Touch& touch : engine::input().touches()) {
    if (!camera || touch.phase != engine::TouchPhase::Began) continue;
    const engine::Ray finger = camera->ray(touch.position);
    ConstructionState* nearest = nullptr;
    float nearestDistance = std::numeric_limits<float>::max();
    for (const auto& site : buildings_) {
      const auto distance = site ? DistanceToBoxes(finger, site->object()) : std::nullopt;
      if (!distance || *distance >= nearestDistance) continue;
      nearestDistance = *distance;
      nearest = site.get();
    }
    if (nearest) nearest->Tap(1, 1);
  }
}

}  // namespace game
