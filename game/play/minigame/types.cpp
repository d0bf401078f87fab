/*
 * Registers the minigame's component types with the engine: the board directly, the others through
 * two further functions.
 */
#include "game/play/minigame/types.h"

#include "game/play/minigame/pachinko.h"
#include "game/play/minigame/parts.h"

namespace game {

void registerMinigameMarker();

void registerMinigameTypes() {
  engine::registerComponent<MinigamePachinko>();
  registerMinigameParts();
  registerMinigameMarker();
}

}  // namespace game
