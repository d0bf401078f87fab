/*
 * Turns a happiness count into one of three levels and switches the decorations of a home to
 * match. SetHappiness records the wish, and showWantedMood compares, for each piece, the wanted
 * level with the shown one. Pieces that differ are animated in or out, the rest are set directly.
 */
#include "game/view/life/mood.h"

#include "engine/scene/assets.h"
#include "game/view/animation/accents.h"

namespace game {

static constexpr float kMoodChangeSeconds = 1, kAfterOldMoodSeconds = 0.75f;

QualityLevel QualityOf(int32_t happiness) {
  if (happiness == 0) return QualityLevel::ONE;
  // 1 to 3 give TWO, 4 and more THREE.
  return happiness >= 1 && happiness <= 3 ? QualityLevel::TWO : QualityLevel::THREE;
}

bool HappinessSettings::At(QualityLevel level) const {
  switch (level) {
    case QualityLevel::ONE:
      return Level1;
    case QualityLevel::TWO:
      return Level2;
    case QualityLevel::THREE:
      return Level3;
    default:
      // NONE shows nothing, so in a first animated change each wanted piece counts as new.
      return false;
  }
}

void Mood::ShowOn(engine::SceneObject& object, int32_t happiness) {
  // An existing mood is left as it is; its happiness is not updated here.
  if (object.below<Mood>(engine::Search::All)) return;
  const engine::SceneObject* instance = engine::spawn("board/mood", &object);
  if (auto* mood = instance ? instance->get<Mood>() : nullptr) mood->SetHappiness(happiness, 0, false);
}

void Mood::SetHappiness(int32_t happiness, float delay, bool isAnimated) {
  wanted_ = QualityOf(happiness);
  delaySeconds_ = delay;
  isAnimated_ = isAnimated;
  // While inactive, the wish just waits: onEnabled shows it later.
  if (object().active()) showWantedMood();
}

void Mood::showWantedMood() {
  if (wanted_ == shown_) return;
  AccentSpawner::Pieces appearing, disappearing;
  object().each<HappinessSettings>(
      [&](const HappinessSettings& settings) {
        auto* piece = settings.object().get<AccentPiece>();
        if (!piece) return;
        // Without animation both values are equal, which sends each piece to the direct setActive
        // below.
        const bool isWanted = settings.At(wanted_), isShown = isAnimated_ ? settings.At(shown_) : isWanted;
        if (isWanted != isShown)
          (isWanted ? appearing : disappearing).push_back(piece);
        else
          piece->object().setActive(isWanted);
      },
      engine::Search::All);
  // Only after the loop, which still compares with the old level.
  shown_ = wanted_;
  // With a delay of 2, old pieces start to go at 2 s and new ones come at 2.75 s.
  AccentSpawner::SpawnAccents(appearing, kMoodChangeSeconds,
                              {.delaySeconds = delaySeconds_ + kAfterOldMoodSeconds, .isActiveAfter = true});
  AccentSpawner::DespawnAccents(disappearing, kMoodChangeSeconds,
                                {.delaySeconds = delaySeconds_, .isActiveBefore = true});
}

}  // namespace game
