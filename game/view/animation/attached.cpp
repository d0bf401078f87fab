/*
 * Copies an effect template below the object when it is enabled, adapts the copy's particle
 * systems and plays the first one found. The copy is destroyed when that system stops or the
 * object is disabled, whichever comes first.
 */
#include "game/view/animation/attached.h"

#include <algorithm>

#include "base/text/text.h"
#include "engine/motion/particles.h"
#include "engine/scene/safely.h"
#include "engine/scene/world.h"

namespace game {

using engine::ParticleSystem;
using engine::SceneObject;

namespace {
constexpr float kUnsetOpacity = 0.001f;  // an opacity of 0 counts as not set

void apply(const ParticleOverride& changes, ParticleSystem& system) {
  if (changes.StartDelayOverride) system.startDelay = changes.StartDelay;
  // A colour with opacity 0 becomes fully opaque, while one with 0.5 is used as it is.
  if (changes.StartColorOverride)
    system.startColor = changes.StartColor.a < kUnsetOpacity ? changes.StartColor.withAlpha(1) : changes.StartColor;
  if (!changes.ColorOverLifetimeOverride) return;
  system.colorOverLife = changes.Gradient;
  auto& alphas = system.colorOverLife.alphas;
  // If no key is visible, the opacity keys are dropped and only the colours of the gradient
  // remain.
  if (std::ranges::all_of(alphas, [](const auto& key) { return key.alpha < kUnsetOpacity; })) alphas.clear();
}
}  // namespace

void AttachParticle::onEnabled() {
  // A copied object arrives with a reference to its own copied effect, so that one must go before
  // a new one is made.
  remove();
  if (!Prefab) return;
  SceneObject& instance = engine::copy(*Prefab, &object());
  _particleObject = engine::Ref<SceneObject>(&instance);
  instance.rename(Prefab->name());
  instance.transform().setLocalPosition(glm::vec3(0));
  if (OverrideScale) instance.transform().setLocalScale(transform().localScale());
  auto* main = instance.below<ParticleSystem>(engine::Search::All);  // it may still be inactive
  if (!main) return;
  instance.setLayers(OverrideLayers ? object().layer() : instance.layer());
  // The overrides must be in place before play() so that they already apply to the first
  // particles.
  adapt(instance);
  endSubscription_ = main->stopped().on(engine::safely([this] { remove(); }));
  main->play();
}

void AttachParticle::adapt(SceneObject& effect) const {
  effect.each<ParticleSystem>(
      [this](ParticleSystem& system) {
        for (const ParticleOverride& changes : Overrides) {
          // Upper and lower case do not matter. If several entries match, they apply in list order
          // and the last one wins.
          if (base::lowerInvariant(changes.ObjName) == base::lowerInvariant(system.object().name()))
            apply(changes, system);
        }
      },
      engine::Search::All);
}

void AttachParticle::remove() {
  engine::destroy(_particleObject);
  _particleObject = {};
}

}  // namespace game
