#include "game/view/audio/sound_system.h"

#include "tests/kit/screens/screens.h"

namespace game {
namespace {

struct Sounds : testing::Test {
  kit::Screens shown;
  engine::SceneObject& host = engine::makeObject("Speaker");

  void frames(SoundSystem& sounds, int count) {
    for (int i = 0; i < count; ++i) {
      sounds.Update(0.1f);
      shown.stage.frame(0.1);
    }
  }
};

TEST_F(Sounds, TheLeastImportantAndNewestGivesWay) {
  SoundGroup effects(host, 10);
  ProtoSound sounds[12];
  const auto play = [&](int index, int priority) -> SoundGroup::Voice* {
    ProtoSound& sound = sounds[index];
    sound.id = std::to_string(index);
    sound.soundFiles = {"ButtonClick"};
    sound.loop = true;
    sound.priority = priority;
    SoundGroup::Voice* voice = effects.Choose(sound);
    return voice ? effects.Start(*voice, sound, {}) : nullptr;
  };
  for (int i = 0; i < 8; ++i) play(i, 5);
  play(8, 3);
  shown.stage.frames(10);
  const SoundGroup::Voice* newest = play(9, 3);
  shown.stage.frames(10);
  EXPECT_EQ(play(10, 3), nullptr) << "as important as those that play";
  EXPECT_EQ(play(10, 4), newest);
  EXPECT_TRUE(effects.IsPlaying("8"));
  EXPECT_FALSE(effects.IsPlaying("9"));
}

TEST_F(Sounds, FanfaresPushTheMusicBackForTheirTime) {
  SoundSystem sounds(host, shown.db);
  for (const auto group : {ProtoSoundGroup::music, ProtoSoundGroup::fanfare}) sounds.SetGroupMute(group, false);
  const auto volume = [&] { return sounds.GetSoundGroup(ProtoSoundGroup::music).Volume(); };
  sounds.OnAudioEvent({.id = "MainTheme"});
  frames(sounds, 1);
  EXPECT_TRUE(sounds.IsSoundEventPlaying("MainTheme"));
  sounds.OnAudioEvent({.id = "QuestComplete"});
  frames(sounds, 3);
  EXPECT_FLOAT_EQ(volume(), 0.45f);
  frames(sounds, 40);
  EXPECT_FLOAT_EQ(volume(), 1);

  sounds.SetGroupMute(ProtoSoundGroup::fx, true);
  sounds.OnAudioEvent({.id = "ButtonClick"});
  EXPECT_FALSE(sounds.IsPlaying(ProtoSoundGroup::fx));
}

}  // namespace
}  // namespace game
