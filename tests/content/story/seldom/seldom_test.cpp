// Beside the story of whoever comes often, so that both are played at a time.
#include <gtest/gtest.h>

#include "tests/content/story/weeks.h"

namespace content {
namespace {

TEST(SeldomStory, CarriesAlsoWhomeverComesOnceADay) { PlayWeeks({.each = 20, .aDay = 1}, 31); }

}  // namespace
}  // namespace content
