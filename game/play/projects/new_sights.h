// Presents the sights that a project has added to the streets:
//
//   HideNewSights(root, project);  // during the celebration
//   ShowNewSights(root, project, [](bool isPlayerFree) { if (isPlayerFree) OpenTools(); });
//
// The callback runs at once if there is nothing to show. `isPlayerFree` is false if the player is doing something else
// by then.
#pragma once

#include <functional>

#include "game/data/records/project.h"

namespace game {

struct CityRoot;

void HideNewSights(const CityRoot& root, const ProtoProject& project);
void ShowNewSights(const CityRoot& root, const ProtoProject& project, std::function<void(bool isPlayerFree)> then);

}  // namespace game
