/*
 * Checks how an accent's curve turns a time into a pose, and how long the effect of an accent
 * lives. The first test calls Evaluate without any scene object; the second lets a piece spawn the
 * effect and counts the particle systems in the world.
 */
#include <gtest/gtest.h>

#include "engine/motion/particles.h"
#include "engine/scene/world.h"
#include "game/view/animation/accents.h"
#include "tests/kit/scene/stage.h"

namespace game {
namespace {

using engine::SceneObject;

TEST(Accents, AnAccentsCurveGrowsOrLiftsIt) {
  const kit::Stage stage;
  AccentAnimCurve curve;
  curve.Duration = 2;
  const AccentAnimCurve::Pose initial{{1, 2, 3}, {1, 0, 0, 0}, glm::vec3(4)};
  // Halfway through the duration of 2 the curve gives 0.5. The scale is multiplied by it, 4 * 0.5
  // = 2, but the height is raised by it, 2 + 0.5 = 2.5. A time before the start counts as 0.
  EXPECT_EQ(curve.Evaluate(1, initial).scale, glm::vec3(2));
  EXPECT_EQ(curve.Evaluate(-1, initial).scale, glm::vec3(0));
  curve.TransformAxis = AccentAnimCurve::TransformAndAxis::PositionY;
  EXPECT_EQ(curve.Evaluate(1, initial).position, glm::vec3(1, 2.5f, 3));
}

TEST(Accents, AnAccentsEffectGoesWithItsLastParticle) {
  kit::Stage stage;
  SceneObject& dust = engine::World::makeTemplate("Dust");
  auto& system = dust.add<engine::ParticleSystem>();
  system.loop = false, system.duration = 0.5f;
  AccentData data;
  data.VFXPrefab = engine::Ref<SceneObject>(&dust);
  auto& piece = engine::makeObject("Flower", &engine::makeObject("House")).add<AccentPiece>();
  piece.SpawnData = engine::Ref<AccentData>(&data);
  piece.ScheduleAnimateInOut(piece.SpawnData, {.isActiveAfter = true});
  const auto effects = [&] { return stage.app->world().all<engine::ParticleSystem>().size(); };
  stage.frames(3, 0.1);
  EXPECT_EQ(effects(), 1u);
  stage.frames(30, 0.1);
  EXPECT_EQ(effects(), 0u) << "finished effects must be removed";
  engine::World::deleteTemplate(dust);
}

}  // namespace
}  // namespace game
