// Sketches of the future city on locked land: streets that continue in pencil, and houses beside them.
#pragma once

#include "game/city/city_systems.h"
#include "game/view/board/board_look.h"

namespace game {

struct LandDraft {
  int32_t streetSide = -1;  // from which a street comes, as an index of the neighbours
  int32_t houseSide = -1;   // that a house faces
  friend bool operator==(const LandDraft&, const LandDraft&) = default;
};

LandDraft DraftLand(const CitySystems& systems, TileCoordinates tile);
void DrawDraft(engine::SceneObject& land, const LandDraft& draft, GameboardRandom random, const BoardLook& look);

}  // namespace game
