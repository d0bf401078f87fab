// The finger that drags a held building: tells where the building hangs, and moves it to the tile that the player
// means. Between `Start` and `End`, call `Move` for each event of the finger that `Follows`; it also scrolls the board
// at the edge of the screen.
#pragma once

#include <glm/vec2.hpp>
#include <optional>

#include "engine/ui/pointer/pointer_handlers.h"
#include "game/city/tools/held_building.h"

namespace game {

struct CityRoot;

class HeldDrag {
 public:
  explicit HeldDrag(const CityRoot& root) : root_(root) {}

  bool IsActive() const { return isActive_; }
  bool HasStarted() const { return hasStarted_; }  // now or earlier
  glm::vec2 Place() const { return place_; }       // the building's middle on the board, also between tiles

  // `place`: of the building's middle on the board. `grip`: where the finger holds it on the screen; null at the middle
  // of its ground.
  void Start(glm::vec2 place, std::optional<glm::vec2> grip);
  bool Follows(const engine::PointerEvent& finger);             // false while the touch may still become a tap
  bool Move(HeldBuilding& held, engine::PointerEvent& finger);  // true if it is now over another tile
  bool End();                                                   // false if no finger drags it

 private:
  std::optional<glm::vec2> placeAt(glm::vec2 point, float height) const;
  TileCoordinates targetTileAt(const HeldBuilding& held, glm::vec2 finger) const;

  const CityRoot& root_;
  glm::vec2 place_{0};
  struct {
    float height = 0;
    glm::vec2 fromFinger{0};  // in pixels
    glm::vec2 toMiddle{0};    // in tiles
  } grip_;                    // a point of the building that moves with the finger
  bool isActive_ = false, hasStarted_ = false, follows_ = false;
  bool isOverTwin_ = false;  // the finger has carried it to a matching building
};

}  // namespace game
