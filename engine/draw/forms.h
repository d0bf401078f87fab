// What different meshes, or parts of one, have in common: so much of them can be drawn together.
#pragma once

#include "engine/draw/mesh.h"

namespace engine {

struct Forms {
  // Places, corners, and what shines or lets light through: all that a shadow depends on. Houses that differ only in
  // their colours throw the same one.
  uint64_t shadow = 0;
  // All of what lets something through, such as the soft shade at the feet of many houses; 0: nothing does.
  uint64_t clear = 0;
  bool clearThrows = false;  // a shadow, as thin glass does
};
const Forms& formsOf(const Mesh& mesh);

// How many indices of a part, or of its simpler form, throw a shadow; they come first.
uint32_t throwing(const Mesh& mesh, uint16_t part, bool far);

// Two fields of a landscape that go in one call, with the few between them that nobody sees.
bool neighbours(const Mesh& landscape, uint16_t part, uint16_t later);

}  // namespace engine
