// Large numbers in few letters: "12,900" stays, 12,900,000 becomes "12.9M".
#pragma once

#include <cstdint>
#include <string>

namespace game {

std::string ShortNumber(int64_t number);

}  // namespace game
