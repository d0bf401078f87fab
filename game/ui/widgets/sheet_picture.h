// One picture of a sheet: many icons share one texture, and a new index only costs a repaint.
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
  int32_t rows = 4;  // also the number of columns; the index starts at the upper left

  int32_t Index() const { return index_; }
  void SetIndex(int32_t index);

 protected:
  void paint(engine::Painter& painter, const engine::Box& box) override;

 private:
  int32_t index_ = 0;
};

// Binds the index.
class UISheetBinder final : public ValueBinder<ImageMaterialTextureArray, int32_t> {
  void apply(ImageMaterialTextureArray& picture, const int32_t& index) override { picture.SetIndex(index); }
};

}  // namespace game

CITY_FIELDS_DERIVED_OF(game, ImageMaterialTextureArray, engine::Graphic);
template <>
struct base::Fields<game::UISheetBinder> {
  using Base = game::UISheetBinder::ValueBinder;
  static constexpr std::span<const Entry> list{};
};
