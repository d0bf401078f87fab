// Builds the window and everything that draws and sounds, and runs the frames until the player leaves.
#pragma once

#include <functional>
#include <glm/vec2.hpp>
#include <memory>
#include <string>
#include <vector>

#include "engine/scene/app.h"

namespace engine {

struct GameOptions {
  std::string title = "City";
  glm::ivec2 size{0};                       // of the window; 0: as the player left it
  bool offscreen = false;                   // a surface that nobody sees; needs no display
  int frames = 0;                           // ends after so many; 0: when the player leaves
  double step = 0;                          // seconds a frame, for pictures that can be repeated; 0: as they pass
  std::string picture;                      // a file for the last frame
  std::vector<std::string> contentFolders;  // what is built in; the first one wins
  std::string dataFolder;                   // the player's own files
  std::string icon;                         // a picture for the window
};

// The window with everything that draws and sounds, for whoever steps the frames himself.
class GameRun {
 public:
  explicit GameRun(const GameOptions& options);
  ~GameRun();

  App& app();
  void frame(double seconds, bool drawn = true);
  bool poll();           // what the window has to say; waits while the game is paused, and tells whether it was
  void wake();           // the device has slept with the game open: a pause like any other
  bool leaving() const;  // the player closes the window, or the game has quit
  void keepPicture(const std::string& file);  // the last frame that was drawn, as a PNG

 private:
  class Parts;
  std::unique_ptr<Parts> parts_;
};

// `begin` runs before the first frame and loads the first scene. Throws when that cannot be reached.
void runGame(const GameOptions& options, const std::function<void(App&)>& begin);

}  // namespace engine
