// Delays dialogs until the latest building is shown completely and the texts over the city have been read.
//
//   co_yield UntilBuildingSeen(root.ShownBoard);
#pragma once

#include <optional>

#include "engine/scene/routine.h"
#include "game/view/board/gameboard_view_city.h"

namespace game {

class CitySystems;
struct ShownBoard;

// `shown` is null while no city is loaded.
engine::Wait UntilBuildingSeen(const ShownBoard* shown);
bool IsNewestBuildingSeen(const ShownBoard* shown);  // only checks the building
std::optional<GameboardViewCity::Newest> FindUnseenBuilding(
    const ShownBoard* shown);            // empty once the player has seen it
constexpr double kJustBegunSeconds = 5;  // a construction begun within this time is shown before an advisor speaks
// Seconds until all buildings are finished that were begun within `begunWithinSeconds`. Long constructions
// are ignored.
double SecondsUntilBuilt(const CitySystems& systems, double begunWithinSeconds);

}  // namespace game
