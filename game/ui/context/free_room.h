// The part of the screen where the city is visible, without counters and buttons. Bubbles and labels that point at
// things stay inside it.
//
//   {"name": "FreeRoom", "Rect": {"anchors": "fill", "inset": [20, 190, 110, 330]}, "FreeRoom": {}}
//
// Several of them form one room together. Without any, everything is free.
#pragma once

#include "engine/scene/object.h"
#include "engine/ui/rect.h"
#include "game/shell/bindable.h"

namespace game {

class FreeRoom final : public engine::Component {
 public:
  // How visible something with this rectangle (in interface units) should be: 1 inside the room, 0 outside.
  static float VisibleShare(const engine::Box& area);
  // The nearest centre at which something of this size lies inside.
  static glm::vec2 NearestCentre(const glm::vec2& position, const glm::vec2& halfSize);
  // What had to be moved down by `loweredBy` may now cover the house that it belongs to. Returns how far to move it
  // aside, so that the house stays visible. `scale`: the size of an interface unit.
  static float ShiftOffHouse(float loweredBy, float halfWidth, float scale = 1);

  void onEnabled() override;
  void onDisabled() override;

 private:
  engine::Box box() const;
};

}  // namespace game

AUTHORED(FreeRoom);
