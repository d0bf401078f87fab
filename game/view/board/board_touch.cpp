/*
 * Tests rays from the screen against the meshes on the board, first by box and then by triangle.
 * `eachModel` picks an object's drawn meshes, `findNearestFace` tests their triangles, and
 * `NearestHit` keeps the closest tile among the objects offered to it. The touch functions differ
 * mainly in which layers they feed to `NearestHit`, while `TapOneOf` and `TappedTile` weigh
 * several such results against each other. Nothing is kept between calls.
 */
#include "game/view/board/board_touch.h"

#include <algorithm>
#include <cmath>
#include <glm/geometric.hpp>
#include <limits>

#include "engine/draw/mesh_renderer.h"
#include "engine/draw/particle_renderer.h"
#include "engine/scene/world.h"
#include "game/data/definitions/proto_database.h"

namespace game {

// Smoke and other particles have a mesh, too, but it isn't drawn at their object's position.
template <class F>
static void eachModel(const engine::SceneObject& object, engine::Search search, F&& visit) {
  // Callers dereference the mesh without a test of their own, so filters without one must be
  // dropped here.
  const auto visitModel = [&](const engine::MeshFilter& meshFilter) {
    if (meshFilter.mesh() && !meshFilter.object().get<engine::ParticleRenderer>()) visit(meshFilter);
  };
  object.each<engine::MeshFilter>(visitModel, search);
}

// Coarser than `DistanceToFaces`: a ray through an empty corner of a box counts as a hit. Null if
// no active mesh is met.
std::optional<float> DistanceToBoxes(const engine::Ray& ray, const engine::SceneObject& object) {
  std::optional<float> nearest;
  eachModel(object, engine::Search::Active, [&](const engine::MeshFilter& meshFilter) {
    // Distances from differently scaled meshes are compared directly, so they must all be measured
    // in units of the original ray, not of each mesh's own space.
    const auto distance = ray.in(meshFilter.transform()).distanceTo(meshFilter.mesh()->bounds());
    if (distance && (!nearest || *distance < *nearest)) nearest = distance;
  });
  return nearest;
}

// Solves from + distance * direction = a + u * ab + v * ac. For a = (0, 0, 0), b = (1, 0, 0), c =
// (0, 0, 1) and a ray from (0.25, 1, 0.25) straight down, `slope` is -1, u and v are 0.25 and the
// distance is 1. The sign of `slope` isn't tested, so faces are hit from behind as well.
static std::optional<float> distanceToFace(const engine::Ray& ray, const glm::vec3& a, const glm::vec3& b,
                                           const glm::vec3& c) {
  const glm::vec3 ab = b - a, ac = c - a, side = glm::cross(ray.direction, ac), from = ray.from - a;
  const float slope = glm::dot(ab, side);
  // The ray runs parallel to the triangle, or the triangle has no area; the divisions below would
  // give infinity or NaN.
  if (std::abs(slope) < 1e-9f) return std::nullopt;
  const float u = glm::dot(from, side) / slope;
  const glm::vec3 cross = glm::cross(from, ab);
  const float v = glm::dot(ray.direction, cross) / slope, distance = glm::dot(ac, cross) / slope;
  // u and v must lie within the triangle, edges included. A distance of 0 or less is at or behind
  // the ray's start.
  return u >= 0 && v >= 0 && u + v <= 1 && distance > 0 ? std::optional(distance) : std::nullopt;
}

// Only ever lowers `nearest`, so callers can pass the same variable through many meshes and end up
// with the closest face of all.
static void findNearestFace(const engine::Ray& ray, const engine::MeshFilter& meshFilter,
                            std::optional<float>& nearest) {
  const engine::Mesh& mesh = *meshFilter.mesh();
  const engine::Ray localRay = ray.in(meshFilter.transform());
  for (size_t i = 0; i < mesh.parts().size(); ++i) {
    // The box of each part is a cheap test that spares going through its triangles.
    if (!localRay.distanceTo(mesh.bounds(static_cast<uint16_t>(i)))) continue;
    // Without transparent faces, such as the soft shade around a building.
    const uint32_t first = mesh.parts()[i].first, end = first + mesh.solidIndexCount(static_cast<uint16_t>(i));
    const auto corner = [&](uint32_t index) { return mesh.vertices()[mesh.indices()[index]].position; };
    // Takes three indices per triangle, so the solid count must be a multiple of three, or the
    // last corners would be read from beyond the solid faces.
    for (uint32_t index = first; index < end; index += 3) {
      const auto distance = distanceToFace(localRay, corner(index), corner(index + 1), corner(index + 2));
      if (distance && (!nearest || *distance < *nearest)) nearest = distance;
    }
  }
}

// Searches the whole world rather than one object's children, and picks the meshes by their
// landscape flag.
std::optional<float> DistanceToLandscape(const engine::Ray& ray) {
  std::optional<float> nearest;
  for (const engine::MeshFilter* meshFilter : engine::World::current().all<engine::MeshFilter>()) {
    if (meshFilter->mesh() && meshFilter->mesh()->isLandscape()) findNearestFace(ray, *meshFilter, nearest);
  }
  return nearest;
}

std::optional<float> DistanceToFaces(const engine::Ray& ray, const engine::SceneObject& object, engine::Search search) {
  std::optional<float> nearest;
  eachModel(object, search, [&](const engine::MeshFilter& meshFilter) { findNearestFace(ray, meshFilter, nearest); });
  return nearest;
}

namespace {
// Refers to the caller's ray, which must outlive it. Without a hit, `tile` is null and `distance`
// stays at the largest float, so any real hit compares as nearer.
struct NearestHit {
  const engine::Ray& ray;
  std::optional<TileCoordinates> tile;
  float distance = std::numeric_limits<float>::max();
  void consider(TileCoordinates candidate, const engine::SceneObject& object) {
    const auto face = object.active() ? DistanceToFaces(ray, object) : std::nullopt;
    // On a tie the earlier candidate stays, so the order in which layers are visited decides.
    if (!face || *face >= distance) return;
    distance = *face;
    tile = candidate;
  }
};

// Judges by the data the tile was last drawn with. A tile without data counts as empty.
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

// Includes the plan's layer, so planned buildings can be touched and can hide what is behind them.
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

// Takes every object of the buildings, land and offers layers, streets included, but not the
// plan's.
static NearestHit nearestHit(const engine::Ray& ray, const ShownBoard& shown) {
  NearestHit nearest{ray};
  const auto consider = [&](TileCoordinates tile, const GameboardView::Data& tileView) {
    if (tileView.object) nearest.consider(tile, *tileView.object);
  };
  shown.buildings.ForEach(consider);
  shown.land.ForEach(consider);
  shown.offers.ForEach([&](TileCoordinates tile, const engine::SceneObject& offer) { nearest.consider(tile, offer); });
  return nearest;
}

std::optional<TileCoordinates> TouchedTile(const engine::Ray& ray, const ShownBoard& shown) {
  return nearestHit(ray, shown).tile;
}

bool IsFrontmost(const engine::Ray& ray, const engine::SceneObject& object, const ShownBoard& shown) {
  const auto face = DistanceToFaces(ray, object);
  // If nothing on the board is hit, the other distance is the largest float, so any hit on the
  // object is in front.
  return face && *face < nearestHit(ray, shown).distance;
}

// Ranks the agents by `missOf`, where lower is better. With `farthest` at 100, agents hit at 20
// and 30 score -80 and -70, and one that is narrowly missed scores between 0 and 1, so the one at
// 20 answers.
bool TapOneOf(const std::vector<Tappable>& agents, const engine::Camera& camera, const glm::vec2& point,
              const ShownBoard& shown, const CitySystems& systems) {
  constexpr float kMiddleHeight = 0.08f, kShareOfPicture = 0.03f, kTiles = 0.35f;  // far away, taps are for houses
  const engine::Ray finger = camera.ray(point);
  // Below 0 where it is drawn in front, and at least 1 if the tap means something else.
  const auto missOf = [&](const Tappable& agent) {
    if (IsFrontmost(finger, agent.object, shown)) return *DistanceToFaces(finger, agent.object) - camera.farthest;
    const glm::vec3 middle = agent.object.transform().position() + glm::vec3(0, kMiddleHeight, 0);
    const glm::vec3 centre = camera.worldToScreen(middle),
                    beside = camera.worldToScreen(middle + camera.transform().right() * kTiles);
    // The smaller limit counts: 3% of a picture 2000 pixels high is 60 pixels, but if `kTiles`
    // spans only 25 there, the radius is 25, and a tap 10 pixels away scores 0.4.
    const float radius = std::min(kShareOfPicture * camera.pixels().y, glm::distance(centre, beside));
    const float miss = glm::distance(glm::vec2(centre), point) / radius;
    // A point behind the camera can still be projected near the finger, so its depth has to be
    // checked too.
    if (centre.z <= 0 || miss >= 1) return 1.0f;
    // The finger missed the agent, so a second ray through its middle finds out whether a building
    // hides it. If that ray slips between the agent's faces, the distance to the middle stands in.
    const engine::Ray sight = camera.ray(glm::vec2(centre));
    const float distance = DistanceToFaces(sight, agent.object).value_or(glm::distance(sight.from, middle));
    return distance < nearestBuilding(sight, shown, systems).distance ? miss : 1.0f;
  };
  const auto nearest = std::ranges::min_element(agents, {}, missOf);
  // Covers an empty list as well as agents that all scored 1.
  if (nearest == agents.end() || missOf(*nearest) >= 1) return false;
  nearest->answer();
  return true;
}

std::optional<TileCoordinates> TappedTile(const engine::Ray& ray, const ShownBoard& shown, const CitySystems& systems) {
  NearestHit building = nearestBuilding(ray, shown, systems);
  shown.offers.ForEach([&](TileCoordinates tile, const engine::SceneObject& offer) { building.consider(tile, offer); });
  const NearestHit hit = nearestHit(ray, shown);
  // Also taken when neither ray test hit anything, as both distances are then the largest float.
  // Past this line `hit.tile` is set, because its distance is below that.
  if (hit.distance >= building.distance) return building.tile;
  constexpr float kHighestGround = 0.1f;
  // The height of the hit tells plants from ground: from y = 10 with a direction of y = -0.5, a
  // hit at 19 lies at 0.5 and is passed through, while one at 20 lies at 0 and is ground. On
  // locked land the tile that was hit is returned at any height.
  const bool isPlantOrLamp = ray.from.y + ray.direction.y * hit.distance > kHighestGround &&
                             systems.LandSubdivisionSystem->IsUnlocked(hit.tile->index);
  return isPlantOrLamp ? building.tile : hit.tile;
}

}  // namespace game
