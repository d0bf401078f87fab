// Large numbers in few letters: "12,900" stays, 12,900,000 becomes "12.9M".
#pragma once

#include <cstdint>
#include <string>

namespace game {

std::string ShortNumber(int64_t number);

// For less space, and for round amounts: 45,000 becomes "45K", 3,500,000 "3.5M". Numbers below `from` keep all digits.
std::string BriefNumber(int64_t number, int64_t from = 10'000);

// For estimates: rounded down to two significant digits.
int64_t RoundNumber(int64_t number);

}  // namespace game
