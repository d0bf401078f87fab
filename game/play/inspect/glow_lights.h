// Lets the lights of glow.h go on over the board, with a face over each building that joy has reached.
#pragma once

#include "engine/scene/object.h"
#include "game/play/inspect/glow.h"

namespace game {

class GameController;
struct ModelRoot;

class GlowLights {
 public:
  GlowLights(ModelRoot& root, const GameController& screen) : root_(root), screen_(screen) {}
  ~GlowLights() { End(); }

  void Begin(std::vector<Glow> lights, float wait = 0);  // from the start, whatever shone before
  void End();

 private:
  static engine::Routine run(GlowLights* self, std::vector<Glow> lights, float wait);
  void light(const Glow& one);

  ModelRoot& root_;
  const GameController& screen_;
  engine::RoutineRef running_;
  std::vector<engine::Ref<engine::SceneObject>> faces_;
};

}  // namespace game
