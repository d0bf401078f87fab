/*
 * Registers the pachinko board, its parts and the minigame marker as components with the engine.
 */
#include "game/play/minigame/minigame_types.h"

#include "game/play/minigame/pachinko.h"
#include "game/play/minigame/parts.h"

namespace game {

void RegisterMinigameMarker();

void RegisterMinigameTypes() {
  engine::registerComponent<MinigamePachinko>();
  RegisterMinigameParts();
  RegisterMinigameMarker();
}

}  // namespace game
