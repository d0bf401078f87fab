/*
 * Lays a sheet of vertex colours over the board, in which the colours of neighbouring tiles run
 * into each other. Show removes the former sheet, has paint build a mesh from the tile colours and
 * then fades it in by scaling the vertex alphas. At the corners, blend mixes the four tiles that
 * meet there. Hide ends the fade and destroys the sheet, as does the destructor.
 */
#include "game/view/colors/ground_colors.h"

#include <set>

#include "engine/draw/mesh_renderer.h"
#include "engine/scene/assets.h"
#include "engine/scene/world.h"
#include "game/data/records/tile_coordinates.h"

namespace game {

using engine::Color32;

namespace {

// Average of the tiles' colours, weighted by alpha.
Color32 blend(const GroundColors::Colors& colors, std::initializer_list<TileCoordinates> tiles) {
  glm::vec4 sum(0);
  for (const TileCoordinates tile : tiles) {
    const auto found = colors.find(tile.index);
    if (found == colors.end()) continue;
    const Color32& color = found->second;
    sum += glm::vec4(color.r * color.a, color.g * color.a, color.b * color.a, color.a);
  }
  // Nothing visible here, and dividing by the sum would be a division by zero.
  if (sum.w <= 0) return {0, 0, 0, 0};
  const auto part = [&](float channel) { return static_cast<uint8_t>(channel / sum.w); };
  // The colour is divided by the sum of alphas but the alpha by the number of tiles, so missing
  // tiles thin the colour without darkening it. One tile with alpha 140 at a corner of four keeps
  // its hue and gets alpha 35.
  return {part(sum.x), part(sum.y), part(sum.z), static_cast<uint8_t>(sum.w / static_cast<float>(tiles.size()))};
}

// Uses four triangles around each tile's centre, so that no diagonal is visible.
std::shared_ptr<engine::Mesh> paint(const GroundColors::Colors& colors) {
  std::set<int32_t> colouredTiles;
  // Includes the eight neighbours of each coloured tile, as its colour fades out across them. The
  // set drops tiles that are reached more than once.
  for (const auto& [tileIndex, color] : colors) {
    for (int32_t x = -1; x <= 1; ++x)
      for (int32_t y = -1; y <= 1; ++y)
        colouredTiles.insert((TileCoordinates(tileIndex) + TileCoordinates(x, y)).index);
  }
  std::vector<engine::Vertex> vertices;
  std::vector<uint32_t> indices;
  const auto add = [&](float x, float z, const Color32& color) {
    engine::Vertex vertex;
    vertex.position = {x, 0, z};
    vertex.color = color;
    vertices.push_back(vertex);
  };
  for (const int32_t index : colouredTiles) {
    const TileCoordinates tile(index);
    const auto x = static_cast<float>(tile.x), z = static_cast<float>(tile.y);
    const auto first = static_cast<uint32_t>(vertices.size());
    const auto corner = [&](int32_t dx, int32_t dz) {
      // The lowest of the four tiles that meet at this corner. For tile (5, 5), corner (1, 0) lies
      // at (6, 5) and low is (5, 4). Adjacent tiles blend the same four for a shared corner, so no
      // seam shows although each has its own vertices.
      const TileCoordinates low = tile + TileCoordinates(dx - 1, dz - 1);
      add(x + static_cast<float>(dx), z + static_cast<float>(dz),
          blend(colors, {low, low + TileCoordinates(1, 0), low + TileCoordinates(0, 1), low + TileCoordinates(1, 1)}));
    };
    corner(0, 0);
    corner(0, 1);
    corner(1, 1);
    corner(1, 0);
    add(x + 0.5f, z + 0.5f, blend(colors, {tile}));
    // The corners have offsets 0 to 3 in order around the tile and the centre has 4. The last side
    // wraps round and gives the triangle 3, 0, 4.
    for (uint32_t side = 0; side < 4; ++side)
      for (const uint32_t offset : {side, (side + 1) % 4, 4u}) indices.push_back(first + offset);
  }
  auto mesh = std::make_shared<engine::Mesh>();
  mesh->name = "GroundColors";
  mesh->assign(std::move(vertices), std::move(indices));
  return mesh;
}

}  // namespace

void GroundColors::Hide() {
  // Ends the fade first, as it works on the sheet that is destroyed next. Clearing the reference
  // makes repeated calls harmless.
  fadeIn_.Reset();
  if (sheet_) engine::destroy(sheet_);
  sheet_ = {};
}

void GroundColors::Show(engine::SceneObject& board, const Colors& colors) {
  constexpr float kSeconds = 0.5f, kHeightOverStreets = 0.046f;
  Hide();
  if (colors.empty()) return;
  sheet_ = engine::spawn("board/ground_colors", &board);
  if (!sheet_) return;
  const std::shared_ptr<engine::Mesh> mesh = paint(colors);
  sheet_->transform().setLocalPosition({0, kHeightOverStreets, 0});
  sheet_->need<engine::MeshFilter>().setMesh(mesh);
  // The fade overwrites the alphas in the mesh, so each step starts from this copy: 140 at a share
  // of 0.5 gives 70. Scaling the mesh's own values would multiply the shares and never bring them
  // back up from 0.
  std::vector<uint8_t> fullAlphas;
  for (const engine::Vertex& vertex : mesh->vertices()) fullAlphas.push_back(vertex.color.a);
  const auto show = [mesh, fullAlphas = std::move(fullAlphas)](float share) {
    mesh->edit([&](std::vector<engine::Vertex>& vertices) {
      for (size_t i = 0; i < vertices.size(); ++i)
        vertices[i].color.a = static_cast<uint8_t>(static_cast<float>(fullAlphas[i]) * share);
    });
  };
  // Makes the sheet transparent at once, so that it cannot appear at full strength before the
  // first step of the tween.
  show(0);
  fadeIn_.Number(sheet_, 0, 1, kSeconds, Ease::EaseInOutSine, show);
}

}  // namespace game
