#include "engine/draw/frame.h"

#include <glm/geometric.hpp>

namespace engine {

void setEveningLight(ValueBlock& globals) {
  const auto set = [&globals](std::string_view name, const glm::vec4& value) { globals.set(propertyId(name), value); };
  const glm::vec3 toSun = glm::normalize(glm::vec3(-0.70f, 0.58f, 0.42f));
  set("_LightDir", glm::vec4(toSun, 0));
  set("_LightColor", {1.0f, 0.744f, 0.399f, 1});   // #FFDCA1, squared
  set("_Exposure", {1, 1.5f, 0.5f, 1});            // ambient, sun, shine, all
  set("_AmbientColor", {0.46f, 0.44f, 0.70f, 1});  // from the sky
  set("_ShadowColor", {0.44f, 0.31f, 0.29f, 1});   // from the ground
  set("_RimColor", {0.10f, 0.065f, 0.04f, 1});
  set("_HazeNear", {0.929f, 0.729f, 0.796f, 1});  // #EDBACB
  set("_HazeFar", {1.0f, 0.824f, 0.745f, 1});     // #FFD2BE
  set("_HazeRange", {1e6f, 2e6f, 0, 0});          // start, full, maximum
  globals.set(propertyId("_MergeFade"), 1.0f);
  globals.set(propertyId("_MergeGlow"), 1.0f);
  globals.set(propertyId("_BehindScreen"), 0.0f);
}

}  // namespace engine
