/*
 * Finds the tile whose model a ray hits first, testing the boxes of meshes instead of their faces.
 * `touched` runs buildings, ghosts and signs against one shared nearest distance, so a nearer
 * ghost wins over a house behind it. Each object goes through `meets`, which takes the nearest of
 * its meshes' boxes.
 */
#include "game/view/board_touch.h"

#include <limits>

#include "engine/draw/mesh_renderer.h"

namespace game {

// The box in its own space: a turned house is as narrow there as anywhere.
static std::optional<float> meetsBox(const engine::Ray& ray, const engine::Transform& place,
                                     const engine::Bounds& box) {
  // The direction is not normalised after the change of space, so results count in lengths of the
  // world ray's direction and stay comparable between meshes of different scale.
  const glm::vec3 from = place.toLocal(ray.from), way = place.toLocal(ray.from + ray.direction) - from;
  // Starting at 0 ignores what lies behind the ray's start; a start inside the box gives 0.
  float enter = 0, leave = std::numeric_limits<float>::max();
  for (int axis = 0; axis < 3; ++axis) {
    // Parallel to these two faces, the ray hits only if it starts between them; dividing would
    // give huge or undefined values.
    if (std::abs(way[axis]) < 1e-6f) {
      if (from[axis] < box.low[axis] || from[axis] > box.high[axis]) return std::nullopt;
      continue;
    }
    // From 3 with way -1, a box from -1 to 1 gives a = 4 and b = 2: it enters at 2 and leaves at
    // 4.
    const float a = (box.low[axis] - from[axis]) / way[axis], b = (box.high[axis] - from[axis]) / way[axis];
    enter = std::max(enter, std::min(a, b));
    leave = std::min(leave, std::max(a, b));
  }
  return enter <= leave ? std::optional(enter) : std::nullopt;
}

std::optional<float> meets(const engine::Ray& ray, const engine::SceneObject& object) {
  std::optional<float> nearest;
  object.each<engine::MeshFilter>([&](const engine::MeshFilter& shown) {
    const auto at = shown.mesh() ? meetsBox(ray, shown.transform(), shown.mesh()->bounds()) : std::nullopt;
    if (at && (!nearest || *at < *nearest)) nearest = at;
  });
  return nearest;
}

std::optional<TileCoordinates> touched(const engine::Ray& ray, const ShownBoard& board, const BoardModels& models) {
  std::optional<TileCoordinates> found;
  float nearest = std::numeric_limits<float>::max();
  const auto look = [&](TileCoordinates tile, const GameboardView::Data& shown) {
    if (!shown.go || !shown.go->active()) return;
    const auto at = meets(ray, *shown.go);
    // On a tie the earlier find stays, so buildings go before ghosts, and ghosts before signs.
    if (!at || *at >= nearest) return;
    nearest = *at;
    found = tile;
  };
  board.city.each([&](TileCoordinates tile, const GameboardView::Data& shown) {
    // A tile without data counts as empty.
    const ZoneType zone = shown.data ? shown.data->ZoneType(models.db) : ZoneType::EMPTY;
    if (zone != ZoneType::EMPTY && zone != ZoneType::ROAD) look(tile, shown);
  });
  board.ghosts.each([&](TileCoordinates tile, const engine::SceneObject& ghost) {
    const auto at = meets(ray, ghost);
    if (!at || *at >= nearest) return;
    nearest = *at;
    found = tile;
  });
  board.land.each([&](TileCoordinates tile, const GameboardView::Data& shown) {
    if (models.land.IsActiveSign(tile.index)) look(tile, shown);
  });
  return found;
}

}  // namespace game
