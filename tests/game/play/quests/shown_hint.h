// Whether a hint with a hand or a gesture is visible, by the name of its template.
#pragma once

#include "tests/kit/screens/played_city.h"

namespace game {

inline bool isHintShown(kit::PlayedCity& city, std::string_view name) {
  for (const engine::SceneObject* hint : city.find("Hints")->children()) {
    if (!hint || !hint->name().starts_with(name)) continue;
    const std::span parts = hint->children();
    return std::ranges::all_of(parts, [&](const engine::SceneObject* part) { return part->layer() == hint->layer(); });
  }
  return false;
}

}  // namespace game
