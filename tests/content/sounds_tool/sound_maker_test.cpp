/*
 * Tests the making of stereo sounds from JSON descriptions: loops keep their length and loudness,
 * voices stay in range and fade out, a description can be moved to F major, and faulty ones are
 * refused with a message that names the cause. makeFromText() joins parsing and making for these
 * tests.
 */
#include "content/sounds_tool/sound_maker.h"

#include <gtest/gtest.h>

#include <cmath>

#include "base/data/json.h"
#include "base/text/text.h"

namespace content {
namespace {

engine::Stereo makeFromText(const std::string& text) { return makeSound(base::parseJson(text)); }

TEST(Sounds, LoopsKeepTimeAndNothingClips) {
  const std::string loop =
      R"({"tempo": 120, "loop": true, "room": 0.8, "level": -20, "parts": [{"voice": "bell", "notes": "C6:3 C6:1"}]})";
  const engine::Stereo bells = makeFromText(loop);
  // Four beats at 120 a minute last two seconds; a tail that lengthened the loop would put it out
  // of time.
  EXPECT_EQ(bells.left.size(),
            size_t{2 * engine::kSamplesPerSecond});  // the echo continues at the beginning of the loop
  float peak = 0, first = 0;
  for (const float sample : bells.left) peak = std::max(peak, std::abs(sample));
  for (int i = 0; i < 2000; ++i) first = std::max(first, std::abs(bells.left[i]));
  EXPECT_LT(peak, .95);
  EXPECT_NEAR(loudness(bells), -20, .3);
  EXPECT_GT(first, 0);
  EXPECT_EQ(makeFromText(loop).left, bells.left);  // the same description gives the same sound
  EXPECT_EQ(asVorbis(bells).substr(0, 4), "OggS");

  for (const auto name : engine::instrumentNames()) {
    const engine::Stereo sound =
        makeFromText(R"({"parts": [{"voice": ")" + std::string(name) + R"(", "notes": "C5:.3"}]})");
    for (const float sample : sound.left) ASSERT_TRUE(std::abs(sample) <= 1) << name;
    // The sound has to end near zero, because one cut off at a higher value would click.
    EXPECT_LT(std::abs(sound.left.back()), .01) << name;
  }
}

TEST(Sounds, FanfaresInFAreAFourthHigher) {
  // The opening brace is left out, so that each side can put its own fields before the parts.
  const std::string parts = R"("parts": [{"voice": "pop", "notes": "C5:.3"}]})";  // sounds the same each time
  const base::Value fanfare = base::parseJson(R"({"inF": true, )" + parts);
  ASSERT_TRUE(hasVersionInF(fanfare));
  const engine::Stereo higher = makeSound(inFMajor(fanfare)),
                       expected = makeFromText(base::replaceAll("{" + parts, "C5", "F5"));
  // Equal lengths keep the index below inside both sounds, and show that the move changes the
  // pitch but not the duration.
  ASSERT_EQ(higher.left.size(), expected.left.size());
  for (size_t i = 0; i < higher.left.size(); ++i) ASSERT_NEAR(higher.left[i], expected.left[i], 1e-3) << i;
}

TEST(Sounds, FaultsNameThePartAndTheCause) {
  const std::pair<const char*, const char*> rows[] = {
      {R"({"parts": [{"voice": "wood", "notes": "H5"}]})", "part 1: \"H5\" is not a pitch"},
      {R"({"parts": [{"voice": "wood", "notes": "C"}]})", "part 1: a pitch needs its octave: C5"},
      {R"({"parts": [{"voice": "wood", "notes": "$a"}]})", "part 1: there is no phrase $a"},
      {R"({"phrases": {"a": "$a"}, "parts": [{"voice": "wood", "notes": "$a"}]})",
       "part 1: the phrases contain each other"},
      {R"({"parts": [{"voice": "wood", "note": "C5"}]})", "part 1: there is no field \"note\""},
      {R"({"tempo": 5, "parts": []})", "\"tempo\" needs a number from 20 to 300"},
      {R"({"parts": []})", "nothing is played"}};
  for (const auto& [text, message] : rows) {
    try {
      makeFromText(text);
      // Reached only when nothing was thrown; the loop still goes on to the next row.
      ADD_FAILURE() << text;
    } catch (const base::BadFormat& error) {
      EXPECT_EQ(error.message(), message);
    }
  }
}

}  // namespace
}  // namespace content
