// A program of its own, so that it runs at the same time as the story of a frequent player. This player believes the
// game.
#include <gtest/gtest.h>

#include "tests/content/story/weeks.h"

namespace content {
namespace {

TEST(SeldomStory, SuitsPlayersWhoComeOnceADay) {
  playWeeks({.each = 20, .aDay = 1, .believes = true, .earnsAnHour = 450'000}, 19, 28);
}

}  // namespace
}  // namespace content
