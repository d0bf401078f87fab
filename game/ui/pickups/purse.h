// The purse has a limit. Ask here before giving coins, so that nothing is promised that doesn't fit.
#pragma once

#include <cstdint>
#include <string>

namespace engine {
class SceneObject;
}

namespace game {

struct ModelRoot;

int32_t RoomInPurse(const ModelRoot& root);  // in coins; unlimited without a city
int32_t RoomForGift(const ModelRoot& root);  // also counts coins still flying to the counter
bool FitsIntoPurse(const ModelRoot& root, int32_t gift);

// The key of the words that rise where something was earned: the amount, or why no coin arrives.
std::string EarnedTextKey(const ModelRoot& root, const std::string& item);
// The same for coins whose surplus waits on a roof; says so even if only some don't fit.
std::string GiftTextKey(const ModelRoot& root, int32_t coins);
// Shows the words. A refusal that is still visible is not repeated.
void ShowEarned(engine::SceneObject& target, const std::string& words, int32_t amount);

}  // namespace game
