// Scenes are templates under "scenes/" whose children become the roots of the world. Loading one in Single mode
// destroys everything that is not persistent, at the end of the frame; the new objects are created at the start of the
// next.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "base/tasks/task.h"
#include "engine/scene/ref.h"
#include "engine/scene/routine.h"

namespace engine {

class SceneObject;

enum class SceneMode { Single, Additive };

// One loaded scene; loading the same name again gives another one.
class Scene {
 public:
  Scene() = default;
  const std::string& name() const { return name_; }
  bool isLoaded() const;
  std::vector<SceneObject*> roots() const;

 private:
  friend class Scenes;
  Scene(std::string name, int number) : name_(std::move(name)), number_(number) {}
  std::string name_;
  int number_ = -1;
};

class SceneLoad final : public Operation {
 public:
  bool done() const override { return finished_.task().ended(); }
  base::Task<> task() const { return finished_.task(); }  // ends when its objects are there
  const Scene& scene() const { return scene_; }           // once it is done

 private:
  friend class Scenes;
  Scene scene_;
  Ref<SceneObject> content_;
  SceneMode mode_ = SceneMode::Single;
  bool hasClearedWorld_ = false;
  base::TaskSource<> finished_;
};

class Scenes {
 public:
  // Throws NotFound when there is no such scene; the present one then stays.
  std::shared_ptr<SceneLoad> load(std::string_view name, SceneMode mode = SceneMode::Single);
  // Ends the objects of the first one of that name with this frame.
  std::shared_ptr<SceneLoad> unload(std::string_view name);

  Scene find(std::string_view name) const;  // the first one of that name; if there is none, `isLoaded` is false
  const std::vector<Scene>& loaded() const { return loaded_; }

  // Steps of the frame.
  void createLoaded();
  void removeOld();

 private:
  std::vector<std::shared_ptr<SceneLoad>> pendingLoads_, pendingUnloads_;
  std::vector<Scene> loaded_;
  int lastNumber_ = 0;
};

}  // namespace engine
