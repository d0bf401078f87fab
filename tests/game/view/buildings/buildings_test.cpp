// Models of buildings, and how new ones appear.
#include <gtest/gtest.h>

#include "base/io/files.h"
#include "base/tasks/pool.h"
#include "engine/draw/mesh_renderer.h"
#include "game/shell/asset_manager.h"
#include "game/view/buildings/building_asset.h"
#include "game/view/buildings/placement_animation.h"
#include "tests/kit/scene/stage.h"

namespace game {
namespace {

// The old release lacks the look of the shop and the model of the home; the new one only adds a bundle with both.
TEST(ViewBuildings, BuildingsShowAsSoonAsAReleaseBringsWhatTheyLacked) {
  kit::Stage stage;
  engine::registerAsset<BuildingAsset>();
  const base::TempFolder folder;
  JXAssetManager assets(folder.path());
  // Writes the files as one bundle, then runs the pool's work and a frame by turns until the load
  // has ended, so a check that follows sees a settled state.
  const auto open = [&](const std::string& name, const std::vector<std::pair<std::string, std::string>>& files) {
    engine::writeBundle(folder.file(name), files);
    const auto loading = assets.LoadBundle(name, folder.file(name));
    while (!loading.ended()) base::Pool::waitUntilIdle(), stage.frame();
    assets.FinishUnloading();
  };
  const std::vector<int32_t> numbers{0};
  // Looks up both paths afresh on each call and writes "- " where Prefab is empty, so one string
  // shows which models are there.
  const auto modelNames = [&] {
    std::string names;
    for (const char* path : {"Buildings/Home", "Buildings/Shop"}) {
      // Made anew for each path, so what the first Find draws can't change the second.
      GameboardRandom random(1, numbers);
      const auto model = BuildingAsset::GetBuildingAsset(path).Find(random).Prefab;
      names += model ? model->name() + " " : "- ";
    }
    return names;
  };
  const auto assetJson = [](const std::string& model) {
    // Each raw string ends at )" and leaves a quote on either side of the model, so "models/home"
    // gives {"asset": "models/home"}.
    return R"({"type": "BuildingAsset", "Variations": [{"Prefab": {"asset": ")" + model + R"("}}]})";
  };
  open("old", {{"Buildings/Home.json", assetJson("models/home")}});
  EXPECT_EQ(modelNames(), "- - ");
  // Home.json is not in this bundle again: "home" can only appear if the description from the
  // first bundle finds its model in the second.
  open("added", {{"Buildings/Shop.json", assetJson("models/shop")},
                 {"models/home.json", R"({"name": "home"})"},
                 {"models/shop.json", R"({"name": "shop"})"}});
  EXPECT_EQ(modelNames(), "home shop ");
}

TEST(ViewBuildings, ABuildingThatSpringsUpAgainBeforeItHasLandedReturnsToItsPlace) {
  kit::Stage stage;
  engine::SceneObject& house = engine::makeObject("House");
  // The second fall begins 0.15 seconds after the first, with the house still in the air. If it
  // took that height for the resting place, the house would stay above the ground.
  for (int start = 0; start < 2; ++start) {
    PlacementAnimation::Begin(house, {.motion = PlacementAnimation::Motion::Fall, .from = glm::vec3(0, 1, 0)});
    stage.frames(3, 0.05);
  }
  stage.frames(30, 0.1);
  EXPECT_EQ(house.transform().localPosition(), glm::vec3(0));
}

TEST(ViewBuildings, ABuildingThatMovesWhileItIsPaintedGetsAllItsColours) {
  kit::Stage stage;
  engine::SceneObject& house = engine::makeObject("House");
  const auto& walls = house.add<engine::MeshRenderer>();
  const auto unpainted = [&] {
    engine::ValueBlock values;
    walls.read(values);
    return values.getFloat(engine::propertyId("_Bare"), 0);
  };
  PlacementAnimation::Begin(house);
  stage.frames(6, 0.05);
  // Without a value above 0 here, the last check would pass even if the second Begin did nothing.
  ASSERT_GT(unpainted(), 0);
  // No frame runs before the next check, so Begin itself must finish the paint of the animation it
  // replaces.
  PlacementAnimation::Begin(house, {.motion = PlacementAnimation::Motion::Fall, .from = glm::vec3(0, 1, 0)});
  EXPECT_EQ(unpainted(), 0);
}

}  // namespace
}  // namespace game
