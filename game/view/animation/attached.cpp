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
  SceneObject& made = engine::copy(*Prefab, &object());
  _particleObject = engine::Ref<SceneObject>(&made);
  made.rename(Prefab->name());
  made.transform().setLocalPosition(glm::vec3(0));
  if (OverrideScale) made.transform().setLocalScale(transform().localScale());
  auto* main = made.below<ParticleSystem>(engine::Search::All);  // it may still be inactive
  if (!main) return;
  made.setLayers(OverrideLayers ? object().layer() : made.layer());
  adapt(made);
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
