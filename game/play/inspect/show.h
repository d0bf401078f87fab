// Every screen of this room, by the function that shows it.
#pragma once

#include "base/data/event.h"
#include "game/data/records/tile_coordinates.h"

namespace game {

class Car;
class Citizen;
struct ModelRoot;

void ShowBuildingInspect(TileCoordinates tile);  // where the building begins
void ShowHappinessInspect();                     // where the parks of the city are felt
void ShowCarInspect(std::shared_ptr<Car> car);
void ShowCitizenInspect(std::shared_ptr<Citizen> hero);

base::Subscriptions connectInspectScreens(ModelRoot& root);  // the fingers that ask for them

}  // namespace game
