// Sketches of the future city on locked land: streets that continue in pencil, and houses beside them.
#pragma once

#include "game/view/board/board_look.h"
#include "game/view/board/board_models.h"

namespace game {

struct LandDraft {
  int32_t street = -1;  // side from which a street comes, as an index of the neighbours
  int32_t house = -1;   // side that a house faces
  friend bool operator==(const LandDraft&, const LandDraft&) = default;
};

LandDraft DraftLand(const BoardModels& models, TileCoordinates tile);
void DrawDraft(engine::SceneObject& land, const LandDraft& draft, GameboardRandom random, const BoardLook& look);

}  // namespace game
