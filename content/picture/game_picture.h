// A picture of the running game: any scene or template, after some frames and with recorded touches.
#pragma once

#include <string>

namespace content {

struct GamePictureOptions {
  std::string name;  // "scenes/Tallmast", "ui/settings"
  std::string out;
  int width = 1080, height = 1920, frames = 1;
  std::string contentFolder;
  float yaw = 60, pitch = 30;  // of the camera that is added to a template without one
};

bool isTemplate(const GamePictureOptions& picture);
void drawGame(const GamePictureOptions& picture);  // throws

}  // namespace content
