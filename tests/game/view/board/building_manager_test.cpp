/*
 * Lets a building manager work through three construction sites in a scene that has no board.
 * Simulated frames run until the three are constructed, and between two frames the number of
 * finished sites may grow by one at most. Afterwards the manager must be idle.
 */
#include "game/view/board/building_manager.h"

#include <gtest/gtest.h>

#include "engine/scene/world.h"
#include "tests/kit/scene/stage.h"

namespace game {
namespace {

TEST(BuildingManager, ASceneWithoutABoardBuildsOneSiteAfterTheOther) {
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
  for (int64_t built = 0; built < 3;) {
    stage.frame(0.2);
    EXPECT_LE(finished() - built, 1) << "only one at a time";
    built = finished();
  }
  stage.frames(10, 0.2);
  EXPECT_FALSE(manager.CurrentlyConstructing);
}

}  // namespace
}  // namespace game
