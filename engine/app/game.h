// Builds the window and everything that draws and sounds, and runs the frames until the player leaves.
#pragma once

#include <functional>
#include <glm/vec2.hpp>
#include <string>
#include <vector>

#include "engine/scene/app.h"

namespace engine {

struct GameOptions {
  std::string title = "City";
  glm::ivec2 size{540, 960};
  bool offscreen = false;                   // a surface that nobody sees; needs no display
  int frames = 0;                           // ends after so many; 0: when the player leaves
  double step = 0;                          // seconds a frame, for pictures that can be repeated; 0: as they pass
  std::string picture;                      // a file for the last frame
  std::vector<std::string> contentFolders;  // what is built in; the first one wins
  std::string dataFolder;                   // the player's own files
};

// `begin` runs before the first frame and loads the first scene. Throws when that cannot be reached.
void runGame(const GameOptions& options, const std::function<void(App&)>& begin);

}  // namespace engine
