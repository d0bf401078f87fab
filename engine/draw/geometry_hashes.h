// Geometry that meshes, or parts of one, have in common: equal ones can be drawn together.
#pragma once

#include <cstdint>

namespace engine {

class Mesh;
enum class MeshForm : uint8_t { Full, Simplified };  // for large and small sizes on the screen

struct GeometryHashes {
  // Hash of all that a shadow depends on: positions, triangles, and which parts glow or let light through. Houses that
  // differ only in their colours have the same shadow.
  uint64_t shadow = 0;
  // Hash of all transparent parts, such as the soft shade at the foot of many houses; 0: there are none.
  uint64_t transparent = 0;
  bool transparentCastsShadow = false;  // transparent parts cast shadows too, as thin glass does
};
const GeometryHashes& geometryHashesOf(const Mesh& mesh);

// How many indices of a part throw a shadow; they come first.
uint32_t shadowIndexCount(const Mesh& mesh, uint16_t part, MeshForm form = MeshForm::Full);

// Whether two parts of a landscape can be drawn in one call, including the few hidden ones between them.
bool mayDrawTogether(const Mesh& landscape, uint16_t part, uint16_t later);

}  // namespace engine
