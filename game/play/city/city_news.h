// Tells the player what has happened in the city. Everything passed to these functions must outlive the subscriptions.
#pragma once

#include "base/data/event.h"

namespace game {

struct CityRoot;
struct ShownBoard;
class CarTapReminder;
class CityLife;

base::Subscriptions AnnounceBuildings(CityRoot& root, ShownBoard& shown);
base::Subscriptions AnnounceLand(CityRoot& root, const ShownBoard& shown);  // that the score opens
base::Subscriptions ShowCarHint(CarTapReminder& reminder, CityLife& life);  // over the first car worth a tap

}  // namespace game
