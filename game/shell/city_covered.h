// Held while a dialog covers the city. Things that fly over its roofs make way then.
#pragma once

#include "base/data/hold.h"

namespace game {

inline base::HoldCounter& CityCoverHolds() {
  static base::HoldCounter dialogs;
  return dialogs;
}

}  // namespace game
