// Where the game finds its files and services. The program sets this before the first scene.
#pragma once

#include <string>

#include "base/io/local_address.h"

namespace game {

struct GameLocations {
  std::string player;           // folder for the save, downloaded content and everything else of the player
  std::string program;          // files that the game needs before any content
  std::string packaged;         // the installed release
  base::LocalAddress services;  // none: the player stays offline
  static GameLocations& Current() {
    static GameLocations locations;
    return locations;
  }
};

}  // namespace game
