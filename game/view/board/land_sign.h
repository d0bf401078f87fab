// The sign on the land that can be unlocked next, with the score that it needs.
#pragma once

#include "game/data/records/city.h"
#include "game/view/board/board_look.h"

namespace game {

engine::SceneObject* AddLandSign(engine::SceneObject& land, const ProtoSubdivision* area, const BoardLook& look);

}  // namespace game
