#include "engine/sound/card/speakers.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/ioctl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <csignal>
#include <cstdlib>
#include <filesystem>

#include "base/io/files.h"
#include "base/tasks/clock.h"
#include "engine/sound/music/instruments.h"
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
    ::setenv("SDL_DISKAUDIOFILE", cardFile.c_str(), 1);
    ::setenv("SDL_DISKAUDIODELAY", "1", 1);
  }
  ~FileCard() override {
    for (const char* name : {"SDL_AUDIODRIVER", "SDL_DISKAUDIOFILE", "SDL_DISKAUDIODELAY"}) ::unsetenv(name);
  }
  static void waitUntilOpen(const Speakers& speakers) {
    kit::waitUntil([&] { return !speakers.silent(); });
  }
  // Whether the card has been given a sound.
  bool hasPlayedSound() const {
    const std::string written = base::fileExists(cardFile) ? base::readFile(cardFile) : "";
    return written.find_first_not_of('\0') != std::string::npos;
  }

  static constexpr int kBuffer = 768;  // samples

  // Makes the card a pipe, so it plays as fast as the test reads.
  int openPipe() const {
    constexpr int kRoom = 4096;
    EXPECT_EQ(::mkfifo(cardFile.c_str(), 0600), 0);
    const int reader = ::open(cardFile.c_str(), O_RDWR | O_NONBLOCK | O_CLOEXEC);
    EXPECT_EQ(::fcntl(reader, F_SETPIPE_SZ, kRoom), kRoom);
    return reader;
  }
  // The next buffer, left and right in turn. First advances the clock by its length.
  std::vector<float> readBuffer(int reader) const {
    clock->advance(static_cast<double>(kBuffer) / kSamplesPerSecond);
    std::vector<float> samples(2 * kBuffer);
    char* const bytes = reinterpret_cast<char*>(samples.data());
    const size_t size = samples.size() * sizeof(float);
    size_t received = 0;
    kit::waitUntil([&] {
      const ssize_t count = ::read(reader, bytes + received, size - received);
      received += static_cast<size_t>(std::max<ssize_t>(count, 0));
      return received == size;
    });
    return samples;
  }

  const kit::Stage stage;
  const base::TempFolder folder;
  const std::string cardFile = folder.file("card");
  const std::shared_ptr<base::ManualClock> clock = std::make_shared<base::ManualClock>();
  const base::Hold usesClock = base::useClock(clock);
  const AudioClip tune{R"({"gain": 0.5, "parts": [{"voice": "pad", "notes": "C4:20"}]})"};
  const VoiceState voice{1, 1, &tune, 0, 1, 1, true};
};

TEST_F(FileCard, AnotherOneContinuesWhenItIsLost) {
  const int reader = openPipe();
  Speakers speakers;
  waitUntilOpen(speakers);
  speakers.play({&voice, 1});
  std::filesystem::remove(cardFile);
  std::signal(SIGPIPE, SIG_IGN);
  ::close(reader);  // like a headset that is pulled out
  kit::waitUntil([&] { return hasPlayedSound(); },
                 [&] {
                   clock->advance(1.1);
                   speakers.play({&voice, 1});
                 });
}

// A touch must be heard at once, but on a busy processor the sound would have gaps every few seconds.
TEST_F(FileCard, GetsALongerBufferIfItOftenHasGaps) {
  const int reader = openPipe();
  Speakers speakers;
  waitUntilOpen(speakers);
  const auto second = [&](double gap) {
    clock->advance(gap);
    for (int buffer = 0; buffer * kBuffer < kSamplesPerSecond; ++buffer) readBuffer(reader);
    speakers.play({&voice, 1});
  };
  second(0);
  second(.004);
  EXPECT_LT(speakers.lag(), .04) << "one gap is not often";
  // How many it takes depends on when the card's thread notices them.
  for (int i = 0; i < 10 && speakers.lag() < .04; ++i) second(.004);
  EXPECT_GT(speakers.lag(), .08);
  std::string piece(kBuffer, '\0');
  const auto hasPlayedSound = [&] {
    const ssize_t count = ::read(reader, piece.data(), piece.size());
    return count > 0 &&
           std::string_view(piece.data(), static_cast<size_t>(count)).find_first_not_of('\0') != piece.npos;
  };
  kit::waitUntil([&] { return hasPlayedSound() && !speakers.silent(); }, [&] { speakers.play({&voice, 1}); });
  std::signal(SIGPIPE, SIG_IGN);  // the card is pulled out
  ::close(reader);
}

TEST_F(FileCard, FadesInAfterAGap) {
  const AudioClip tone(R"({"gain": 0.5, "parts": [{"voice": "flute", "notes": "C4:60"}]})");
  const VoiceState plays{1, 1, &tone, 0, 1, 1, true};
  const int reader = openPipe();
  Speakers speakers;
  waitUntilOpen(speakers);
  const auto rests = [&] {  // for longer than where a wave crosses zero
    const std::vector<float> samples = readBuffer(reader);
    return std::search_n(samples.begin(), samples.end(), 20, 0.f,
                         [](float sample, float) { return std::abs(sample) < .002f; }) != samples.end();
  };
  kit::waitUntil([&] { return !rests(); }, [&] { speakers.play({&plays, 1}); });
  for (int buffer = 0; buffer < 60; ++buffer) ASSERT_FALSE(rests()) << buffer;
  clock->advance(.1);
  int fades = 0;
  for (int buffer = 0; buffer < 5; ++buffer) fades += rests();
  EXPECT_EQ(fades, 1);
  std::signal(SIGPIPE, SIG_IGN);
  ::close(reader);
}

// The card is a pipe. Until it is read, the library waits, as for a sound server that hangs.
TEST_F(FileCard, DoesNotStopTheGameWhenItHangs) {
  ASSERT_EQ(::mkfifo(cardFile.c_str(), 0600), 0);
  Speakers speakers;
  EXPECT_TRUE(speakers.silent());
  const int reader = ::open(cardFile.c_str(), O_RDONLY | O_NONBLOCK | O_CLOEXEC);
  waitUntilOpen(speakers);
  constexpr int kAlmostFull = 50'000;
  int unread = 0;
  kit::waitUntil([&] { return ::ioctl(reader, FIONREAD, &unread) == 0 && unread > kAlmostFull; });
  speakers.setPaused(true);
  EXPECT_TRUE(speakers.silent());
  std::string piece(4096, '\0');
  kit::waitUntil([&] { return ::read(reader, piece.data(), piece.size()) == 0; });  // closed after all
  ::close(reader);
}

TEST_F(FileCard, RestsDuringAPause) {
  Speakers speakers;
  kit::waitUntil([&] { return hasPlayedSound(); }, [&] { speakers.play({&voice, 1}); });
  speakers.setPaused(true);
  EXPECT_TRUE(speakers.silent());
  std::filesystem::remove(cardFile);
  speakers.setPaused(false);
  kit::waitUntil([&] { return hasPlayedSound(); });
}

}  // namespace
}  // namespace engine
