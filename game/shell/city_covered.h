// Held while a dialog covers the city. Things that fly over its roofs make way then.
#pragma once

#include "base/data/hold.h"

namespace game {

base::HoldCounter& CityCoverHolds();

}  // namespace game
