/*
 * Queues single camera views for drawing; the caller gets the texture at once, and it is filled
 * later.
 */
#include "engine/draw/snapshot.h"

#include <algorithm>

#include "engine/draw/camera.h"

namespace engine {

static std::vector<View> wantedViews;

std::shared_ptr<Texture> takePicture(const Camera& camera) {
  constexpr int kMaxPixels = 4096;
  View view = camera.view();
  if (!view.target) {
    const glm::ivec2 screen = screenSize();
    // A screen of 8192 by 4096 gives 2, so a target of 4096 by 2048; smaller screens give 1.
    const float less = static_cast<float>(std::max({kMaxPixels, screen.x, screen.y})) / kMaxPixels;
    view.target = Texture::target(static_cast<int>(static_cast<float>(screen.x) / less),
                                  static_cast<int>(static_cast<float>(screen.y) / less));
  }
  wantedViews.push_back(view);
  return view.target;
}

std::vector<View> takeWantedViews() { return std::exchange(wantedViews, {}); }

}  // namespace engine
