/*
 * Hides the pieces of its steps when it is enabled, then queues their return and their sparks on
 * the chain.
 */
#include "game/ui/motion/unfolds.h"

namespace game {

void Unfolds::onEnabled() {
  for (const Step& step : steps) {
    if (step.shows) {
      step.shows->setActive(false);
      // The piece may be gone before its turn.
      Add(After(step.after, [shows = step.shows] {
        if (shows) shows->setActive(true);
      }));
    }
    if (step.sparks && step.from) {
      const auto sparks = std::make_shared<AnimatedParticles>(glm::vec3(0), 0, *step.from, step.sparks);
      Add(std::make_shared<AnimatedDelay>(sparks, step.after));
    }
  }
}

}  // namespace game
