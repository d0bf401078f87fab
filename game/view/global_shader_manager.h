// How the whole board answers what the player does: it pales around what he looks at or holds, and sinks a little under
// the building in his hand.
#pragma once

#include <glm/vec2.hpp>

#include "game/data/observable/observable.h"
#include "game/view/tween/tween.h"

namespace game {

class GlobalShaderManager {
 public:
  static GlobalShaderManager& Instance();  // of this run

  // The ground that keeps its colour: its middle, its sides, and how much the rest has paled.
  void SetSpotLight(glm::vec2 middle, glm::vec2 sides, float power);
  void SetBend(glm::vec2 place);
  void ShowGrid(engine::SceneObject& city, bool shown);  // the tiles, while something is planned on them
  Observable<float> MergeFade{1};                        // 0: a building is in the hand
  void FadeTo(engine::SceneObject& city, float merge, float seconds, std::function<void()> then = {});
  void Reset();

  GlobalShaderManager();

 private:
  base::Subscription faded_;
  Sequence fading_, grid_;
  float gridNow_ = 0;
};

}  // namespace game
