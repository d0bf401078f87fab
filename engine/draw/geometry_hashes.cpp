/*
 * Finds out which meshes, or parts of a landscape, can share draw calls. One pass over vertices
 * and indices gives a hash for shadows and one for transparent triangles, and both are kept in the
 * mesh until its version changes. The functions below rely on each part listing its solid indices
 * before its transparent ones.
 */
#include "engine/draw/geometry_hashes.h"

#include <bit>
#include <cstring>

#include "engine/draw/mesh.h"

namespace engine {

static GeometryHashes computeHashes(const Mesh& mesh) {
  constexpr uint64_t kHashStart = 14695981039346656037ull;
  constexpr float kMinShadowlessGlow = 0.8f, kMaxShadowClearness = 0.5f;  // as in the shader of the shadows
  const auto add = [](uint64_t& sum, auto value) { sum = (sum ^ std::bit_cast<uint32_t>(value)) * 1099511628211ull; };
  GeometryHashes hashes{.shadow = kHashStart};
  for (const Vertex& v : mesh.vertices()) {
    const float shines = v.uv.y >= kMinShadowlessGlow ? 1.0f : 0.0f;
    for (const float value : {v.position.x, v.position.y, v.position.z, shines, v.uv1.x}) add(hashes.shadow, value);
    // Glow adds 1 to the sum, so a glowing vertex never passes: 0.3 alone is within 0.5, but 1.3
    // is not. One passing vertex decides for the whole mesh.
    hashes.transparentCastsShadow |= v.uv1.x > 0 && v.uv1.x + shines <= kMaxShadowClearness;
  }
  for (const uint32_t index : mesh.indices()) add(hashes.shadow, index);
  const Mesh::Part& whole = mesh.part(Mesh::kWhole);
  const uint32_t solid = mesh.solidIndexCount(Mesh::kWhole);
  if (solid < whole.count) hashes.transparent = kHashStart;
  // Hashes the vertices the indices lead to, not the index numbers, so meshes with different solid
  // parts can still match here.
  for (uint32_t i = solid; i < whole.count; ++i) {
    uint32_t words[sizeof(Vertex) / 4];
    std::memcpy(words, &mesh.vertices()[mesh.indices()[whole.first + i]], sizeof words);
    for (const uint32_t word : words) add(hashes.transparent, word);
  }
  return hashes;
}

const GeometryHashes& geometryHashesOf(const Mesh& mesh) {
  if (mesh.hashedVersion_ != mesh.version_) {
    mesh.hashes_ = computeHashes(mesh);
    mesh.hashedVersion_ = mesh.version_;
  }
  return mesh.hashes_;
}

uint32_t shadowIndexCount(const Mesh& mesh, uint16_t part, MeshForm form) {
  const Mesh::Part& range = mesh.part(part);
  return geometryHashesOf(mesh).transparentCastsShadow ? (form == MeshForm::Simplified ? range.farCount : range.count)
                                                       : mesh.solidIndexCount(part, form);
}

bool mayDrawTogether(const Mesh& landscape, uint16_t part, uint16_t later) {
  constexpr uint32_t kMaxHiddenIndices = 1500 * 3;  // worth drawing to save a call
  if (!landscape.isLandscape() || part >= later || later >= landscape.parts().size()) return false;
  // Everything in between must be drawn the same way: all solid, or all transparent.
  const bool isSolid = landscape.solidIndexCount(part) > 0;
  for (uint16_t i = part; i <= later; ++i) {
    if (landscape.solidIndexCount(i) != (isSolid ? landscape.part(i).count : 0)) return false;
  }
  const Mesh::Part& first = landscape.part(part);
  // The gap is drawn along with both parts. If the first ends at index 3600 and the later starts
  // at 8100, the gap is 4500 and just passes.
  return landscape.part(later).first - (first.first + first.count) <= kMaxHiddenIndices;
}

}  // namespace engine
