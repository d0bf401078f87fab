// The command line of the game.
#pragma once

#include <string>

#include "engine/app/game.h"

namespace app {

struct Options : engine::GameOptions {
  std::string release;      // content release to serve; empty: the content that came with the game
  std::string experiments;  // a file of experiments for the services to run
  std::string services;     // where the services keep their data; empty: inside the player's folder
  bool help = false;        // print the usage and exit
};

// Reads the command line; throws BadArgument naming an unknown option.
Options readOptions(int count, char** words);
std::string_view help();

// Where the build has put the game's content, beside the program.
std::string contentFolder(const char* program);

}  // namespace app
