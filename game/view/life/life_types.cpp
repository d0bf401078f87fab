/*
 * Makes the component types of this folder, together with TrafficSettings, known to the engine in
 * one call.
 */
#include "game/view/life/life_types.h"

#include "game/city/traffic/traffic_settings.h"
#include "game/view/life/blips.h"
#include "game/view/life/bounce.h"
#include "game/view/life/car_building_interaction.h"
#include "game/view/life/car_load.h"
#include "game/view/life/mood.h"
#include "game/view/life/mover.h"

namespace game {

void RegisterLifeTypes() {
  // CarBuildingInteraction itself is not listed, just its three final subclasses.
  engine::registerComponents<TrafficSettings, Mover, CarLoad, CarBuildingSuck, CarBuildingToss, CarBuildingDestroy,
                             Bounce, Mood, Blip, BlipQueue, HappinessSettings>();
}

}  // namespace game
