// Contests that have ended. `ShowContestResults` in social_screens.h shows the player's place in one.
#pragma once

#include <cstdint>

namespace game {

class PlayerBlob;

bool AnyCompletedContests(const PlayerBlob& blob);               // whose results the player has not seen yet
void AcknowledgeContests(const PlayerBlob& blob, int32_t last);  // marks the due ones up to `last` as seen

}  // namespace game
