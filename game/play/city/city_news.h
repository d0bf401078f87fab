// What the city tells by itself. A building that comes out of its site says that it is the first of its kind, and what
// it adds to the score; great ones get a moment of their own. And when the score opens new land, somebody brings the
// news.
#pragma once

#include "base/data/event.h"

namespace game {

struct ModelRoot;
struct ShownBoard;
class CityLife;

// All three outlive what it gives.
base::Subscriptions tellCityNews(ModelRoot& root, ShownBoard& board, CityLife& life);

}  // namespace game
