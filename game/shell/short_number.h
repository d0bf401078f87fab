// Large numbers in few letters.
#pragma once

#include <cstdint>
#include <string>

namespace game {

// For counters: from 10,000 on always three digits, so that the width stays: 45,000 becomes "45.0K".
std::string CounterNumber(int64_t number);

// For cards and sentences: 45,000 becomes "45K", 3,500,000 "3.5M". Numbers below `from` keep all digits.
std::string BriefNumber(int64_t number, int64_t from = 10'000);

// For estimates: rounded down to two significant digits.
int64_t RoundNumber(int64_t number);

}  // namespace game
