// Functions that open the inspect screens.
#pragma once

#include "base/data/event.h"
#include "game/data/records/tile_coordinates.h"

namespace game {

class Car;
class Citizen;
class GameboardInputSystem;
struct ScreenRequests;

void ShowBuildingInspect(TileCoordinates tile);  // the building's first tile
void ShowHappinessInspect();                     // shows the effect of the city's parks
void ShowCarInspect(std::shared_ptr<Car> car);
void ShowCitizenInspect(std::shared_ptr<Citizen> hero);

// Opens them on taps in the city.
base::Subscriptions ConnectInspectScreens(GameboardInputSystem& input, ScreenRequests& requests);

}  // namespace game
