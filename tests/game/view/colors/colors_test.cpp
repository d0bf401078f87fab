// The light of the sun, palettes and painted marks.
#include <gtest/gtest.h>

#include "engine/draw/light.h"
#include "engine/scene/world.h"
#include "game/view/colors/color_profile.h"
#include "game/view/colors/global_shader_manager.h"
#include "game/view/colors/paint_controller.h"
#include "tests/kit/scene/stage.h"

namespace game {
namespace {

using engine::SceneObject;

TEST(ViewColors, TheSunTellsEachShaderWhatWasAuthored) {
  kit::Stage stage;
  SceneObject& sun = engine::makeObject("Sun");
  auto& light = sun.add<engine::Light>();
  light.color = {0.5f, 1, 0}, light.intensity = 2;
  auto& manager = sun.add<GlobalShaderManager>();
  manager.mergeDarkening = 0.4f;
  manager.MergeFade.SetValue(0.5f);
  stage.frame();
  const engine::ValueBlock& values = engine::globalValues();
  // 0.7 lies halfway between the darkening of 0.4 and 1, as MergeFade is 0.5.
  EXPECT_FLOAT_EQ(values.getFloat(engine::propertyId("_MergeFade")), 0.7f);
  // Red isn't simply doubled. The numbers fit a colour times itself times the intensity: 0.5 * 0.5
  // * 2 = 0.5 for red and 1 * 1 * 2 = 2 for green.
  EXPECT_EQ(values.getVector(engine::propertyId("_LightColor")), glm::vec4(0.5f, 2, 0, 1));
  EXPECT_GT(values.getVector(engine::propertyId("_TintColor")).w, 0)
      << "buildings that are too expensive to merge must not be highlighted";
  EXPECT_EQ(&GlobalShaderManager::Instance(), &manager);
}

TEST(ViewColors, AnObjectTakesThePaletteColourWithItsNumber) {
  PairedColorPalette pairs;
  EXPECT_EQ(pairs.GetColorFromPalette(3, false), engine::Color(1, 0, 1)) << "the palette has no such colour";
  for (const float red : {0.1f, 0.2f, 0.3f}) pairs.ColorPairs.push_back({{red, 0, 0}, {red, 1, 0}});
  // Numbers past the end start again: 7 in a palette of three is entry 1. The flag picks the
  // second colour of the pair.
  EXPECT_EQ(pairs.GetColorFromPalette(7, false), engine::Color(0.2f, 0, 0));
  EXPECT_EQ(pairs.GetColorFromPalette(7, true), engine::Color(0.2f, 1, 0));

  kit::Stage stage;
  ColorProfile profile;
  profile.Palette = engine::Ref<ColorPalette>(&pairs);
  auto& coat = engine::makeObject("Coat").add<engine::MeshRenderer>();
  auto& choice = coat.object().add<MeshColorProfile>();
  choice.ColorProfile = engine::Ref<ColorProfile>(&profile);
  // 5 wraps to entry 2, whose first colour has a red of 0.3.
  choice.Variation = 5;
  stage.frame();
  engine::ValueBlock values;
  coat.read(values);
  EXPECT_EQ(values.getVector(engine::propertyId("_Color")), glm::vec4(0.3f, 0, 0, 1));
}

TEST(ViewColors, PaintedMarksAppearOnceTheyAreRealized) {
  kit::Stage stage;
  SceneObject& plane = engine::makeObject("Marks");
  auto& filter = plane.add<engine::MeshFilter>();
  plane.add<engine::MeshRenderer>();
  auto& painter = plane.add<PaintController>();
  const auto corner = [&](size_t number) { return filter.mesh()->vertices()[number].color; };
  // 16 by 16 tiles with four corners each; tiles share no corners, so each can have a colour of
  // its own.
  ASSERT_EQ(filter.mesh()->vertices().size(), 1024u);
  // The plane runs from -8 to 7, so 8 is added to the row 2 and the column -3: 4 * (16 * 10 + 5) =
  // 660 is the first corner of that tile.
  const size_t tile = 4 * (16 * (2 + 8) + (-3 + 8));
  const engine::Color32 red{255, 0, 0, 255}, clear{127, 127, 127, 0};
  // Positions are rounded down, not towards zero: -2.5 belongs to column -3 and 2.9 to row 2.
  painter.PaintVerts(-2.5f, 2.9f, red);
  painter.PaintVerts(8, 0, red);  // outside the plane
  // PaintVerts only notes the mark; the mesh keeps its colours until RealizePaintVerts.
  EXPECT_EQ(corner(tile), clear);
  painter.RealizePaintVerts();
  EXPECT_EQ(corner(tile), red);
  EXPECT_EQ(corner(tile + 3), red);
  EXPECT_EQ(corner(tile + 4), clear);
  EXPECT_EQ(filter.mesh()->vertices()[tile].uv, glm::vec2(0));

  SceneObject& original = engine::World::makeTemplate("Textured");
  original.add<engine::MeshFilter>();
  original.add<engine::MeshRenderer>();
  // Set on a template, so that the copy already has it when its mesh is made; the check reads the
  // mesh without waiting for a frame.
  original.add<PaintController>().useUVCoords = true;
  EXPECT_EQ(engine::copy(original).get<engine::MeshFilter>()->mesh()->vertices()[tile].uv, glm::vec2(-3, 0));
  engine::World::deleteTemplate(original);
}

}  // namespace
}  // namespace game
