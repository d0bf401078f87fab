/*
 * Plays out what follows a bought project. ShowProjectComplete starts the celebration and passes
 * it callbacks that hide the new sights and later reveal them; the reveal leads on to
 * ShowProjectResult. That one chooses by the project's OnComplete action, for instance to offer a
 * building or open a book, and then highlights newly allowed tools whatever the action was. The
 * callbacks hold the root and the project by reference, so both must outlive the whole sequence.
 */
#include "game/play/projects/project_result.h"

#include "game/city/agents/city_sim.h"
#include "game/city/city_systems.h"
#include "game/city/critters/critter_system.h"
#include "game/city/planning/build_mode_model.h"
#include "game/city/planning/tool_box.h"
#include "game/city/projects/project_monitoring_system.h"
#include "game/city/rates/city_sim_fast.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/records/buff.h"
#include "game/data/records/city.h"
#include "game/data/records/currencies.h"
#include "game/play/board/gameboard_input_system.h"
#include "game/play/hud/screen_requests.h"
#include "game/play/projects/new_sights.h"
#include "game/play/projects/project_screens.h"
#include "game/play/quests/quest_hints.h"
#include "game/play/quests/quest_screens.h"
#include "game/play/quests/quest_story.h"
#include "game/shell/model_root.h"
#include "game/view/camera/gameboard_camera_system.h"

