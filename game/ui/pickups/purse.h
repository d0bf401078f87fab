// The purse holds only so much. Whoever gives coins asks here, so that nothing is promised that finds no room.
#pragma once

#include <cstdint>
#include <string>

namespace engine {
class SceneObject;
}

namespace game {

struct ModelRoot;

int32_t RoomInPurse(const ModelRoot& root);  // for so many coins; without a city there is no end to it
int32_t RoomForGift(const ModelRoot& root);  // the counter may stand still while an earlier one flies to it
bool FitsIntoPurse(const ModelRoot& root, int32_t gift);

// The words that rise where something has been earned: so much of it, or why no coin arrives.
std::string WordsForEarned(const ModelRoot& root, const std::string& item);
// For coins of which the rest waits on a roof: also when only some find no room.
std::string WordsForGift(const ModelRoot& root, int32_t coins);
// Lets them rise. While they still say why, nobody says it again.
void TellEarned(engine::SceneObject& over, const std::string& words, int32_t amount);

}  // namespace game
