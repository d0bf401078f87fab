// The latest building, until the player has seen it, and those that will be finished soon.
#pragma once

namespace game {

class CitySystems;
struct ShownBoard;

// `shown` is null while no city is loaded.
bool IsNewestBuildingSeen(const ShownBoard* shown);

constexpr double kJustBegunSeconds = 5;  // a construction begun within this time is shown before an advisor speaks
// Seconds until all buildings are finished that were begun within `begunWithinSeconds`. Long constructions are ignored.
double SecondsUntilBuilt(const CitySystems& systems, double begunWithinSeconds);

}  // namespace game
