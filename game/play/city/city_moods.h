// What the houses feel and get, to be seen at them: how happy a home is stands at its door, and a heart rises when that
// changes; what is earned pops out of them, and they swell when people move in.
#pragma once

#include "base/data/event.h"

namespace game {

struct ModelRoot;
struct ShownBoard;

class CityLife;

// All three outlive what it gives.
base::Subscriptions showMoods(ModelRoot& root, ShownBoard& board, const CityLife& life);

}  // namespace game
