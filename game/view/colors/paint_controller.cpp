/*
 * Keeps a flat plane of tiles whose colours can be painted one by one. PaintVerts and
 * ClearPaintVerts change just a list of pending colours, one per tile; RealizePaintVerts copies
 * the list to the mesh and empties it. Many tiles can thus be painted with a single mesh edit, but
 * nothing shows until RealizePaintVerts is called.
 */
#include "game/view/colors/paint_controller.h"

#include <cmath>

#include "engine/scene/object.h"

namespace game {

PaintController* PaintController::Instance() { return engine::singleton<PaintController>.get(); }

static std::shared_ptr<engine::Mesh> makePlane(bool hasCoordinates) {
  constexpr int32_t kHalfSideTiles = PaintController::kHalfSideTiles;
  constexpr glm::vec2 kCorners[] = {{0, 0}, {0, 1}, {1, 1}, {1, 0}};
  std::vector<engine::Vertex> vertices;
  std::vector<uint32_t> indices;
  for (int32_t z = -kHalfSideTiles; z < kHalfSideTiles; ++z) {
    for (int32_t x = -kHalfSideTiles; x < kHalfSideTiles; ++x) {
      const auto first = static_cast<uint32_t>(vertices.size());
      // Each tile has four vertices of its own, so its colour does not run into the next tile.
      // Tile number n owns vertices 4n to 4n + 3, counted along x and then z; the painting methods
      // depend on this order.
      for (const glm::vec2& corner : kCorners) {
        engine::Vertex vertex;
        vertex.position = {static_cast<float>(x) + corner.x, 0, static_cast<float>(z) + corner.y};
        if (hasCoordinates) vertex.uv = glm::vec2(vertex.position);
        vertices.push_back(vertex);
      }
      for (const uint32_t offset : {0u, 1u, 2u, 0u, 2u, 3u}) indices.push_back(first + offset);
    }
  }
  auto mesh = std::make_shared<engine::Mesh>();
  mesh->name = "Scripted_Plane_New_Mesh";
  mesh->assign(std::move(vertices), std::move(indices));
  return mesh;
}

void PaintController::onCreated() {
  engine::singleton<PaintController> = this;
  if (!MyRenderer) MyRenderer = engine::Ref<engine::MeshRenderer>(object().get<engine::MeshRenderer>());
  mesh_ = makePlane(useUVCoords);
  if (auto* filter = MyRenderer ? MyRenderer->object().get<engine::MeshFilter>() : nullptr) filter->setMesh(mesh_);
  // Gives the new mesh a uniform grey straight away, with the authored alpha.
  ClearPaintVerts(clearAlpha);
  RealizePaintVerts();
}

void PaintController::PaintVerts(float x, float z, engine::Color32 color) {
  // floor is needed for negative positions: -0.5 belongs to tile -1, but a plain cast would give
  // 0. Adding half the side moves the range to start at 0; positions outside the plane are
  // ignored.
  const auto column = static_cast<int32_t>(std::floor(x)) + kHalfSideTiles,
             row = static_cast<int32_t>(std::floor(z)) + kHalfSideTiles;
  if (column < 0 || column >= kSideTiles || row < 0 || row >= kSideTiles) return;
  if (pending_.empty()) {
    // The first paint after a realization starts from the colours on the mesh, so that unpainted
    // tiles keep theirs. One vertex per tile is enough, as its four are equal.
    for (size_t tile = 0; tile < kSideTiles * kSideTiles; ++tile) pending_.push_back(mesh_->vertices()[4 * tile].color);
  }
  pending_[static_cast<size_t>(row * kSideTiles + column)] = color;
}

void PaintController::ClearPaintVerts(uint8_t alpha) {
  // Also discards paint that has not been realized yet.
  pending_.assign(kSideTiles * kSideTiles, {127, 127, 127, alpha});
}

void PaintController::RealizePaintVerts() {
  if (pending_.empty()) return;
  mesh_->edit([this](std::vector<engine::Vertex>& vertices) {
    // Vertices 0 to 3 take entry 0, 4 to 7 entry 1, and so on.
    for (size_t i = 0; i < vertices.size(); ++i) vertices[i].color = pending_[i / 4];
  });
  // An empty list means that nothing is pending; the next PaintVerts fills it again from the mesh.
  pending_.clear();
}

}  // namespace game
