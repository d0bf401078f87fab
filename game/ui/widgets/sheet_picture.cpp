/*
 * Draws one cell of a square sheet: `SetIndex` repaints only on a change, and `paint` turns the
 * index into texture coordinates.
 */
#include "game/ui/widgets/sheet_picture.h"

#include <algorithm>

namespace game {

void ImageMaterialTextureArray::SetIndex(int32_t index) {
  if (index == index_) return;
  index_ = index;
  repaint();
}

void ImageMaterialTextureArray::paint(engine::Painter& painter, const engine::Box& box) {
  if (!sheet || !sheet->value || rows < 1 || index_ < 0) return;
  const auto side = static_cast<float>(rows);
  // With 4 rows, index 7 gives corner (3, 2), so x runs from 0.75 to 1 and y from 0.5 to 0.75;
  // index 16 wraps to the first picture.
  const glm::vec2 corner(index_ % rows, rows - 1 - index_ / rows % rows);  // texture rows start at the bottom
  const glm::vec2 half(std::min(box.size().x, box.size().y) / 2);
  painter.use(sheet->value);
  painter.picture({box.centre() - half, box.centre() + half}, {corner / side, (corner + 1.0f) / side}, color());
}

}  // namespace game

CITY_TABLE_OF(game, ImageMaterialTextureArray, field<&T::sheet>("sheet"), field<&T::rows>("rows"),
              prop<&T::Index, &T::SetIndex>("Index"));
