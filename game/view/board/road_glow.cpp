/*
 * Draws glowing ribbons on road tiles and separate end pieces that lead on to buildings.
 * `SetRoadGlow` keeps one ribbon per tile in `ribbons_`, made of a knot and arms towards lit
 * neighbours, and `LevelOf` reads the same map. End pieces are only kept in `ends_`, so they have
 * no level and raise no event. They stay until `RestoreAllRoads` fades everything out.
 * `Initialize` must come first, as without it the calls that add light do nothing.
 */
#include "game/view/board/road_glow.h"

#include <cmath>
#include <glm/geometric.hpp>
#include <glm/trigonometric.hpp>

#include "engine/draw/models_below.h"
#include "engine/scene/world.h"
#include "game/city/board/gameboard_model.h"
#include "game/view/colors/material_mapper.h"
#include "game/view/tween/tween.h"

namespace game {

using engine::Ref;
using engine::SceneObject;

namespace {
constexpr float kGlowSeconds = 0.22f, kGlowFadesSeconds = 0.15f;
constexpr glm::vec4 kFaintGlow{1.0f, 0.93f, 0.76f, 1}, kBrightGlow{1.0f, 0.77f, 0.23f, 1};
bool isRoad(const CitySystems& systems, TileCoordinates tile) {
  const TilePtr currentTile = systems.GameboardModel->Get(tile);
  return currentTile && currentTile->ZoneType(systems.Session.ProtoDB) == ZoneType::ROAD;
}

// The ribbon becomes narrower until it is gone.
void fadeOut(const Ref<SceneObject>& light) {
  // The object may have been destroyed already, for example together with its parent.
  if (!light) return;
  for (SceneObject* piece : light->children()) {
    const glm::vec3 size = piece->transform().localScale();
    QTween::Instance().ScaleTo(Ref<SceneObject>(piece), {size.x, size.y, 0}, kGlowFadesSeconds, Ease::EaseInQuad);
  }
  // The delay equals the length of the tweens, so the pieces stay until they have shrunk.
  engine::destroyLater(light.get(), kGlowFadesSeconds);
}
}  // namespace

void RoadGlow::Initialize(const CitySystems& systems, Ref<BoardLook> look) {
  systems_ = &systems;
  look_ = look;
  // A changed tile that is still a road keeps its light.
  listen(systems.GameboardModel->OnChanged, [this](TileCoordinates tile) {
    if (ribbons_.contains(tile.index) && !isRoad(*systems_, tile)) SetRoadGlow(tile, 0);
  });
  listen(systems.GameboardModel->OnGameboardInitialized, [this] { RestoreAllRoads(); });
}

int32_t RoadGlow::LevelOf(TileCoordinates road) const {
  const auto found = ribbons_.find(road.index);
  return found == ribbons_.end() ? 0 : found->second.level;
}

// One piece of the ribbon, from the centre of its tile towards a neighbour.
SceneObject* RoadGlow::addPiece(const Ref<SceneObject>& original, SceneObject& parent, const glm::vec2& direction,
                                int32_t level, Appear appear) {
  const bool grows = appear == Appear::Growing;
  if (!original) return nullptr;
  SceneObject& instance = engine::copy(*original, &parent, engine::Attach::Fresh);
  // Maps the levels 1 to 5 to 0 to 1, so level 3 gives 0.5, halfway between the two colours.
  // Levels outside this range are clamped.
  const float share = static_cast<float>(std::clamp(level, 1, kMaxGlow) - 1) / (kMaxGlow - 1);
  disableShadows(instance);
  setValue(instance, "_Color", glm::mix(kFaintGlow, kBrightGlow, share));
  setValue(instance, "_OverrideStrength", 1.0f);
  MaterialMapper::Instance().RemapMaterials(instance, MaterialMapType::BRIGHT);  // stays bright in a pale city
  // An unrotated piece points along -x: the direction (-1, 0) gives 0 degrees, (0, 1) gives 90 and
  // (1, 0) gives 180.
  instance.transform().setLocalEuler({0, glm::degrees(std::atan2(direction.y, -direction.x)), 0});
  const float length = std::max(1.0f, glm::length(direction));  // diagonals are longer
  // A growing piece starts as a short stub and stretches along its own x axis. A diagonal
  // neighbour needs a length of about 1.41.
  instance.transform().setLocalScale({grows ? 0.02f : length, 1, 1});
  if (grows) QTween::Instance().ScaleTo(Ref<SceneObject>(&instance), {length, 1, 1}, kGlowSeconds, Ease::EaseOutCubic);
  return &instance;
}

// Adds an arm to the ribbon of `road` only. For a joined pair it is called once in each direction,
// so that each half has the colour of its own tile.
void RoadGlow::addConnection(TileCoordinates road, TileCoordinates neighbour, int32_t level) {
  const auto found = ribbons_.find(road.index);
  if (found == ribbons_.end() || !found->second.object) return;
  const glm::vec2 direction(neighbour.x - road.x, neighbour.y - road.y);
  addPiece(look_->GlowArm, *found->second.object, direction, level, Appear::Growing);
}

void RoadGlow::SetRoadGlow(TileCoordinates road, int32_t level) {
  // An unchanged level returns without an event. Negative levels count as 0.
  if (!systems_ || !look_ || LevelOf(road) == std::max(0, level)) return;
  // A new level replaces the whole ribbon. Taking it out of the map first means that `LevelOf`
  // already gives 0 when the event for a dark road is raised.
  if (const auto before = ribbons_.extract(road.index)) engine::destroy(before.mapped().object);
  if (level <= 0 || !isRoad(*systems_, road)) return Changed.raise(road, 0);
  SceneObject& ribbon = engine::makeObject("Glow", &object());
  ribbon.transform().setLocalPosition(TileCentre(road));
  // The ribbon must be in the map before the loop below, as `addConnection` looks it up there.
  ribbons_[road.index] = {level, Ref<SceneObject>(&ribbon)};
  addPiece(look_->GlowKnot, ribbon, {-1, 0}, level, Appear::AtOnce);
  for (const TileCoordinates step : TileCoordinates::CardinalNeighbors) {
    const int32_t neighbourLevel = LevelOf(road + step);
    if (neighbourLevel <= 0) continue;
    addConnection(road, road + step, level);
    addConnection(road + step, road, neighbourLevel);
  }
  Changed.raise(road, level);
}

void RoadGlow::SpawnRoadGlowTerminator(TileCoordinates from, TileCoordinates towards, bool isSource, int32_t level) {
  const TilePtr currentTile = systems_ && look_ ? systems_->GameboardModel->Get(from) : nullptr;
  if (!currentTile) return;
  SceneObject& end = engine::makeObject(towards.ToString() + "_Glow", &object());
  end.transform().setLocalPosition(TileCentre(from));
  const glm::vec2 direction(towards.x - from.x, towards.y - from.y);
  // Towards a road the piece is an ordinary arm, even if the light starts here. `isSource` matters
  // only if the neighbour is no road.
  addPiece(isRoad(*systems_, towards) ? look_->GlowArm
           : isSource                 ? look_->GlowSource
                                      : look_->GlowEnd,
           end, direction, level, Appear::Growing);
  ends_.emplace_back(&end);
}

void RoadGlow::RestoreAllRoads() {
  // The map is emptied before the first event, so listeners read level 0 for all roads and may
  // change the map without disturbing this loop.
  for (const auto& [tileIndex, ribbon] : std::exchange(ribbons_, {})) {
    fadeOut(ribbon.object);
    Changed.raise(TileCoordinates(tileIndex), 0);
  }
  for (const auto& end : std::exchange(ends_, {})) fadeOut(end);
}

}  // namespace game
