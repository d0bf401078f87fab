// A great moment unfolds: its pieces come one after the other, and nobody can close it before the first are there.
//
//   "Unfolds": {"steps": [{"after": 0.12, "shows": {"node": "Figure"}},
//                         {"after": 0.18, "shows": {"node": "Header"}},
//                         {"after": 0.3, "sparks": {"asset": "ui/confetti"}, "from": {"node": "Confetti"}}]}
//
// Each waits for the one before it. How a piece comes is its own matter: `Arrives`.
#pragma once

#include "game/view/animation/effect_chain.h"

namespace game {

class Unfolds final : public EffectChain {
 public:
  struct Step {
    float after = 0;
    engine::Ref<engine::SceneObject> shows;         // not there until then
    engine::Ref<engine::SceneObject> sparks, from;  // a template of particles, and the place that they fly from
  };
  std::vector<Step> steps;
  void onEnabled() override;
};

}  // namespace game

AUTHORED(Unfolds::Step, after, shows, sparks, from);
AUTHORED(Unfolds, steps);
