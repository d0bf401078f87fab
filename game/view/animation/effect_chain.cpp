/*
 * Plays a list of effects frame by frame. Each update walks the list from the front, replaces
 * every effect by what its Update() returned, and stops behind the first one that blocks. The
 * input lock is derived from the same front part of the list after each pass, so a newly added
 * effect locks nothing before the next update.
 */
#include "game/view/animation/effect_chain.h"

#include <algorithm>

#include "engine/motion/particles.h"
#include "engine/scene/faults.h"
#include "engine/scene/frame_time.h"
#include "engine/scene/world.h"
#include "game/input/locks.h"

namespace game {

using engine::SceneObject;

// NeedToWait is read after the action has run, so the action itself can still change it.
IAnimatedEffect::Ptr AnimatedCallback::Update() {
  FinishImmediately();
  return NeedToWait ? shared_from_this() : nullptr;
}

void AnimatedCallback::FinishImmediately() {
  // The flag is set before the action runs, so the action cannot run twice, even if it finishes
  // the chain itself.
  if (!std::exchange(hasStarted_, true) && action_) action_();
}

IAnimatedEffect::Ptr AnimatedDelay::Update() {
  secondsLeft_ -= engine::frameSeconds();
  // A delay of 0.5 with frames of 0.25 seconds returns the effect in the second frame, and the
  // chain updates it in the third.
  return secondsLeft_ > 0 ? shared_from_this() : effect_;
}

AnimatedParticles::AnimatedParticles(const glm::vec3& position, float blockingDuration, SceneObject& parent,
                                     engine::Ref<SceneObject> particles)
    : position_(position), parent_(parent), original_(std::move(particles)), blockingSeconds_(blockingDuration) {
  if (!original_) return;
  // The longest system decides: 1 and 2.5 seconds give 2.5. Without a template the duration stays
  // 0 and the first update ends the effect.
  original_->each<engine::ParticleSystem>(
      [this](const engine::ParticleSystem& system) { durationSeconds_ = std::max(durationSeconds_, system.duration); },
      engine::Search::All);
}

IAnimatedEffect::Ptr AnimatedParticles::Update() {
  const glm::vec3 kBefore(0, 25, -100);  // in front of the interface
  elapsedSeconds_ += engine::frameSeconds();
  // The copy is made here and not in the constructor, so an effect that still waits behind a
  // blocking one shows nothing.
  if (!instance_ && original_ && parent_) {
    SceneObject& instance = engine::copy(*original_, parent_.get(), engine::Attach::Fresh);
    instance.transform().setLocalPosition(position_ + kBefore);
    instance_ = instance;
  }
  if (elapsedSeconds_ < durationSeconds_) return shared_from_this();
  FinishImmediately();
  return nullptr;
}

// The destructor calls this as well, so an effect that is dropped from the chain takes its copy
// along.
void AnimatedParticles::FinishImmediately() { engine::destroy(std::exchange(instance_, {})); }

IAnimatedEffect::Ptr After(float seconds, std::function<void()> action) {
  return std::make_shared<AnimatedDelay>(std::make_shared<AnimatedCallback>(std::move(action)), seconds);
}

// ---- the chain -----------------------------------------------------------------------------------------------------

// Effects after a blocking one have not started, so they do not lock the input.
void EffectChain::updateTouchLock() {
  bool blocksTouches = false;
  for (const auto& effect : effects_) {
    blocksTouches |= effect->PreventsUserInteraction();
    if (effect->IsBlocking()) break;
  }
  // A lock that is already held is kept, without releasing it between two effects.
  if (blocksTouches && !touchLock_) touchLock_ = InputDisablerSystem::GetHandle();
  if (!blocksTouches) touchLock_ = {};
}

void EffectChain::onUpdate() {
  for (size_t i = 0; i < effects_.size();) {
    // This pointer keeps the effect alive while it runs, even if its action empties the list.
    const IAnimatedEffect::Ptr effect = effects_[i];
    IAnimatedEffect::Ptr next;
    // If the update fails, next stays null and the effect is removed below.
    engine::guarded("An effect", [&] { next = effect->Update(); });
    if (i >= effects_.size() || effects_[i] != effect) break;  // the effect has ended the chain itself
    if (!next) {
      // The index stays, as it now points at the following effect, which still runs in this frame.
      effects_.erase(effects_.begin() + static_cast<ptrdiff_t>(i));
      continue;
    }
    effects_[i] = next;
    if (next != effect || next->IsBlocking()) break;  // the new effect runs before the ones after it
    ++i;
  }
  updateTouchLock();
}

void EffectChain::Finish() {
  touchLock_ = {};
  // The list is emptied first, so effects that an action adds go into a new list and are not
  // finished here.
  for (const auto& effect : std::exchange(effects_, {}))
    engine::guarded("An effect", [&] { effect->FinishImmediately(); });
}

// Only sparks neither hold back others nor lock the input.
void EffectChain::DropWaiting() {
  // Everything from the first blocking or locking effect onwards goes, including sparks behind it:
  // of sparks, delay, sparks only the first remains.
  effects_.erase(
      std::ranges::find_if(
          effects_, [](const auto& effect) { return effect->IsBlocking() || effect->PreventsUserInteraction(); }),
      effects_.end());
  updateTouchLock();
}

void EffectChain::onDisabled() {
  const auto dropped = std::exchange(effects_, {});  // destroying them may add others
  touchLock_ = {};
}

}  // namespace game
