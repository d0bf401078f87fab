// Delays dialogs until the latest building is shown completely and the texts over the city have been read.
//
//   co_yield UntilAdmired(root);
#pragma once

#include <optional>

#include "engine/scene/routine.h"
#include "game/view/gameboard_view_city.h"

namespace game {

struct ModelRoot;

engine::Routine UntilAdmired(const ModelRoot& root);
bool IsNewestAdmired(const ModelRoot& root);                                   // only checks the building
std::optional<GameboardViewCity::Newest> BuiltJustNow(const ModelRoot& root);  // empty after it has been admired
// Seconds until all buildings are finished that were begun within the last `begunWithin` seconds. Long constructions
// are ignored.
double SecondsUntilBuilt(const ModelRoot& root, double begunWithin);

}  // namespace game
