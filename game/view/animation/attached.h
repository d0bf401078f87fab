// An effect that a model brings along, such as the smoke over a chimney:
//   {"name": "Chimney", "position": [0.38, 0.8, -0.38], "AttachParticle": {"Prefab": {"asset": "effects/smoke"}}}
#pragma once

#include "base/data/event.h"
#include "engine/motion/gradient.h"
#include "engine/scene/object.h"
#include "game/shell/bindable.h"

namespace game {

// How one of the effect's systems, by the name of its object, differs from what its template says.
struct ParticleOverride {
  std::string ObjName;
  bool StartDelayOverride = false;
  float StartDelay = 0;
  bool StartColorOverride = false;
  engine::Color StartColor;
  bool ColorOverLifetimeOverride = false;
  engine::Gradient Gradient;
};

// It is there while the object is switched on, or until it has ended by itself.
class AttachParticle final : public engine::Component {
 public:
  engine::Ref<engine::SceneObject> Prefab;
  bool OverrideScale = false, OverrideLayers = false;  // by this object's own
  std::vector<ParticleOverride> Overrides;
  engine::Ref<engine::SceneObject> _particleObject;  // that is there now; a copied model knows its own

  void onEnabled() override;
  void onDisabled() override { remove(); }

 private:
  void remove();
  void adapt(engine::SceneObject& effect) const;
  base::Subscription ended_;
};

}  // namespace game

AUTHORED(ParticleOverride, ObjName, StartDelayOverride, StartDelay, StartColorOverride, StartColor,
         ColorOverLifetimeOverride, Gradient);
AUTHORED(AttachParticle, Prefab, OverrideScale, OverrideLayers, Overrides, _particleObject);
