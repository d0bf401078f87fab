// What a quest asks for may wait on a roof that lies out of sight, or below a button: then the eye goes there, once.
#pragma once

#include <string>

#include "base/data/event.h"
#include "engine/scene/routine.h"

namespace engine {
class SceneObject;
}

namespace game {

struct ModelRoot;

class WantedInSight {
 public:
  WantedInSight(const ModelRoot& root, engine::SceneObject& host) : root_(root), host_(host) {}
  ~WantedInSight() { looking_.stop(); }
  void Begin();

 private:
  void notice();
  engine::Routine look();
  const ModelRoot& root_;
  engine::SceneObject& host_;  // runs it, and outlives this
  base::Subscriptions following_;
  engine::RoutineRef looking_;
  std::string shown_;  // the quest for which it has been
};

}  // namespace game
