/*
 * Registers how authored text becomes a Color, a Color32 or a vec4, with one shared parser behind
 * all three, on top of the value types of the scene.
 */
#include "engine/motion/types.h"

#include <glm/vec4.hpp>

#include "engine/motion/color.h"
#include "engine/scene/authored.h"
#include "engine/scene/values.h"

namespace engine {

using base::Value;

static Color readColor(AuthoredReader& reader, const Value& from) {
  // A value that is not text ends like an unknown name: without a colour, in the same error.
  const std::optional<Color> color = from.isText() ? parseColor(from.asText()) : std::nullopt;
  if (!color) reader.fail("expected a colour: \"#FFC43A\", or a name of the palette");
  return *color;
}

void registerMotionTypes() {
  registerSceneTypes();
  registerValue<Color>(readColor);
  registerValue<Color32>(
      [](AuthoredReader& reader, const Value& from) { return static_cast<Color32>(readColor(reader, from)); });
  // Shader values hold colours too.
  registerValue<glm::vec4>([](AuthoredReader& reader, const Value& from) {
    if (from.isText()) {
      const Color color = readColor(reader, from);
      return glm::vec4(color.r, color.g, color.b, color.a);
    }
    glm::vec4 vector{0};
    // [1, 0, 0, 0.5] fills x, y, z and w in that order; a shorter list is refused instead of
    // leaving zeros.
    if (!from.isList() || from.size() != 4) reader.fail("expected a list of 4 numbers, or a colour");
    for (int i = 0; i < 4; ++i) reader.read(vector[i], from.asList()[static_cast<size_t>(i)]);
    return vector;
  });
}

}  // namespace engine
