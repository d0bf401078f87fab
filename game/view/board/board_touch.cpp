#include "game/view/board/board_touch.h"

#include <cmath>
#include <glm/geometric.hpp>
#include <limits>

#include "engine/draw/mesh_renderer.h"
#include "engine/scene/world.h"
#include "game/data/definitions/proto_database.h"

namespace game {

std::optional<float> DistanceToBoxes(const engine::Ray& ray, const engine::SceneObject& object) {
  std::optional<float> nearest;
  object.each<engine::MeshFilter>([&](const engine::MeshFilter& meshFilter) {
    const auto distance =
        meshFilter.mesh() ? ray.in(meshFilter.transform()).distanceTo(meshFilter.mesh()->bounds()) : std::nullopt;
    if (distance && (!nearest || *distance < *nearest)) nearest = distance;
  });
  return nearest;
}

static std::optional<float> distanceToFace(const engine::Ray& ray, const glm::vec3& a, const glm::vec3& b,
                                           const glm::vec3& c) {
  const glm::vec3 ab = b - a, ac = c - a, side = glm::cross(ray.direction, ac), from = ray.from - a;
  const float slope = glm::dot(ab, side);
  if (std::abs(slope) < 1e-9f) return std::nullopt;
  const float u = glm::dot(from, side) / slope;
  const glm::vec3 cross = glm::cross(from, ab);
  const float v = glm::dot(ray.direction, cross) / slope, distance = glm::dot(ac, cross) / slope;
  return u >= 0 && v >= 0 && u + v <= 1 && distance > 0 ? std::optional(distance) : std::nullopt;
}

static void findNearestFace(const engine::Ray& ray, const engine::MeshFilter& meshFilter,
                            std::optional<float>& nearest) {
  const engine::Mesh& mesh = *meshFilter.mesh();
  const engine::Ray localRay = ray.in(meshFilter.transform());
  for (size_t i = 0; i < mesh.parts().size(); ++i) {
    if (!localRay.distanceTo(mesh.bounds(static_cast<uint16_t>(i)))) continue;
    const engine::Mesh::Part& part = mesh.parts()[i];
    const auto corner = [&](uint32_t index) { return mesh.vertices()[mesh.indices()[index]].position; };
    for (uint32_t index = part.first; index < part.first + part.count; index += 3) {
      const auto distance = distanceToFace(localRay, corner(index), corner(index + 1), corner(index + 2));
      if (distance && (!nearest || *distance < *nearest)) nearest = distance;
    }
  }
}

std::optional<float> DistanceToLandscape(const engine::Ray& ray) {
  std::optional<float> nearest;
  for (const engine::MeshFilter* meshFilter : engine::World::current().all<engine::MeshFilter>()) {
    if (meshFilter->mesh() && meshFilter->mesh()->isLandscape()) findNearestFace(ray, *meshFilter, nearest);
  }
  return nearest;
}

std::optional<float> DistanceToFaces(const engine::Ray& ray, const engine::SceneObject& object) {
  std::optional<float> nearest;
  object.each<engine::MeshFilter>([&](const engine::MeshFilter& meshFilter) {
    if (meshFilter.mesh()) findNearestFace(ray, meshFilter, nearest);
  });
  return nearest;
}

namespace {
struct NearestHit {
  const engine::Ray& ray;
  std::optional<TileCoordinates> tile;
  float distance = std::numeric_limits<float>::max();
  void consider(TileCoordinates candidate, const engine::SceneObject& object) {
    const auto face = object.active() ? DistanceToFaces(ray, object) : std::nullopt;
    if (!face || *face >= distance) return;
    distance = *face;
    tile = candidate;
  }
};

bool isBuilding(const GameboardView::Data& tileView, const CitySystems& systems) {
  const ZoneType zone = tileView.data ? tileView.data->ZoneType(systems.Session.ProtoDB) : ZoneType::EMPTY;
  return zone != ZoneType::EMPTY && zone != ZoneType::ROAD && zone != ZoneType::HOLE;
}
}  // namespace

std::optional<TileCoordinates> TouchedOffer(const engine::Ray& ray, const ShownBoard& shown) {
  NearestHit nearest{ray};
  shown.offers.ForEach(
      [&](TileCoordinates tile, const engine::SceneObject& object) { nearest.consider(tile, object); });
  return nearest.tile;
}

static NearestHit nearestBuilding(const engine::Ray& ray, const ShownBoard& shown, const CitySystems& systems) {
  NearestHit nearest{ray};
  const auto consider = [&](TileCoordinates tile, const GameboardView::Data& tileView) {
    if (tileView.object && isBuilding(tileView, systems)) nearest.consider(tile, *tileView.object);
  };
  shown.buildings.ForEach(consider);
  shown.plan.ForEach(consider);
  return nearest;
}

std::optional<TileCoordinates> TouchedBuilding(const engine::Ray& ray, const ShownBoard& shown,
                                               const CitySystems& systems) {
  return nearestBuilding(ray, shown, systems).tile;
}

bool IsBehindBuilding(const glm::vec3& from, const glm::vec3& to, const ShownBoard& shown, const CitySystems& systems) {
  return nearestBuilding({from, to - from}, shown, systems).distance < 1;
}

static NearestHit nearestHit(const engine::Ray& ray, const ShownBoard& shown) {
  NearestHit nearest{ray};
  const auto consider = [&](TileCoordinates tile, const GameboardView::Data& tileView) {
    if (tileView.object) nearest.consider(tile, *tileView.object);
  };
  shown.buildings.ForEach(consider);
  shown.land.ForEach(consider);
  return nearest;
}

std::optional<TileCoordinates> TouchedTile(const engine::Ray& ray, const ShownBoard& shown) {
  return nearestHit(ray, shown).tile;
}

bool IsFrontmost(const engine::Ray& ray, const engine::SceneObject& object, const ShownBoard& shown) {
  const auto face = DistanceToFaces(ray, object);
  return face && *face < nearestHit(ray, shown).distance;
}

std::optional<TileCoordinates> TouchedBuildingOrSign(const engine::Ray& ray, const ShownBoard& shown,
                                                     const CitySystems& systems) {
  // A direct hit wins; otherwise use the box nearest to the finger.
  std::optional<TileCoordinates> found;
  std::pair nearest{true, std::numeric_limits<float>::max()};  // missed, distance
  const auto lookAt = [&](TileCoordinates tile, const engine::SceneObject& object) {
    const auto box = DistanceToBoxes(ray, object);
    if (!box) return;
    const std::optional<float> face = DistanceToFaces(ray, object);
    const std::pair now{!face, face.value_or(*box)};
    if (now >= nearest) return;
    nearest = now;
    found = tile;
  };
  const auto consider = [&](TileCoordinates tile, const GameboardView::Data& tileView) {
    if (tileView.object && tileView.object->active()) lookAt(tile, *tileView.object);
  };
  shown.buildings.ForEach([&](TileCoordinates tile, const GameboardView::Data& tileView) {
    if (isBuilding(tileView, systems)) consider(tile, tileView);
  });
  shown.offers.ForEach(lookAt);
  shown.land.ForEach([&](TileCoordinates tile, const GameboardView::Data& tileView) {
    if (systems.LandSubdivisionSystem->IsActiveSign(tile.index)) consider(tile, tileView);
  });
  return found;
}

}  // namespace game
