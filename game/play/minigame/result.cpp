// Shows the result once the ball is in its pocket. The save is already up to date.
#include "engine/scene/frame_time.h"
#include "game/play/minigame/pachinko.h"
#include "game/shell/sound.h"
#include "game/ui/motion/motions.h"

namespace game {

// Runs one phase of the animation; time beyond its end is taken from the next.
engine::Routine MinigamePachinko::phase(float seconds, Show show, Skipping skipping) {
  while (phaseSeconds_ < seconds && !(skipsResult_ && skipping == Skipping::Allowed)) {
    if (show) show(phaseSeconds_ / seconds);
    co_yield engine::NextFrame{};
    phaseSeconds_ += engine::frameSeconds();
  }
  phaseSeconds_ = std::max(0.0f, phaseSeconds_ - seconds);
}

void MinigamePachinko::liftPocket(engine::SceneObject& pocket) {
  if (!winnerAnchor || !pocket.parent()) return;
  lifted_ = Object(&pocket);
  liftedFrom_ = Object(pocket.parent());
  liftedPlace_ = pocket.siblingIndex();
  pocket.setParent(winnerAnchor.get());
}

// Call before the next ball drops, as that must hit the pocket at its normal place.
void MinigamePachinko::lowerPocket() {
  if (lifted_ && liftedFrom_) {
    lifted_->setParent(liftedFrom_.get());
    lifted_->setSiblingIndex(liftedPlace_);
  }
  lifted_ = {};
}

// Counts the winnings up to their multiple, with a sound for every few of them.
engine::Routine MinigamePachinko::rollUp(Amounts winnings, int32_t factor) {
  float nextTickSeconds = 0;
  int32_t ticks = 0;
  const Show show = [&](float phaseShare) {
    constexpr float kTickSeconds = 0.1f;
    const float share = phaseShare * resultRollupSeconds / resultAnimationSeconds;
    if (factor > 1 && share < 1 && phaseSeconds_ >= nextTickSeconds) {
      RaiseAudio({.id = "CoinLands", .pitch = ClimbingNote(ticks++)});
      nextTickSeconds = phaseSeconds_ + kTickSeconds;
    }
    for (auto& [item, amount] : winnings_) {
      const auto least = static_cast<float>(winnings.valueOr(item, 0));
      amount.SetValue(static_cast<int32_t>(glm::mix(least, least * static_cast<float>(factor), std::min(share, 1.0f))));
    }
  };
  co_yield phase(resultRollupSeconds, show);
  for (auto& [item, amount] : winnings_) amount.SetValue(winnings.valueOr(item, 0) * factor);
}

engine::Routine MinigamePachinko::showResult(engine::Ref<MinigameTriggerCylinder> pocket, Amounts winnings,
                                             int32_t factor) {
  co_yield engine::NextFrame{};  // the physics step that started this is still running
  phaseSeconds_ = 0;
  // Draw the pocket above the overlay that darkens its neighbours.
  liftPocket(pocket->object());

  // The multiplier rises from its pocket first.
  const Object label = pocket->label;
  const Object home = label ? Object(label->parent()) : Object();
  const int index = label ? label->siblingIndex() : 0;
  const glm::vec3 from = label ? label->transform().position() : glm::vec3(0);
  if (label && labelTargetAnchor) {
    label->setParent(labelTargetAnchor.get(), engine::Keep::World);
    const glm::vec3 to = labelTargetAnchor->transform().position();
    const Show fly = [=, this](float share) {
      const float eased = share * share * (3 - 2 * share);
      label->transform().setPosition(
          {glm::mix(from.x, to.x, resultX.at(eased)), glm::mix(from.y, to.y, resultY.at(eased)), from.z});
      label->transform().setLocalScale(glm::vec3(glm::mix(1.0f, pocket->resultScale, resultScale.at(eased))));
    };
    co_yield phase(resultAnimationSeconds, fly);
    label->transform().setPosition(to);
    label->transform().setLocalScale(glm::vec3(pocket->resultScale));
  }
  co_yield phase(resultPauseSeconds, Show());
  turn_ = Turn::NextBallWaits;

  co_yield rollUp(winnings, factor);
  refreshTotals();

  if (GetBalls() < 1) {
    while (!skipsResult_) co_yield engine::NextFrame{};  // wait for the player to open the chest
    co_return ShowCollect();                             // the result leaves together with the board
  }
  // All pockets with this id are worth more for the next ball: their old numbers leave before the new ones come.
  std::vector<engine::Ref<MinigameTriggerCylinder>> rising;
  object().each<MinigameTriggerCylinder>([&](MinigameTriggerCylinder& other) {
    if (other.id == pocket->id) rising.emplace_back(&other);
  });
  const auto scale = [&](float size) {
    for (const auto& cylinder : rising) {
      if (cylinder->label) cylinder->label->transform().setLocalScale(glm::vec3(size));
    }
  };
  if (resultsNode && resultsOffscreen) {
    for (engine::SceneObject* sibling : resultsNode->parent()->children()) {
      auto* piece = sibling->get<Arrives>();  // the dark and the light around the sheet
      if (piece && sibling != resultsNode.get()) piece->Leave(resultOffscreenSeconds);
    }
    resultPlace_ = resultsNode->transform().localPosition();
    const glm::vec3 away = resultsOffscreen->transform().localPosition();
    const Show leave = [&](float share) {
      resultsNode->transform().setLocalPosition(glm::mix(*resultPlace_, away, share));
      scale(1 - share);
      if (label) label->transform().setLocalScale(glm::vec3(pocket->resultScale * (1 - share)));
    };
    co_yield phase(resultOffscreenSeconds, leave, Skipping::Refused);
  }
  if (label && home) {
    label->setParent(home.get(), engine::Keep::World);
    label->setSiblingIndex(index);
    label->transform().setPosition(from);
  }

  pocket->SetResult(nullptr);
  for (const auto& cylinder : rising) cylinder->SetMultiplier(factor + pocket->multiplier);
  const Show reveal = [&](float share) { scale(revealScale.at(share)); };
  co_yield phase(resultDurationSeconds, reveal, Skipping::Refused);
  scale(1);
  Restore();
}

// About one spark per unit of the multiplier.
engine::Routine MinigamePachinko::showSparks(engine::Ref<MinigameTriggerCylinder> pocket) {
  const int32_t factor = pocket->GetMultiplier();
  const std::string& sound = factor < multiplierThreshold ? smallerPfxSoundId : biggerPfxSoundId;
  if (!sound.empty()) RaiseAudio(sound);
  const engine::Ref<engine::ParticleSystem> sparks = pocket->triggerPfx;
  if (!sparks) co_return;
  const float share = std::clamp(static_cast<float>(factor) / 25, 0.0f, 1.0f);
  sparks->rate = std::lerp(10.0f, 30.0f, share);
  sparks->angle = std::lerp(2.0f, 10.0f, share);
  if (pfxTarget) {
    const glm::vec3 direction = pfxTarget->transform().position() - sparks->transform().position();
    sparks->turned = engine::toEuler(engine::lookRotation(direction, {0, 0, 1}));
  }
  sparks->object().setActive(true);
  const int32_t enough = std::min(factor, sparks->maximum);
  while (sparks && sparks->object().active() && isTurnOver() && sparks->count() < enough) co_yield engine::NextFrame{};
  if (sparks) sparks->rate = 0;
}

}  // namespace game
