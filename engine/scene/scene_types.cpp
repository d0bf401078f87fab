/*
 * Registers decoders for two text file endings and readers for glm vectors and rotations. A vector
 * is read from a list with exactly one number per component, and a rotation from three angles that
 * fromEuler turns into a quaternion. Everything goes into shared registries in one call, which
 * does its work the first time only.
 */
#include "engine/scene/scene_types.h"

#include <glm/gtc/quaternion.hpp>
#include <glm/vec2.hpp>
#include <glm/vec3.hpp>

#include "engine/scene/asset.h"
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
    const AuthoredReader::At location(reader, static_cast<size_t>(i));
    reader.read(result[i], from.asList()[static_cast<size_t>(i)]);
  }
  return result;
}

void registerSceneTypes() {
  static bool hasRun = false;
  if (std::exchange(hasRun, true)) return;  // a second call would undo readers that higher layers have replaced
  const AssetDecoder textDecoder = [](const std::string&, std::string bytes) -> std::unique_ptr<Asset> {
    return std::make_unique<TextAsset>(std::move(bytes));
  };
  registerAssetFile(".txt", textDecoder);
  registerAssetFile(".bytes", textDecoder);
  registerValue<glm::vec2>(readVector<glm::vec2>);
  registerValue<glm::vec3>(readVector<glm::vec3>);
  registerValue<glm::vec4>(readVector<glm::vec4>);
  // The three numbers are degrees about x, y and z, so [0, 90, 0] is a quarter turn about the
  // vertical axis.
  registerValue<glm::quat>(
      [](AuthoredReader& reader, const Value& from) { return fromEuler(readVector<glm::vec3>(reader, from)); });
}

}  // namespace engine
