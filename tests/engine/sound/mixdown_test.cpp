#include "engine/sound/mixdown.h"

#include <gtest/gtest.h>

#include <cmath>
#include <latch>
#include <numbers>
#include <thread>

#include "base/tasks/pool.h"
#include "tests/kit/scene/stage.h"
#include "tests/kit/wave.h"

namespace engine {
namespace {

using Samples = std::vector<float>;

float peakOf(std::span<const float> samples) {
  float peak = 0;
  for (const float sample : samples) peak = std::max(peak, std::abs(sample));
  return peak;
}

float highestLeap(std::span<const float> samples) {
  float leap = 0;
  for (size_t i = 1; i < samples.size(); ++i) leap = std::max(leap, std::abs(samples[i] - samples[i - 1]));
  return leap;
}

// A second of a sine wave, in full waves.
std::string sineWave(double hz, double height, double phase = 0) {
  Stereo sound;
  for (int i = 0; i < kSamplesPerSecond; ++i)
    sound.left.push_back(
        static_cast<float>(height * std::sin(2 * std::numbers::pi * hz * i / kSamplesPerSecond + phase)));
  sound.right = sound.left;
  return kit::asWave(sound);
}

class MixdownTest : public testing::Test {
 protected:
  Samples mixNext(double seconds) { return mixdown.mix(static_cast<size_t>(seconds * kSamplesPerSecond)).left; }
  // Nobody can compute its notes, so it is silent for that long. Then they are ready.
  void playWhileWorkersAreBusy(const VoiceState& voice, double seconds) {
    std::latch release(1);
    for (unsigned i = 0; i < 2 * std::thread::hardware_concurrency() + 8; ++i)
      base::Pool::post([&] { release.wait(); });
    mixdown.play({&voice, 1});
    EXPECT_EQ(peakOf(mixNext(seconds)), 0);
    release.count_down();
    base::Pool::waitUntilIdle();
  }

