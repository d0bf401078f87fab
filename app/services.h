#pragma once

#include <memory>
#include <string>

#include "backend/front/backend.h"

namespace app {

// The services that the game talks to, run beside it on the player's own machine, on a free port, by the same content.
// None when that fails: the game then plays offline.
std::unique_ptr<backend::Backend> startServices(const std::string& dataFolder, const std::string& content);

}  // namespace app
