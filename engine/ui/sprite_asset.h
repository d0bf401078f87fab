// Sprites from files, by name.
#pragma once

#include "base/data/field_table.h"
#include "engine/scene/asset.h"
#include "engine/ui/paint/sprite.h"

namespace engine {

// A picture file as it stands; or, with what a picture cannot say itself:
//   {"type": "SpriteAsset", "picture": "ui/frame", "pixelsPerUnit": 2, "border": [12, 12, 12, 12]}
class SpriteAsset : public Asset {
 public:
  std::string picture;
  float pixelsPerUnit = 2;
  glm::vec4 border{0};
  void onLoaded() override;
  Sprite sprite;
};

// By path, or an icon by its bare name. A missing one is reported once and shown as an obvious stand-in.
const Sprite& spriteNamed(std::string_view name);

void registerPictureFiles();

}  // namespace engine

CITY_FIELDS_OF(engine, SpriteAsset);
