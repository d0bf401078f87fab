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

void apply(const ParticleOverride& wanted, ParticleSystem& system) {
  if (wanted.StartDelayOverride) system.startDelay = wanted.StartDelay;
  if (wanted.StartColorOverride)
    system.startColor = wanted.StartColor.a < kUnsetOpacity ? wanted.StartColor.withAlpha(1) : wanted.StartColor;
  if (!wanted.ColorOverLifetimeOverride) return;
  system.colorOverLife = wanted.Gradient;
  auto& alphas = system.colorOverLife.alphas;
  if (std::ranges::all_of(alphas, [](const auto& key) { return key.alpha < kUnsetOpacity; })) alphas.clear();
}
}  // namespace

void AttachParticle::onEnabled() {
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
  adapt(instance);
  ended_ = main->stopped().on(engine::safely([this] { remove(); }));
  main->play();
}

void AttachParticle::adapt(SceneObject& effect) const {
  effect.each<ParticleSystem>(
      [this](ParticleSystem& system) {
        for (const ParticleOverride& wanted : Overrides) {
          if (base::lowerInvariant(wanted.ObjName) == base::lowerInvariant(system.object().name()))
            apply(wanted, system);
        }
      },
      engine::Search::All);
}

void AttachParticle::remove() {
  engine::destroy(_particleObject);
  _particleObject = {};
}

}  // namespace game
