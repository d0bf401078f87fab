/*
 * Keeps one marker on each tile that some kind lists, and passes taps on to that kind. Board
 * events and a check about once a second only set a flag; the work is done in onLateUpdate. There
 * the kinds are asked in order of priority, anchors are reused or made, and markers that were not
 * listed again are removed. The anchor carries what the kind knows of its tile, while the bubble
 * is a separate object that follows it.
 */
#include "game/play/markers/building_markers.h"

#include "engine/scene/frame_time.h"
#include "engine/scene/world.h"
#include "game/city/city_systems.h"
#include "game/city/land/land_subdivision_system.h"
#include "game/data/records/building.h"
#include "game/play/markers/guitar_pick.h"
#include "game/play/markers/leaving_bubble.h"
#include "game/play/markers/makes_room.h"
#include "game/play/markers/marker_types.h"
#include "game/view/board/gameboard_view_city.h"
#include "game/view/buildings/roof_height.h"

namespace game {

using engine::SceneObject;

static constexpr float kHeightOverSign = 1.65f;  // even while its plate bounces, or that hides the bubble

void BuildingMarkers::Initialize(const MarkerContext& given) {
  // The kinds receive this stored copy, not the argument, because they keep a reference to it.
  const MarkerContext& context = context_.emplace(given);
  kinds_.push_back(MakeWrappedMarkers(context));  // a building waits for it, while points can wait
  kinds_.push_back(MakeCitizenActionMarkers(context));
  kinds_.push_back(MakeVisitMarkers(context));
  kinds_.push_back(MakeCollectMarkers(context));
  kinds_.push_back(MakeLevelUpMarkers(context));
  kinds_.push_back(MakeUnlockMarkers(context));
  AddComplaintMarkers(
      context, [this] { Refresh(); }, kinds_);
  GameboardModel& board = *context.systems.GameboardModel;
  listen(board.OnGameboardInitialized, [this] { Refresh(); });
  listen(board.CitizenActions.CollectionModified, [this](const auto&) { Refresh(); });
  listen(board.VisitData.CollectionModified, [this](const auto&) { Refresh(); });
  listen(board.TilesChanged, [this] { Refresh(); });
  listen(board.CityScore.Changed, [this] { Refresh(); });
  listen(context.systems.LandSubdivisionSystem->SubdivisionUnlock, [this](const std::string&) { Refresh(); });
  listen(board.TapToCollectData.CollectionModified, [this](const auto&) { Refresh(); });
}

void BuildingMarkers::onDestroyed() {
  for (const auto& [tileIndex, marker] : markers_) removeAnchor(marker);
  markers_.clear();
}

void BuildingMarkers::onLateUpdate() {
  if (!context_) return;
  sites_.Update(context_->systems, context_->view);
  if (engine::frameTime().now >= nextCheckAt_) {
    // Counted from now, not from the time it was due, so a long frame leads to one check instead
    // of several in a row.
    nextCheckAt_ = engine::frameTime().now + 1;
    areOutdated_ = true;
  }
  // The flag stays set while the view has buildings waiting, so the update is put off, not lost.
  // An anchor takes its height from the shown building when it is made, and is not moved here
  // later.
  if (areOutdated_ && context_->view.WaitingCount() == 0) updateMarkers();
}

void BuildingMarkers::removeAnchor(const Marker& marker) {
  if (!marker.anchor) return;
  // Kill finds the bubble through the anchor, so it must run before the anchor is destroyed.
  GuitarPick::Kill(*marker.anchor);
  engine::destroy(marker.anchor);
}

void BuildingMarkers::showBubble(Marker& marker, const MarkedTile& tile) {
  if (tile.showsBubble == static_cast<bool>(marker.bubble)) return;
  if (!tile.showsBubble) return GuitarPick::Kill(*marker.anchor);
  GuitarPick* bubble = marker.kind->SpawnBubble(*marker.anchor, tile.index);
  // The marker's bubble stays empty, so the next refresh asks the kind again.
  if (!bubble) return;
  marker.bubble = engine::Ref<GuitarPick>(bubble);
  bubble->Owner = bubble->Follow = marker.anchor;
  bubble->LateTick();
}

// An invisible object over the middle of the building, at roof height.
SceneObject& BuildingMarkers::makeAnchor(TileCoordinates tile) {
  const CitySystems& systems = context_->systems;
  const TilePtr tileData = systems.GameboardModel->Get(tile);
  glm::vec3 position = !tileData
                           ? TileCentre(tile)
                           : FootprintCentre(tile, tileData->Building(systems.Session.ProtoDB), tileData->Rotation);
  if (const SceneObject* roof = RoofAnchor(context_->view.GetBuilding(tile)))
    position.y = roof->transform().position().y;
  // Comes last, so that the fixed height over an active land sign replaces any roof height found
  // above.
  if (systems.LandSubdivisionSystem->IsActiveSign(tile.index)) position.y = kHeightOverSign;
  SceneObject& anchor = engine::makeObject("BuildingPickHandle", &object());
  anchor.transform().setPosition(position);
  return anchor;
}

void BuildingMarkers::updateMarkers() {
  // Cleared first, so that a Refresh called during the update counts for the next frame instead of
  // being wiped.
  areOutdated_ = false;
  std::set<int32_t> markedTiles;
  for (const auto& kind : kinds_)
    engine::guarded("marker", [&] { mark(*kind, markedTiles); });  // a faulty one must not hide the others
  // During a visit mark lists nothing, so this removes all the markers.
  std::erase_if(markers_, [&](const auto& entry) {
    if (markedTiles.contains(entry.first)) return false;
    removeAnchor(entry.second);
    return true;
  });
}

void BuildingMarkers::mark(IMarkerKind& kind, std::set<int32_t>& markedTiles) {
  if (context_->systems.GameboardModel->IsVisiting() || !kind.CanSpawn()) return;
  for (const MarkedTile& tile : kind.GetTiles()) {
    // The insertion fails if the tile is already taken, which gives it to the first kind that
    // lists it.
    if (!markedTiles.insert(tile.index).second) continue;
    Marker& marker = markers_[tile.index];
    // A tile that passes to another kind needs a new anchor, because the old one carries the
    // former kind's component. A tile seen for the first time takes the same path with an empty
    // marker.
    if (marker.kind != &kind || !marker.anchor) {
      removeAnchor(marker);
      marker = {engine::Ref<SceneObject>(&makeAnchor(TileCoordinates(tile.index))), &kind, {}};
    }
    // Guarded for each tile too, so that one failure does not stop the rest of the kind's list.
    engine::guarded("marker", [&] {
      kind.Update(*marker.anchor, tile.index);  // before its bubble reads it
      showBubble(marker, tile);
    });
  }
}

// Expects the building's first tile, as the markers are stored under that index. Without a marker
// or anchor the tap counts as not handled.
bool BuildingMarkers::HandleTap(TileCoordinates tile) {
  const auto found = markers_.find(tile.index);
  return found != markers_.end() && found->second.anchor && found->second.kind->HandleTap(*found->second.anchor);
}

void BuildingMarkers::CollectBeforeMove(TileCoordinates tile) {
  const auto found = markers_.find(tile.index);
  if (found != markers_.end() && found->second.anchor) found->second.kind->CollectBeforeMove(*found->second.anchor);
}

}  // namespace game
