// Pages that open beside the game.
#pragma once

#include <string>

#include "base/data/event.h"

namespace engine {

// In the system's browser. Only http, https and market URLs; returns false for others, or if the system cannot open
// pages. A browser that fails to start is reported later.
bool openAddress(const std::string& address);
base::Event<const std::string&>& addressFailed();

}  // namespace engine