  kit::Stage stage;
  Mixdown mixdown;
};

TEST_F(MixdownTest, ManySoundsAtOnceDoNotDistort) {
  // The second one never has a sample at its peaks: they lie in the middle between two.
  const AudioClip low(sineWave(110, .9)), high(sineWave(kSamplesPerSecond / 4.0, .9, std::numbers::pi / 4));
  for (const AudioClip* clip : {&low, &high}) {
    std::vector<VoiceState> voices;
    for (uint64_t id = 1; id <= 12; ++id) voices.push_back({id, 1, clip, 0, 1, 1, true});
    mixdown.play(voices);
    const Samples samples = mixNext(.5);
    const float peak = peakOf(samples) * (clip == &high ? std::numbers::sqrt2_v<float> : 1);
    EXPECT_LE(peak, .8913f) << "-1 dBFS";
    EXPECT_GT(peak, .85f);
    EXPECT_GT(peakOf(std::span(samples).last(kSamplesPerSecond / 100)), .6f) << "it stays loud";
    mixdown.clear();
    mixNext(.5);
  }
}

// A peak may lie anywhere in the pieces for which the sound card asks.
TEST_F(MixdownTest, PeaksAreLoweredTheSameInPiecesOfAnyLength) {
  const AudioClip clip(sineWave(kSamplesPerSecond / 4.0, .9, std::numbers::pi / 4));
  std::vector<VoiceState> voices;
  for (uint64_t id = 1; id <= 12; ++id) voices.push_back({id, 1, &clip, 0, 1, 1, false});
  const auto begins = [&](size_t piece) {
    Mixdown newMixdown;
    newMixdown.play(voices);
    Samples samples;
    while (samples.size() < 300) std::ranges::copy(newMixdown.mix(piece).left, std::back_inserter(samples));
    samples.resize(300);
    return samples;
  };
  const Samples atOnce = begins(300);
  for (size_t piece = 126; piece < 140; ++piece) EXPECT_EQ(begins(piece), atOnce) << piece;
}

TEST_F(MixdownTest, TheShortestLoopSoundsAtTheHighestPitch) {
  const AudioClip dot(kit::asWave({{.5f}, {.25f}}));
  const VoiceState voice{1, 1, &dot, 0, 1, 8, true};
  mixdown.play({&voice, 1});
  mixNext(.1);
  const Stereo sound = mixdown.mix(kSamplesPerSecond / 10);
  for (const float sample : sound.left) ASSERT_NEAR(sample, .5f, .01f) << "a gap between two rounds";
  for (const float sample : sound.right) ASSERT_NEAR(sample, .25f, .01f);
}

TEST_F(MixdownTest, NothingClicks) {
  const AudioClip clip(sineWave(110, .5));
  const float smooth = .5f * 2 * std::numbers::pi_v<float> * 110 / kSamplesPerSecond * 1.1f;
  VoiceState voice{1, 1, &clip, .2523f, 1, 1, true};
  Samples allSamples;
  const auto hear = [&](std::span<const VoiceState> voices, double seconds) {
    mixdown.play(voices);
    const Samples samples = mixNext(seconds);
    allSamples.insert(allSamples.end(), samples.begin(), samples.end());
    return peakOf(std::span(samples).last(100));
  };
  EXPECT_GT(hear({&voice, 1}, 3), .1f) << "it continues while a frame takes long";
  voice.gain = .2f;
  hear({&voice, 1}, .1033);
  ++voice.playId;  // moved to another place
  voice.time = .7f;
  hear({&voice, 1}, .1071);
  EXPECT_EQ(hear({}, .1), 0);
  EXPECT_LT(highestLeap(allSamples), smooth);
  EXPECT_NEAR(peakOf(allSamples), .5f, .01f);
}

TEST_F(MixdownTest, ASoundEndsOnceAndAtItsPitch) {
  const AudioClip clip(sineWave(441, .5));
  const VoiceState voice{1, 1, &clip, 0, 1, 2, false};
  mixdown.play({&voice, 1});
  const Samples samples = mixNext(.4);
  int waves = 0;
  for (size_t i = 1; i < samples.size(); ++i) waves += samples[i - 1] < 0 && samples[i] >= 0;
  EXPECT_NEAR(waves, 882 * .4, 4);
  mixNext(.2);
  mixdown.play({&voice, 1});  // the game's clock is a little late
  EXPECT_EQ(peakOf(mixNext(.2)), 0);
}

// Music is computed from its score, by a worker: not by the frames, which may hang while the game loads.
TEST_F(MixdownTest, MusicContinuesWithoutFrames) {
  const AudioClip tune(R"({"tempo": 120, "gain": 0.5, "parts": [{"voice": "pad", "notes": "C4+E4:40"}]})");
  const VoiceState voice{1, 1, &tune, 0, 1, 1, true};
  mixdown.play({&voice, 1});
  base::Pool::waitUntilIdle();
  mixNext(1);
  for (int tenth = 0; tenth < 100; ++tenth) ASSERT_GT(peakOf(mixNext(.1)), .05f) << tenth;
}

// The first notes take long to compute, and the frame must not wait for them.
TEST_F(MixdownTest, MusicIsNotCutOffIfItBeginsLate) {
  const AudioClip tune(R"({"tempo": 60, "gain": 0.5, "parts": [{"voice": "wood", "notes": "C5 -:9"}]})");
  playWhileWorkersAreBusy({1, 1, &tune, 0, 1, 1, true}, .3);
  EXPECT_GT(peakOf(mixNext(.1)), .05f);
}

// Muted music that returns in the middle would stop the frame until all its notes that ring there are computed.
TEST_F(MixdownTest, MusicThatReturnsWaitsForAWorkerAndThenIsOnTime) {
  const AudioClip tune(R"({"tempo": 60, "gain": 0.5, "parts": [{"voice": "pad", "notes": "C4:2 -:4 C4:9"}]})");
  playWhileWorkersAreBusy({1, 1, &tune, 1, 1, 1, true}, .5);
  EXPECT_GT(peakOf(mixNext(.4)), .05f);
  mixNext(2.1);
  EXPECT_LT(peakOf(mixNext(1.9)), .01f) << "the rest before the second note";
  EXPECT_GT(peakOf(mixNext(.3)), .05f);
}

// While the sound card has no time to play, the game's clock continues.
TEST_F(MixdownTest, MusicCatchesUpAfterGaps) {
  constexpr int kLength = 60, kFrame = 882;  // seconds, samples
  Stereo rising;                             // each sample tells its place
  for (int i = 0; i < kLength * kSamplesPerSecond; ++i)
    rising.left.push_back(static_cast<float>(i) / (2.0f * kLength * kSamplesPerSecond));
  rising.right = rising.left;
  const AudioClip clip(kit::asWave(rising));
  VoiceState voice{1, 1, &clip, 0, 1, 1, true};
  const auto lateness = [&](int frames, bool gap) {
    float heardTime = 0;
    for (int i = 0; i < frames; ++i, voice.time += static_cast<float>(kFrame) / kSamplesPerSecond) {
      mixdown.play({&voice, 1});
      if (!gap) heardTime = mixdown.mix(kFrame).left.back() * 2 * kLength;
    }
    return voice.time - heardTime;
  };
  EXPECT_NEAR(lateness(50, false), 0, .01);
  lateness(10, true);
  EXPECT_NEAR(lateness(50, false), .2, .01);
  EXPECT_NEAR(lateness(50 * 45, false), 0, .04);
}

}  // namespace
}  // namespace engine
