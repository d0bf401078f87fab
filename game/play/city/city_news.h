// Reports what happens in the city. A finished building announces that it is the first of its kind and what it adds to
// the score; important ones get a celebration of their own. When the score opens new land, the player is told.
#pragma once

#include "base/data/event.h"

namespace game {

struct CityRoot;
struct ShownBoard;
class CityLife;

// All three must outlive the result.
base::Subscriptions AnnounceCityNews(CityRoot& root, ShownBoard& shown, CityLife& life);

}  // namespace game
