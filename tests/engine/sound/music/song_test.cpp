/*
 * Checks how a text score becomes notes, how instruments turn notes into samples, and how a song
 * mixes and repeats them. Instruments take a random source, so a fixed seed makes a stroke
 * repeatable. Sound is judged by measuring: phase for tuning, correlation for likeness, peaks for
 * loudness and leaps between samples for clicks. The last test lists scores that must be refused
 * with BadFormat.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <complex>
#include <numbers>
#include <numeric>

#include "base/data/json.h"
#include "engine/sound/music/score.h"
#include "engine/sound/music/song.h"

namespace engine {
namespace {

TEST(Score, ReadsPitchesLengthsAndPhrases) {
  // The phrase is expanded in place and the bar adds no note: 1 + .5 + 2 + 1 + 1 + 1 = 6.5 beats
  // in six notes.
  const auto notes = readNotes("A4 C5+E5:.5@.25 -:2 $tail | A4", {{"tail", "Bb3:1 F#4"}});
  ASSERT_EQ(notes.size(), 6u);
  EXPECT_DOUBLE_EQ(notes[0].pitches[0], 440);
  EXPECT_NEAR(notes[1].pitches[1], 659.26, .01);
  EXPECT_EQ(notes[1].force, .25);
  EXPECT_TRUE(notes[2].pitches.empty());
  EXPECT_NEAR(notes[3].pitches[0], 233.08, .01);
  EXPECT_NEAR(notes[4].pitches[0], 369.99, .01);
  EXPECT_DOUBLE_EQ(beatsOf(notes), 6.5);

  // A rhythm step lasts half a beat and the pattern repeats: x at steps 0 and 3 gives 0 and 1.5,
  // then 2 and 3.5 for the second note.
  const auto chords = withRhythm(readNotes("C4:2 G4:2", {}), "x..x");
  std::vector<double> times;
  for (const Note& note : chords) times.push_back(note.at);
  EXPECT_EQ(times, (std::vector<double>{0, 1.5, 2, 3.5}));
  EXPECT_GT(chords[2].pitches[0], chords[1].pitches[0]);
}

// How far a voice is from its pitch, measured by its phase over a while.
double centsOff(std::string_view voice, double hz) {
  base::Random random(1);
  const std::vector<float> sound = findInstrument(voice)({hz, 1.5, 1}, random);
  // Compares a fifth of a second with a pure wave of the wanted pitch. That wave counts from
  // sample 0, so a voice in tune gives the same phase wherever the window begins.
  const auto phase = [&](size_t from) {
    std::complex<double> sum;
    for (size_t i = from; i < from + kSamplesPerSecond / 5; ++i)
      sum +=
          double{sound[i]} * std::polar(1.0, -2 * std::numbers::pi * hz * static_cast<double>(i) / kSamplesPerSecond);
    return std::arg(sum);
  };
  constexpr size_t interval = kSamplesPerSecond / 10;
  // A voice 1 Hz too high at 440 Hz gains .1 turn in the .1 s between the windows, which gives 3.9
  // cents. The remainder takes the shortest way round, so only errors below 5 Hz are measured
  // truly.
  const double turn =
      std::remainder(phase(kSamplesPerSecond / 5 + interval) - phase(kSamplesPerSecond / 5), 2 * std::numbers::pi);
  return 1200 * std::log2(1 + turn / (2 * std::numbers::pi) * kSamplesPerSecond / interval / hz);
}

TEST(Band, TheGuitarIsInTune) {
  for (const double hz : {196.0, 261.63, 293.66, 392.0, 440.0, 523.25}) EXPECT_NEAR(centsOff("guitar", hz), 0, 3) << hz;
}

// 1 if one sound is the other, only louder or softer.
double likeness(const std::vector<float>& a, const std::vector<float>& b) {
  const auto product = [](const auto& x, const auto& y) {
    return std::inner_product(x.begin(), x.begin() + static_cast<long>(std::min(x.size(), y.size())), y.begin(), 0.0);
  };
  // Loudness cancels out: if b is 2a, this is 2 / sqrt(1 * 4) = 1.
  return product(a, b) / std::sqrt(product(a, a) * product(b, b));
}

TEST(Voices, InstrumentsSoundDifferentByForceAndFromStrokeToStroke) {
  for (const char* name : {"marimba", "thumb", "guitar", "bell", "bass", "reed", "flute", "pad", "kick", "clap"}) {
    const auto stroke = [&](double force, uint64_t luck) {
      base::Random random(luck);
      return findInstrument(name)({440, .6, force}, random);
    };
    // The same seed leaves force as the only difference; in the next check, the same force leaves
    // only chance.
    EXPECT_LT(likeness(stroke(.3, 5), stroke(1, 5)), .999) << name;
    EXPECT_LT(likeness(stroke(.8, 5), stroke(.8, 6)), .999) << name;
  }
}

TEST(Voices, FadeWhenTheirNoteEnds) {
  for (const char* name : {"guitar", "bass"}) {
    const auto loudness = [&](double seconds) {
      base::Random random(1);
      const std::vector<float> sound = findInstrument(name)({220, seconds, 1}, random);
      // At .4 s the short note is over, while the long one still has .6 s to go.
      constexpr size_t kFrom = kSamplesPerSecond * 2 / 5;
      return *std::max_element(sound.begin() + kFrom, sound.begin() + kFrom + kSamplesPerSecond / 20);
    };
    EXPECT_LT(loudness(.1), loudness(1) / 4) << name;
  }
}

constexpr const char* kSong = R"({"tempo": 120, "room": 0.5, "gain": 3, "parts": [
    {"voice": "kick", "notes": "C3:2"}, {"voice": "marimba", "notes": "C4+E4+G4:2"}, {"voice": "pad", "notes": "C4:2"}]})";

TEST(Song, LeavesRoomForEffectsAndHasNoClicks) {
  Song song(base::parseJson(kSong));
  EXPECT_EQ(song.band().length(), size_t{kSamplesPerSecond});
  int highest = 0, leap = 0, before = 0;
  for (int stretch = 0; stretch < 12; ++stretch) {  // three rounds
    const std::vector<int16_t> samples = song.play(kSamplesPerSecond / 4);
    // Left and right alternate, so this follows the left channel only. `before` outlives the
    // stretch, so leaps across the seams count too.
    for (size_t i = 0; i < samples.size(); i += 2) {
      highest = std::max(highest, std::abs(samples[i]));
      leap = std::max(leap, std::abs(samples[i] - std::exchange(before, samples[i])));
    }
  }
  EXPECT_LE(highest, 16384);
  EXPECT_GT(highest, 15500);
  EXPECT_LT(leap, 3300) << "a click, perhaps between two stretches or rounds";
}

TEST(Song, APartIsLoudestOnItsOwnSide) {
  for (const bool isRight : {false, true}) {
    Song song(base::parseJson(R"({"parts": [{"voice": "flute", "notes": "C5:4", "pan": )" +
                              std::string(isRight ? "1" : "-1") + "}]}"));
    const std::vector<int16_t> samples = song.play(kSamplesPerSecond);
    int highest[2] = {};
    for (size_t i = 0; i < samples.size(); ++i) highest[i % 2] = std::max(highest[i % 2], std::abs(samples[i]));
    EXPECT_GT(highest[isRight], 4 * highest[!isRight]) << isRight;
  }
}

TEST(Song, ContinuesFromAnyPlace) {
  constexpr size_t kPlace = 3 * kSamplesPerSecond / 2;
  const base::Value score = base::parseJson(
      R"({"tempo": 60, "gain": 0.3, "parts": [{"voice": "bell", "notes": "C5 E5 G5 C6"}, {"voice": "guitar", "notes": "C3:4"}]})");
  Song whole(score), late(score);
  whole.play(kPlace);
  late.play(5 * kSamplesPerSecond);  // already in its second round
  // At 1.5 s the guitar has sounded since 0 s and E5 began at 1 s, so seeking must restore notes
  // that began earlier.
  late.seek(kPlace);
  const std::vector<int16_t> expected = whole.play(kSamplesPerSecond), heard = late.play(kSamplesPerSecond);
  for (size_t i = 0; i < heard.size(); ++i) ASSERT_NEAR(heard[i], expected[i], 40) << i;
}

TEST(Score, RefusesWhatWouldNeverEnd) {
  std::string phrases;
  // Phrases a to g each name the next one 100 times, so $a would unfold to 100^7 = 10^14 notes.
  for (char name = 'a'; name < 'h'; ++name) {
    phrases += std::string(name > 'a' ? ", \"" : "\"") + name + "\": \"";
    for (int i = 0; i < 100; ++i) phrases += std::string(" $") + static_cast<char>(name + 1);
    phrases += "\"";
  }
  const std::string begins = R"({"phrases": {)" + phrases + R"(, "h": "C5"}, "parts": [{"voice": "wood", "notes": )";
  EXPECT_THROW(Band(base::parseJson(begins + R"("$a"}]})")), base::BadFormat);
  for (const char* notes : {R"("C5:1000")", R"("C5:1e12", "rhythm": "x")", R"("C5:90000 C5:90000", "rhythm": "x")"})
    EXPECT_THROW(Band(base::parseJson(begins + notes + "}]}")), base::BadFormat) << notes;
  // Each of these would have to be computed at once.
  std::string crowd;
  // Length 0 puts all 1000 chords at the same moment. The final C5:9 gives the score a length, so
  // it is not refused for having none.
  for (int i = 0; i < 1000; ++i) crowd += "C5+E5:0 ";
  EXPECT_THROW(Band(base::parseJson(R"({"parts": [{"voice": "wood", "notes": ")" + crowd + R"(C5:9"}]})")),
               base::BadFormat);
  EXPECT_THROW(Song(base::parseJson(R"({"parts": [{"voice": "wood", "notes": "C5:0"}]})")), base::BadFormat);
  EXPECT_THROW(Band(base::parseJson(R"({"phrases": {"a": 5}, "parts": [{"voice": "wood", "notes": "C5"}]})")),
               base::BadFormat);
}

}  // namespace
}  // namespace engine
