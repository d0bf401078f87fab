#pragma once

#include <cstdint>
#include <functional>

namespace game {

void ShowOutOfCurrency(int32_t missing, std::function<void()> closed = {});

}  // namespace game
