// Shared by the actions that merge and build.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace game {

class CityData;
class IProtoDatabase;
class PlayerBlob;
class TileData;
class Turn;
struct ProtoBuilding;

// The building of an empty plot; throws NotFound when the definitions have none.
const ProtoBuilding& EmptyPlotIn(const IProtoDatabase& db);

// Recounts the buildings of the city, and updates the player's discoveries and the highest numbers ever placed.
void RecountPlaced(Turn& turn, CityData& cityData);

// Raises the highest number ever placed of a building to the current total of all cities.
void RaiseMaxPlaced(PlayerBlob& blob, const std::string& buildingId);

// The first residents of a new home; 0 for other buildings.
int32_t StartingPopulation(const IProtoDatabase& db, std::string_view buildingId);

// Whether a building belongs in storage when it is not placed, as it is in no zone.
bool BelongsInStorage(const IProtoDatabase& db, std::string_view buildingId);

// Whether only newer content has this building. It cannot be shown, and stays where it is.
bool IsUnknown(const IProtoDatabase& db, const TileData& tileData);

}  // namespace game
