// Reuses the objects that show agents: a new agent gets one that an agent of the same kind has left, or else a copy of
// the template.
#pragma once

#include <string>
#include <unordered_map>
#include <vector>

#include "engine/scene/object.h"

namespace game {

class CityAgentPool {
 public:
  // Returns an active object under `parent`, at its origin. Null if there is no such template, which is reported once.
  engine::SceneObject* Get(const std::string& templatePath, engine::SceneObject& parent);
  void Release(const std::string& templatePath, engine::SceneObject& object);  // hides it until it is reused

 private:
  struct Pool {
    engine::Ref<engine::SceneObject> original;
    bool wasReportedMissing = false;
    std::vector<engine::Ref<engine::SceneObject>> unused;
  };
  std::unordered_map<std::string, Pool> pools_;
};

}  // namespace game
