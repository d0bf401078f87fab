#include "engine/draw/coarse_world.h"

#include <algorithm>
#include <cmath>
#include <glm/common.hpp>

#include "engine/draw/camera.h"
#include "engine/draw/material.h"
#include "engine/draw/quality.h"

namespace engine {

float worldScale(glm::ivec2 screen) {
  const GraphicsQuality& quality = graphicsQuality();
  if (quality.sharpWorld || quality.alwaysSharpWorld) return 1;
  float scale = quality.worldScale;
  const auto side = static_cast<float>(std::min(screen.x, screen.y));
  if (quality.minWorldSide > 0 && quality.maxWorldSide > 0) {
    const float drawnSide = std::ceil(side * scale);
    const auto least = static_cast<float>(quality.minWorldSide), most = static_cast<float>(quality.maxWorldSide);
    if (drawnSide < least) scale = least / side;
    if (drawnSide > most) scale = most / side;
  }
  return std::min(std::max(scale, quality.minWorldScale), quality.maxWorldScale);
}

glm::ivec2 worldPicturePixels() {
  return glm::max(glm::ivec2(glm::ceil(glm::vec2(screenSize()) * worldScale(screenSize()))), 1);
}

void coarsenWorld(Frame& frame) {
  if (worldScale(screenSize()) == 1) return;
  const auto flat = [](const View& view) { return !view.target && view.projection[3][3] != 0; };
  const auto interface = std::find_if(frame.views.begin(), frame.views.end(), flat);
  if (interface == frame.views.begin() || interface == frame.views.end() || interface->sky) return;

  static std::shared_ptr<Texture> picture;
  static const auto backdrop = std::make_shared<Material>("Backdrop", "World");
  const glm::ivec2 size = worldPicturePixels();
  if (!picture || picture->width() != size.x || picture->height() != size.y) {
    picture = Texture::target(size.x, size.y);
    backdrop->setMainTexture(picture);
  }
  for (auto view = frame.views.begin(); view != interface; ++view) {
    if (!view->target) view->target = picture;
  }
  interface->sky = backdrop.get();
}

}  // namespace engine
