// Promised names for motions, sounds and bound values.
#include <gtest/gtest.h>

#include "base/data/json.h"
#include "engine/device/console.h"
#include "engine/scene/world.h"
#include "game/forms/binding_forms.h"
#include "game/forms/ease_type.h"
#include "game/forms/sound_forms.h"
#include "game/forms/tween_forms.h"
#include "tests/kit/scene/stage.h"
#include "tests/kit/screens/screens.h"

namespace game {

class Prices final : public forms::ViewModelBase {
 public:
  // Two elements, so that index 1 in the last test gives 10 and index 5 lies beyond the end.
  std::vector<int32_t> GetPrices() const { return {3, 10}; }
};

}  // namespace game
// Makes GetPrices known by its name, which is how the last test asks for it.
BINDABLE(Prices, ViewModelBase, GetPrices);

namespace game {
namespace {

TEST(EaseType, UnknownOldNamesAreReportedAndReplaced) {
  std::string told;
  // Other kinds of console output are ignored, so the final comparison covers the errors and their
  // order.
  const auto heard = engine::consoleWritten().on([&](const std::string& text, const auto&, engine::ConsoleKind kind) {
    if (kind == engine::ConsoleKind::Error) told += text + "\n";
  });
  using forms::EaseType;
  // EaseOutBounce has a replacement of its own and is not reported. EaseInOutSine and 99 have
  // none: both become EaseOutExpo with an error, which gives the name where there is one and
  // otherwise the number.
  const std::pair<EaseType, Ease> cases[] = {{EaseType::Linear, Ease::Linear},
                                             {EaseType::EaseInSine, Ease::EaseInSine},
                                             {EaseType::EaseInOutCubic, Ease::EaseInOutCubic},
                                             {EaseType::EaseOutBack, Ease::EaseOutBack},
                                             {EaseType::EaseOutBounce, Ease::EaseSingleBounce},
                                             {EaseType::EaseInOutSine, Ease::EaseOutExpo},
                                             {static_cast<EaseType>(99), Ease::EaseOutExpo}};
  for (const auto& [old, now] : cases) EXPECT_EQ(forms::EaseTypeExt::Convert(old), now);
  EXPECT_EQ(told, "obsolete and unknown EaseType=EaseInOutSine\nobsolete and unknown EaseType=99\n");
}

TEST(TweenForms, AnimateANumberToItsTarget) {
  kit::Stage stage;
  engine::makeObject("Driver").add<game::QTween>();
  engine::SceneObject& host = engine::makeObject("Host");
  // Halfway, the remaining part is 0.5 squared, so 10 * (1 - 0.25) = 7.5. A time beyond 1 is held
  // at the end, as the linear case shows.
  EXPECT_FLOAT_EQ(forms::EaseFunctionsSet::EaseOutQuad(0, 10, 0.5f), 7.5f);
  EXPECT_FLOAT_EQ(forms::EaseFunctionsSet::EaseLinear(0, 10, 1.5f), 10);

  forms::TweenHelper helper(host);
  forms::TweenHelper::Kept number, later;
  float shown = 0;
  std::string told;
  const auto show = [&](float value) { shown = value; };
  // The target comes before the start: this runs from 0 to 5 within 1.
  helper.TweenFloat(number, 5, 0, 1, forms::QTween::DEFAULT_EASE, show, [&] { told += "dropped "; });
  stage.frames(3, 0.1);
  EXPECT_GT(shown, 2);
  // Using the same handle replaces the motion that is under way, and its "dropped" is never told.
  // The callback with its own handle is not affected.
  helper.LinearTweenFloat(number, 9, 8, 1, show, [&] { told += "there "; });
  helper.CallbackLater(later, 0.5f, [&] { told += "later "; });
  stage.frames(5, 0.1);
  // Half of the way from 8 to 9 is 8.5; one frame of 0.1 moves the value by 0.1, which the
  // tolerance allows for.
  EXPECT_NEAR(shown, 8.5f, 0.11f);
  stage.frames(10, 0.1);
  EXPECT_EQ(shown, 9);
  EXPECT_EQ(told, "later there ");
}

TEST(SoundForms, SingleVoicesAreFoundAndStopped) {
  kit::Stage stage;
  game::SoundGroup group(engine::makeObject("Speaker"), 3);
  const forms::SoundGroup old(group);
  EXPECT_EQ(old.GetFreeAudioSource(), group.Voices()[0].source.get());
  EXPECT_EQ(old.GetFirstAudioItem(), nullptr);
  EXPECT_EQ(old.GetSoundInstanceCount("Peg"), 0);
  // There is one entry for each of the three voices, even though none is playing.
  EXPECT_EQ(old.GetLoopingSounds().size(), 3u);
  EXPECT_TRUE(old.GetPlayingClips().empty());
  EXPECT_EQ(forms::MusicSoundGroup(group).GetPlayingSoundSlot(), -1);
  ProtoSound sound;
  sound.id = "Peg";
  EXPECT_FALSE(forms::SoundGroup(group).PlaySoundFile(sound)) << "the sound has no file";
  // Slots run from 0 to 2. Numbers outside that range are refused with -1 or null, and StopSounds
  // passes over them.
  EXPECT_EQ(forms::SoundGroup(group).SetSlot(9, sound), -1);
  EXPECT_EQ(forms::SoundGroup(group).PlaySoundSlot(9, 1, false), nullptr);
  forms::SoundGroup(group).StopSounds({0, 7, -1});
  EXPECT_EQ(old.GetFreeSlot(), 0);
  EXPECT_EQ(old.GetPlayingSoundSlot(), -1);
  EXPECT_FALSE(old.IsSlotPlaying(9));
  EXPECT_EQ(forms::SoundGroup(group).SetSlot(1, sound), 1);
  // The sound occupies slot 1 but is not playing, which counts as finished until the slot is freed
  // below.
  EXPECT_TRUE(old.IsSoundEventFinished("Peg"));
  // Set by hand to imitate a voice that is fading out to stop; the new fade has to cancel that.
  group.Voices()[1].isEnding = true;
  bool faded = false;
  forms::SoundGroup(group).FadeSound("Peg", 0.5f, 0, [&] { faded = true; });
  stage.frame();
  forms::SoundGroup(group).UpdateFades();
  EXPECT_TRUE(faded) << "without a duration, it ends in the next frame";
  EXPECT_FALSE(group.Voices()[1].isEnding) << "it no longer fades out to stop";
  // Once the slot is freed no voice holds "Peg", so the sound no longer counts as finished.
  forms::SoundGroup(group).FreeFinishedSoundSlot("Peg");
  EXPECT_FALSE(old.IsSoundEventFinished("Peg"));
  bool stopped = false;
  forms::SoundGroup(group).StopSoundInSlot(1, 2, [&] { stopped = true; });
  EXPECT_TRUE(stopped) << "it was already silent";

  // The JSON calls the time fadeOutTime, and it arrives in fadeTime. An event type that is not
  // known, like "what" below, becomes StopLoopingSound.
  const auto queued = forms::AdvancedAudioEventFrom(base::parseJson(
      R"({"soundId": "Peg", "fadeOutTime": 0.5, "eventType": "queueSound", "queueAfterSoundId": "Horn"})"));
  EXPECT_EQ(queued.eventType, AdvancedAudioEventType::QueueSound);
  EXPECT_EQ(queued.soundId + queued.queueAfterSoundId, "PegHorn");
  EXPECT_EQ(queued.fadeTime, 0.5f);
  EXPECT_EQ(forms::AdvancedAudioEventFrom(base::parseJson(R"({"eventType": "what"})")).eventType,
            AdvancedAudioEventType::StopLoopingSound);
}

TEST(SoundForms, SongsAreLoadedInAdvance) {
  const kit::Screens shown;
  // The unknown song comes first to show that it does not keep the next one from being loaded.
  // MinigameMusic is not in the list and stays out of the cache.
  forms::SoundSystem::PreCacheAllLevelMusic(shown.db, {"NoSuchSong", "VisitTheme"});
  EXPECT_TRUE(JXAssetManager::CacheContains("VisitTheme"));
  EXPECT_FALSE(JXAssetManager::CacheContains("MinigameMusic"));
}

TEST(BindingForms, AnIndexBeyondTheEndReturnsTheWholeList) {
  kit::Stage stage;
  engine::registerComponent<Prices>();
  const auto& prices = engine::makeObject("Shelf").add<Prices>();
  EXPECT_EQ(forms::GetObjectPropertyValue(prices, {"GetPrices", 1}).text(), "10");
  EXPECT_TRUE(forms::GetObjectPropertyValue(prices, {"GetPrices", 5}).as<std::vector<int32_t>>());
}

}  // namespace
}  // namespace game
