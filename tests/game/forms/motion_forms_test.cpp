// Older names for motions, sounds and bound values.
#include <gtest/gtest.h>

#include "base/data/json.h"
#include "engine/scene/faults.h"
#include "engine/scene/world.h"
#include "game/forms/binding_forms.h"
#include "game/forms/ease_type.h"
#include "game/forms/sound_forms.h"
#include "tests/kit/scene/stage.h"

namespace game {

class Prices final : public forms::ViewModelBase {
 public:
  std::vector<int32_t> GetPrices() const { return {3, 10}; }
};

}  // namespace game
BINDABLE(Prices, ViewModelBase, GetPrices);

namespace game {
namespace {

TEST(EaseType, FewOfTheOldNamesLiveOn) {
  std::string told;
  engine::sendFaultsTo({[&](const std::string& text, std::exception_ptr) { told += text + "\n"; }});
  using forms::EaseType;
  const std::pair<EaseType, Ease> cases[] = {{EaseType::Linear, Ease::Linear},
                                             {EaseType::EaseInSine, Ease::EaseInSine},
                                             {EaseType::EaseInOutCubic, Ease::EaseInOutCubic},
                                             {EaseType::EaseOutBack, Ease::EaseOutBack},
                                             {EaseType::EaseOutBounce, Ease::EaseSingleBounce},
                                             {EaseType::EaseInOutSine, Ease::EaseOutExpo},
                                             {static_cast<EaseType>(99), Ease::EaseOutExpo}};
  for (const auto& [old, now] : cases) EXPECT_EQ(forms::EaseTypeExt::Convert(old), now);
  EXPECT_EQ(told, "obsolete and unknown EaseType=EaseInOutSine\nobsolete and unknown EaseType=99\n");
  engine::sendFaultsTo({});
}

TEST(SoundForms, AskAndStopSingleVoices) {
  kit::Stage stage;
  game::SoundGroup group(engine::makeObject("Speaker"), 3);
  const forms::SoundGroup old(group);
  EXPECT_EQ(old.GetFreeAudioSource(), group.Voices()[0].source.get());
  EXPECT_EQ(old.GetFirstAudioItem(), nullptr);
  EXPECT_EQ(old.GetSoundInstanceCount("Peg"), 0);
  EXPECT_EQ(old.GetLoopingSounds().size(), 3u);
  EXPECT_TRUE(old.GetPlayingClips().empty());
  EXPECT_EQ(forms::MusicSoundGroup(group).GetPlayingSoundSlot(), -1);
  ProtoSound sound;
  sound.id = "Peg";
  EXPECT_FALSE(forms::SoundGroup(group).PlaySoundFile(sound)) << "it has no file";
  EXPECT_EQ(forms::SoundGroup(group).PlaySoundSlot(9, sound, 1, false), nullptr);
  forms::SoundGroup(group).StopSounds({0, 7, -1});

  const auto queued = forms::AdvancedAudioEventFrom(base::parseJson(
      R"({"soundId": "Peg", "fadeOutTime": 0.5, "eventType": "queueSound", "queueAfterSoundId": "Horn"})"));
  EXPECT_EQ(queued.eventType, AdvancedAudioEventType::QueueSound);
  EXPECT_EQ(queued.soundId + queued.queueAfterSoundId, "PegHorn");
  EXPECT_EQ(queued.fadeTime, 0.5f);
  EXPECT_EQ(forms::AdvancedAudioEventFrom(base::parseJson(R"({"eventType": "what"})")).eventType,
            AdvancedAudioEventType::StopLoopingSound);
}

TEST(BindingForms, BeyondTheEndTheWholeListIsMeant) {
  kit::Stage stage;
  engine::registerComponent<Prices>();
  const auto& prices = engine::makeObject("Shelf").add<Prices>();
  EXPECT_EQ(forms::GetObjectPropertyValue(prices, {"GetPrices", 1}).text(), "10");
  EXPECT_TRUE(forms::GetObjectPropertyValue(prices, {"GetPrices", 5}).as<std::vector<int32_t>>());
}

}  // namespace
}  // namespace game
