/*
 * Turns picture files, and records that refer to them, into sprites found by name. A picture's
 * sprite is made as soon as its file is decoded. A record takes a copy through `spriteNamed` in
 * `onLoaded` and adjusts only that copy.
 */
#include "engine/ui/sprite_asset.h"

#include "engine/draw/shader.h"
#include "engine/scene/assets.h"

namespace engine {

static std::unique_ptr<Asset> decodePicture(const std::string& file, std::string bytes) {
  auto asset = std::make_unique<SpriteAsset>();
  asset->sprite = makeSprite(file, decodeImage(bytes), asset->pixelsPerUnit);
  return asset;
}

void registerPictureFiles() {
  registerAsset<SpriteAsset>();
  for (const char* extension : {".png", ".jpg"}) registerAssetFile(extension, decodePicture);
}

void SpriteAsset::onLoaded() {
  if (picture.empty()) return;  // loaded directly from a picture file
  sprite = spriteNamed(picture);
  // The picture was decoded with the default of 2 pixels per unit, so a record with 4 scales the
  // size by 2 / 4, to half.
  sprite.size *= 2 / pixelsPerUnit;
  sprite.border = border;
}

const Sprite& spriteNamed(std::string_view name) {
  if (const Ref<SpriteAsset> found = load<SpriteAsset>(name)) return found->sprite;
  // Texts and records name an icon alone.
  if (const Ref<SpriteAsset> found = load<SpriteAsset>("stickers/" + std::string(name))) return found->sprite;
  if (!name.empty()) reportMissing("Sprite", name);
  return missingSprite();
}

}  // namespace engine

CITY_TABLE_OF(engine, SpriteAsset, field<&T::picture>("picture"), field<&T::pixelsPerUnit>("pixelsPerUnit"),
              field<&T::border>("border"));
