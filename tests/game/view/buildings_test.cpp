// Models of buildings, and building sites.
#include <gtest/gtest.h>

#include "base/io/files.h"
#include "base/tasks/pool.h"
#include "game/shell/asset_manager.h"
#include "game/view/building_asset.h"
#include "game/view/building_manager.h"
#include "tests/kit/scene/stage.h"

namespace game {
namespace {

// The old release lacks the look of the shop and the model of the home; the new one only adds a bundle with both.
TEST(ViewBuildings, BuildingsShowAsSoonAsAReleaseBringsWhatTheyLacked) {
  kit::Stage stage;
  engine::registerAsset<BuildingAsset>();
  const base::TempFolder folder;
  JXAssetManager assets(folder.path());
  // A later bundle adds to the earlier ones, as nothing here unloads them; each name is also its
  // file name in the temporary folder.
  const auto open = [&](const std::string& name, const std::vector<std::pair<std::string, std::string>>& files) {
    engine::writeBundle(folder.file(name), files);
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
  // Two different gaps: Home has a description whose model can't be found, while Shop has no
  // description at all. Both must give an empty Prefab, not an error.
  open("old", {{"Buildings/Home.json", assetJson("models/home")}});
  EXPECT_EQ(modelNames(), "- - ");
  open("added", {{"Buildings/Shop.json", assetJson("models/shop")},
                 {"models/home.json", R"({"name": "home"})"},
                 {"models/shop.json", R"({"name": "shop"})"}});
  EXPECT_EQ(modelNames(), "home shop ");
}

// The manager is handed neither a board nor the sites, so it has to find the three by itself.
TEST(ViewBuildings, ASceneWithoutABoardBuildsOneSiteAfterTheOther) {
  kit::Stage stage;
  std::vector<engine::Ref<ConstructionState>> sites;
  for (int i = 0; i < 3; ++i) {
    sites.emplace_back(&engine::makeObject("Site").add<ConstructionState>());
    sites.back()->ConstructionTime = 1;
  }
  auto& manager = engine::makeObject("Village").add<BuildingManager>();
  // Counts from the start on each call, so the loop below can tell how many sites were finished
  // within a single frame.
  const auto finished = [&] {
    return std::ranges::count_if(sites, [](const auto& site) { return site->IsConstructed(); });
  };
  for (int64_t built = 0; built < 3;) {
    stage.frame(0.2);
    // Sites with equal times that were built side by side would finish in the same frame and give
    // 3 - 0 = 3 here.
    EXPECT_LE(finished() - built, 1) << "only one at a time";
    built = finished();
  }
  // With no site left to build, the manager must also let go of the last one.
  stage.frames(10, 0.2);
  EXPECT_FALSE(manager.CurrentlyConstructing);
}

}  // namespace
}  // namespace game
