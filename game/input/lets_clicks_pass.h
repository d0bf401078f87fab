#pragma once

#include "engine/scene/component.h"

namespace game {

// Marks an object that is only dragged: a click on it belongs to the button behind.
class LetsClicksPass : public engine::Component {};

}  // namespace game

template <>
struct base::Fields<game::LetsClicksPass> {
  static constexpr std::span<const Entry> list{};
};
