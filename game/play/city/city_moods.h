// Shows what happens to the houses: each home has a sign for its happiness, and a heart rises when that changes;
// earnings pop out of buildings, and a home swells when people move in.
#pragma once

#include "base/data/event.h"

namespace game {

class CitySystems;
struct ShownBoard;

class CityLife;

// The arguments must outlive the subscriptions.
base::Subscriptions ShowMoods(const CitySystems& systems, ShownBoard& shown, const CityLife& life);

}  // namespace game
