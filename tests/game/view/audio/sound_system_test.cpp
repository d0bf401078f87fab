/*
 * Runs the sound system and its voice groups in simulated time and checks which sounds are heard,
 * when they begin and how loud the music is. Requests reach a system either by direct calls or
 * through the global RaiseAudio, after which each step updates the system and then advances the
 * stage. Cases that want to hear a group unmute it first. The first part covers voices, ducking,
 * fanfares, queues and songs; the later part puts components on objects of a screen and watches
 * the sounds they ask for as that screen is switched off and on.
 */
#include "game/view/audio/sound_system.h"

#include "engine/scene/assets.h"
#include "engine/scene/world.h"
#include "game/view/animation/state_behaviours.h"
#include "game/view/audio/triggers.h"
#include "tests/kit/screens/screens.h"

namespace game {
namespace {

struct Sounds : testing::Test {
  kit::Screens shown;
  engine::SceneObject& host = engine::makeObject("Speaker");

  // Puts a sound of its own into the database for one case. It has a valid file from the start, so
  // `describe` sets only what matters to the case.
  void add(const std::string& id, const std::function<void(ProtoSound&)>& describe) {
    const auto sound = std::make_shared<ProtoSound>();
    sound->soundFiles = {"QuestComplete"};
    describe(*sound);
    shown.db.LoadCustom([&](ProtoDatabase::DataMap& data) {
      data.set(id, sound);
      return true;
    });
  }
  // Both clocks take the same step of 0.1 seconds, so ten frames are one second for the system and
  // for the stage alike.
  void frames(SoundSystem& sounds, int count) {
    for (int i = 0; i < count; ++i) {
      sounds.Update(0.1f);
      shown.stage.frame(0.1);
    }
  }
  // Starts an endless click with a looping delay of 0.2 seconds, bound to `clock`.
  static void startTicking(SoundSystem& sounds, engine::SceneObject& clock) {
    LoopingSoundSettings ticks{.soundIds = {"ButtonClick"}, .isLooping = true, .loopingDelay = 0.2f};
    ticks.sourceObject = clock;
    sounds.OnAdvancedAudioEvent(
        {.eventType = AdvancedAudioEventType::StartTriggerSoundLoop, .loopingSoundSettings = ticks});
  }
};

TEST_F(Sounds, TheLeastImportantAndNewestGivesWay) {
  SoundGroup effects(host, 10);
  ProtoSound sounds[12];
  const auto play = [&](int index, int priority) -> SoundGroup::Voice* {
    ProtoSound& sound = sounds[index];
    sound.id = std::to_string(index);
    sound.soundFiles = {"ButtonClick"};
    // Looping keeps each sound alive, so a voice becomes free only when another sound takes it.
    sound.loop = true;
    sound.priority = priority;
    SoundGroup::Voice* voice = effects.ChooseVoice(sound);
    // ChooseVoice may refuse by returning null, and then nothing may be started.
    return voice ? effects.Start(*voice, sound, {}) : nullptr;
  };
  // Eight sounds of priority 5 and two of priority 3 fill the ten voices. The frames between the
  // last two make "9" clearly newer than "8".
  for (int i = 0; i < 8; ++i) play(i, 5);
  play(8, 3);
  shown.stage.frames(10);
  const SoundGroup::Voice* newest = play(9, 3);
  shown.stage.frames(10);
  EXPECT_EQ(play(10, 3), nullptr) << "it is no more important than the sounds that are playing";
  // Priority 4 beats both sounds of priority 3. The newer of them gives up its voice, so "9" ends
  // and "8" plays on.
  EXPECT_EQ(play(10, 4), newest);
  EXPECT_TRUE(effects.IsPlaying("8"));
  EXPECT_FALSE(effects.IsPlaying("9"));
}

TEST_F(Sounds, AGroupFromANewerVersionIsSilent) {
  // This bit stands for a group that the system does not know. Starting and stopping such a sound
  // must both pass without effect.
  add("Whisper", [](ProtoSound& sound) { sound.group = static_cast<ProtoSoundGroup>(1 << 20); });
  SoundSystem sounds(host, shown.db);
  sounds.OnAudioEvent({.id = "Whisper"});
  sounds.OnAudioEvent({.id = "Whisper", .stop = true});
  EXPECT_FALSE(sounds.IsSoundEventPlaying("Whisper"));
  sounds.SetGroupMute(static_cast<SoundSystem::Group>(9), false);
  // Unmuting an unknown group changes nothing: it still counts as muted.
  EXPECT_TRUE(sounds.GetGroupMute(static_cast<SoundSystem::Group>(9)));
}

TEST_F(Sounds, FanfaresLowerTheMusicWhileTheyPlay) {
  SoundSystem sounds(host, shown.db);
  for (const auto group : {ProtoSoundGroup::music, ProtoSoundGroup::fanfare}) sounds.SetGroupMute(group, false);
  // This is the current volume, which glides; GetDuckedVolumeForGroup below gives the value it
  // glides to.
  const auto volume = [&] { return sounds.GetSoundGroup(ProtoSoundGroup::music).Volume(); };
  sounds.OnAudioEvent({.id = "MainTheme"});
  frames(sounds, 1);
  EXPECT_TRUE(sounds.IsSoundEventPlaying("MainTheme"));
  sounds.OnAudioEvent({.id = "QuestComplete"});
  EXPECT_FLOAT_EQ(sounds.Ducking().GetDuckedVolumeForGroup(ProtoSoundGroup::music), 0.45f)
      << "the target volume, not the current one";
  frames(sounds, 3);
  EXPECT_FLOAT_EQ(volume(), 0.45f);
  sounds.OnAudioEvent({.id = "ProjectComplete"});
  frames(sounds, 3);
  // If the two were multiplied, the music would drop to 0.45 * 0.45, about 0.2.
  EXPECT_FLOAT_EQ(volume(), 0.45f) << "two sounds must not lower the volume further than one";
  frames(sounds, 80);  // longer than the fanfare
  EXPECT_GT(volume(), 0.9f);

  sounds.SetGroupMute(ProtoSoundGroup::fx, true);
  sounds.OnAudioEvent({.id = "ButtonClick"});
  EXPECT_FALSE(sounds.IsPlaying(ProtoSoundGroup::fx));
}

TEST_F(Sounds, MusicThatIsSwitchedOffPlaysOnUnheard) {
  SoundSystem sounds(host, shown.db);
  for (const char* song : {"MainTheme", "VisitTheme"}) {
    sounds.OnAudioEvent({.id = song});
    frames(sounds, 1);
    EXPECT_EQ(sounds.Song(), song) << "the player may switch the music on again";
  }
  // Nothing here unmutes the music. The songs still start and follow each other, but their sources
  // are muted.
  for (const SoundGroup::Voice& voice : sounds.GetSoundGroup(ProtoSoundGroup::music).Voices())
    EXPECT_TRUE(voice.source->mute);
}

TEST_F(Sounds, FanfaresBeginOnAHalfBeatOfTheMusic) {
  SoundSystem sounds(host, shown.db);
  for (const auto group : {ProtoSoundGroup::music, ProtoSoundGroup::fx, ProtoSoundGroup::fanfare})
    sounds.SetGroupMute(group, false);
  // Fine steps are needed here, as a frame of 0.1 seconds would be coarser than the tolerance of
  // 0.04.
  constexpr float kFrame = 1 / 60.0f;
  const auto pass = [&](int count) {
    for (int i = 0; i < count; ++i) sounds.Update(kFrame), shown.stage.frame(kFrame);
  };
  const auto& fanfares = sounds.GetSoundGroup(ProtoSoundGroup::fanfare);
  sounds.OnAudioEvent({.id = "MinigameMusic"});
  pass(1);
  // The song is the first sound of a new system, so it has the first voice of its group. Its
  // playing time is the clock for the checks below.
  const engine::AudioSource& music = *sounds.GetSoundGroup(ProtoSoundGroup::music).Voices()[0].source;
  const engine::SoundFormat& song = music.clip->format();
  ASSERT_NEAR(song.beat, 60 / 108.0, 1e-4);
  // Each round waits five frames longer than the one before, so that the requests fall on
  // different points of the beat.
  for (int frame = 0; frame < 30; frame += 5) {
    pass(200 + frame);
    sounds.OnAudioEvent({.id = "QuestComplete"});
    EXPECT_TRUE(sounds.IsSoundEventPlaying("QuestComplete")) << "others may wait for its end";
    // A fanfare that has to wait is announced by a click, which is why the fx group is unmuted as
    // well.
    EXPECT_TRUE(fanfares.IsPlaying() || sounds.IsSoundEventPlaying("ButtonClick")) << "something is heard at once";
    int waitedFrames = 0;
    for (; !fanfares.IsPlaying(); ++waitedFrames) pass(1);
    // A beat of 0.556 seconds is about 33 frames, so 25 frames leave room for the longer part of a
    // swung beat but not for a whole one.
    EXPECT_LE(waitedFrames, 25);
    const float offset = std::fmod(music.time(), song.beat), half = song.beat / 2 + song.swing;
    // The start may lie just after a beat, near the swung half beat or just before the next beat.
    // An offset of 0.54 is 0.016 seconds from the next beat and passes.
    EXPECT_LT(std::min({offset, std::abs(offset - half), song.beat - offset}), 0.04f) << frame;
  }
  // Brings the song to a point between two allowed starts, so that the next fanfare is held back.
  pass(304);
  sounds.OnAudioEvent({.id = "QuestComplete"});
  ASSERT_FALSE(fanfares.IsPlaying()) << "it must wait here";
  sounds.OnAudioEvent({.id = "QuestComplete", .stop = true});
  // Stopping a fanfare that still waits must also release the music it has already lowered.
  EXPECT_EQ(sounds.Ducking().GetDuckedVolumeForGroup(ProtoSoundGroup::music), 1);
  pass(33);  // a beat
  EXPECT_FALSE(fanfares.IsPlaying());

  sounds.OnAudioEvent({.id = "QuestComplete"});
  ASSERT_FALSE(fanfares.IsPlaying());
  sounds.OnAudioEvent({.id = "ProjectComplete"});  // in its place
  while (!fanfares.IsPlaying()) pass(1);
  // Only one fanfare can wait. The later request took the place of the first, which therefore no
  // longer counts as playing.
  EXPECT_FALSE(sounds.IsSoundEventPlaying("QuestComplete"));
}

TEST_F(Sounds, AFanfareThatDoesNotStartGivesTheMusicBack) {
  add("Shy", [](ProtoSound& sound) {
    sound.group = ProtoSoundGroup::fanfare;
    // A chance of 100 always drops the sound, but only when it is due to start; by then the music
    // has already been lowered.
    sound.throwawayChance = 100;
    sound.MusicDuckingVolume = "0.45";
  });
  SoundSystem sounds(host, shown.db);
  for (const auto group : {ProtoSoundGroup::music, ProtoSoundGroup::fanfare}) sounds.SetGroupMute(group, false);
  const auto target = [&] { return sounds.Ducking().GetDuckedVolumeForGroup(ProtoSoundGroup::music); };
  sounds.OnAudioEvent({.id = "MinigameMusic"});
  frames(sounds, 2);
  sounds.OnAudioEvent({.id = "Shy"});
  ASSERT_FLOAT_EQ(target(), 0.45f) << "it waits for the beat";
  // 0.6 seconds are longer than a beat of this song, so the moment of the start has surely passed.
  frames(sounds, 6);
  EXPECT_FLOAT_EQ(target(), 1);
}

// A fanfare in C over a chord of F would clash with it.
TEST_F(Sounds, FanfaresFitTheChordOfTheMusic) {
  SoundSystem sounds(host, shown.db);
  for (const auto group : {ProtoSoundGroup::music, ProtoSoundGroup::fanfare}) sounds.SetGroupMute(group, false);
  sounds.OnAudioEvent({.id = "MinigameMusic"});
  frames(sounds, 1);
  const engine::AudioSource& music = *sounds.GetSoundGroup(ProtoSoundGroup::music).Voices()[0].source;
  // One id stands for two recordings. Which of them is played depends on the position in the song:
  // one at 1.8 seconds, the one in F at 13.6.
  for (const auto& [time, file] : {std::pair{1.8f, "ProjectComplete"}, std::pair{13.6f, "ProjectCompleteInF"}}) {
    while (music.time() < time) frames(sounds, 1);
    sounds.OnAudioEvent({.id = "ProjectComplete"});
    // The fanfare may wait for the beat, so its voice is looked for only after 0.6 seconds.
    frames(sounds, 6);
    const auto& voices = sounds.GetSoundGroup(ProtoSoundGroup::fanfare).Voices();
    const auto found = std::ranges::find_if(voices, [](const auto& voice) { return voice.IsPlaying(); });
    ASSERT_NE(found, voices.end());
    EXPECT_EQ(found->source->clip, GetAudioClip(file));
  }
}

TEST_F(Sounds, EachWaitsUntilTheOneBeforeItHasEnded) {
  SoundSystem sounds(host, shown.db);
  sounds.SetGroupMute(ProtoSoundGroup::fx, false);
  const char* const order[] = {"BuildConfirm", "QuestStart", "Hello"};
  sounds.OnAudioEvent({.id = order[0]});
  // Both sounds are queued behind the same first one. The third has no delay and the second has
  // half a second, yet the third must not overtake it.
  sounds.QueueSound(order[0], order[1], 0.5f);
  sounds.QueueSound(order[0], order[2], 0);
  std::vector<std::string> playedIds;
  for (int i = 0; i < 100; ++i) {
    frames(sounds, 1);
    int playingCount = 0;
    for (const char* id : order) {
      if (!sounds.IsSoundEventPlaying(id)) continue;
      ++playingCount;
      // An id is noted only when it differs from the last one, so a sound that lasts many frames
      // appears once.
      if (playedIds.empty() || playedIds.back() != id) playedIds.push_back(id);
    }
    EXPECT_LE(playingCount, 1);
  }
  EXPECT_EQ(playedIds, std::vector<std::string>(std::begin(order), std::end(order)));
}

TEST_F(Sounds, ANewSongForgetsWhatWaitedForMusic) {
  SoundSystem sounds(host, shown.db);
  for (const auto group : {ProtoSoundGroup::music, ProtoSoundGroup::fx}) sounds.SetGroupMute(group, false);
  sounds.OnAudioEvent({.id = "MainTheme"});
  sounds.QueueSound("MainTheme", "BuildConfirm", 0);
  // Queued behind the song as well, but it lines up after "BuildConfirm", which is what the end of
  // this case relies on.
  sounds.QueueSound("MainTheme", "QuestStart", 0);  // after the other
  sounds.OnAudioEvent({.id = "VisitTheme"});
  frames(sounds, 10);
  EXPECT_EQ(sounds.Song(), "VisitTheme");
  // Played on its own, this sound must not pull along the one that once waited behind it.
  sounds.OnAudioEvent({.id = "BuildConfirm"});
  for (int i = 0; i < 40; ++i) {
    frames(sounds, 1);
    EXPECT_FALSE(sounds.IsSoundEventPlaying("QuestStart"));
  }
}

TEST_F(Sounds, TheLatestListOfSongsIsPlayed) {
  SoundSystem sounds(host, shown.db);
  sounds.SetGroupMute(ProtoSoundGroup::music, false);
  sounds.StartPlayingGameMusicOverride({"MainTheme", "VisitTheme"}, true, sounds.GetMusicDelay());
  // Replaces the first list before any of its songs has begun, and its own delay of one second
  // counts from here.
  sounds.StartPlayingGameMusicOverride({"WaitingMusic", "MinigameMusic"}, true, 1);
  // After 0.8 seconds nothing may have started; after 1.3 seconds the first song of the second
  // list plays.
  frames(sounds, 8);
  EXPECT_EQ(sounds.Song(), "");
  frames(sounds, 5);
  EXPECT_EQ(sounds.Song(), "WaitingMusic");
  sounds.StopPlayingGameMusicOverride();
  frames(sounds, 2);
  EXPECT_FALSE(sounds.IsPlaying(ProtoSoundGroup::music));
}

TEST_F(Sounds, MusicThatFadesOutEndsAlsoIfAFanfareBegins) {
  SoundSystem sounds(host, shown.db);
  for (const auto group : {ProtoSoundGroup::music, ProtoSoundGroup::fanfare}) sounds.SetGroupMute(group, false);
  sounds.OnAudioEvent({.id = "MainTheme"});
  frames(sounds, 2);
  sounds.FadeAndStopMusic();
  // The fanfare lowers and later raises the music while the fade is under way. That must not bring
  // the song back.
  sounds.OnAudioEvent({.id = "QuestComplete"});
  frames(sounds, 80);
  EXPECT_FALSE(sounds.IsPlaying(ProtoSoundGroup::music));
}

TEST_F(Sounds, AThirdSongCutsNoneOff) {
  SoundSystem sounds(host, shown.db);
  sounds.SetGroupMute(ProtoSoundGroup::music, false);
  // Each song begins 0.8 seconds after the one before it, so that several are still fading when
  // the fourth is asked for.
  for (const char* song : {"MainTheme", "VisitTheme", "WaitingMusic"}) {
    frames(sounds, 8);
    sounds.OnAudioEvent({.id = song});
  }
  frames(sounds, 2);
  // The last change was only 0.2 seconds ago. The new song must take the voice of "VisitTheme",
  // not that of "WaitingMusic", which was current until now.
  sounds.OnAudioEvent({.id = "MinigameMusic"});
  frames(sounds, 1);
  EXPECT_EQ(sounds.Song(), "MinigameMusic");
  EXPECT_TRUE(sounds.IsSoundEventPlaying("WaitingMusic")) << "it is still fading out";
  EXPECT_FALSE(sounds.IsSoundEventPlaying("VisitTheme")) << "it was the quietest";
}

TEST_F(Sounds, EveryPieceOfMusicIsPlayedBeforeOneReturns) {
  const ProtoSound& theme = *shown.db.GetDataByTypeAndId<ProtoSound>("MainTheme");
  ASSERT_GT(theme.soundFiles.size(), 2u);
  // Two pieces are the hardest case, as they can only alternate; the full list leaves room for
  // chance.
  for (const size_t pieces : {size_t{2}, theme.soundFiles.size()}) {
    SoundGroup music(host, 1);
    ProtoSound song = theme;
    song.soundFiles.resize(pieces);
    // Kept across the rounds, so that the last piece of one round may not open the next.
    const void* before = nullptr;
    for (int round = 0; round < 20; ++round) {
      std::set<const void*> playedPieces;
      for (size_t i = 0; i < pieces; ++i) {
        const SoundGroup::Voice* voice = music.Start(music.Voices()[0], song, {});
        ASSERT_TRUE(voice);
        const void* piece = voice->source->clip.get();
        ASSERT_NE(piece, before);
        // Remembers the piece for the next comparison and counts it for this round in one step.
        playedPieces.insert(before = piece);
      }
      EXPECT_EQ(playedPieces.size(), pieces);
    }
  }
}

TEST_F(Sounds, TheMusicBeginsWithALivelyPiece) {
  const ProtoSound& song = *shown.db.GetDataByTypeAndId<ProtoSound>("MainTheme");
  std::set<const void*> lively;
  // The livelier pieces come first in the list. Half of them count, rounded up: the first three of
  // five.
  for (size_t i = 0; i < (song.soundFiles.size() + 1) / 2; ++i) lively.insert(GetAudioClip(song.soundFiles[i]).get());
  // The choice is random, so it is repeated. Each session needs a new group, because only the
  // first start is restricted.
  for (int session = 0; session < 20; ++session) {
    SoundGroup music(host, 1);
    EXPECT_TRUE(lively.contains(music.Start(music.Voices()[0], song, {})->source->clip.get()));
  }
}

TEST_F(Sounds, ASongOfSeveralPiecesEndsWithTheOneThatIsStopped) {
  SoundSystem sounds(host, shown.db);
  sounds.SetGroupMute(ProtoSoundGroup::music, false);
  // When a piece ends, the song goes on with another. Either way of stopping must end the song as
  // a whole instead.
  const std::function<void()> stops[] = {[&] { sounds.OnAudioEvent({.id = "MainTheme", .stop = true}); },
                                         [&] { sounds.StopAllLoopingSounds(ProtoSoundGroup::music); }};
  for (const auto& stop : stops) {
    sounds.OnAudioEvent({.id = "MainTheme"});
    frames(sounds, 2);
    ASSERT_EQ(sounds.Song(), "MainTheme");
    stop();
    frames(sounds, 3);
    // The pointer difference is the index of the way that failed, 0 or 1.
    EXPECT_EQ(sounds.Song(), "") << "by way " << &stop - stops;
  }
}

// A session may start before the previous one is gone.
TEST_F(Sounds, OnlyTheLatestSystemSpeaks) {
  const auto unmute = [](SoundSystem& sounds) {
    for (const auto group : {ProtoSoundGroup::music, ProtoSoundGroup::fx}) sounds.SetGroupMute(group, false);
  };
  SoundSystem first(host, shown.db);
  unmute(first);
  RaiseAudio("MainTheme");
  // This request and the ticking loop are still pending when the second system appears, and
  // neither may be heard from the first one afterwards.
  RaiseAudio({.id = "BuildConfirm", .delaySeconds = 0.5f});
  startTicking(first, engine::makeObject("Clock"));
  frames(first, 1);
  ASSERT_TRUE(first.IsSoundEventPlaying("MainTheme"));
  SoundSystem second(host, shown.db);
  unmute(second);
  RaiseAudio("QuestStart");
  for (int i = 0; i < 7; ++i) {
    // The first system is updated by hand and the stage is advanced once, through the second.
    // Seven steps make 0.7 seconds, longer than the pending delay of 0.5.
    first.Update(0.1f), frames(second, 1);
    for (const auto group : {ProtoSoundGroup::music, ProtoSoundGroup::fx}) EXPECT_FALSE(first.IsPlaying(group));
  }
  EXPECT_TRUE(second.IsSoundEventPlaying("QuestStart"));
}

TEST_F(Sounds, ALoopThatWasLeftRunningEndsWithTheSystem) {
  // Created outside the inner block, so the object that the loop is bound to outlives the system.
  engine::SceneObject& clock = engine::makeObject("Clock");
  {
    SoundSystem sounds(host, shown.db);
    startTicking(sounds, clock);
    sounds.CleanupTriggerSoundEnumerators();
    frames(sounds, 5);
  }
  // A routine of one second on the same host. If the end of the system had stalled the host's
  // routines, it would still be running after the two seconds below.
  const auto left = host.start([]() -> engine::Routine { co_yield engine::Seconds{1}; }());
  shown.stage.frames(20, 0.1);
  EXPECT_FALSE(left.running()) << "routines of the speaker's object must continue";
}

// Sounds that templates ask for. Screens are switched off and on once while they are created.
struct TemplateSounds : Sounds {
  // Declared after the base, so it is destroyed while `shown` still exists.
  SoundSystem sounds{host, shown.db};
  engine::SceneObject& screen = engine::makeObject("Screen");
  engine::SceneObject& part = engine::makeObject("Part", &screen);
  TemplateSounds() {
    // Components find the system through the root. The destructor takes the pointer back before
    // `sounds` is gone.
    shown.root.SoundSystem = &sounds;
    sounds.SetGroupMute(ProtoSoundGroup::fx, false);
  }
  ~TemplateSounds() override { shown.root.SoundSystem = nullptr; }
  // Components added by a case are enabled before their fields are filled in. Closing and opening
  // the screen enables them again with the final values.
  void reopenScreen() {
    screen.setActive(false);
    screen.setActive(true);
  }
  bool isPlaying(const char* id) const { return sounds.IsSoundEventPlaying(id); }
};

TEST_F(TemplateSounds, PlayInAScreenThatOpens) {
  auto& simple = part.add<PlaySFX>();
  simple.soundID = "BuildConfirm";
  simple.delay = 0.4f;
  part.add<TriggerSound>().sound.soundIds = {"QuestStart"};
  reopenScreen();
  // 0.3 seconds are short of the delay of 0.4, so only the sound without a delay is heard; four
  // more frames pass that point.
  frames(sounds, 3);
  EXPECT_FALSE(isPlaying("BuildConfirm"));
  EXPECT_TRUE(isPlaying("QuestStart"));
  frames(sounds, 4);
  EXPECT_TRUE(isPlaying("BuildConfirm"));
  EXPECT_TRUE(part.active());
}

TEST_F(TemplateSounds, EndWithTheSequenceThatBeganThem) {
  part.add<PlaySoundSequence>().Sounds = {"AmbienceNear", "", "QuestStart"};
  frames(sounds, 1);
  EXPECT_FALSE(isPlaying("AmbienceNear")) << "not when it is created";
  reopenScreen();
  frames(sounds, 1);
  EXPECT_TRUE(isPlaying("AmbienceNear") && isPlaying("QuestStart"));
  // The sequence stops its ambience as it is disabled, while the short sound is left to finish.
  part.setActive(false);
  EXPECT_FALSE(isPlaying("AmbienceNear")) << "otherwise the sound would never stop";
  EXPECT_TRUE(isPlaying("QuestStart"));
  part.setActive(true);
  frames(sounds, 1);
  EXPECT_TRUE(isPlaying("AmbienceNear")) << "and at each return";
}

TEST_F(TemplateSounds, RepeatUntilTheyAreStopped) {
  auto& hammer = part.add<TriggerSound>();
  hammer.sound.soundIds = {"BuildConfirm"};
  hammer.sound.isLooping = true;
  hammer.sound.loopingDelay = 3;
  reopenScreen();
  const auto beats = [&](int seconds) {
    int count = 0;
    for (int i = 0; i < 10 * seconds; ++i) {
      const bool before = isPlaying("BuildConfirm");
      frames(sounds, 1);
      // Counts only the change from silent to playing, so a sound that spans several frames is one
      // beat.
      count += !before && isPlaying("BuildConfirm");
    }
    return count;
  };
  // With a delay of 3 seconds, ten seconds hold four starts: near 0, 3, 6 and 9.
  EXPECT_EQ(beats(10), 4);
  hammer.TriggerStopLoopingSounds();
  EXPECT_EQ(beats(10), 0);
}

TEST_F(TemplateSounds, CanPlayWhenTheirObjectIsDisabled) {
  struct Case {
    float after;   // seconds until its sound
    bool another;  // the same closing sound is still playing
  };
  for (const Case& test : {Case{0, false}, Case{0.2f, false}, Case{0, true}}) {
    engine::SceneObject& sheet = engine::makeObject("Sheet", &screen);
    auto& gong = sheet.add<TriggerSound>();
    gong.sound.soundIds = {"QuestStart"};
    gong.sound.playAfterDelay = test.after;
    gong.playOnAwake = false;
    gong.playOnDisable = true;
    reopenScreen();
    if (test.another) RaiseAudio("QuestStart");
    frames(sounds, 3);
    // The gong is set to play when disabled, but closing the screen in reopenScreen must not sound
    // it. Only the case with another sound has anything playing yet.
    EXPECT_EQ(isPlaying("QuestStart"), test.another);
    engine::destroy(engine::Ref<engine::SceneObject>(sheet));
    // 0.4 seconds cover the delay of 0.2. That sound has to start although its object is already
    // destroyed.
    frames(sounds, 4);
    const auto& voices = sounds.GetSoundGroup(ProtoSoundGroup::fx).Voices();
    const auto sounding = [](const SoundGroup::Voice& voice) { return voice.IsPlaying(); };
    // The same id may play twice: the sound that was already there goes on and the closing one
    // gets a voice of its own.
    EXPECT_EQ(std::ranges::count_if(voices, sounding), test.another ? 2 : 1) << test.after;
    // Lets the sounds end, so that the next case counts from silence.
    frames(sounds, 40);
  }
}

TEST_F(TemplateSounds, LowerTheMusicWhileTheyExist) {
  const auto mixer = engine::load<engine::AudioMixer>("GameAudioMixer");
  ASSERT_TRUE(mixer);
  const auto loud = [&] { return mixer->gain(mixer->findGroup("MX Sub")); };
  const float usualGain = loud();
  engine::SceneObject& quiet = engine::copy(*engine::load<engine::SceneObject>("ui/quiet"), &screen);
  const auto pass = [&](int count) {
    // Snapshots glide in the mixer's own time, which is advanced here by the same 0.1 seconds as
    // the sounds.
    for (int i = 0; i < count; ++i) frames(sounds, 1), engine::AudioMixer::advanceAll(0.1f);
  };
  pass(7);
  // Gains are compared as a ratio, so the case does not depend on the usual level set in the
  // asset.
  EXPECT_NEAR(loud() / usualGain, 0.5f, 0.01f);
  engine::destroy(engine::Ref<engine::SceneObject>(quiet));
  pass(15);
  EXPECT_FLOAT_EQ(loud(), usualGain);

  // An animated figure may ask for the same, if a parameter of its animator matches.
  engine::AnimatorController figure;
  figure.parameters = {{"sad", engine::AnimatorController::Kind::Bool}};
  figure.states = {{"Rests"}};
  auto& animator = part.add<engine::Animator>();
  animator.controller = &figure;
  ChangeMixerSnapshotBehavior mood;
  mood.SnapshotName = "Quiet";
  mood.ConditionFlag = "sad";
  mood.ConditionIsTrue = true;
  for (const bool sad : {false, true}) {
    animator.setBool("sad", sad);
    // Called directly, with an empty state, because this behaviour is tested without running the
    // animator. Only the matching flag may halve the gain.
    mood.onStateEntered(animator, {}, 0);
    pass(1);
    EXPECT_NEAR(loud() / usualGain, sad ? 0.5f : 1, 0.01f);
  }
  // The controller lives on the stack of this case, while the animator stays with the fixture, so
  // the pointer must be cleared first.
  animator.controller = nullptr;
  // The mixer is a loaded asset and not part of the fixture, so it is set back at once, with no
  // glide.
  mixer->transitionTo("Usual", 0);
}

TEST_F(TemplateSounds, ComeFromClipsAndTaps) {
  std::string log;
  const auto audioSubscription = AudioRaised().on(
      [&](const AudioRequest& sound) { log += (sound.stop ? "-" : "+") + std::string(sound.id) + " "; });
  // Returns what was logged and empties the log, so each check sees only what came after the one
  // before.
  const auto takeLog = [&] { return std::exchange(log, ""); };

  auto& clip = part.add<AnimationSoundHandler>();
  clip.m_stopOnDisable = true;
  clip.playSound("Knock");
  clip.playSound("Knock");
  clip.playSound("Horn");
  clip.stopSound("Horn");
  part.setActive(false);
  // Disabling stops what is still noted as playing: "Knock" once although it began twice, and
  // "Horn" not again.
  EXPECT_EQ(takeLog(), "+Knock +Knock +Horn -Horn -Knock ");
  part.setActive(true);

  std::string answered;
  const auto tapSubscription = TapReactionSound::OnPlaySound().on([&](const std::string& id) { answered += id + " "; });
  auto& dog = part.add<TapReactionSound>();
  // Without any ids the call still returns true, but subscribers hear nothing of it: `answered`
  // holds no entry for this call.
  EXPECT_TRUE(dog.PlaySound());
  dog.soundIDs = {"Hello", "Horn"};
  for (int i = 0; i < 3; ++i) EXPECT_TRUE(dog.PlaySound());
  // The ids are taken in turn and begin again after the last, so the third tap says "Hello" once
  // more.
  EXPECT_EQ(answered, "Hello Horn Hello ");

  auto& silence = part.add<TriggerSoundStop>();
  silence._soundIds = {"", "Peg", "Pocket"};
  frames(sounds, 3);
  // The log holds nothing from the taps either: they go to the subscribers of OnPlaySound and
  // raise no audio request themselves.
  EXPECT_EQ(takeLog(), "-Peg ") << "only the first id that is not empty";
}

}  // namespace
}  // namespace game
