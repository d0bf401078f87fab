#include <gtest/gtest.h>

#include <cstdio>
#include <cstdlib>

#include "tests/content/story/weeks.h"

namespace content {
namespace {

Visits visits() {
  Visits asked;
  if (const char* text = std::getenv("CITY_VISITS"))
    std::sscanf(text, "%lf %dx%lf", &asked.first, &asked.aDay, &asked.each);
  return asked;
}

TEST(Story, CarriesAPlayerThroughFourWeeks) { playWeeks(visits(), 18, 28); }

}  // namespace
}  // namespace content
