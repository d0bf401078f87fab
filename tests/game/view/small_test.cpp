// Small things of the board.
#include <gtest/gtest.h>

#include "base/io/files.h"
#include "base/tasks/pool.h"
#include "engine/draw/light.h"
#include "engine/motion/particles.h"
#include "engine/scene/world.h"
#include "game/shell/asset_manager.h"
#include "game/view/animation/accents.h"
#include "game/view/animation/draw_order.h"
#include "game/view/animation/random_start.h"
#include "game/view/building_asset.h"
#include "game/view/building_manager.h"
#include "game/view/color_profile.h"
#include "game/view/global_shader_manager.h"
#include "game/view/paint_controller.h"
#include "game/view/shadow_controller.h"
#include "game/view/springs_up.h"
#include "game/view/sway.h"
#include "tests/kit/scene/stage.h"

namespace game {
namespace {

using engine::SceneObject;

TEST(SmallViews, TheSunTellsEachShaderWhatWasAuthored) {
  kit::Stage stage;
  SceneObject& sun = engine::makeObject("Sun");
  auto& light = sun.add<engine::Light>();
  light.color = {0.5f, 1, 0}, light.intensity = 2;
  auto& manager = sun.add<GlobalShaderManager>();
  manager.mergeDarkening = 0.4f;
  manager.MergeFade.SetValue(0.5f);
  stage.frame();
  const engine::ValueBlock& values = engine::globalValues();
  // 0.7 lies half way between mergeDarkening, 0.4, and 1, as MergeFade is 0.5.
  EXPECT_FLOAT_EQ(values.getFloat(engine::propertyId("_MergeFade")), 0.7f);
  // The figures fit a channel squared and then multiplied by the intensity: red gives 0.5 * 0.5 *
  // 2 = 0.5 and green 1 * 1 * 2 = 2. The intensity alone would make red 1.
  EXPECT_EQ(values.getVector(engine::propertyId("_LightColor")), glm::vec4(0.5f, 2, 0, 1));
  EXPECT_GT(values.getVector(engine::propertyId("_TintColor")).w, 0)
      << "buildings that are too expensive to merge must not be highlighted";
  EXPECT_EQ(&GlobalShaderManager::Instance(), &manager);
}

// The old release lacks the look of the shop and the model of the home; the new one only adds a bundle with both.
TEST(SmallViews, BuildingsShowAsSoonAsAReleaseBringsWhatTheyLacked) {
  kit::Stage stage;
  // The bundles name BuildingAsset as a type in their JSON, so it is registered before the first
  // one is read.
  engine::registerAsset<BuildingAsset>();
  const base::TempFolder folder;
  JXAssetManager assets(folder.path());
  const auto open = [&](const std::string& name, const std::vector<std::pair<std::string, std::string>>& files) {
    engine::writeBundle(folder.file(name), files);
    // Loading needs both background tasks and frames: each round lets the pool run dry and then
    // steps one frame, until the task has ended.
    const auto loading = assets.LoadBundle(name, folder.file(name));
    while (!loading.ended()) base::Pool::waitUntilIdle(), stage.frame();
    assets.FinishUnloading();
  };
  const std::vector<int32_t> numbers{0};
  const auto modelNames = [&] {
    std::string names;
    for (const char* path : {"Buildings/Home", "Buildings/Shop"}) {
      GameboardRandom random(1, numbers);
      const auto model = BuildingAsset::GetBuildingAsset(path).Find(random).Prefab;
      names += model ? model->name() + " " : "- ";
    }
    return names;
  };
  const auto assetJson = [](const std::string& model) {
    return R"({"type": "BuildingAsset", "Variations": [{"Prefab": {"asset": ")" + model + R"("}}]})";
  };
  open("old", {{"Buildings/Home.json", assetJson("models/home")}});
  // Home has a description without its model, Shop has nothing at all; both must give an empty
  // Prefab. These lookups must not stick, as the same paths have to find the models below.
  EXPECT_EQ(modelNames(), "- - ");
  open("added", {{"Buildings/Shop.json", assetJson("models/shop")},
                 {"models/home.json", R"({"name": "home"})"},
                 {"models/shop.json", R"({"name": "shop"})"}});
  EXPECT_EQ(modelNames(), "home shop ");
}

TEST(SmallViews, AShadowFollowsOnTheGround) {
  kit::Stage stage;
  SceneObject &balloon = engine::makeObject("Balloon"), &shade = engine::makeObject("Shade");
  balloon.transform().setLocalPosition({1, 2, 1});
  auto& shadow = shade.add<ShadowController>();
  shadow.MirrorScale = true;
  // Follow takes the distance between the two at this moment: the shade at 0 and the balloon at
  // {1, 2, 1} give -1 along x and z.
  shadow.Follow(balloon);
  balloon.transform().setLocalPosition({4, 9, 0});
  balloon.transform().setLocalEuler({0, 90, 0});
  balloon.transform().setLocalScale({2, 5, 3});
  stage.frame();
  // 4 - 1 = 3 and 0 - 1 = -1; the height stays 0, and the distance doesn't turn with the balloon.
  EXPECT_EQ(shade.transform().localPosition(), glm::vec3(3, 0, -1));
  EXPECT_NEAR(shade.transform().localEuler().y, 90, 0.01f);
  // The shade's own y takes the balloon's z, 3, and the balloon's height of 5 is dropped.
  EXPECT_EQ(shade.transform().localScale(), glm::vec3(2, 3, 1));
}

TEST(SmallViews, WhatIsTouchedWhileItMovesReturnsToItsPlace) {
  kit::Stage stage;
  SceneObject &tree = engine::makeObject("Tree"), &house = engine::makeObject("House");
  // The second touch comes after three short frames, in the middle of the first motion. If it took
  // the current pose for the resting one, the tree and the house would end up displaced.
  for (int touch = 0; touch < 2; ++touch) {
    tree.getOrAdd<Sway>().Touch({1, 0, 0});
    SpringsUp::Begin(house, {.from = glm::vec3(0, 1, 0)});
    stage.frames(3, 0.05);
  }
  stage.frames(30, 0.1);
  EXPECT_EQ(tree.transform().rotation(), glm::quat(1, 0, 0, 0));
  EXPECT_EQ(house.transform().localPosition(), glm::vec3(0));
}

TEST(SmallViews, PaintedMarksAppearOnceTheyAreRealized) {
  kit::Stage stage;
  SceneObject& plane = engine::makeObject("Marks");
  auto& filter = plane.add<engine::MeshFilter>();
  plane.add<engine::MeshRenderer>();
  auto& painter = plane.add<PaintController>();
  const auto corner = [&](size_t number) { return filter.mesh()->vertices()[number].color; };
  ASSERT_EQ(filter.mesh()->vertices().size(), 1024u);
  // 16 by 16 tiles with 4 vertices each make 1024, and both coordinates run from -8 to 7. The
  // point {-2.5, 2.9} is rounded down to tile {-3, 2}, which starts at 4 * (16 * 10 + 5) = 660.
  const size_t tile = 4 * (16 * (2 + 8) + (-3 + 8));
  const engine::Color32 red{255, 0, 0, 255}, clear{127, 127, 127, 0};
  painter.PaintVerts(-2.5f, 2.9f, red);
  painter.PaintVerts(8, 0, red);  // outside the plane
  // Painting only collects; the mesh keeps its old colours until RealizePaintVerts.
  EXPECT_EQ(corner(tile), clear);
  painter.RealizePaintVerts();
  EXPECT_EQ(corner(tile), red);
  EXPECT_EQ(corner(tile + 3), red);
  EXPECT_EQ(corner(tile + 4), clear);
  EXPECT_EQ(filter.mesh()->vertices()[tile].uv, glm::vec2(0));

  // The plane above had its mesh as soon as the painter was added, too early for setting
  // useUVCoords. On a template the flag can be set before a copy builds its mesh.
  SceneObject& original = engine::World::makeTemplate("Textured");
  original.add<engine::MeshFilter>();
  original.add<engine::MeshRenderer>();
  original.add<PaintController>().useUVCoords = true;
  EXPECT_EQ(engine::copy(original).get<engine::MeshFilter>()->mesh()->vertices()[tile].uv, glm::vec2(-3, 0));
  engine::World::deleteTemplate(original);
}

TEST(SmallViews, ASceneWithoutABoardBuildsOneSiteAfterTheOther) {
  kit::Stage stage;
  std::vector<engine::Ref<ConstructionState>> sites;
  for (int i = 0; i < 3; ++i) {
    sites.emplace_back(&engine::makeObject("Site").add<ConstructionState>());
    sites.back()->ConstructionTime = 1;
  }
  auto& manager = engine::makeObject("Village").add<BuildingManager>();
  const auto finished = [&] {
    return std::ranges::count_if(sites, [](const auto& site) { return site->IsConstructed(); });
  };
  // Ends only when all three are built. If the manager worked on them at the same time, the count
  // would jump by more than one in a frame.
  for (int64_t built = 0; built < 3;) {
    stage.frame(0.2);
    EXPECT_LE(finished() - built, 1) << "only one at a time";
    built = finished();
  }
  stage.frames(10, 0.2);
  EXPECT_FALSE(manager.CurrentlyConstructing);
}

TEST(SmallViews, AnAccentsCurveGrowsOrLiftsIt) {
  AccentAnimCurve curve;
  curve.Duration = 2;
  const AccentAnimCurve::Pose initial{{1, 2, 3}, {1, 0, 0, 0}, glm::vec3(4)};
  // Time 1 of a Duration of 2 is half way, where the curve gives 0.5: a scale of 4 becomes 4 * 0.5
  // = 2. A time before the start counts as 0.
  EXPECT_EQ(curve.Evaluate(1, initial).scale, glm::vec3(2));
  EXPECT_EQ(curve.Evaluate(-1, initial).scale, glm::vec3(0));
  curve.TransformAxis = AccentAnimCurve::TransformAndAxis::PositionY;
  // A position is added to rather than multiplied: 2 + 0.5 = 2.5, and x and z stay.
  EXPECT_EQ(curve.Evaluate(1, initial).position, glm::vec3(1, 2.5f, 3));
}

TEST(SmallViews, AnAccentsEffectGoesWithItsLastParticle) {
  kit::Stage stage;
  SceneObject& dust = engine::World::makeTemplate("Dust");
  auto& system = dust.add<engine::ParticleSystem>();
  system.loop = false, system.duration = 0.5f;
  AccentData data;
  data.VFXPrefab = engine::Ref<SceneObject>(&dust);
  auto& piece = engine::makeObject("Flower", &engine::makeObject("House")).add<AccentPiece>();
  piece.SpawnData = engine::Ref<AccentData>(&data);
  piece.ScheduleAnimateInOut(true, 0, false, true);
  // The template doesn't count, as the number must fall to 0 while dust still exists.
  const auto effects = [&] { return stage.app->world().all<engine::ParticleSystem>().size(); };
  stage.frames(3, 0.1);
  EXPECT_EQ(effects(), 1u);
  stage.frames(30, 0.1);
  EXPECT_EQ(effects(), 0u) << "finished effects must be removed";
  engine::World::deleteTemplate(dust);
}

TEST(SmallViews, AnObjectTakesThePaletteColourWithItsNumber) {
  PairedColorPalette pairs;
  // An empty palette answers with magenta, instead of dividing by a size of zero.
  EXPECT_EQ(pairs.GetColorFromPalette(3, false), engine::Color(1, 0, 1)) << "the palette has no such colour";
  for (const float red : {0.1f, 0.2f, 0.3f}) pairs.ColorPairs.push_back({{red, 0, 0}, {red, 1, 0}});
  // Numbers wrap around the three pairs: 7 % 3 = 1 is the second pair, and the flag picks its
  // second colour. The variation of 5 below gives 5 % 3 = 2, the third.
  EXPECT_EQ(pairs.GetColorFromPalette(7, false), engine::Color(0.2f, 0, 0));
  EXPECT_EQ(pairs.GetColorFromPalette(7, true), engine::Color(0.2f, 1, 0));

  kit::Stage stage;
  ColorProfile profile;
  profile.Palette = engine::Ref<ColorPalette>(&pairs);
  auto& coat = engine::makeObject("Coat").add<engine::MeshRenderer>();
  auto& choice = coat.object().add<MeshColorProfile>();
  choice.ColorProfile = engine::Ref<ColorProfile>(&profile);
  choice.Variation = 5;
  stage.frame();
  engine::ValueBlock values;
  coat.read(values);
  EXPECT_EQ(values.getVector(engine::propertyId("_Color")), glm::vec4(0.3f, 0, 0, 1));
}

TEST(SmallViews, AModelInTheInterfaceHasOneMaterialAndNoShadow) {
  kit::Stage stage;
  engine::MaterialAsset gold;
  gold.onLoaded();
  auto& coin = engine::makeObject("Coin").add<engine::MeshRenderer>();
  coin.setMaterials({std::make_shared<engine::Material>(), std::make_shared<engine::Material>()});
  coin.object().add<RenderMeshOnCanvas>().material = engine::Ref<engine::MaterialAsset>(&gold);
  stage.frame();
  EXPECT_EQ(coin.materials(), std::vector{gold.material()});
  EXPECT_FALSE(coin.throwsShadow);
}

TEST(SmallViews, ARandomTemplateReplacesItsPlaceholder) {
  kit::Stage stage;
  SceneObject &tree = engine::World::makeTemplate("Tree"), &garden = engine::makeObject("Garden");
  SceneObject& placeholder = engine::makeObject("Place", &garden);
  placeholder.transform().setLocalPosition({2, 0, 1});
  // Both entries are the same template, so the result doesn't depend on the draw.
  placeholder.add<AttachRandomPrefab>().Prefabs = {engine::Ref<SceneObject>(&tree), engine::Ref<SceneObject>(&tree)};
  stage.frames(2);
  // One child means that the placeholder itself is gone; the copy stands at its position.
  ASSERT_EQ(garden.children().size(), 1u);
  EXPECT_TRUE(garden.children()[0]->name().starts_with("Tree"));
  EXPECT_EQ(garden.children()[0]->transform().position(), glm::vec3(2, 0, 1));
  engine::World::deleteTemplate(tree);
}

}  // namespace
}  // namespace game
