// Delays dialogs until the latest building is shown completely and the texts over the city have been read.
//
//   co_yield UntilBuildingSeen(root);
#pragma once

#include <optional>

#include "engine/scene/routine.h"
#include "game/view/gameboard_view_city.h"

namespace game {

struct ModelRoot;

engine::Routine UntilBuildingSeen(const ModelRoot& root);
bool IsNewestSeen(const ModelRoot& root);                                      // only checks the building
std::optional<GameboardViewCity::Newest> NewestUnseen(const ModelRoot& root);  // empty once the player has seen it
constexpr double kJustBegunSeconds = 5;  // a construction begun within this time is shown before an advisor speaks
// Seconds until all buildings are finished that were begun within the last `begunWithin` seconds. Long constructions
// are ignored.
double SecondsUntilBuilt(const ModelRoot& root, double begunWithin);

}  // namespace game
