/*
 * Checks playback timing, clip reading, music computed in the background and mixer volumes, with
 * no real sound card. The fixture writes small sound files into a temporary folder and adds it to
 * the app's assets, so the tests load clips from there by name. Time passes in frames of a chosen
 * length. Recorder takes the place of the sound output and keeps the voices it was last given,
 * from which the tests read the gain.
 */
#include <gtest/gtest.h>

#include "base/io/files.h"
#include "content/sounds_tool/sound_maker.h"
#include "engine/sound/audio_source.h"
#include "engine/sound/sound_types.h"
#include "tests/kit/scene/stage.h"
#include "tests/kit/wait.h"
#include "tests/kit/wave.h"

namespace engine {
namespace {

// Both channels get the same sine. Its peak of 0.5 is about 16384 as a 16-bit sample, so a test
// below can ask for more than 14000 after compression.
Stereo tone(float seconds) {
  Stereo sound;
  for (int i = 0; i < static_cast<int>(seconds * 44100); ++i)
    sound.left.push_back(0.5f * std::sin(static_cast<float>(i) * 0.05f));
  sound.right = sound.left;
  return sound;
}

// At tempo 60 a beat lasts one second, so notes of 4, 4 and 2 beats make the 10 seconds that a
// test expects.
constexpr const char* kTune = R"({"tempo": 60, "gain": 0.5, "parts": [{"voice": "flute", "notes": "C5:4 E5:4 G5:2"}]})";

// It is the sound output for as long as it lives. A call of play() replaces the voices of the call
// before, so an empty list means that nothing sounds now.
class Recorder final : public SoundOutput {
 public:
  Recorder() { setSoundOutput(this); }
  ~Recorder() override { setSoundOutput(nullptr); }
  void play(std::span<const VoiceState> voices) override { playedVoices.assign(voices.begin(), voices.end()); }
  void setPaused(bool paused) override { isPaused = paused; }
  bool isPaused = false;
  std::vector<VoiceState> playedVoices;
};

class Sound : public testing::Test {
 protected:
  Sound() {
    registerSoundTypes();
    base::writeFile(folder.file("click.wav"), kit::asWave(tone(0.5f)));
    Stereo fromTheLeft = tone(10);
    // The right channel is silent but equally long, which lets a test notice swapped or mixed
    // channels.
    fromTheLeft.right.assign(fromTheLeft.left.size(), 0);
    base::writeFile(folder.file("theme.ogg"), content::asVorbis(fromTheLeft));
    base::writeFile(folder.file("tune.song"), kTune);
    // "MX Sub" appears twice on purpose. The first lies in Master and ends at -6 dB, the second
    // has no parent and would give 0 dB, so the volume shows which one findGroup() returns.
    base::writeFile(folder.file("mixer.json"), R"({"type": "AudioMixer",
      "groups": [{"name": "Master", "volume": -6}, {"name": "MX Sub", "in": "Master", "volume": 0}, {"name": "MX Sub"}],
      "snapshots": [{"name": "Quiet", "volumes": {"MX Sub": -20}}, {"name": "Usual"}]})");
    stage.app->assets().addFolder(folder.path());
  }
  // The order matters: members are built from top to bottom and destroyed in reverse, so the stage
  // exists before the source is made, and the recorder signs off before the stage goes.
  base::TempFolder folder;
  kit::Stage stage;
  Recorder output;
  AudioSource& source = makeObject("Voice").add<AudioSource>();
};

TEST_F(Sound, VoiceEndsOnTimeWithoutASoundCard) {
  source.clip = load<AudioClip>("click");
  source.play();
  EXPECT_TRUE(source.playing());
  stage.frames(5, 0.1);  // it starts with the first frame
  EXPECT_TRUE(source.playing());
  EXPECT_FLOAT_EQ(source.time(), 0.4f);
  // 0.4 + 0.11 = 0.51 seconds, just past the end of the half-second clip.
  stage.frame(0.11);
  EXPECT_FALSE(source.playing());
  EXPECT_TRUE(output.playedVoices.empty());

  source.pitch = 2;
  source.loop = true;
  stage.app->time().scale = 0;  // music continues while the game is paused
  source.play();
  stage.frames(4, 0.1);
  EXPECT_TRUE(source.playing());
  // The first frame only starts the sound. The other three advance it by 3 * 0.1 * 2 = 0.6
  // seconds, which wraps around the 0.5 second loop to 0.1.
  EXPECT_NEAR(source.time(), 0.1f, 1e-5);
  for (const bool paused : {true, false}) {
    stage.device->setPaused(paused);
    EXPECT_EQ(output.isPaused, paused) << "a minimised game is silent";
  }
  stage.frame(0.1);
  EXPECT_NEAR(source.time(), 0.1f, 1e-5) << "music continues where it stopped";
  source.object().setActive(false);
  EXPECT_FALSE(source.playing());
  source.playAutomatically = true;
  source.object().setActive(true);
  EXPECT_TRUE(source.playing());
  stage.frames(2);
  source.clip = {};
  stage.frame();
  EXPECT_TRUE(output.playedVoices.empty());
}

TEST_F(Sound, ClipsAreReadInBothForms) {
  const Ref<AudioClip> click = load<AudioClip>("click"), theme = load<AudioClip>("theme");
  EXPECT_NEAR(click->length(), 0.5f, 1e-4);
  EXPECT_NEAR(theme->length(), 10, 0.01);
  click->prepare();
  kit::waitUntil([&] { return click->loaded(); }, [&] { stage.frame(); });
  EXPECT_EQ(click->samples().size(), 44100u);  // both channels
  const auto decoder = theme->open();
  decoder->seek(44100 * 9);
  // Room for two seconds in stereo, although only one is left after the seek. The read must stop
  // at the end and return the number of frames, not of samples.
  std::vector<int16_t> samples(44100 * 4);
  EXPECT_NEAR(decoder->read(samples.data(), 88200), 44100, 10);
  EXPECT_GT(*std::max_element(samples.begin(), samples.end()), 14000);
  for (size_t right = 1; right < samples.size(); right += 2)
    ASSERT_LT(samples[right], 1000) << "it comes from the left";

  for (const std::string& bytes : {std::string("RIFF"), std::string("ID3"), kit::asWave(tone(0.1f)).substr(0, 500),
                                   content::asVorbis(tone(0.1f)).substr(0, 100)}) {
    base::writeFile(folder.file("bad.wav"), bytes);
    // The app starts anew for each broken file, so the folder has to be added again.
    stage.restart();
    stage.app->assets().addFolder(folder.path());
    EXPECT_FALSE(load<AudioClip>("bad"));  // treated as missing
  }
}

// A worker computes music ahead; a reader that cannot wait gets the same samples.
TEST_F(Sound, MusicIsComputedWhileItPlays) {
  const Ref<AudioClip> tune = load<AudioClip>("tune");
  EXPECT_FLOAT_EQ(tune->length(), 10);
  EXPECT_TRUE(tune->isLong());
  EXPECT_FLOAT_EQ(tune->format().beat, 1);
  const auto waits = tune->open(), hurries = tune->open();
  // A third of a second: 14700 frames of two samples each.
  std::vector<int16_t> patient(2 * 44100 / 3), hasty(patient.size());
  for (int64_t left = tune->format().frames; left > 0;) {
    kit::waitUntil([&] { return waits->ready(); }, [&] { stage.frame(); });
    const int count = waits->read(patient.data(), 44100 / 3);
    ASSERT_EQ(hurries->read(hasty.data(), 44100 / 3), count);
    // Whole buffers can be compared even after a short read, because what is left over from the
    // read before is the same in both.
    ASSERT_EQ(patient, hasty);
    left -= count;
  }
  EXPECT_EQ(waits->read(patient.data(), 1), 0);
  waits->seek(0);
  ASSERT_EQ(waits->read(patient.data(), 100), 100);
  EXPECT_NE(*std::max_element(patient.begin(), patient.begin() + 200), 0) << "the last note rings on";
}

TEST_F(Sound, GroupsAndSnapshotsSetTheVolume) {
  const Ref<AudioMixer> mixer = load<AudioMixer>("mixer");
  source.clip = load<AudioClip>("click");
  source.loop = true;
  source.outlet = {mixer, mixer->findGroup("MX Sub")};
  source.play();
  const auto gainAfter = [&](double seconds) {
    stage.frame(seconds);
    // Converts the gain to decibels. at() throws if no voice was played, so a lost voice cannot
    // pass unnoticed.
    return 20 * std::log10(output.playedVoices.at(0).gain);
  };
  EXPECT_NEAR(gainAfter(0.1), -6, 0.01);
  mixer->transitionTo("Quiet", 1);
  // An unknown name must leave the running transition alone, even with a duration of zero.
  mixer->transitionTo("Unknown", 0);
  // Halfway from 0 to -20 dB is -10, plus -6 from Master. The fade is even in decibels; halfway in
  // amplitude would be about -5 instead of -10.
  EXPECT_NEAR(gainAfter(0.5), -16, 0.01);
  EXPECT_NEAR(gainAfter(1), -26, 0.01);
  mixer->transitionTo("Usual", 1);
  EXPECT_NEAR(gainAfter(0.5), -16, 0.01);
  mixer->transitionTo("Usual", 0);
  EXPECT_NEAR(gainAfter(0.1), -6, 0.01);
  source.mute = true;
  stage.frame();
  // The gain is compared directly, as the logarithm of zero is minus infinity. A muted voice stays
  // in the list.
  EXPECT_EQ(output.playedVoices.at(0).gain, 0);
  source.outlet = {};
  source.mute = false;
  EXPECT_NEAR(gainAfter(0.1), 0, 0.01) << "without a mixer the sound is not changed";
}

}  // namespace
}  // namespace engine
