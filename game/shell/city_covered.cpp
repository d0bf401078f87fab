/*
 * Hands its callers one shared hold counter, created at the first call.
 */
#include "game/shell/city_covered.h"

namespace game {

base::HoldCounter& CityCoverHolds() {
  static base::HoldCounter dialogs;
  return dialogs;
}

}  // namespace game
