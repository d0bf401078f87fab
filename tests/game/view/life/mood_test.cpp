/*
 * Pins QualityOf at both sides of each step: between no park and one, and between three and four.
 */
#include "game/view/life/mood.h"

#include <gtest/gtest.h>

namespace game {
namespace {

TEST(Moods, RiseWithTheFirstParkAndWithTheFourth) {
  using enum QualityLevel;
  for (const auto& [parks, mood] : {std::pair(0, ONE), {1, TWO}, {3, TWO}, {4, THREE}})
    EXPECT_EQ(QualityOf(parks), mood) << parks;
}

}  // namespace
}  // namespace game
