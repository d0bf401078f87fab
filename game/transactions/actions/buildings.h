// What merging and building have in common.
#pragma once

#include "game/transactions/actions/credit.h"

namespace game {

struct ProtoBuilding;

// The building of an empty plot; throws NotFound when the definitions have none.
const ProtoBuilding& emptyPlot(const IProtoDatabase& db);

// Counts what stands in the city anew, and with it what the player has discovered and the most ever placed.
void recountPlaced(Turn& turn, CityData& city);

// Raises the most ever placed of a building to what stands in all cities together.
void raiseMaxPlaced(PlayerBlob& blob, const std::string& buildingId);

// What a home holds when it is built; 0 for every other building.
int32_t startingPopulation(const IProtoDatabase& db, std::string_view buildingId);

// Whether a building lies in storage instead of belonging to a zone of the city.
bool isStored(const IProtoDatabase& db, std::string_view buildingId);

}  // namespace game
