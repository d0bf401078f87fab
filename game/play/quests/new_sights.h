// What a project has brought to the streets comes up before the player's eyes:
//
//   ShowNewSights(root, project, [] { OpenTools(); });  // at once when it has brought nothing that one sees
#pragma once

#include <functional>

#include "game/data/records/project.h"

namespace game {

class ModelRoot;

void ShowNewSights(const ModelRoot& root, const ProtoProject& project, std::function<void()> then);

}  // namespace game
