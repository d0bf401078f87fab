/*
 * Turns changes of the city and the plan into drawn tiles. Events collect tile indices in
 * `changedTiles_` or ask for a full redraw; `onLateUpdate` takes them from there, and
 * `processChange` lets the derived layer's `Set` build or update each object. `refreshLayer` then
 * sorts the object into the overlay or board layer and marks the grid, which a change of tool
 * repeats for every tile without redrawing. `Initialize` must come first, as the rest relies on
 * the systems and tile models it sets.
 */
#include "game/view/board/gameboard_view.h"

#include "engine/draw/models_below.h"
#include "engine/scene/faults.h"
#include "engine/scene/layers.h"
#include "engine/scene/safely.h"
#include "engine/scene/world.h"
#include "game/city/board/footprint.h"
#include "game/city/board/road_access.h"
#include "game/data/records/building.h"
#include "game/view/board/frozen_tiles.h"
#include "game/view/board/street_sights.h"
#include "game/view/buildings/placement_animation.h"

namespace game {

using engine::Ref;
using engine::SceneObject;

void GameboardView::Initialize(const CitySystems& systems, Ref<BoardLook> look) {
  // Called again for another city, this must first drop the old subscriptions, or the last city's
  // events would still redraw tiles here.
  subscriptions_.end();
  systems_ = &systems;
  look_ = look;
  tileModels_.emplace(systems, look, object());
  subscriptions_ += systems.GameboardModel->OnChanged.on(engine::safely([this](TileCoordinates tile) {
    // A pending full redraw collects every tile anyway.
    if (!redrawsAll_) redraw(tile);
  }));
  subscriptions_ += systems.GameboardModel->OnGameboardInitialized.on(engine::safely([this] { redrawsAll_ = true; }));
  subscriptions_ += systems.BuildModeModel->BuildMode.Changed.on(engine::safely([this] { refreshLayers(); }));
  subscriptions_ += systems.BuildModeModel->BuildZone.Changed.on(engine::safely([this] {
    const BuildModeModel& plan = *systems_->BuildModeModel;  // without a zone, the tool is just being put away
    if (plan.BuildMode.Value() == BuildModeType::ZONE && plan.BuildZone.Value() != ZoneType::EMPTY) refreshLayers();
  }));
  subscriptions_ += systems.BuildModeModel->IsBuildPanel.Changed.on(engine::safely([this] { refreshLayers(); }));
  redrawsAll_ = true;
  onInitialized();
}

// Call after each `Initialize`, which creates new tile models and ends this subscription.
void GameboardView::ShowSights(StreetSights& sights) {
  tileModels_->ShowSights(sights);
  subscriptions_ += sights.Changed.on(engine::safely([this](TileCoordinates tile) { redraw(tile); }));
}

// ---- tiles affected by the current tool ----

bool GameboardView::isAffectedByTool(TileCoordinates tile, const TileData& data) const {
  const IProtoDatabase& db = systems_->Session.ProtoDB;
  const BuildModeModel& plan = *systems_->BuildModeModel;
  const ZoneType zone = data.ZoneType(db);
  const bool isEmpty = zone == ZoneType::EMPTY, isPending = plan.AnyChanges(tile);
  const auto isSavedRoad = [&] {
    // Reads the saved board rather than the plan, to recognise a road that the plan has removed.
    const TilePtr saved = systems_->GameboardModel->Get(tile);
    return saved && saved->ZoneType(db) == ZoneType::ROAD;
  };
  // Comes before the test for unlocked land, so pending changes stay in the overlay when no tool
  // is held.
  if (plan.BuildMode.Value() == BuildModeType::NONE) return isPending;
  if (!systems_->LandSubdivisionSystem->IsUnlocked(tile.index)) return false;
  switch (plan.BuildMode.Value()) {
    case BuildModeType::STORAGE:
      return zone == ZoneType::FROSTING && isPending;
    case BuildModeType::ROAD:
      // A road that was just removed in the plan is empty there, but stays marked because it is
      // still saved.
      return zone == ZoneType::ROAD || (isEmpty && isSavedRoad());
    case BuildModeType::ZONE: {
      if (!isEmpty) return zone != ZoneType::ROAD && isPending;
      // Empty land is marked only where the zone's adjacency rule allows building. Without zone
      // data, the rule is `FREE`.
      const ProtoBuilding* kind = ProtoBuilding::GetCake2(db, plan.BuildZone.Value(), 0);
      return HasRequiredNeighbour(*systems_->GameboardModel, db, tile,
                                  kind && kind->ZoneData ? kind->ZoneData->Rule : AdjacencyRule::FREE);
    }
    case BuildModeType::ERASE:
      // Everything that stands can be erased. Of the empty tiles, those with a pending change stay
      // marked, unless a saved road was there.
      return !isEmpty || (isPending && !isSavedRoad());
    case BuildModeType::MERGE:
      // Only the building targeted last is marked, and only if it is built and has something to
      // upgrade to.
      return !data.Building(db).ConstructionData.UpgradeTo.empty() && IsBuilt(data) &&
             data.Id == plan.LastTargetBuildingId;
    default:
      return false;
  }
}

int GameboardView::GetLayer(TileCoordinates tile, const TileData& data) const {
  return isAffectedByTool(tile, data) ? engine::Layer::Overlay : engine::Layer::Board;
}

void GameboardView::refreshLayer(TileCoordinates tile, Data& tileView) const {
  const TilePtr data = systems_->BuildModeModel->Get(tile);
  if (!tileView.object || !data) return;
  const int layer = GetLayer(tile, *data);
  // When building roads, mark all free land, as a road may start anywhere.
  const bool showsGrid =
      layer == engine::Layer::Overlay || (systems_->BuildModeModel->BuildMode.Value() == BuildModeType::ROAD &&
                                          data->ZoneType(systems_->Session.ProtoDB) == ZoneType::EMPTY &&
                                          systems_->LandSubdivisionSystem->IsUnlocked(tile.index));
  if (tileView.object->layer() != layer) tileView.object->setLayers(layer);
  // Without a tool the whole grid fades out, so keep its tiles marked until the next tool is taken.
  if (!showsGrid && systems_->BuildModeModel->BuildMode.Value() == BuildModeType::NONE) return;
  // Stores the new mark and compares it with the old one, so the material value is written only
  // when it changes.
  if (std::exchange(tileView.isMarked, showsGrid) != showsGrid)
    engine::setValue(*tileView.object, "_GridFade", showsGrid ? 1.0f : 0.0f);
}

void GameboardView::refreshLayers() {
  for (auto& [index, tileView] : tileViews_) refreshLayer(TileCoordinates(index), tileView);
}

void GameboardView::HandleLoadingSlice(int32_t approximateNumberOfFrames) {
  // Rounds up by adding 1: 100 waiting tiles over 8 frames give 13 per frame, enough for 104. The
  // 1 also keeps the result from being 0, which would mean no limit.
  tilesPerFrame_ = changedTiles_.size() / static_cast<size_t>(std::max(1, approximateNumberOfFrames)) + 1;
}

const GameboardView::Data* GameboardView::Find(TileCoordinates tile) const {
  const auto found = tileViews_.find(tile.index);
  return found == tileViews_.end() ? nullptr : &found->second;
}

GameboardView::Data* GameboardView::tileViewAt(TileCoordinates tile) { return const_cast<Data*>(Find(tile)); }

void GameboardView::onLateUpdate() {
  if (!systems_) return;
  // Valid for this frame only, as it is reset below; a loading screen has to set it again each
  // frame.
  const size_t limit = tilesPerFrame_;
  auto* frozenTiles = object().get<FrozenTiles>();
  if (redrawsAll_) {
    redrawsAll_ = false;
    // Stays true across frames until no tile is waiting, so a first drawing split into slices is
    // still reported as initial to `Set`.
    isInitialDrawing_ = true;
    if (frozenTiles) frozenTiles->Clear();
    // Also redraw tiles that only the last city had.
    for (const auto& [index, tileView] : tileViews_) changedTiles_.insert(index);
    if (const BoardTiles::Tiles* tiles = systems_->GameboardModel->AllTiles()) {
      for (const auto& [index, tileData] : *tiles) changedTiles_.insert(index);
    }
  }
  // Collected in a list first, because drawing changes `changedTiles_`: tiles are erased below,
  // and `Set` may ask for more redraws.
  std::vector<int32_t> tilesToDraw;
  for (const int32_t index : changedTiles_) {
    if (limit > 0 && tilesToDraw.size() == limit) break;
    // Frozen tiles remain in `changedTiles_`, and are drawn once they are no longer frozen.
    if (!frozenTiles || !frozenTiles->Contains(index)) tilesToDraw.push_back(index);
  }
  for (const int32_t index : tilesToDraw) {
    changedTiles_.erase(index);  // first, so that a tile that fails to draw does not block the others
    engine::guarded("GameboardView.tile", [&] { processChange(TileCoordinates(index), isInitialDrawing_); });
  }
  tilesPerFrame_ = 0;
  if (changedTiles_.empty()) isInitialDrawing_ = false;
  // Called every frame, even without changes. Frozen tiles count as changes left.
  RealizeChanges(!changedTiles_.empty());
}

void GameboardView::processChange(TileCoordinates tile, bool initialChange) {
  if (const TilePtr data = tileAtPlace(tile)) {
    Data& tileView = tileViews_[tile.index];
    // Remembered to find out whether `Set` replaced the object or just updated it.
    const engine::Ref<SceneObject> before = tileView.object;
    Set(tile, data, tileView, initialChange);
    if (tileView.object != before) {
      // A new object hasn't had its grid value set yet. Forgetting the old mark makes
      // `refreshLayer` write it again.
      tileView.isMarked = false;
      reswapMaterials(tile);
    }
    return refreshLayer(tile, tileView);
  }
  // No data means that the tile has left this layer, so its object and entry go, too. Its swapped
  // materials stay noted for a later object.
  const auto found = tileViews_.find(tile.index);
  if (found == tileViews_.end()) return;
  clear(found->second);
  tileViews_.erase(found);
}

void GameboardView::clear(Data& tileView) {
  engine::destroy(tileView.object);
  tileView.object = {};
}

// ---- swapped materials ----

std::optional<MaterialMapType> GameboardView::swappedMaterialsAt(TileCoordinates tile) const {
  const auto found = swappedMaterials_.find(tile.index);
  return found == swappedMaterials_.end() ? std::nullopt : std::optional(found->second);
}

void GameboardView::reswapMaterials(TileCoordinates tile) {
  const Data* tileView = Find(tile);
  const auto swapped = swappedMaterialsAt(tile);
  if (swapped && tileView && tileView->object) MaterialMapper::Instance().RemapMaterials(*tileView->object, *swapped);
}

void GameboardView::SwapMaterials(TileCoordinates tile, MaterialMapType type) {
  if (swappedMaterialsAt(tile) == type) return;
  // The old swap must be undone first, while its type is still stored, as restoring needs to know
  // which swap to reverse.
  RestoreMaterials(tile);
  swappedMaterials_[tile.index] = type;
  reswapMaterials(tile);
}

void GameboardView::RestoreMaterials(TileCoordinates tile) {
  // Takes the entry out and keeps its type for the call below. If the tile has no swap, the handle
  // is empty and nothing happens.
  const auto before = swappedMaterials_.extract(tile.index);
  const Data* tileView = Find(tile);
  if (before && tileView && tileView->object)
    MaterialMapper::Instance().RestoreMaterials(*tileView->object, before.mapped());
}

// Each call removes the first entry, so the loop starts from the beginning again instead of
// holding an iterator to an erased one.
void GameboardView::RestoreAllMaterials() {
  while (!swappedMaterials_.empty()) RestoreMaterials(TileCoordinates(swappedMaterials_.begin()->first));
}

void GameboardView::AnimateLowering(TileCoordinates tile, SceneObject& object, const glm::vec3& from, float delay) {
  PlacementAnimation::Begin(object, {.motion = PlacementAnimation::Motion::Fall, .from = from, .delaySeconds = delay});
  const Data* tileView = Find(tile);
  // Without data the footprint is unknown, so the building falls without extra lawns.
  if (!tileView || !tileView->data) return;
  const Footprint ground(tileView->data->Building(systems_->Session.ProtoDB), tileView->data->Rotation);
  for (int32_t i = 0; i < ground.size(); ++i) {
    // Each lawn lasts through the delay and the fall, until the building's own lawn has arrived.
    if (SceneObject* lawn = tileModels().AddLawn(tile + ground.OffsetAt(i)))
      engine::destroyLater(lawn, delay + PlacementAnimation::kFallSeconds);
  }
}

bool GameboardView::isDrawnByPlan(TileCoordinates tile) const {
  const BuildModeModel& plan = *systems_->BuildModeModel;
  if (plan.AnyChanges(tile)) return true;
  // An unchanged road still belongs to the plan if one of its four neighbours changes, as its
  // junction may look different: a road planned to its east can turn a straight piece into a
  // crossing.
  const TilePtr road = plan.GetInternal(tile.index);
  return road && road->ZoneType(systems_->Session.ProtoDB) == ZoneType::ROAD &&
         std::any_of(TileCoordinates::CardinalNeighbors.begin(), TileCoordinates::CardinalNeighbors.end(),
                     [&](TileCoordinates step) { return plan.AnyChanges(tile + step); });
}

}  // namespace game