namespace game {

namespace {

// Highlights the tools for buildings that are now allowed.
void hintZones(const CitySystems& systems, const std::string& buffId) {
  const auto* buff = systems.Session.ProtoDB.GetDataByTypeAndId<ProtoBuff>(buffId);
  // An unknown buff gives an empty list, so the loop does nothing.
  for (const ProtoBuffEffectGeneral& effect : buff ? buff->TileData : std::vector<ProtoBuffEffectGeneral>()) {
    if (effect.Op != BuffOperation::ADD || effect.Type != BuffType::ZONE_CAP || !effect.Tile) continue;
    const ZoneType zone = effect.Tile->TileType;
    // Expects the buff to be applied already. The limit equals the added amount only if it was
    // zero before: adding 3 to 0 gives 3 and the tool is new, while adding 3 to 2 gives 5 and the
    // tool was known.
    if (systems.GameboardModel->GetZoneLimit(zone) != effect.Amount) continue;
    systems.ToolBox->ForceLockZone(zone, false);
    if (QuestHints* hints = QuestHints::Instance()) hints->HintTool(zone, 2);
  }
}

void openBookOf(const CitySystems& systems, const std::string& item) {
  for (const ProtoProjectSchedule& schedule : systems.Session.ProtoDB.GetDataByType<ProtoProjectSchedule>()) {
    // Opens the first unlocked book that collects this item and stops there; without one, nothing
    // opens.
    if (schedule.ItemId == item && systems.ProjectMonitoringSystem->IsUnlocked(schedule))
      return ShowProjectBooks(&schedule);
  }
}

ZoneType zoneWithRaisedLimit(const IProtoDatabase& db, const std::string& buffId) {
  const auto* buff = db.GetDataByTypeAndId<ProtoBuff>(buffId);
  for (const ProtoBuffEffectGeneral& effect : buff ? buff->TileData : std::vector<ProtoBuffEffectGeneral>()) {
    // The first effect that has a tile and concerns a zone limit decides. EMPTY stands for none,
    // and ShowProjectResult then asks for build mode NONE.
    if (effect.Type == BuffType::ZONE_CAP && effect.Tile) return effect.Tile->TileType;
  }
  return ZoneType::EMPTY;
}

// Waits for the story: if the project was a quest's goal, the next advisor would close the tools.
void afterTheStory(QuestStory* story, std::function<void()> act) {
  if (story) {
    story->AfterStory(std::move(act), true);
  } else {
    act();
  }
}

bool canPayFor(const CitySystems& systems, ZoneType zone) {
  return systems.GameboardModel->GetInventoryObservable(kCoin).Value() >= systems.ToolBox->CakeCost(zone);
}

// A quest that asks for roads needs the tools itself; then the new tool is only highlighted.
bool questAsksForRoads(const IProtoDatabase& db, const QuestStory* story) {
  const ProtoQuest* quest = story ? story->Current() : nullptr;
  // Without a story or a current quest, no roads are asked for and the tools may open.
  if (!quest || quest->goalType != QuestGoalType::BUILD) return false;
  const auto* building = db.GetDataByTypeAndId<ProtoBuilding>(quest->goalTileId);
  return building && building->ZoneData && building->ZoneData->Type == ZoneType::ROAD;
}

}  // namespace

void OfferWonBuilding(const CityRoot& root, const std::string& buildingId) {
  const auto* building = root.ProtoDB->GetDataByTypeAndId<ProtoBuilding>(buildingId);
  if (!building) return;
  const glm::vec2 focus = root.GameboardCameraSystem->FocusPoint.Value();
  // A random seed below kSeedLimit goes into the tile data of the new building.
  const auto tileData = std::make_shared<TileData>(buildingId, root.CitySim->Random(TileData::kSeedLimit));
  const auto place = root.GameboardModel->PlaceToOffer(*building, focus.x, focus.y, tileData->Rotation);
  // The search may turn the building to make it fit, so its rotation has to be stored before the
  // tile is handed over to be held.
  tileData->Rotation = place.rotation;
  root.GameboardInputSystem->HoldRequested.raise({place.tile, tileData, "effects/ready"});
}

void ShowProjectResult(const CityRoot& root, const ProtoProject& project, bool isPlayerFree) {
  switch (project.OnComplete) {
    using enum ProtoProjectCompleteAction;
    case None:
      break;
    case PickMayorName:  // the name is written on the building
      NameRequested().raise();
      [[fallthrough]];
    case FindBuildingPlacement:
      // After a name request this runs too, and a project without a building reward offers
      // nothing.
      if (project.BuildingReward) OfferWonBuilding(root, project.BuildingReward->BuildingId);
      break;
    case ShowNewAdvisor:
      if (project.CurrencyReward) openBookOf(*root.Systems, project.CurrencyReward->ItemId);
      break;
    case StartZonePlacement:
      // Leaves only the switch: a busy player still gets the tool highlighted by hintZones below.
      if (!isPlayerFree) break;
      // The zone is worked out now, but the quest and the coins are checked when the story is
      // over, since both may have changed by then.
      afterTheStory(root.QuestStory, [&root, zone = zoneWithRaisedLimit(*root.ProtoDB, project.BuffReward)] {
        if (questAsksForRoads(*root.ProtoDB, root.QuestStory) || !canPayFor(*root.Systems, zone)) return;
        const BuildModeType mode = zone == ZoneType::EMPTY ? BuildModeType::NONE : BuildModeType::ZONE;
        root.ScreenRequests->BuildRequested.raise({mode, zone});
      });
      break;
    case SendBalloon:
      root.Systems->CritterSystem->SpawnHotAirBalloon(true);
      break;
    case CheckAutoCollect:
      root.CitySim->Earnings.CheckAutoCollect();
      root.CitySimFast->Recalculate();
      break;
  }
  hintZones(*root.Systems, project.BuffReward);
}

void ShowProjectComplete(const ProtoProject& project) {
  const CityRoot& root = ModelRoot::Instance();
  // Neither callback runs ShowProjectResult directly; ShowNewSights calls it when it is done and
  // tells whether the player is free.
  CelebrateProject(
      project, [&root, &project] { HideNewSights(root, project); },
      [&root, &project] {
        ShowNewSights(root, project,
                      [&root, &project](bool isPlayerFree) { ShowProjectResult(root, project, isPlayerFree); });
      });
}

base::Event<>& NameRequested() {
  static base::Event<> event;
  return event;
}

}  // namespace game
