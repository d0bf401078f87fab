// The finger that drags a held building: tells where the building hangs, and moves it to the tile that the player
// means. Between `Start` and `End`, call `Move` for each event of the finger; it also scrolls the board at the edge of
// the screen.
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

  void Start(const HeldBuilding& held, glm::vec2 finger, glm::vec2 place);
  bool Move(HeldBuilding& held, engine::PointerEvent& finger);  // true if it is now over another tile
  bool End();                                                   // false if no finger drags it

 private:
  std::optional<glm::vec2> groundAt(glm::vec2 point) const;
  TileCoordinates targetTileAt(const HeldBuilding& held, glm::vec2 finger, glm::vec2 ground) const;

  const CityRoot& root_;
  glm::vec2 place_{0}, grabOffset_{0};
  bool isActive_ = false, hasStarted_ = false;
  bool isOverTwin_ = false;  // the finger has carried it to a matching building
};

}  // namespace game
