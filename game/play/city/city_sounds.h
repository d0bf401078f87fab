// Plays the sounds of what happens in the city, and its music. The player's tools have sounds of their own.
#pragma once

#include "base/data/event.h"

namespace game {

class CitySystems;

base::Subscriptions PlayCitySounds(const CitySystems& systems);

}  // namespace game
