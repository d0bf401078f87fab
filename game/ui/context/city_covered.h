// Held while a dialog covers the city. What flies over its roofs makes way then.
#pragma once

#include "base/data/hold.h"

namespace game {

base::HoldCounter& CityCovered();

}  // namespace game
