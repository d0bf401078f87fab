/*
 * Turns events of the city's systems into small effects on the board, such as moods, hearts, icons
 * and sparkles. ShowMoods subscribes a handler to each event, and those that draw on a building or
 * an agent first look up its current view and draw nothing if there is none. A mood is attached
 * when a building's view spawns; later changes of happiness only update a mood that is already
 * there. The handlers keep references, so the systems, the board and the city life must outlive
 * the returned subscriptions.
 */
#include "game/play/city/city_moods.h"

#include "engine/scene/assets.h"
#include "engine/scene/safely.h"
#include "game/city/agents/city_sim.h"
#include "game/city/board/footprint.h"
#include "game/city/city_systems.h"
#include "game/city/happiness/happiness_system.h"
#include "game/city/planning/build_mode_model.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/records/building.h"
#include "game/play/city/city_life.h"
#include "game/shell/sound.h"
#include "game/ui/context/ui_context.h"
#include "game/ui/pickups/doober_worker.h"
#include "game/ui/pickups/flyoff.h"
#include "game/view/board/shown_board.h"
#include "game/view/buildings/roof_height.h"
#include "game/view/life/blips.h"
#include "game/view/life/bounce.h"
#include "game/view/life/mood.h"

namespace game {

using engine::SceneObject;

namespace {

// Leaves out tiles without data, buildings not yet built and kinds that happiness does not affect.
// These get no mood here, so later changes find nothing to update.
void addMood(const CitySystems& systems, const GameboardViewCity& view, TileCoordinates tile, SceneObject& object) {
  const GameboardView::Data* entry = view.Find(tile);  // uses the view's data, as the save is updated later
  if (!entry || !entry->data || !IsBuilt(*entry->data) ||
      !entry->data->Building(systems.Session.ProtoDB).AffectedByHappiness())
    return;
  Mood::ShowOn(object, systems.HappinessSystem->GetHappiness(tile.index));
}

// Only one at a time per building.
void showHeart(SceneObject& object, bool isHappier) {
  // Looks for the name that is set below. A heart that comes while another is there is dropped
  // rather than queued, even if it shows the opposite change.
  if (object.find("HeartBlip")) return;
  SceneObject* roof = RoofAnchor(&object);
  SceneObject* blip = engine::spawn(isHappier ? "effects/heart" : "effects/heart_lost", roof ? roof : &object);
  if (blip) blip->rename("HeartBlip");
}

void showNewResidents(const CitySystems& systems, const ShownBoard& shown, TileCoordinates home, int32_t people) {
  RaiseAudio("PopulationFill");
  SceneObject* object = shown.buildings.GetBuilding(home);
  // The sound above plays in any case, while the bounce and the number need an active building and
  // no build panel.
  if (!object || !object->active() || systems.BuildModeModel->IsBuildPanel.Value()) return;
  Bounce::Welcome(*object);
  SpawnFlyoff<FlyoffTextSimple>("ui/flyoff", *object).Initialize("PopulationFlyoff", people);
}

}  // namespace

base::Subscriptions ShowMoods(const CitySystems& systems, ShownBoard& shown, const CityLife& life) {
  base::Subscriptions subscriptions;
  subscriptions +=
      shown.buildings.Spawned.on(engine::safely([&systems, &shown](TileCoordinates tile, SceneObject& object) {
        addMood(systems, shown.buildings, tile, object);
      }));
  subscriptions += systems.HappinessSystem->OnHappinessChanged.on(
      engine::safely([&systems, &shown](int32_t tileIndex, int32_t happiness) {
        SceneObject* object = shown.buildings.GetBuilding(TileCoordinates(tileIndex));
        auto* mood = object ? object->below<Mood>(engine::Search::All) : nullptr;
        const float delaySeconds = systems.Session.ProtoDB.SettingAsFloat("happinessAccentDelaySeconds");
        if (mood) mood->SetHappiness(happiness, delaySeconds, true);
      }));
  subscriptions += systems.HappinessSystem->HeartBlip.on(engine::safely([&shown](int32_t tileIndex, bool isHappier) {
    if (SceneObject* object = shown.buildings.GetBuilding(TileCoordinates(tileIndex))) showHeart(*object, isHappier);
  }));
  subscriptions += systems.CitySim->Earnings.Earned.on(
      engine::safely([&systems, &shown, &life](const Earner& earner, const ProtoCityItem& item, int32_t amount) {
        // Goes through the origin tile, so that earnings may name another tile of a larger
        // building.
        const auto buildingOn = [&](int32_t tileIndex) {
          return shown.buildings.GetBuilding(systems.GameboardModel->GetOriginTile(TileCoordinates(tileIndex)));
        };
        // The agent goes first, and the tile counts only without an agent. An agent that has no
        // view yet shows nothing, even if a tile is given.
        SceneObject* owner = earner.agent     ? life.ViewOf(*earner.agent)
                             : earner.shownAt ? buildingOn(*earner.shownAt)
                                              : nullptr;
        if (owner) BlipQueue::Of(*owner).AddBlip(item, amount);
      }));
  // Earnings collected without a dialog: only shows the icons.
  subscriptions += systems.GameboardModel->OfflineEarningsBanked.on(engine::safely([&systems](const auto& earned) {
    // All icons start from this one object, whatever the item; without it none fly.
    SceneObject* middle = UIContext::Instance().FlyoffRoot.get();
    if (middle)
      std::make_shared<DooberWorker>(systems, earned)->FlyWithoutCounting([middle](const std::string&) {
        return middle;
      });
  }));
  subscriptions += systems.CitySim->Walkers.LeftTruck.on(engine::safely([&shown](float x, float z) {
    shown.ShowEffect("effects/sparkle", {x, 0.1f, z});  // under the truck, on its tile
  }));
  subscriptions += systems.CitySim->Walkers.MovedIn.on(engine::safely(
      [&systems, &shown](TileCoordinates home, int32_t people) { showNewResidents(systems, shown, home, people); }));
  subscriptions += systems.BuildModeModel->Upgraded.on(engine::safely([&systems, &shown](TileCoordinates park) {
    const TilePtr tileData = systems.GameboardModel->Get(park);
    if (!tileData) return;
    const ProtoBuilding& building = tileData->Building(systems.Session.ProtoDB);
    const Footprint ground(building, tileData->Rotation);  // scales the effect to the park's size
    // The effect sits at the centre of the footprint, not at the park's own tile, and keeps its
    // height: a footprint of 2 by 3 tiles scales it by (2, 1, 3).
    shown.ShowEffect("effects/merge", FootprintCentre(park, building, tileData->Rotation), {ground.x, 1, ground.z});
  }));
  return subscriptions;
}

}  // namespace game
