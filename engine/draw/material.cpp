/*
 * Resolves a material's shader and texture with fallbacks, and tracks its keywords twice: as names
 * and as a bit mask. Both are changed together, so they agree.
 */
#include "engine/draw/material.h"

#include <algorithm>

namespace engine {

namespace {
const PropertyId kMainTexture = propertyId("_MainTex");

uint32_t variantBit(std::string_view keyword) {
  for (size_t i = 0; i < std::size(kVariantKeywords); ++i) {
    if (kVariantKeywords[i] == keyword) return 1u << i;
  }
  // A keyword outside the table stays in the list but changes no variant bit.
  return 0;
}
}  // namespace

void Material::setShader(std::string_view name) {
  shader_ = findShader(name);
  if (shader_) return;
  reportMissing("Shader", name);
  // Keeps shader_ from being null, since shader() dereferences it.
  shader_ = &missingShader();
}

void Material::enable(std::string_view keyword) {
  // Keeps the list free of duplicates.
  if (enabled(keyword)) return;
  keywords_.emplace_back(keyword);
  variants_ |= variantBit(keyword);
}

void Material::disable(std::string_view keyword) {
  std::erase(keywords_, keyword);
  variants_ &= ~variantBit(keyword);
}

bool Material::enabled(std::string_view keyword) const {
  return std::find(keywords_.begin(), keywords_.end(), keyword) != keywords_.end();
}

const std::shared_ptr<Texture>& Material::mainTexture() const {
  const auto* texture = values.findTexture(kMainTexture);
  // An entry can exist and still hold a null pointer, hence two tests.
  return texture && *texture ? *texture : whiteTexture();
}

void Material::setMainTexture(std::shared_ptr<Texture> texture) { values.set(kMainTexture, std::move(texture)); }

}  // namespace engine
