// Delays dialogs until the latest building is shown completely and the texts over the city have been read.
//
//   co_yield UntilBuildingSeen(root.ShownBoard);
#pragma once

#include <optional>

#include "engine/scene/routine.h"
#include "game/view/gameboard_view_city.h"

namespace game {

class CitySystems;
struct ShownBoard;

// `board` is null while no city is shown.
engine::Routine UntilBuildingSeen(const ShownBoard* board);
bool IsNewestSeen(const ShownBoard* board);                                      // only checks the building
std::optional<GameboardViewCity::Newest> NewestUnseen(const ShownBoard* board);  // empty once the player has seen it
constexpr double kJustBegunSeconds = 5;  // a construction begun within this time is shown before an advisor speaks
// Seconds until all buildings are finished that were begun within the last `begunWithin` seconds. Long constructions
// are ignored.
double SecondsUntilBuilt(const CitySystems& city, double begunWithin);

}  // namespace game
