// Gives an interface element one colour of a building's palette.
#pragma once

#include "game/ui/binding/value_binders.h"
#include "game/view/colors/color_palette.h"

namespace game {

// Sets a graphic to the colour at a fixed index of the bound palette. Without a palette, or with
// an index outside of it, the graphic keeps the colour it has.
class UIColorPaletteBinder final : public ValueBinder<engine::Graphic, engine::Ref<BuildingColorPalette>> {
 public:
  int32_t colorIndexInPalette = 0;

 private:
  void apply(engine::Graphic& graphic, const engine::Ref<BuildingColorPalette>& palette) override {
    // With four colours, 0 to 3 are valid; the comparison is correct although one side is signed
    // and the other unsigned.
    if (!palette || colorIndexInPalette < 0 || std::cmp_greater_equal(colorIndexInPalette, palette->Colors.size()))
      return;
    graphic.setColor(palette->Colors[static_cast<size_t>(colorIndexInPalette)].Color);
  }
};

}  // namespace game

// ValueBinder is the base's own name inside the class, so its template arguments need not be
// repeated.
template <>
struct base::Fields<game::UIColorPaletteBinder> {
  using Base = game::UIColorPaletteBinder::ValueBinder;
  static constexpr Entry list[] = {field<&game::UIColorPaletteBinder::colorIndexInPalette>("colorIndexInPalette")};
};
