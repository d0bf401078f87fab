// Where in the city the player does what a quest asks for.
#pragma once

#include <cstdint>
#include <optional>

#include "game/data/records/tile_coordinates.h"

namespace game {

class BoardTiles;
class IProtoDatabase;
struct ProtoQuest;

// The building that the quest asks for, while it is under construction, or where the player gets the points for it.
std::optional<TileCoordinates> PlaceOfQuest(const ProtoQuest& quest, const IProtoDatabase& db, const BoardTiles& board);

// Until the player can unwrap the building that the quest asks for. Empty if none is under construction, or if that
// takes less than an hour.
std::optional<int32_t> MinutesUntilBuilt(const ProtoQuest& quest, const IProtoDatabase& db, const BoardTiles& board);

}  // namespace game
