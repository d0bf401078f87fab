/*
 * Plays four weeks at the rhythm of visits given in CITY_VISITS, keeping the defaults for whatever
 * part of it does not parse.
 */
#include <gtest/gtest.h>

#include <cstdio>
#include <cstdlib>

#include "tests/content/story/weeks.h"

namespace content {
namespace {

Visits readVisits() {
  Visits result;
  if (const char* text = std::getenv("CITY_VISITS"))
    std::sscanf(text, "%lf %dx%lf", &result.first, &result.aDay, &result.each);
  return result;
}

TEST(Story, CarriesAPlayerThroughFourWeeks) { playWeeks(readVisits(), 18, 28); }

}  // namespace
}  // namespace content
