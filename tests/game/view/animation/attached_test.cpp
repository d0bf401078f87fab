/*
 * Checks that AttachParticle creates its smoke when its object becomes active, changes it by the
 * overrides and removes it when it has ended, also after the model was copied.
 */
#include "game/view/animation/attached.h"

#include <gtest/gtest.h>

#include "engine/motion/particles.h"
#include "engine/scene/world.h"
#include "tests/kit/scene/stage.h"

namespace game {
namespace {

using engine::ParticleSystem;

TEST(AttachParticle, IsThereOnceForEachModelUntilItHasEnded) {
  kit::Stage stage;
  engine::SceneObject& puff = engine::World::makeTemplate("Puff");
  auto& once = puff.add<ParticleSystem>();
  once.loop = false, once.duration = 0.2f, once.life = 0.1f;
  engine::SceneObject& house = engine::makeObject("House");
  engine::SceneObject& chimney = engine::makeObject("Chimney", &house);
  // The chimney is switched off before the component is added, so Prefab and Overrides are filled
  // in by the time it starts.
  chimney.setActive(false);
  auto& smoke = chimney.add<AttachParticle>();
  smoke.Prefab = &puff;
  ParticleOverride faint{.ObjName = "PUFF", .StartColorOverride = true};
  // The name matches without regard to capitals. The alpha of 0 is not taken over: the smoke is
  // expected with alpha 1.
  faint.StartColor = {0, 0, 1, 0};
  smoke.Overrides = {faint};
  const auto systems = [](const engine::SceneObject& model) { return model.all<ParticleSystem>(); };

  chimney.setActive(true);
  stage.frame();
  ASSERT_EQ(systems(house).size(), 1u);
  EXPECT_EQ(systems(house)[0]->startColor, engine::Color(0, 0, 1, 1))
      << "smoke of a hidden chimney must not be created";
  // The copy already contains the smoke that the original created, and its own component starts as
  // well. Together they must still end up with one system.
  const engine::SceneObject& lifted = engine::copy(house);
  stage.frame();
  EXPECT_EQ(systems(lifted).size(), 1u) << "a copy of a living house must have one smoke system, not two";
  stage.frames(60);
  EXPECT_TRUE(systems(house).empty());
  EXPECT_TRUE(systems(lifted).empty());
  engine::World::deleteTemplate(puff);
}

}  // namespace
}  // namespace game
