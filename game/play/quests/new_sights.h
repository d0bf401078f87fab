// What a project has brought to the streets comes up before the player's eyes:
//
//   HideNewSights(root, project);  // while it is celebrated
//   ShowNewSights(root, project, [](bool isFree) { if (isFree) OpenTools(); });
//
// At once when there is nothing to be seen. Meanwhile the player may have turned to something else: then he is not
// free.
#pragma once

#include <functional>

#include "game/data/records/project.h"

namespace game {

struct ModelRoot;

void HideNewSights(const ModelRoot& root, const ProtoProject& project);
void ShowNewSights(const ModelRoot& root, const ProtoProject& project, std::function<void(bool isFree)> then);

}  // namespace game
