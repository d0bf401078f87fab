/*
 * Answers layout questions against the rectangles of the enabled FreeRoom components. Enabling and
 * disabling keep one shared list, from which the static queries read each box afresh. The sideways
 * shift is plain arithmetic and doesn't use the list.
 */
#include "game/ui/context/free_room.h"

#include <algorithm>
#include <glm/common.hpp>
#include <glm/geometric.hpp>
#include <glm/vector_relational.hpp>

namespace game {

static std::vector<const FreeRoom*> rooms;

void FreeRoom::onEnabled() { rooms.push_back(this); }
void FreeRoom::onDisabled() { std::erase(rooms, this); }

engine::Box FreeRoom::box() const {
  const auto corners = object().need<engine::Rect>().corners();
  return {glm::vec2(corners[0]), glm::vec2(corners[2])};
}

float FreeRoom::VisibleShare(const engine::Box& area) {
  constexpr float kFadeWidth = 20;  // units beyond the border until it is gone
  float share = rooms.empty() ? 1.0f : 0.0f;
  for (const FreeRoom* room : rooms) {
    const engine::Box free = room->box();
    // Positive where the area sticks out: 5 units beyond give 1 - 5 / 20 = 0.75. From 20 units on,
    // the starting share of 0 wins.
    const glm::vec2 beyond = glm::max(free.low - area.low, area.high - free.high);
    share = std::max(share, 1 - std::max({beyond.x, beyond.y, 0.0f}) / kFadeWidth);
  }
  return share;
}

glm::vec2 FreeRoom::NearestCentre(const glm::vec2& position, const glm::vec2& halfSize) {
  std::optional<glm::vec2> nearest;
  for (const FreeRoom* room : rooms) {
    const engine::Box free = room->box();
    // A lone room is used even if it is too small. If all of several are skipped, the position
    // comes back unchanged.
    if (rooms.size() > 1 && glm::any(glm::lessThan(free.size(), halfSize * 2.0f))) continue;  // it does not fit there
    // In a room that is too small the upper limit is raised to `low`, because clamp needs min <=
    // max.
    const glm::vec2 low = free.low + halfSize, inside = glm::clamp(position, low, glm::max(free.high - halfSize, low));
    if (!nearest || glm::distance(inside, position) < glm::distance(*nearest, position)) nearest = inside;
  }
  return nearest.value_or(position);
}

float FreeRoom::ShiftOffHouse(float loweredBy, float halfWidth, float scale) {
  constexpr float kTouchOverlap = 16, kFullOverlap = 90, kHalfHouseWidth = 100;
  // Lowered by 53: (53 - 16) / 74 = 0.5, so halfWidth 60 at scale 1 shifts by 0.5 * 160 = 80.
  const float covers = std::clamp((loweredBy - kTouchOverlap) / (kFullOverlap - kTouchOverlap), 0.0f, 1.0f);
  return covers * (halfWidth + kHalfHouseWidth * scale);
}

}  // namespace game
