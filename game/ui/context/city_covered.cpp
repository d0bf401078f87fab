/*
 * Hands out one shared hold counter, created on the first call.
 */
#include "game/ui/context/city_covered.h"

namespace game {

base::HoldCounter& CityCoverHolds() {
  static base::HoldCounter dialogs;
  return dialogs;
}

}  // namespace game
