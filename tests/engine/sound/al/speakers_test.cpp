#include "engine/sound/al/speakers.h"

#include <gtest/gtest.h>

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

// A second of silence as a WAV file.
std::string silence() {
  constexpr uint32_t kRate = 8000, kBytes = kRate * 2;
  std::string file = "RIFF";
  const auto number = [&](uint32_t value, int bytes) {
    for (int i = 0; i < bytes; ++i) file += static_cast<char>(value >> (8 * i));
  };
  number(36 + kBytes, 4), file += "WAVEfmt ", number(16, 4), number(1, 2), number(1, 2), number(kRate, 4);
  number(kRate * 2, 4), number(2, 2), number(16, 2), file += "data", number(kBytes, 4);
  return file + std::string(kBytes, '\0');
}

// The library writes to a file instead of a sound card. A full disk stands for a headset that was pulled out; then
// another device appears.
[[noreturn]] void loseACard() {
  base::MainThread::adopt();
  const base::TempFolder folder;
  const std::string card = folder.file("card"), settings = folder.file("settings");
  std::filesystem::create_symlink("/dev/full", card);
  base::writeFile(settings, "[general]\ndrivers = wave\n[wave]\nfile = " + card + "\n");
  ::setenv("ALSOFT_CONF", settings.c_str(), 1);
  ::setenv("ALSOFT_DRIVERS", "wave", 1);
  const auto clock = std::make_shared<base::ManualClock>();
  const base::Hold held = base::useClock(clock);
  const AudioClip clip(silence());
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

}  // namespace
}  // namespace engine
