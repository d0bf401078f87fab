/*
 * Passes requests about the city to the board on show, or to the systems behind it, so that
 * callers need not know whether a city is loaded. Nearly all of it goes through withCity, which
 * skips the work when there is no model root or no board; functions with a result then return
 * null, an empty subscription or their input. Effects and complaints are raised as events on the
 * owning system rather than drawn here. Calls about the plan first turn a tile into its building's
 * origin where the view needs that.
 */
#include "game/play/forms/shown_city.h"

#include "engine/scene/frame_time.h"
#include "game/city/agents/city_sim.h"
#include "game/city/city_systems.h"
#include "game/city/complaints/complaint_system.h"
#include "game/city/happiness/happiness_system.h"
#include "game/city/planning/offered_houses.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/records/building.h"
#include "game/neighbours/players/player_name_cache.h"
#include "game/play/city/city_news.h"
#include "game/play/markers/building_markers.h"
#include "game/play/tools/merge_controller.h"
#include "game/shell/model_root.h"
#include "game/ui/screens/to_do_list.h"

namespace game::forms {

using engine::SceneObject;

// Runs the given function at most once and before returning, which is why callers may capture
// their locals by reference. It reports nothing when skipped, so a caller with a result must give
// it a default first.
template <class F>
static void withCity(const F& use) {
  ModelRoot* root = ModelRoot::Current();
  if (root && root->ShownBoard) use(*root->ShownBoard, *root);
}

SceneObject* ShownCity::GetBuilding(TileCoordinates tile) {
  SceneObject* found = nullptr;
  withCity([&](ShownBoard& shown, ModelRoot&) { found = shown.buildings.GetBuilding(tile); });
  return found;
}

// Looks in the land layer, not among the buildings, and returns null if that layer has nothing at
// the tile.
SceneObject* ShownCity::GetEmptyBuilding(TileCoordinates tile) {
  SceneObject* found = nullptr;
  withCity([&](ShownBoard& shown, ModelRoot&) {
    if (const GameboardView::Data* land = shown.land.Find(tile)) found = land->object.get();
  });
  return found;
}

SceneObject* ShownCity::ForceSpawnEmpty(TileCoordinates tile) {
  SceneObject* building = GetBuilding(tile);
  // A building found here also proves that the root and the board exist, so the last line may use
  // them without another test.
  if (!building) return nullptr;
  // Hidden, not destroyed: the object stays with the board while lawn covers its tile.
  building->setActive(false);
  return ModelRoot::Instance().ShownBoard->buildings.CoverWithLawn(tile);
}

void ShownCity::LoadingSlice(int32_t frames) {
  withCity([&](ShownBoard& shown, ModelRoot&) {
    // The list names the base pointer type because the layers need a common one. Each layer gets
    // the full number of frames, not a share of it.
    for (GameboardView* layer : std::initializer_list<GameboardView*>{&shown.buildings, &shown.land})
      layer->HandleLoadingSlice(frames);
  });
}

// ---- colours and light

void ShownCity::SwapMaterials(int32_t tile, MaterialMapType type) {
  withCity([&](ShownBoard& shown, ModelRoot&) { shown.buildings.SwapMaterials(TileCoordinates(tile), type); });
}
void ShownCity::RestoreAllMaterials() {
  withCity([](ShownBoard& shown, ModelRoot&) { shown.buildings.RestoreAllMaterials(); });
}
void ShownCity::SetRoadGlow(int32_t road, int32_t level) {
  withCity([&](ShownBoard& shown, ModelRoot&) { shown.glow.SetRoadGlow(TileCoordinates(road), level); });
}
void ShownCity::SpawnRoadGlowTerminator(int32_t road, TileCoordinates towards, bool source, int32_t level) {
  withCity([&](ShownBoard& shown, ModelRoot&) {
    shown.glow.SpawnRoadGlowTerminator(TileCoordinates(road), towards, source, level);
  });
}
void ShownCity::RestoreAllRoads() {
  withCity([](ShownBoard& shown, ModelRoot&) { shown.glow.RestoreAllRoads(); });
}

// ---- effects

void ShownCity::Sparkle(TileCoordinates tile) {
  // Tiles are one unit wide, so adding half reaches the centre: tile (3, 7) gives (3.5, 0, 7.5).
  SpawnMovingTruckBurstVFX({static_cast<float>(tile.x) + 0.5f, 0, static_cast<float>(tile.y) + 0.5f});
}
void ShownCity::SpawnMovingTruckBurstVFX(const glm::vec3& place) {
  // Only x and z are sent on; the height of the place is dropped.
  withCity([&](ShownBoard&, ModelRoot& root) { root.CitySim->Walkers.LeftTruck.raise(place.x, place.z); });
}
void ShownCity::HeartBlipPlus(TileCoordinates tile) {
  // The flag is the sign of the blip: true for a gain, false for the loss raised below.
  withCity([&](ShownBoard&, ModelRoot& root) { root.HappinessSystem->HeartBlip.raise(tile.index, true); });
}
void ShownCity::HeartBlipMinus(TileCoordinates tile) {
  withCity([&](ShownBoard&, ModelRoot& root) { root.HappinessSystem->HeartBlip.raise(tile.index, false); });
}

// ---- markers over buildings, and offers

void ShownCity::OnDismissPick(TileCoordinates tile) {
  withCity([&](ShownBoard& shown, ModelRoot&) {
    // Looked up at each call, and a board without markers is simply passed over.
    if (auto* markers = shown.root.below<BuildingMarkers>()) markers->CollectBeforeMove(tile);
  });
}
void ShownCity::SpawnComplaintHappiness(int32_t tile) {
  withCity([&](ShownBoard&, ModelRoot& root) { root.Systems->ComplaintSystemHappiness->SpawnComplaint.raise(tile); });
}
void ShownCity::SpawnComplaintCrowded(int32_t tile) {
  withCity([&](ShownBoard&, ModelRoot& root) { root.Systems->ComplaintSystemCrowded->SpawnComplaint.raise(tile); });
}
void ShownCity::SpawnComplaintIsolated(int32_t tile) {
  withCity([&](ShownBoard&, ModelRoot& root) { root.Systems->ComplaintSystemIsolated->SpawnComplaint.raise(tile); });
}
// The caller does not say which kind of complaint is open, so all three systems are told to close
// theirs at this tile.
void ShownCity::TryCloseComplaint(int32_t tile) {
  withCity([&](ShownBoard&, ModelRoot& root) {
    const CitySystems& systems = *root.Systems;
    for (ComplaintSystem* kind : std::initializer_list<ComplaintSystem*>{
             &*systems.ComplaintSystemHappiness, &*systems.ComplaintSystemCrowded, &*systems.ComplaintSystemIsolated})
      kind->CloseComplaint.raise(tile);
  });
}
void ShownCity::SpawnGhostCupcake(int32_t tile, const ProtoBuilding& building, int32_t rotation,
                                  const base::OptText& paletteId, bool immortal) {
  withCity([&](ShownBoard&, ModelRoot& root) {
    root.Systems->OfferedHouses->Offer(TileCoordinates(tile), building, rotation, paletteId,
                                       immortal ? OfferExpiry::Never : OfferExpiry::OneMinute);
  });
}

// Listens to every change of the economy but calls back only when the set of offered ids differs
// from the last one seen. Going from ids {5, 9} to {5} calls once; a change of money alone does
// not. Without a city the subscription is empty and stays so, even if a city is shown later.
base::Subscription ShownCity::GhostCupcakesChanged(std::function<void()> heard) {
  base::Subscription following;
  withCity([&](ShownBoard&, ModelRoot& root) {
    const auto offered = [&offers = *root.Systems->OfferedHouses] { return offers.OfferedIds().keys(); };
    // The list is read once at subscribing, so offers already present are not reported as new.
    following = root.GameboardModel->EconomyChanged.on([=, heard = std::move(heard), last = offered()](auto) mutable {
      // The new list is stored before the callback runs, so a change of the economy made inside it
      // is compared with the latest offers.
      if (auto now = offered(); std::exchange(last, now) != now) heard();
    });
  });
  return following;
}

// ---- the plan over it

static TileCoordinates originOf(int32_t tile) {
  // Starts as the tile itself, which is what comes back when no city is shown.
  TileCoordinates origin(tile);
  withCity([&](ShownBoard&, ModelRoot& root) { origin = root.GameboardModel->GetOriginTile(origin); });
  return origin;
}
// Any tile a larger building covers leads to it, since the lookup goes by its origin.
SceneObject* ShownPlan::GetMergeBuilding(int32_t tile) { return ShownCity::GetBuilding(originOf(tile)); }
void ShownPlan::SwapPlanningMaterials(int32_t tile, MaterialMapType type) {
  ShownCity::SwapMaterials(originOf(tile).index, type);
}
void ShownPlan::RestorePlanningMaterials(int32_t tile) {
  // Restores this one building and leaves other swapped materials alone.
  withCity([&](ShownBoard& shown, ModelRoot&) { shown.buildings.RestoreMaterials(originOf(tile)); });
}
void ShownPlan::TrySwapMaterials(int32_t tile) {
  // The cast gives null when another screen is open or none is, and the call then does nothing.
  // The tile is passed as given, not turned into an origin.
  if (auto* open = dynamic_cast<MergeController*>(ToDoList::Instance().Controller()))
    open->MarkTwin(TileCoordinates(tile));
}
base::Subscription ShownPlan::OnMergedBuildingSpawned(std::function<void()> heard) {
  base::Subscription following;
  withCity([&](ShownBoard& shown, ModelRoot&) {
    // Calls back once per frame however many buildings appear. With three in frame 120, the first
    // finds -1 stored and calls, and the other two find 120 and stay quiet. The call comes at the
    // first of them, so the rest may not stand yet.
    following = shown.buildings.Spawned.on([heard = std::move(heard), last = int64_t{-1}](auto, auto&) mutable {
      const int64_t now = engine::frameTime().frame;
      if (std::exchange(last, now) != now) heard();
    });
  });
  return following;
}

// ---- rising texts

FlyoffTextSimple& ShownCity::SpawnCityFlyoff(SceneObject& over, std::string locKey, int32_t amount) {
  // Needs no shown board, because the object to rise from is given by the caller.
  auto& words = SpawnFlyoff<FlyoffTextSimple>("ui/flyoff", over);
  words.Initialize(std::move(locKey), amount);
  return words;
}
void ShownCity::SpawnCityVisitorFlyoff(SceneObject& over, std::string locKey, int64_t visitor) {
  PlayerNameCache* names = ModelRoot::Instance().PlayerNameCache;
  // Without the name cache there is no name to show, so no text is spawned at all.
  if (names)
    SpawnFlyoff<FlyoffTextVisitor>("ui/flyoff_visitor", over)
        .Initialize(std::move(locKey), names->GetPlayerName(visitor));
}
FlyOffProgressBar& ShownCity::SpawnCityProgressBarFlyoff(SceneObject& over, std::string locKey, int32_t current,
                                                         int32_t max, int32_t delta, int32_t buildingLevel,
                                                         std::string spriteName) {
  auto& bar = SpawnFlyoff<FlyOffProgressBar>("ui/flyoff_bar", over);
  bar.Initialize(std::move(locKey), current, max, delta, buildingLevel, std::move(spriteName));
  return bar;
}
void ShownCity::SpawnCityDiscoveryFlyoff(TileCoordinates tile, const TileData& building) {
  withCity([&](ShownBoard& shown, ModelRoot& root) {
    // The tile data is resolved to its building definition through the database before the name is
    // shown.
    ShowDiscoveredName(shown, *root.ProtoDB, tile, building.Building(*root.ProtoDB));
  });
}
void ShownCity::SpawnCityRelocateFlyoff(TileCoordinates tile) {
  withCity([&](ShownBoard& shown, ModelRoot&) {
    const auto puff = engine::load<SceneObject>("effects/puff");
    // The copy hangs below the board's root and is placed from that root's transform, so the puff
    // lands on the tile wherever the board lies.
    if (puff)
      engine::copy(*puff, &shown.root, engine::Attach::Fresh)
          .transform()
          .setPosition(TileCentre(shown.root.transform(), tile));
  });
}

// ---- the held building

template <class F>
static void withMerge(const F& use) {
  // Narrows withCity to the merge layer, with the same silence when no city is shown.
  withCity([&](ShownBoard& shown, ModelRoot&) { use(shown.merge); });
}

void ShownPlan::SpawnMergeHighlight(TileCoordinates tile) {
  withMerge([&](GameboardViewMerge& merge) { merge.SpawnMergeHighlight(tile); });
}

void ShownPlan::ClearMergeHighlight(TileCoordinates tile) {
  withMerge([&](GameboardViewMerge& merge) { merge.ClearMergeHighlight(tile); });
}

void ShownPlan::ClearMergeHighlights() {
  withMerge([](GameboardViewMerge& merge) { merge.ClearMergeHighlights(); });
}

void ShownPlan::SetBend(int32_t tile, float bend) {
  withMerge([&](GameboardViewMerge& merge) { merge.SetBend(TileCoordinates(tile), bend); });
}

void ShownPlan::SpawnMoveGhost(TileCoordinates tile, const TileData* building) {
  if (!building) return;
  withCity([&](ShownBoard& shown, ModelRoot& root) {
    // Works on a clone so that turning the ghost does not turn the caller's building.
    const auto ghost = building->Clone();
    // The ghost takes the rotation of what stands on the target tile; if nothing does, it keeps
    // its own.
    if (const TilePtr standing = root.GameboardModel->Get(tile)) ghost->Rotation = standing->Rotation;
    shown.merge.SpawnMoveGhost(tile, *ghost);
  });
}

void ShownPlan::ClearMoveGhost() {
  withMerge([](GameboardViewMerge& merge) { merge.ClearMoveGhost(); });
}

}  // namespace game::forms
