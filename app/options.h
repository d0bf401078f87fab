#pragma once

#include <string>

#include "engine/app/game.h"

namespace app {

// From the command line; throws BadArgument naming what it does not know.
engine::GameOptions readOptions(int count, char** words);
extern const char* const kHelp;

}  // namespace app
