/*
 * Shows and removes temporary effects on the board while a building is held. Frames and bends are
 * stored per tile, so repeating a call for a tile changes nothing, while previews go into a plain
 * list and are only cleared together. Initialize must come first, since bending and previews use
 * its pointers unchecked.
 */
#include "game/view/board/gameboard_view_merge.h"

#include "engine/draw/mesh_renderer.h"
#include "engine/draw/models_below.h"
#include "engine/scene/assets.h"
#include "engine/scene/layers.h"
#include "engine/scene/world.h"
#include "game/view/board/building_model.h"
#include "game/view/buildings/roof_height.h"
#include "game/view/colors/ghost_material.h"
#include "game/view/tween/grow.h"

namespace game {

using engine::SceneObject;

static constexpr float kGhostHeight = 0.05f, kGhostOpacity = 0.55f;

void GameboardViewMerge::Initialize(const CitySystems& systems, GameboardViewCity& buildings) {
  systems_ = &systems;
  buildings_ = &buildings;
}

void GameboardViewMerge::SpawnMergeHighlight(TileCoordinates tile) {
  // The lookup adds an empty entry for a new tile. If spawning fails, the entry stays empty and
  // the next call tries again.
  if (highlights_[tile.index]) return;
  SceneObject* instance = engine::spawn("models/merge_frame", &object());
  if (!instance) return;
  instance->transform().setPosition(TileCentre(transform(), tile) + glm::vec3(0, kGhostHeight, 0));
  instance->each<engine::MeshRenderer>([](engine::MeshRenderer& part) { part.order = 1; });  // drawn after the lawn
  MaterialMapper::Instance().RemapMaterials(*instance, MaterialMapType::BRIGHT);  // the rest of the city is pale
  GrowIn(*instance);
  highlights_[tile.index] = instance;
}

void GameboardViewMerge::ClearMergeHighlight(TileCoordinates tile) {
  // The frame leaves the map before it shrinks, so a new one can appear on the same tile
  // meanwhile. A tile without an entry is skipped.
  if (const auto found = highlights_.extract(tile.index)) ShrinkAway(found.mapped());
}

void GameboardViewMerge::ClearMergeHighlights() {
  for (const auto& [tileIndex, frame] : std::exchange(highlights_, {})) ShrinkAway(frame);
}

void GameboardViewMerge::SetBend(TileCoordinates tile, float bend) {
  float& now = bends_[tile.index];
  SceneObject* object = buildings_->GetBuilding(tile);
  // The new bend is stored even if the tile has no building; the shader value is set only when the
  // bend differs from the stored one.
  if (std::exchange(now, bend) == bend || !object) return;
  const SceneObject* roof = RoofAnchor(object);
  const glm::vec3 position = object->transform().localPosition();
  // A building at local x 3, z 4 with its roof at 2 and a bend of 0.5 gives (3, 4, 2, -0.5).
  const glm::vec4 value(position.x, position.z, roof ? roof->transform().localPosition().y : 0, -bend);
  setValue(*object, "_Bend", value);
}

void GameboardViewMerge::SpawnMoveGhost(TileCoordinates tile, const TileData& tileData) {
  SceneObject* ghost = SpawnBuildingModel(*systems_, tileData, tile, object());
  if (!ghost) return;
  ghost->setLayers(engine::Layer::Held);
  MakeGhost(*ghost, UnmarkedParts::Keep,
            [](engine::MeshRenderer& part) { MaterialMapper::Instance().Remap(part, MaterialMapType::FADE); });
  setValue(*ghost, "_Fade", kGhostOpacity);
  ghosts_.emplace_back(ghost);
}

void GameboardViewMerge::ClearMoveGhost() {
  for (const auto& ghost : std::exchange(ghosts_, {})) engine::destroy(ghost);
}

void GameboardViewMerge::Reset() {
  // Must run before the bends are cleared: with no stored bend, 0 would count as unchanged and the
  // buildings would stay bent.
  for (const auto& [tileIndex, bend] : std::map(bends_)) SetBend(TileCoordinates(tileIndex), 0);
  bends_.clear();
  ClearMergeHighlights();
  ClearMoveGhost();
}

}  // namespace game
