// Pages that open beside the game.
#pragma once

#include <string>

#include "base/data/event.h"

namespace engine {

// In the system's browser. Only http, https and market addresses; anything else answers false, and so does a system
// that knows no browser. One that does not start is told later.
bool openAddress(const std::string& address);
base::Event<const std::string&>& addressFailed();

}  // namespace engine
