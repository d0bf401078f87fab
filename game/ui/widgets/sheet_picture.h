// One of the pictures of a sheet: many icons share one texture, and another number costs one repainting.
//   "ImageMaterialTextureArray": {"sheet": {"asset": "textures/shop_signs"}, "Index": 7}
#pragma once

#include "engine/draw/texture.h"
#include "engine/scene/asset.h"
#include "engine/ui/graphic.h"
#include "game/ui/binding/value_binders.h"

namespace game {

class ImageMaterialTextureArray final : public engine::Graphic {
 public:
  engine::Ref<engine::SharedAsset<engine::Texture>> sheet;
  int32_t rows = 4;  // and as many columns; numbers run from the upper left

  int32_t Index() const { return index_; }
  void SetIndex(int32_t index);

 protected:
  void paint(engine::Painter& painter, const engine::Box& box) override;

 private:
  int32_t index_ = 0;
};

// Says which one.
class UISheetBinder final : public ValueBinder<ImageMaterialTextureArray, int32_t> {
  void apply(ImageMaterialTextureArray& picture, const int32_t& index) override { picture.SetIndex(index); }
};

}  // namespace game

CITY_FIELDS_UPON(game, ImageMaterialTextureArray, engine::Graphic);
template <>
struct base::Fields<game::UISheetBinder> {
  using Base = game::UISheetBinder::ValueBinder;
  static constexpr std::span<const Entry> list{};
};
