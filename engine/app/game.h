// Creates the window, graphics and sound, and runs the frames until the player leaves.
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
  bool offscreen = false;                   // draws to a hidden surface; needs no display
  int frames = 0;                           // ends after this many; 0: when the player leaves
  double step = 0;                          // fixed seconds per frame, for reproducible pictures; 0: real time
  std::string picture;                      // file for a screenshot of the last frame
  std::vector<std::string> contentFolders;  // built-in content; the first folder that has a file wins
  std::string dataFolder;                   // the player's own files
  std::string icon;                         // a picture for the window
};

// The window with graphics and sound, for callers that step the frames themselves.
class GameRun {
 public:
  explicit GameRun(const GameOptions& options);
  ~GameRun();

  App& app();
  enum class Picture : uint8_t { Drawn, Skipped };
  void frame(double seconds, Picture picture = Picture::Drawn);
  bool poll();              // handles window events; waits while the game is paused, and returns whether it was
  void resumeAfterSleep();  // call after the device has slept with the game open: counts as a pause
  bool leaving() const;     // the player closed the window, or the game has quit
  void saveScreenshot(const std::string& file);  // the last frame that was drawn, as a PNG

 private:
  class Parts;
  std::unique_ptr<Parts> parts_;
};

// `begin` runs before the first frame and loads the first scene. Throws if the window or graphics cannot be started.
void runGame(const GameOptions& options, const std::function<void(App&)>& begin);

}  // namespace engine
