// Where one sees the city: neither counters nor buttons lie there. Bubbles and plates that point at things keep to it.
//
//   {"name": "FreeRoom", "Rect": {"anchors": "fill", "inset": [20, 190, 110, 330]}, "FreeRoom": {}}
//
// Several of them are one room together. Without any, everything is free.
#pragma once

#include "engine/scene/object.h"
#include "engine/ui/rect.h"

namespace game {

class FreeRoom final : public engine::Component {
 public:
  // How much of its size something may have whose rectangle in the world is this: all inside, nothing outside.
  static float ShareFor(const engine::Box& place);
  // The nearest place where something that reaches so far on each side lies inside.
  static glm::vec2 Nearest(const glm::vec2& place, const glm::vec2& reach);

  void onEnabled() override;
  void onDisabled() override;

 private:
  engine::Box box() const;
};

}  // namespace game

template <>
struct base::Fields<game::FreeRoom> {
  static constexpr std::span<const Entry> list{};
};
