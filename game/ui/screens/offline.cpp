// Something needs a network connection, and there is none.
#include "game/ui/screens/offline.h"

#include "game/ui/screens/screen.h"

namespace game {

bool TellIfOffline(bool online) {
  if (!online) ShowScreen<ScreenModel>({.id = "OfflineDialog", .priority = GameController::MAX, .afterLessons = true});
  return !online;
}

void RegisterOffline() { engine::registerComponent<ScreenModel>(); }

}  // namespace game
