#include "engine/sound/al/speakers.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstring>
#include <filesystem>
#include <thread>

#include "base/io/files.h"
#include "base/tasks/clock.h"
#include "base/tasks/thread_queue.h"
#include "engine/sound/audio_clip.h"

namespace engine {
namespace {

// Without a sound card the game reports it once; the libraries would print ten lines.
TEST(Speakers, LookForASoundCardInSilence) {
  testing::internal::CaptureStderr();
  const al::Speakers speakers;
  std::fputs("and we can speak again", stderr);
  EXPECT_EQ(testing::internal::GetCapturedStderr(), "and we can speak again");
}

// A square wave as a WAV file.
std::string square(int16_t height, uint32_t seconds = 1) {
  constexpr uint32_t kRate = 8000;
  const uint32_t size = kRate * 2 * seconds;
  std::string file = "RIFF";
  const auto number = [&](uint32_t value, int bytes) {
    for (int i = 0; i < bytes; ++i) file += static_cast<char>(value >> (8 * i));
  };
  number(36 + size, 4), file += "WAVEfmt ", number(16, 4), number(1, 2), number(1, 2), number(kRate, 4);
  number(kRate * 2, 4), number(2, 2), number(16, 2), file += "data", number(size, 4);
  for (uint32_t i = 0; i < size / 2; ++i) number(static_cast<uint16_t>(i % 20 < 10 ? height : -height), 2);
  return file;
}

// The library writes to a file instead of a sound card.
void useAsCard(const std::string& file, const std::string& settings) {
  base::writeFile(settings, "[general]\ndrivers = wave\nsample-type = float32\n[wave]\nfile = " + file + "\n");
  ::setenv("ALSOFT_CONF", settings.c_str(), 1);
  ::setenv("ALSOFT_DRIVERS", "wave", 1);
}

// A full disk stands for a headset that was pulled out; then
// another device appears.
[[noreturn]] void loseACard() {
  base::MainThread::adopt();
  const base::TempFolder folder;
  const std::string card = folder.file("card"), settings = folder.file("settings");
  std::filesystem::create_symlink("/dev/full", card);
  useAsCard(card, settings);
  const auto clock = std::make_shared<base::ManualClock>();
  const base::Hold held = base::useClock(clock);
  const AudioClip clip(square(0));
  const VoiceState voice{1, 1, &clip, 0, 1, 1, true};
  al::Speakers speakers;
  if (speakers.silent()) std::exit(2);
  speakers.play({&voice, 1});
  std::filesystem::remove(card);
  const auto written = [&] { return base::fileExists(card) && std::filesystem::file_size(card) > 1000; };
  while (!written()) {
    clock->advance(1.1);
    base::MainThread::queue()->run();
    speakers.play({&voice, 1});
    std::this_thread::sleep_for(std::chrono::milliseconds(5));
  }
  std::exit(0);
}

TEST(SpeakersDeathTest, GoOnWhenAnotherCardComes) {
  GTEST_FLAG_SET(death_test_style, "threadsafe");  // the library reads its settings once per program
  EXPECT_EXIT(loseACard(), testing::ExitedWithCode(0), "");
}

// What the sound card gets from voices that begin at this second, both channels in turn. Nothing if the library cannot
// write to a file.
std::vector<float> heard(const std::string& sound, uint64_t count, float from) {
  base::MainThread::adopt();
  const AudioClip clip(sound);
  std::vector<VoiceState> voices;
  for (uint64_t id = 1; id <= count; ++id) voices.push_back({id, 1, &clip, from, 1, 1, true});
  const base::TempFolder folder;
  const std::string card = folder.file("card");
  useAsCard(card, folder.file("settings"));
  {
    al::Speakers speakers;
    if (speakers.silent()) return {};
    constexpr size_t kEnough = 200'000;  // bytes
    while (!base::fileExists(card) || std::filesystem::file_size(card) < kEnough) {
      base::MainThread::queue()->run();
      speakers.play(voices);
      std::this_thread::sleep_for(std::chrono::milliseconds(5));
    }
  }
  const std::string file = base::readFile(card);
  const size_t begin = file.find("data") + 8;
  std::vector<float> samples((file.size() - begin) / sizeof(float));
  std::memcpy(samples.data(), file.data() + begin, samples.size() * sizeof(float));
  return samples;
}

float highest(std::span<const float> samples) {
  float most = 0;
  for (const float sample : samples) most = std::max(most, std::abs(sample));
  return most;
}

// Ends with the highest sample in percent of what a sound card can play.
[[noreturn]] void playManyAtOnce() {
  std::exit(static_cast<int>(std::lround(highest(heard(square(30000), 12, 0)) * 100)));
}

TEST(SpeakersDeathTest, ManySoundsAtOnceDoNotDistort) {
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  const auto isLoudAndClean = [](int status) { return WEXITSTATUS(status) > 50 && WEXITSTATUS(status) <= 100; };
  EXPECT_EXIT(playManyAtOnce(), isLoudAndClean, "");
}

// Music that was muted continues within a note: ends with 0 if that does not click.
[[noreturn]] void playFromTheMiddle() {
  const std::vector<float> samples = heard(square(16000, 10), 1, 5);
  const auto begins = std::ranges::find_if(samples, [](float sample) { return std::abs(sample) > 1e-4f; });
  const std::span<const float> sound(begins, samples.end());
  std::exit(sound.size() > 1000 && highest(sound.first(200)) < highest(sound) / 4 ? 0 : 1);
}

TEST(SpeakersDeathTest, MusicContinuesWithoutAClick) {
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  EXPECT_EXIT(playFromTheMiddle(), testing::ExitedWithCode(0), "");
}

}  // namespace
}  // namespace engine
