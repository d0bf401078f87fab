/*
 * Tries the four diagonal directions from a corner tile, skips those that lead back over the road,
 * and returns the lowest tile of the first rectangle that is wholly open.
 */
#include "game/city/board/open_area.h"

namespace game {

std::optional<TileCoordinates> FindOpenArea(const std::function<bool(TileCoordinates)>& isOpen, TileCoordinates corner,
                                            TileCoordinates fromRoad, int32_t sizeX, int32_t sizeY) {
  if (!isOpen(corner)) return std::nullopt;
  static constexpr TileCoordinates directions[] = {{1, 1}, {1, -1}, {-1, 1}, {-1, -1}};
  for (const TileCoordinates& direction : directions) {
    if (fromRoad.x * direction.x < 0 || fromRoad.y * direction.y < 0) continue;
    bool fits = true;
    for (int32_t x = 0; fits && x < sizeX; ++x) {
      for (int32_t y = 0; fits && y < sizeY; ++y)
        fits = isOpen(corner + TileCoordinates(x * direction.x, y * direction.y));
    }
    // Going down from corner (5, 5), a 2 by 3 area covers x 4 to 5 and y 3 to 5, so it returns (4,
    // 3).
    if (fits)
      return TileCoordinates(direction.x < 0 ? corner.x - sizeX + 1 : corner.x,
                             direction.y < 0 ? corner.y - sizeY + 1 : corner.y);
  }
  return std::nullopt;
}

}  // namespace game
