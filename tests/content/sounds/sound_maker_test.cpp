/*
 * Tests the way from a JSON description to a finished recording: notation is read into notes,
 * voices turn them into samples, and the result is measured or encoded. The checks rest on figures
 * taken from the samples, such as length, peak, loudness and phase, not on stored reference
 * sounds. Three tests go through made(); the score test calls the note reader directly and the
 * tuning test a single voice.
 */
#include "content/sounds/sound_maker.h"

#include <gtest/gtest.h>

#include <cmath>
#include <complex>
#include <numbers>

#include "base/data/json.h"
#include "content/sounds/score.h"
#include "content/sounds/voices.h"

namespace content {
namespace {

Recording made(const std::string& text) { return makeSound(base::parseJson(text)); }

TEST(Score, ReadsPitchesLengthsAndPhrases) {
  // The bar line adds no note, $tail is replaced by its two notes, and a note without a length
  // lasts one beat: 1 + .5 + 2 + 1 + 1 + 1 = 6.5.
  const auto notes = readNotes("A4 C5+E5:.5@.25 -:2 $tail | A4", {{"tail", "Bb3:1 F#4"}});
  ASSERT_EQ(notes.size(), 6u);
  EXPECT_DOUBLE_EQ(notes[0].pitches[0], 440);
  EXPECT_NEAR(notes[1].pitches[1], 659.26, .01);
  EXPECT_EQ(notes[1].force, .25);
  EXPECT_TRUE(notes[2].pitches.empty());
  EXPECT_NEAR(notes[3].pitches[0], 233.08, .01);
  EXPECT_NEAR(notes[4].pitches[0], 369.99, .01);
  EXPECT_DOUBLE_EQ(beatsOf(notes), 6.5);

  // Each sign of the pattern is half a beat, so four cover two beats; it then begins again at beat
  // 2, where the pitch has changed to G4.
  const auto chords = struck(readNotes("C4:2 G4:2", {}), "x..x");
  std::vector<double> times;
  for (const Note& note : chords) times.push_back(note.at);
  EXPECT_EQ(times, (std::vector<double>{0, 1.5, 2, 3.5}));
  EXPECT_GT(chords[2].pitches[0], chords[1].pitches[0]);
}

TEST(Sounds, LoopsKeepTimeAndNothingClips) {
  const std::string loop =
      R"({"tempo": 120, "loop": true, "room": 0.8, "level": -20, "parts": [{"voice": "bell", "notes": "C6:3 C6:1"}]})";
  const Recording bells = made(loop);
  EXPECT_EQ(bells.left.size(), size_t{2 * kRate});  // the echo continues at the beginning of the loop
  float peak = 0, first = 0;
  for (const float sample : bells.left) peak = std::max(peak, std::abs(sample));
  for (int i = 0; i < 2000; ++i) first = std::max(first, std::abs(bells.left[i]));
  EXPECT_LT(peak, .95);
  EXPECT_NEAR(loudness(bells.left, bells.right), -20, .3);
  EXPECT_GT(first, 0);
  EXPECT_EQ(made(loop).left, bells.left);  // the same description gives the same sound
  EXPECT_EQ(asVorbis(bells).substr(0, 4), "OggS");
  // 44 bytes of header, then two channels of 16 bits for each sample.
  EXPECT_EQ(asWave(bells).size(), 44 + bells.left.size() * 4);

  for (const auto name : voiceNames()) {
    const Recording one = made(R"({"parts": [{"voice": ")" + std::string(name) + R"(", "notes": "C5:.3"}]})");
    // Written as a comparison that must hold, so that NaN fails too.
    for (const float sample : one.left) ASSERT_TRUE(std::abs(sample) <= 1) << name;
    EXPECT_LT(std::abs(one.left.back()), .01) << name;
  }
}

// How far a voice is from its pitch, measured by its phase over a while.
double centsOff(std::string_view voice, double hz) {
  base::Random random(1);
  const std::vector<float> sound = findVoice(voice)({hz, 1.5, 1}, random);
  // Compares a fifth of a second with a pure tone counted from sample 0, so a sound at exactly hz
  // has the same phase wherever the window starts.
  const auto phase = [&](size_t from) {
    std::complex<double> sum;
    for (size_t i = from; i < from + kRate / 5; ++i)
      sum += double{sound[i]} * std::polar(1.0, -2 * std::numbers::pi * hz * static_cast<double>(i) / kRate);
    return std::arg(sum);
  };
  constexpr size_t apart = kRate / 10;
  // The drift between two windows a tenth of a second apart gives the error: .01 of a turn is .1
  // Hz, about .4 cents at 440 Hz. Folding to half a turn limits this to errors below 5 Hz.
  const double turn = std::remainder(phase(kRate / 5 + apart) - phase(kRate / 5), 2 * std::numbers::pi);
  return 1200 * std::log2(1 + turn / (2 * std::numbers::pi) * kRate / apart / hz);
}

TEST(Sounds, MusicLeavesRoomForEffects) {
  const Recording song = made(R"({"tempo": 120, "loop": true, "level": -12, "parts": [
    {"voice": "kick", "notes": "C3:2"}, {"voice": "marimba", "notes": "C4+E4+G4:2"}, {"voice": "pad", "notes": "C4:2"}]})");
  // Starts from the last sample, so the first leap measured is the seam of the loop.
  float highest = 0, leap = 0, before = song.left.back();
  for (const float sample : song.left) {
    highest = std::max(highest, std::abs(sample));
    leap = std::max(leap, std::abs(sample - std::exchange(before, sample)));
  }
  EXPECT_NEAR(highest, .5f, .01f);
  EXPECT_LT(leap, .1f) << "a click, perhaps where the loop begins again";
  EXPECT_FLOAT_EQ(song.beat, .5f);
}

TEST(Sounds, TheGuitarIsInTune) {
  for (const double hz : {196.0, 261.63, 293.66, 392.0, 440.0, 523.25}) EXPECT_NEAR(centsOff("guitar", hz), 0, 3) << hz;
}

TEST(Sounds, NameWhatIsWrong) {
  // The row with tempo 5 has no parts either, so it also shows that the tempo is checked first.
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
      made(text);
      ADD_FAILURE() << text;
    } catch (const base::BadFormat& error) {
      EXPECT_EQ(error.message(), message);
    }
  }
}

}  // namespace
}  // namespace content
