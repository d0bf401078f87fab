// A great moment unfolds: its pieces appear one after the other, and it can't be closed before the first are there.
//
//   "Unfolds": {"steps": [{"after": 0.12, "shows": {"node": "Figure"}},
//                         {"after": 0.18, "shows": {"node": "Header"}},
//                         {"after": 0.3, "sparks": {"asset": "ui/confetti"}, "from": {"node": "Confetti"}}]}
//
// Each step waits for the one before it. `Arrives` decides how a piece moves.
#pragma once

#include "game/view/animation/effect_chain.h"

namespace game {

class Unfolds final : public EffectChain {
 public:
  struct Step {
    float after = 0;
    engine::Ref<engine::SceneObject> shows;         // hidden until then
    engine::Ref<engine::SceneObject> sparks, from;  // a particle template, and the place the particles start from
  };
  std::vector<Step> steps;
  void onEnabled() override;
};

}  // namespace game

AUTHORED(Unfolds::Step, after, shows, sparks, from);
AUTHORED(Unfolds, steps);
