// How the camera moves over the player's city: where it may go, and the scenes in which it shows what has just arrived.
#pragma once

#include "engine/scene/component.h"

namespace game {

struct CityRoot;
struct ProtoSubdivision;
class CitySystems;
class GameboardCameraSettings;
class HotAirBalloon;

// Keeps the camera over the shown city's land that is open or can be opened; beyond it there is only blank paper.
void KeepCameraOverCity(const CitySystems& systems, GameboardCameraSettings& camera);

// Moves the camera close enough to see the land unfold and to read its name.
engine::Routine PresentLand(const CityRoot& root, const ProtoSubdivision& area);

// The camera follows an arriving balloon for a while, also beyond the open land, and then returns, so that the next
// dialog does not cover a citizen. If the player pops the balloon, the camera stays for the reward; if they drag the
// city, it stays where they left it.
engine::Routine PresentBalloon(const CityRoot& root, engine::Ref<HotAirBalloon> balloon);

}  // namespace game
