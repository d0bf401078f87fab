// Contests that have ended. `ShowContestResults` in social_screens.h shows the player's place in one.
#pragma once

#include <cstdint>
#include <optional>

namespace game {

class PlayerBlob;

bool AnyCompletedContests(const PlayerBlob& blob);  // whose results the player has not seen yet
// Marks the due ones up to `last` as seen. `lastRank`: the player's place in that one, if it was shown.
void AcknowledgeContests(const PlayerBlob& blob, int32_t last, std::optional<int32_t> lastRank = {});

}  // namespace game
