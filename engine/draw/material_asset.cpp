/*
 * Builds a new shared Material from the authored fields on each load, so holders of an earlier
 * pointer keep the earlier material.
 */
#include "engine/draw/material_asset.h"

namespace engine {

void MaterialAsset::onLoaded() {
  material_ = std::make_shared<Material>(shader, name());
  material_->instancing = instancing;
  for (const std::string& keyword : keywords) material_->enable(keyword);
  for (const auto& [name, value] : values) material_->values.set(propertyId(name), value);
  if (texture) material_->setMainTexture(texture->value);
  // White counts as not authored and leaves a _Color from the values in place; another colour
  // replaces it.
  if (color != glm::vec4(1)) material_->values.set(propertyId("_Color"), color);
}

}  // namespace engine

CITY_TABLE_OF(engine, MaterialAsset, field<&T::shader>("shader"), field<&T::keywords>("keywords"),
              field<&T::texture>("texture"), field<&T::values>("values"), field<&T::color>("color"),
              field<&T::instancing>("instancing"));
