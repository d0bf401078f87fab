// Where the player can do a daily task: at a building or an animal, on a screen of the HUD, or in a project.
#pragma once

#include <functional>

namespace game {

class CitySystems;
struct CityRoot;
struct ProtoDailyTaskGoal;

bool HasPlaceFor(const CitySystems& city, const ProtoDailyTaskGoal& goal);  // false if its building is missing
// Shows the place, after a call of `leave`, which closes the list of tasks. False, without that call, if there is
// nowhere to go yet.
bool ShowPlaceOf(const CityRoot& root, const ProtoDailyTaskGoal& goal, const std::function<void()>& leave);

}  // namespace game
