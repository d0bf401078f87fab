/*
 * Reads vectors, rotations and colours from authored data and registers a reader for each type.
 * Vectors need a list of exactly their own length; one of four parts may instead be written as
 * colour text, which readColor decodes. Rotations are read as three angles and pass through
 * fromEuler.
 */
#include "engine/scene/values.h"

#include <glm/gtc/quaternion.hpp>
#include <glm/vec2.hpp>
#include <glm/vec3.hpp>

#include "engine/scene/authored.h"
#include "engine/scene/transform.h"

namespace engine {

using base::Value;

template <class T>
static T readVector(AuthoredReader& reader, const Value& from) {
  T result{0};
  const int count = T::length();
  if (!from.isList() || from.size() != static_cast<size_t>(count)) {
    reader.fail("expected a list of " + std::to_string(count) + " numbers");
  }
  for (int i = 0; i < count; ++i) {
    const AuthoredReader::At at(reader, static_cast<size_t>(i));
    reader.read(result[i], from.asList()[static_cast<size_t>(i)]);
  }
  return result;
}

glm::vec4 readColor(AuthoredReader& reader, std::string_view text) {
  const auto digit = [&](char c) {
    if (c >= '0' && c <= '9') return c - '0';
    if (c >= 'A' && c <= 'F') return c - 'A' + 10;
    if (c >= 'a' && c <= 'f') return c - 'a' + 10;
    reader.fail("\"" + std::string(text) + "\" is no colour");
  };
  // Seven characters are the # and three pairs of digits; nine add a pair for the opacity.
  if ((text.size() != 7 && text.size() != 9) || text[0] != '#') reader.fail("expected a colour such as \"#FFC43A\"");
  // Starts at 1 so that a colour written without opacity is opaque.
  glm::vec4 color(1);
  // The division drops the #: 7 / 2 gives 3 pairs and 9 / 2 gives 4.
  for (size_t i = 0; i < text.size() / 2; ++i) {
    // The pair "C4" is 12 * 16 + 4 = 196, which becomes about 0.77.
    color[static_cast<int>(i)] = static_cast<float>(digit(text[1 + 2 * i]) * 16 + digit(text[2 + 2 * i])) / 255.0f;
  }
  return color;
}

void registerSceneTypes() {
  registerValue<glm::vec2>(readVector<glm::vec2>);
  registerValue<glm::vec3>(readVector<glm::vec3>);
  registerValue<glm::vec4>([](AuthoredReader& reader, const Value& from) {
    return from.isText() ? readColor(reader, from.asText()) : readVector<glm::vec4>(reader, from);
  });
  registerValue<glm::quat>(
      [](AuthoredReader& reader, const Value& from) { return fromEuler(readVector<glm::vec3>(reader, from)); });
}

}  // namespace engine
