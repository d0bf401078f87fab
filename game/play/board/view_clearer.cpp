#include "game/play/board/view_clearer.h"

#include <algorithm>
#include <glm/common.hpp>
#include <glm/geometric.hpp>

#include "engine/draw/models_below.h"
#include "engine/motion/particles.h"
#include "engine/scene/frame_time.h"
#include "engine/scene/layers.h"
#include "game/city/board/footprint.h"
#include "game/view/board/gameboard_view.h"
#include "game/view/buildings/combined_scale.h"
#include "game/view/buildings/placement_animation.h"
#include "game/view/buildings/roof_height.h"

namespace game {

namespace {
constexpr float kFoldedHeight = 0.02f, kFoldSeconds = 0.3f;
constexpr float kHighestRoof = 4;                              // no building is higher than this
constexpr float kSightStepTiles = 0.15f, kSparedTiles = 1.6f;  // buildings this close to the target do not block it
constexpr float kHalfCarLength = 0.25f;
constexpr float kOwnTiles = 0.8f;                          // around a new building; belongs to it, and does not fold
constexpr float kAimHeight = 2.4f, kAimSideTiles = 0.35f;  // aims above all homes and shops, so that only towers fold
constexpr double kNewSiteSeconds = 2.5;                    // a new construction site is kept visible for this time
constexpr float kStallHeight = 0.5f;                       // height of objects on pavements
constexpr float kTreeHeight = 1.9f;  // height of trees, and what they hide of a building down to its doorstep

bool isTree(const engine::SceneObject* piece) { return piece->name() == TileModels::kTreeName; }

// A building folds as a whole; on a road and on free land, only the objects placed there.
std::vector<engine::SceneObject*> foldingPartsOf(engine::SceneObject& built) {
  if (IsBuilding(built) && std::ranges::none_of(built.children(), isTree)) return {&built};
  std::vector<engine::SceneObject*> sights;
  std::ranges::copy_if(built.children(), std::back_inserter(sights), [](const engine::SceneObject* piece) {
    return piece->name() == TileModels::kSightName || isTree(piece);
  });
  return sights;
}

// The building turns to white cardboard as it sinks: flat, it looks like a drawing on its plot. Trees only shrink, as
// those on locked land are white already.
void foldTo(engine::SceneObject& part, float height) {
  const float width = isTree(&part) ? height : 1;
  CombinedScale::Set(part, CombinedScale::Cause::Folding, {width, height, width});
  if (!isTree(&part)) setValue(part, "_Bare", -(1 - height) / (1 - kFoldedHeight));
  part.each<engine::ParticleSystem>([height](engine::ParticleSystem& smoke) { smoke.emits = height >= 1; });
}

float heightOf(engine::SceneObject* built) {
  const engine::SceneObject* roof = RoofAnchor(built);
  return roof ? roof->transform().localPosition().y : built && built->find(TileModels::kSightName) ? kStallHeight : 0;
}
}  // namespace

void ViewClearer::Initialize(const ShownBoard& shown, const CitySystems& systems, GameboardCameraController& camera) {
  shown_.emplace(shown);
  systems_ = &systems;
  camera_ = engine::Ref<GameboardCameraController>(&camera);
  const auto markSitesAsOld = [this] {
    for (const int32_t site : systems_->GameboardModel->constructing) siteAppearedAt_[site] = -kNewSiteSeconds;
  };
  markSitesAsOld();
  listen(systems.GameboardModel->OnGameboardInitialized, markSitesAsOld);  // another city is shown
}

engine::SceneObject* ViewClearer::objectOnTile(TileCoordinates tile) const {
  if (engine::SceneObject* built = shown_->buildings.GetBuilding(tile)) return built;
  const GameboardView::Data* land = shown_->land.Find(tile);
  return land ? land->object.get() : nullptr;
}

// Called hundreds of times per frame while planning, so several steps share one lookup.
void ViewClearer::addBetween(Tiles& found, const glm::vec3& from, const glm::vec3& to, float sparedTiles,
                             bool foldsTrees, bool foldsBuildings) const {
  if (from.y > kHighestRoof && to.y >= kHighestRoof) return;  // the player looks at a balloon
  const float length = glm::distance(from, to);
  const float tilesAboveRoofs = from.y > kHighestRoof ? length * (from.y - kHighestRoof) / (from.y - to.y) : 0;
  const engine::Transform& board = shown_->root.transform();
  const glm::vec3 localFrom = board.toLocal(from), localTo = board.toLocal(to);
  std::optional<TileCoordinates> previousTile;
  TileCoordinates origin;
  float roof = 0;
  // Backwards from the target: what is low hides only what is near.
  for (float back = sparedTiles; back <= length - tilesAboveRoofs; back += kSightStepTiles) {
    const float share = 1 - back / length;
    const glm::vec3 position = glm::floor(glm::mix(localFrom, localTo, share));
    const TileCoordinates tile(static_cast<int32_t>(position.x), static_cast<int32_t>(position.z));
    if (std::exchange(previousTile, tile) != tile) {
      origin = systems_->GameboardModel->GetOriginTile(tile);
      const engine::SceneObject* land = foldsTrees ? objectOnTile(origin) : nullptr;
      const bool hasTrees = land && std::ranges::any_of(land->children(), isTree);
      if (hasTrees)
        roof = systems_->GameboardModel->IsRoad(origin) ? kStallHeight : kTreeHeight;
      else
        roof = foldsBuildings ? heightOf(shown_->buildings.GetBuilding(origin)) : 0;
    }
    if (roof > glm::mix(from.y, to.y, share) && std::ranges::find(found, origin) == found.end())
      found.push_back(origin);
  }
}

// Whether the target is in this building's garden, on the side away from the camera.
bool ViewClearer::isBehind(TileCoordinates origin, const glm::vec3& from, const glm::vec3& to) const {
  constexpr float kGardenTiles = 0.2f, kStepTiles = 0.05f;
  const TilePtr tileData = systems_->GameboardModel->Get(origin);
  const engine::SceneObject* object = shown_->buildings.GetBuilding(origin);
  const engine::SceneObject* roof = RoofAnchor(object);
  if (!tileData || !roof) return false;
  const Footprint ground(tileData->Building(systems_->Session.ProtoDB), tileData->Rotation);
  const glm::vec3 middle = object->transform().position(), way = glm::normalize(to - from);
  const float maxTiles = static_cast<float>(std::max(ground.x, ground.z)) * 1.5f;
  for (float back = 0; back < maxTiles; back += kStepTiles) {
    const glm::vec3 point = to - way * back, away = glm::abs(point - middle);
    if (away.x < static_cast<float>(ground.x) / 2 - kGardenTiles &&
        away.z < static_cast<float>(ground.z) / 2 - kGardenTiles && point.y < roof->transform().position().y)
      return true;
  }
  return false;
}

ViewClearer::Tiles ViewClearer::findInFrontOfFocus() const {
  Tiles found;
  const glm::vec3 from = camera_->transform().position();
  if (from.y > kHighestRoof) return found;
  const glm::vec2 focus = camera_->CameraSystem().FocusPoint.Value();
  const glm::vec3 right = camera_->transform().right();
  for (const float side : {-kAimSideTiles, 0.0f, kAimSideTiles})
    addBetween(found, from, glm::vec3(focus.x, kAimHeight, focus.y) + right * side, kSparedTiles);
  return found;
}

// Towers would also hide planned buildings and new construction sites behind them.
void ViewClearer::addInFrontOfSites(Tiles& found) {
  constexpr float kScaffoldHeight = 0.8f;
  const auto add = [&](int32_t tileIndex) {
    const glm::vec3 ground = TileCentre(shown_->root.transform(), TileCoordinates(tileIndex));
    addBetween(found, camera_->transform().position(), ground + glm::vec3(0, kScaffoldHeight, 0), kOwnTiles);
    std::erase(found, TileCoordinates(tileIndex));
  };
  if (systems_->BuildModeModel->BuildMode.Value() == BuildModeType::ZONE) {
    for (const auto& [tileIndex, tileData] : systems_->BuildModeModel->Planned())
      if (tileData && tileData->ZoneType(systems_->Session.ProtoDB) != ZoneType::EMPTY) add(tileIndex);
  }
  const double now = engine::frameTime().now;
  const auto& sites = systems_->GameboardModel->constructing.items();
  std::erase_if(siteAppearedAt_,
                [&](const auto& entry) { return std::ranges::find(sites, entry.first) == sites.end(); });
  for (const int32_t site : sites)
    if (now - siteAppearedAt_.try_emplace(site, now).first->second <= kNewSiteSeconds) add(site);
}

// Returns the building that the player inspects, or that the watched agent enters: it stays.
std::optional<TileCoordinates> ViewClearer::addInFrontOfWatched(Tiles& found, const Watch& watch) const {
  const glm::vec3 from = camera_->transform().position(), watched(watch.place.x, watch.height, watch.place.y);
  addBetween(found, from, watched, kHalfCarLength, watch.foldsTrees, watch.foldsBuildings);
  for (const float side : {-watch.halfWidth, watch.halfWidth})
    if (side != 0)
      addBetween(found, from, watched + camera_->transform().right() * side, kHalfCarLength, watch.foldsTrees,
                 watch.foldsBuildings);
  std::optional<TileCoordinates> watchedOrigin;
  const TileCoordinates watchedTile =
      systems_->GameboardModel->GetOriginTile(TileAt(shown_->root.transform(), watched));
  if (!systems_->GameboardModel->IsRoad(watchedTile)) std::erase(found, watchedOrigin.emplace(watchedTile));
  if (watch.staysOutdoors && isBehind(watchedTile, from, watched)) found.push_back(watchedTile);
  for (const TileCoordinates tile : watch.occupies) found.push_back(systems_->GameboardModel->GetOriginTile(tile));
  return watchedOrigin;
}

// A hint shows what can be merged.
void ViewClearer::addInFrontOfMergeHints(Tiles& found) const {
  const auto& framed = shown_->merge.MergeHighlights();
  for (const auto& [tileIndex, frame] : framed)
    addBetween(found, camera_->transform().position(), TileCentre(shown_->root.transform(), TileCoordinates(tileIndex)),
               kSparedTiles);
  std::erase_if(found, [&](TileCoordinates tile) { return framed.contains(tile.index); });
}

// Towers make way for a new building for a moment; ordinary buildings stay as they are.
void ViewClearer::addInFrontOfNewest(Tiles& found) const {
  constexpr double kSeenSeconds = 1.5;
  constexpr float kWallHeight = 1.2f;  // how much of it must be visible
  const auto& newest = shown_->buildings.GetNewest();
  if (!newest || engine::frameTime().now >= newest->paintedAt + kSeenSeconds) return;
  const glm::vec3 from = camera_->transform().position(), wall(0, kWallHeight, 0);
  addBetween(found, from, newest->place + wall, kOwnTiles);
  for (const glm::vec3& position : newest->others) addBetween(found, from, position + wall, kOwnTiles);
  std::erase(found, systems_->GameboardModel->GetOriginTile(TileAt(shown_->root.transform(), newest->place)));
}

void ViewClearer::onLateUpdate() {
  if (!camera_ || !shown_) return;
  // Recomputed only when the camera moves: anything that appears later is what the player is looking at.
  const glm::vec3 cameraPosition = camera_->transform().position();
  if (std::exchange(lastCameraPosition_, cameraPosition) != cameraPosition) inFrontOfFocus_ = findInFrontOfFocus();
  Tiles folded = inFrontOfFocus_;
  std::erase_if(folded, [this](TileCoordinates tile) {  // what the current tool is for, such as all buildings for Clear
    const engine::SceneObject* object = shown_->buildings.GetBuilding(tile);
    return object && object->layer() == engine::Layer::Overlay;
  });
  const auto watch = Watched ? Watched() : std::nullopt;
  const auto watchedOrigin = watch ? addInFrontOfWatched(folded, *watch) : std::nullopt;
  addInFrontOfSites(folded);
  if (!systems_->BuildModeModel->IsBuildPanel.Value()) {
    addInFrontOfMergeHints(folded);
    addInFrontOfNewest(folded);
  }
  // A merge may create two buildings: neither folds for the other.
  std::erase_if(folded, [this](TileCoordinates tile) {
    const engine::SceneObject* object = shown_->buildings.GetBuilding(tile);
    const auto* animation = object ? object->get<PlacementAnimation>() : nullptr;
    return animation && animation->IsNew();
  });
  moveFolds(folded, watchedOrigin, watch.has_value());
}

// Waits before folding, as a passing car is hidden only briefly, and before unfolding again. If nothing is watched any
// more, all unfold immediately, and so does `watchedOrigin`, a folded building that the player taps.
void ViewClearer::moveFolds(const Tiles& folded, std::optional<TileCoordinates> watchedOrigin, bool watches) {
  constexpr double kFoldsAfterSeconds = 0.3;
  const double staysFoldedSeconds = watches ? 1.5 : 0;
  const double now = engine::frameTime().now;
  for (const TileCoordinates tile : folded) folds_.try_emplace(tile.index, Fold{1, now, now});
  const float step = engine::frameSeconds() / kFoldSeconds;
  for (auto it = folds_.begin(); it != folds_.end();) {
    const TileCoordinates tile(it->first);
    Fold& fold = it->second;
    if (std::ranges::find(folded, tile) != folded.end()) fold.lastHidAt = now;
    const bool folds = fold.height < 1 ? now - fold.lastHidAt <= (tile == watchedOrigin ? 0 : staysFoldedSeconds)
                                       : now - fold.firstHidAt >= kFoldsAfterSeconds && fold.lastHidAt == now;
    fold.height = std::clamp(fold.height + (folds ? -step : step), kFoldedHeight, 1.0f);
    engine::SceneObject* built = objectOnTile(tile);
    const std::pair<const engine::SceneObject*, float> state(built, fold.height);
    if (built && std::exchange(fold.shown, state) != state)
      for (engine::SceneObject* part : foldingPartsOf(*built)) foldTo(*part, fold.height);
    it = fold.lastHidAt < now && fold.height >= 1 ? folds_.erase(it) : std::next(it);
  }
}

}  // namespace game
