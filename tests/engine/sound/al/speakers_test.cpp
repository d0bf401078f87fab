#include "engine/sound/al/speakers.h"

#include <gtest/gtest.h>

namespace engine {
namespace {

// Whoever has no sound card learns it from us, not from ten lines of the libraries that look for one.
TEST(Speakers, LookForASoundCardInSilence) {
  testing::internal::CaptureStderr();
  const al::Speakers speakers;
  std::fputs("and we can speak again", stderr);
  EXPECT_EQ(testing::internal::GetCapturedStderr(), "and we can speak again");
}

}  // namespace
}  // namespace engine
