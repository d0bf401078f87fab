#pragma once

#include <cstdint>
#include <string>

namespace game {

class IProtoDatabase;
class PlayerBlob;

// How much of an item the player can use now: coins up to his cap, others up to what his next project wants. 0: nobody
// wants it.
int32_t GetEnhancementItemCap(const IProtoDatabase& db, const PlayerBlob& player, const std::string& item);

}  // namespace game
