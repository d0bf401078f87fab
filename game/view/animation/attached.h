// An effect attached to a model, such as the smoke over a chimney:
//   {"name": "Chimney", "position": [0.38, 0.8, -0.38], "AttachParticle": {"Prefab": {"asset": "effects/smoke"}}}
#pragma once

#include "base/data/event.h"
#include "engine/motion/gradient.h"
#include "engine/scene/object.h"
#include "game/shell/bindable.h"

namespace game {

// Changes one of the effect's particle systems, found by the name of its object.
struct ParticleOverride {
  std::string ObjName;
  bool StartDelayOverride = false;
  float StartDelay = 0;
  bool StartColorOverride = false;
  engine::Color StartColor;
  bool ColorOverLifetimeOverride = false;
  engine::Gradient Gradient;
};

// The effect exists while the object is enabled, or until it ends by itself.
class AttachParticle final : public engine::Component {
 public:
  engine::Ref<engine::SceneObject> Prefab;
  bool OverrideScale = false, OverrideLayers = false;  // use this object's own
  std::vector<ParticleOverride> Overrides;
  engine::Ref<engine::SceneObject> _particleObject;  // the current effect; serialised, so that copies know theirs

  void onEnabled() override;
  void onDisabled() override { remove(); }

 private:
  void remove();
  void adapt(engine::SceneObject& effect) const;
  base::Subscription endSubscription_;
};

}  // namespace game

AUTHORED(ParticleOverride, ObjName, StartDelayOverride, StartDelay, StartColorOverride, StartColor,
         ColorOverLifetimeOverride, Gradient);
AUTHORED(AttachParticle, Prefab, OverrideScale, OverrideLayers, Overrides, _particleObject);
