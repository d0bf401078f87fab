#pragma once

#include <cstdint>
#include <functional>

namespace game {

// The player lacks coins for a project: shows how many, and how long the city takes to earn them.
void ShowOutOfCurrency(int32_t missing, std::function<void()> closed = {});

}  // namespace game
