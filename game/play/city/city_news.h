// Tells the player what has happened in the city. Everything passed to these functions must outlive the subscriptions.
#pragma once

#include "base/data/event.h"
#include "game/data/records/tile_coordinates.h"

namespace game {

struct CityRoot;
struct ProtoBuilding;
struct ShownBoard;
class CarTapReminder;
class CityLife;
class IProtoDatabase;

base::Subscriptions AnnounceBuildings(CityRoot& root, ShownBoard& shown);
void ShowDiscoveredName(const ShownBoard& shown, const IProtoDatabase& db, TileCoordinates tile,
                        const ProtoBuilding& building);                     // rises over the tile
base::Subscriptions AnnounceLand(CityRoot& root, const ShownBoard& shown);  // that the score opens
base::Subscriptions ShowCarHint(CarTapReminder& reminder, CityLife& life);  // over the first car worth a tap

}  // namespace game
