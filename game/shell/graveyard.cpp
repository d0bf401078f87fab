/*
 * Switches objects off and moves them under one container, so that destroying the container later
 * removes the whole batch. Kill takes an object at once or puts it on a waiting list, which Update
 * counts down before it calls Kill again. After Dump there is no container, and Kill leaves
 * objects to the engine.
 */
#include "game/shell/graveyard.h"

#include "engine/scene/world.h"

namespace game {

static Graveyard* currentGraveyard = nullptr;

Graveyard::Graveyard() {
  currentGraveyard = this;
  Create();
}
Graveyard::~Graveyard() {
  Dump();
  // A newer graveyard may have registered itself by now, and its entry must stay.
  if (currentGraveyard == this) currentGraveyard = nullptr;
}

void Graveyard::Bury(engine::SceneObject& object) {
  const engine::Ref<engine::SceneObject> dead(object);
  if (!currentGraveyard) return engine::destroy(dead);
  currentGraveyard->Kill(dead);
}

void Graveyard::Create() {
  Dump();
  isOpen_ = true;
  container_ = engine::Ref<engine::SceneObject>(&engine::makeObject("ObjectGraveyard"));
}

void Graveyard::Dump() {
  if (container_) engine::destroy(container_);
  container_ = {};
  buriedCount_ = 0;
  isOpen_ = false;
}

void Graveyard::Kill(const engine::Ref<engine::SceneObject>& object, float delay, bool counts) {
  if (!object) return;
  if (isOpen_ && !container_) Create();  // a new scene has removed it
  if (!container_) return engine::destroyLater(object, delay);
  if (delay != 0) return void(waiting_.push_back({object, delay, counts}));
  object->setActive(false);
  object->setParent(container_.get());
  // The hundredth counted object triggers the clearing and goes with it; uncounted ones go too but
  // never trigger it.
  if (counts && ++buriedCount_ >= kMaxBuried) Create();
}

void Graveyard::Update(float seconds) {
  if (waiting_.empty()) return;
  std::vector<Waiting> due;
  std::erase_if(waiting_, [&](Waiting& entry) {
    entry.secondsLeft -= seconds;
    // An entry at exactly 0 waits for one more Update.
    if (entry.secondsLeft < 0) due.push_back(entry);
    return entry.secondsLeft < 0;
  });
  for (const Waiting& entry : due) Kill(entry.object, 0, entry.counts);
}

}  // namespace game
