#pragma once

#include <cstdint>
#include <string>

namespace game {

class IProtoDatabase;
class PlayerBlob;

// How much of an item the player can use now: for coins the purse limit, for others what the next project needs. 0 if
// nothing needs it.
int32_t GetEnhancementItemCap(const IProtoDatabase& db, const PlayerBlob& blob, const std::string& item);

}  // namespace game
