// Sprites from files, by name.
#pragma once

#include "base/data/field_table.h"
#include "engine/scene/asset.h"
#include "engine/ui/paint/sprite.h"

namespace engine {

// Loaded from a picture file, or from JSON if it needs further settings:
//   {"type": "SpriteAsset", "picture": "ui/frame", "pixelsPerUnit": 2, "border": [12, 12, 12, 12]}
class SpriteAsset : public Asset {
 public:
  std::string picture;
  float pixelsPerUnit = 2;
  glm::vec4 border{0};
  void onLoaded() override;
  Sprite sprite;
};

// By path, or by bare name for icons. A missing one is reported once and replaced by an obvious placeholder.
const Sprite& spriteNamed(std::string_view name);

void registerPictureFiles();

}  // namespace engine

CITY_FIELDS_OF(engine, SpriteAsset);
