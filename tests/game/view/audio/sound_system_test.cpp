#include "game/view/audio/sound_system.h"

#include "engine/scene/world.h"
#include "game/view/audio/triggers.h"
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
  sounds.OnAudioEvent({.id = "ProjectComplete"});
  frames(sounds, 3);
  EXPECT_FLOAT_EQ(volume(), 0.45f) << "two push no further than one";
  frames(sounds, 50);
  EXPECT_FLOAT_EQ(volume(), 1);

  sounds.SetGroupMute(ProtoSoundGroup::fx, true);
  sounds.OnAudioEvent({.id = "ButtonClick"});
  EXPECT_FALSE(sounds.IsPlaying(ProtoSoundGroup::fx));
}

TEST_F(Sounds, EachWaitsUntilTheOneBeforeItHasEnded) {
  SoundSystem sounds(host, shown.db);
  sounds.SetGroupMute(ProtoSoundGroup::fx, false);
  const char* const order[] = {"BuildConfirm", "QuestStart", "Hello"};
  sounds.OnAudioEvent({.id = order[0]});
  sounds.QueueSound(order[0], order[1], 0.5f);
  sounds.QueueSound(order[0], order[2], 0);
  std::vector<std::string> heard;
  for (int i = 0; i < 100; ++i) {
    frames(sounds, 1);
    int playing = 0;
    for (const char* id : order) {
      if (!sounds.IsSoundEventPlaying(id)) continue;
      ++playing;
      if (heard.empty() || heard.back() != id) heard.push_back(id);
    }
    EXPECT_LE(playing, 1);
  }
  EXPECT_EQ(heard, std::vector<std::string>(std::begin(order), std::end(order)));
}

// A session may begin while the one before it has not gone yet.
TEST_F(Sounds, OnlyTheLatestSystemSpeaks) {
  const auto on = [](SoundSystem& sounds) {
    for (const auto group : {ProtoSoundGroup::music, ProtoSoundGroup::fx}) sounds.SetGroupMute(group, false);
  };
  SoundSystem first(host, shown.db);
  on(first);
  RaiseAudio("MainTheme");
  RaiseAudio({.id = "BuildConfirm", .delay = 0.5f});
  frames(first, 1);
  ASSERT_TRUE(first.IsSoundEventPlaying("MainTheme"));
  SoundSystem second(host, shown.db);
  on(second);
  RaiseAudio("QuestStart");
  for (int i = 0; i < 7; ++i) first.Update(0.1f), frames(second, 1);
  for (const auto group : {ProtoSoundGroup::music, ProtoSoundGroup::fx}) EXPECT_FALSE(first.IsPlaying(group));
  EXPECT_TRUE(second.IsSoundEventPlaying("QuestStart"));
}

// What templates ask for. Screens are switched off and on once more while they are made.
struct TemplateSounds : Sounds {
  SoundSystem sounds{host, shown.db};
  engine::SceneObject& screen = engine::makeObject("Screen");
  engine::SceneObject& part = engine::makeObject("Part", &screen);
  TemplateSounds() {
    shown.root.SoundSystem = &sounds;
    sounds.SetGroupMute(ProtoSoundGroup::fx, false);
  }
  ~TemplateSounds() override { shown.root.SoundSystem = nullptr; }
  void open() {
    screen.setActive(false);
    screen.setActive(true);
  }
  bool heard(const char* id) const { return sounds.IsSoundEventPlaying(id); }
};

TEST_F(TemplateSounds, AreHeardInAScreenThatOpens) {
  auto& simple = part.add<PlaySFX>();
  simple.soundID = "BuildConfirm";
  simple.delay = 0.4f;
  part.add<TriggerSound>().sound.soundIds = {"QuestStart"};
  open();
  frames(sounds, 3);
  EXPECT_FALSE(heard("BuildConfirm"));
  EXPECT_TRUE(heard("QuestStart"));
  frames(sounds, 4);
  EXPECT_TRUE(heard("BuildConfirm"));
  EXPECT_TRUE(part.active());
}

TEST_F(TemplateSounds, EndWithTheSequenceThatBeganThem) {
  part.add<PlaySoundSequence>().Sounds = {"AmbienceNear", "", "QuestStart"};
  frames(sounds, 1);
  EXPECT_FALSE(heard("AmbienceNear")) << "not the first time";
  open();
  frames(sounds, 1);
  EXPECT_TRUE(heard("AmbienceNear") && heard("QuestStart"));
  part.setActive(false);
  EXPECT_FALSE(heard("AmbienceNear")) << "it would sound for ever";
  EXPECT_TRUE(heard("QuestStart"));
}

TEST_F(TemplateSounds, MaySayFarewell) {
  auto& gong = part.add<TriggerSound>();
  gong.sound.soundIds = {"QuestStart"};
  gong.playOnAwake = false;
  gong.playOnDisable = true;
  open();
  frames(sounds, 3);
  EXPECT_FALSE(heard("QuestStart"));
  engine::destroy(engine::Ref<engine::SceneObject>(screen));
  frames(sounds, 1);
  EXPECT_TRUE(heard("QuestStart"));
}

}  // namespace
}  // namespace game
