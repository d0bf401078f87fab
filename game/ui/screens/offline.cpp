// Something needs a network connection, and there is none.
#include "game/ui/screens/offline.h"

#include "game/ui/screens/screen.h"

namespace game {

bool TellIfOffline(bool isOnline) {
  if (!isOnline)
    ShowScreen<ScreenModel>({.id = "OfflineDialog", .priority = GameController::MAX, .waitsForLessons = true});
  return !isOnline;
}

}  // namespace game
