#pragma once

#include "engine/scene/object.h"

namespace game {

// A component that shows and hides its object with a motion.
class IShowAnimation {
 public:
  virtual ~IShowAnimation() = default;
  virtual void Show(bool isShown) = 0;
};

// With its motion, if `piece` has one.
inline void ShowAnimated(engine::SceneObject& piece, bool isShown) {
  if (auto* motion = piece.get<IShowAnimation>()) return motion->Show(isShown);
  piece.setActive(isShown);
}

}  // namespace game
