// The objects that show agents: who comes gets the one that somebody like him has left last, or a new copy of his
// template.
#pragma once

#include <string>
#include <unordered_map>
#include <vector>

#include "engine/scene/object.h"

namespace game {

class CityAgentPool {
 public:
  // Active, under `parent`, at its origin. None when there is no such template; that is told once.
  engine::SceneObject* Get(const std::string& templatePath, engine::SceneObject& parent);
  void Release(const std::string& templatePath, engine::SceneObject& object);  // it is hidden until it is used again

 private:
  struct Pool {
    engine::Ref<engine::SceneObject> original;
    bool toldMissing = false;
    std::vector<engine::Ref<engine::SceneObject>> left;
  };
  std::unordered_map<std::string, Pool> pools_;
};

}  // namespace game
