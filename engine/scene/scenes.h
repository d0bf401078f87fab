// Scenes are templates under "scenes/" whose children become the roots of the world. Loading one alone ends everything
// that is not persistent, at the end of the frame; the new objects are made at the start of the next.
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

class SceneLoad final : public Operation {
 public:
  bool done() const override { return made_.task().ended(); }
  base::Task<> task() const { return made_.task(); }  // ends when its objects are there

 private:
  friend class Scenes;
  std::string name_;
  Ref<SceneObject> content_;
  SceneMode mode_ = SceneMode::Single;
  bool cleared_ = false;
  base::TaskSource<> made_;
};

class Scenes {
 public:
  // Throws NotFound when there is no such scene; the present one then stays.
  std::shared_ptr<SceneLoad> load(std::string_view name, SceneMode mode = SceneMode::Single);
  std::shared_ptr<SceneLoad> unload(std::string_view name);  // ends its objects with this frame

  bool isLoaded(std::string_view name) const;
  std::vector<SceneObject*> roots(std::string_view name) const;

  // Steps of the frame.
  void makeReady();
  void endOld();

 private:
  struct Loaded {
    std::string name;
    int number;
  };
  std::vector<std::shared_ptr<SceneLoad>> waiting_, leaving_;
  std::vector<Loaded> loaded_;
  int numbers_ = 0;
};

}  // namespace engine
