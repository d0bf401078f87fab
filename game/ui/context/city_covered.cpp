#include "game/ui/context/city_covered.h"

namespace game {

base::HoldCounter& CityCovered() {
  static base::HoldCounter dialogs;
  return dialogs;
}

}  // namespace game
