// A player's city, with what tests of its tools and held buildings have in common.
#pragma once

#include <gtest/gtest.h>

#include "game/data/definitions/proto_database.h"
#include "game/data/records/building.h"
#include "game/play/hud/hud_root.h"
#include "game/play/tools/build_tip.h"
#include "game/play/tools/merge_controller.h"
#include "game/play/tools/merge_handle.h"
#include "game/play/tools/tool_screens.h"
#include "game/shell/statistics.h"
#include "game/ui/screens/to_do_list.h"
#include "tests/kit/editable.h"
#include "tests/kit/screens/played_city.h"

namespace game {

struct Tools : testing::Test, kit::PlayedCity {
  // What the player did, as the statistics report it: the action, how, and how much of it.
  std::vector<std::string> trackedActions;
  const base::Subscription trackedSubscription = CountTracked().on([this](const CountStat& stat) {
    const std::string action = stat.class_.value_or("");
    if (stat.counter == "game_action" && !action.starts_with("Building"))
      trackedActions.push_back(action + " " + stat.family.value_or("-") + " " + std::to_string(stat.value));
  });
  std::string buildingAt(TileCoordinates tile) { return root->GameboardModel->Get(tile)->Id.value_or(""); }
  const BuildTipViewModel* openTools() {
    skipLessons();
    ShowBuildTools();
    stage.frames(60);
    return UIRootViewModel::Instance()->object().below<BuildTipViewModel>(engine::Search::All);
  }
  // Lifts the building on this tile, or holds a new one over it. Null if that fails.
  MergeHandleViewModel* pickUp(TileCoordinates tile, std::shared_ptr<TileData> added = nullptr) {
    HoldBuilding({tile, std::move(added)});
    until([] { return MergeHandleViewModel::Active() != nullptr; });
    return MergeHandleViewModel::Active();
  }
  void buildTwins(TileCoordinates first, TileCoordinates other) {
    for (const TileCoordinates& tile : {first, other}) place(tile, "BuildingHomeBasic_0");
    skipLessons();
  }
  // For tests that count coins, whatever the content's prices are.
  void setPrices() {
    for (const auto& [home, price] :
         {std::pair("BuildingHomeBasic_0", 50), {"BuildingHomeBasic_1", 120}, {"BuildingHomeBasic_2", 1500}})
      kit::editable<ProtoBuilding>(*root->ProtoDB, home)->ConstructionData.Cost = price;
  }
  // From here on no lesson interferes.
  void skipLessons() { startAt("Quest007"); }
  // A touch that begins on the held building.
  static engine::PointerEvent pressed(const MergeHandleViewModel& handle, glm::vec2 position) {
    engine::PointerEvent finger;
    finger.position = finger.pressPosition = position;
    finger.currentRaycast.object = engine::Ref<engine::SceneObject>(handle.object());
    return finger;
  }
  void takeFromStorage(const char* buildingId, TileCoordinates tile) {
    auto& screen = dynamic_cast<MergeController&>(*ToDoList::Instance().Controller());
    screen.TakeFromStorage(std::make_shared<TileData>(buildingId, 7), tile);
    stage.frames(60);
  }
};

}  // namespace game
