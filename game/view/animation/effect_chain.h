// Effects in sequence: a word is stamped, then sparks fly, then a button appears. They are played by a chain on the
// object that they belong to:
//
//   auto& chain = moment.getOrAdd<EffectChain>();
//   chain.Add(After(0.2f, [&] { stamp(); }));
//   chain.Add(std::make_shared<AnimatedParticles>(glm::vec3(0), 0, moment, sparks));
//
// A blocking effect delays those after it. Effects can also lock the input, so that the player does not close by
// mistake what has not been shown yet.
#pragma once

#include <functional>
#include <glm/vec3.hpp>
#include <memory>
#include <vector>

#include "base/data/hold.h"
#include "engine/scene/object.h"
#include "game/shell/bindable.h"

namespace game {

class IAnimatedEffect : public std::enable_shared_from_this<IAnimatedEffect> {
 public:
  using Ptr = std::shared_ptr<IAnimatedEffect>;
  virtual ~IAnimatedEffect() = default;
  virtual bool IsBlocking() const = 0;
  virtual bool PreventsUserInteraction() const = 0;
  virtual Ptr Update() = 0;  // runs one frame; returns the next frame's effect: itself, another, or null
  virtual void FinishImmediately() = 0;
};

class AnimatedCallback final : public IAnimatedEffect {
 public:
  explicit AnimatedCallback(std::function<void()> action) : action_(std::move(action)) {}
  bool NeedToWait = false;  // stays after its action, for as long as this is set
  void SetBlocking(bool blocks) { isBlocking_ = blocks; }
  bool IsStarted() const { return hasStarted_; }

  bool IsBlocking() const override { return isBlocking_; }
  bool PreventsUserInteraction() const override { return true; }
  Ptr Update() override;
  void FinishImmediately() override;

 private:
  std::function<void()> action_;
  bool isBlocking_ = false, hasStarted_ = false;
};

class AnimatedDelay final : public IAnimatedEffect {
 public:
  AnimatedDelay(Ptr effect, float delay) : effect_(std::move(effect)), secondsLeft_(delay) {}
  bool IsBlocking() const override { return true; }
  bool PreventsUserInteraction() const override { return effect_->PreventsUserInteraction(); }
  Ptr Update() override;  // the effect starts in the frame after the delay
  void FinishImmediately() override { effect_->FinishImmediately(); }

 private:
  const Ptr effect_;
  float secondsLeft_;
};

// Shows a copy of the template until its duration has passed.
class AnimatedParticles final : public IAnimatedEffect {
 public:
  AnimatedParticles(const glm::vec3& position, float blockingDuration, engine::SceneObject& parent,
                    engine::Ref<engine::SceneObject> particles);
  ~AnimatedParticles() override { FinishImmediately(); }
  bool IsBlocking() const override { return elapsedSeconds_ < blockingSeconds_; }
  bool PreventsUserInteraction() const override { return false; }
  Ptr Update() override;
  void FinishImmediately() override;

 private:
  const glm::vec3 position_;
  const engine::Ref<engine::SceneObject> parent_, original_;
  engine::Ref<engine::SceneObject> instance_;
  const float blockingSeconds_;
  float durationSeconds_ = 0, elapsedSeconds_ = 0;
};

struct AnimationModifiers {
  float Delay = 0;
  static AnimationModifiers CreateDelay(float delay) { return {delay}; }
};

IAnimatedEffect::Ptr After(float seconds, std::function<void()> action);

class EffectChain : public engine::Component {
 public:
  void Add(IAnimatedEffect::Ptr effect) { effects_.push_back(std::move(effect)); }
  bool Running() const { return !effects_.empty(); }
  void Finish();       // finishes all effects at once, in order
  void DropWaiting();  // only the sparks that already fly continue

  void onUpdate() override;
  void onDisabled() override;  // drops the remaining effects

 private:
  void updateTouchLock();
  std::vector<IAnimatedEffect::Ptr> effects_;
  base::Hold touchLock_;
};

}  // namespace game

AUTHORED(EffectChain);
