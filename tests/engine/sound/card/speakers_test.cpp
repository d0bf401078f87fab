#include "engine/sound/card/speakers.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>

#include "base/io/files.h"
#include "base/tasks/clock.h"
#include "tests/kit/scene/stage.h"
#include "tests/kit/wait.h"

namespace engine {
namespace {

// Without a sound card the game reports it once; the libraries would print ten lines.
TEST(Speakers, LookForASoundCardInSilence) {
  testing::internal::CaptureStderr();
  const Speakers speakers;
  std::fputs("and we can speak again", stderr);
  EXPECT_EQ(testing::internal::GetCapturedStderr(), "and we can speak again");
}

// The library writes to a file instead of a sound card.
class FileCard : public testing::Test {
 protected:
  FileCard() {
    ::setenv("SDL_AUDIODRIVER", "disk", 1);
    ::setenv("SDL_DISKAUDIOFILE", card.c_str(), 1);
    ::setenv("SDL_DISKAUDIODELAY", "1", 1);
  }
  ~FileCard() override {
    for (const char* name : {"SDL_AUDIODRIVER", "SDL_DISKAUDIOFILE", "SDL_DISKAUDIODELAY"}) ::unsetenv(name);
  }
  // Whether the card has been given a sound.
  bool sounds() const {
    const std::string written = base::fileExists(card) ? base::readFile(card) : "";
    return written.find_first_not_of('\0') != std::string::npos;
  }

  const kit::Stage stage;
  const base::TempFolder folder;
  const std::string card = folder.file("card");
  const std::shared_ptr<base::ManualClock> clock = std::make_shared<base::ManualClock>();
  const base::Hold held = base::useClock(clock);
  const AudioClip tune{R"({"gain": 0.5, "parts": [{"voice": "pad", "notes": "C4:20"}]})"};
  const VoiceState voice{1, 1, &tune, 0, 1, 1, true};
};

TEST_F(FileCard, AnotherOneContinuesWhenItIsLost) {
  std::filesystem::create_symlink("/dev/full", card);  // like a headset that is pulled out
  Speakers speakers;
  ASSERT_FALSE(speakers.silent());
  speakers.play({&voice, 1});
  std::filesystem::remove(card);
  kit::waitUntil([&] { return sounds(); },
                 [&] {
                   clock->advance(1.1);
                   speakers.play({&voice, 1});
                 });
}

// A touch must be heard at once, but a processor that is always busy needs more time for each buffer.
TEST_F(FileCard, GetsALongerBufferIfItWasLate) {
  Speakers speakers;
  EXPECT_LT(speakers.lag(), .04);
  for (int second = 0; second < 3; ++second) {
    const size_t before = base::readFile(card).size();
    clock->advance(1.1);
    kit::waitUntil([&] { return base::readFile(card).size() > before + 20'000; });  // it has asked again since
    speakers.play({&voice, 1});
  }
  EXPECT_GT(speakers.lag(), .08);
  std::filesystem::remove(card);
  speakers.pause(true);
  speakers.pause(false);
  kit::waitUntil([&] { return sounds(); });
}

TEST_F(FileCard, RestsDuringAPause) {
  Speakers speakers;
  speakers.play({&voice, 1});
  kit::waitUntil([&] { return sounds(); });
  speakers.pause(true);
  EXPECT_TRUE(speakers.silent());
  std::filesystem::remove(card);
  speakers.pause(false);
  kit::waitUntil([&] { return sounds(); });
}

}  // namespace
}  // namespace engine
