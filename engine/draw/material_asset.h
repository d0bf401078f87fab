// Materials in files.
#pragma once

#include <glm/vec4.hpp>
#include <memory>
#include <string>
#include <vector>

#include "base/data/field_table.h"
#include "base/data/ordered.h"
#include "engine/draw/material.h"
#include "engine/scene/asset.h"

namespace engine {

// As authored: {"type": "Material", "shader": "Model", "keywords": ["_VARIANT_UI"], "texture": {"asset":
// "textures/star"}, "color": "#FFC43A"}
class MaterialAsset final : public Asset {
 public:
  std::string shader = "Model";
  std::vector<std::string> keywords;
  Ref<SharedAsset<Texture>> texture;                // a .texture file
  base::OrderedMap<std::string, glm::vec4> values;  // other values of its shader; single numbers use x
  glm::vec4 color{1};
  bool instancing = true;

  const std::shared_ptr<Material>& material() const { return material_; }
  void onLoaded() override;

 private:
  std::shared_ptr<Material> material_;
};

}  // namespace engine

CITY_FIELDS_OF(engine, MaterialAsset);
