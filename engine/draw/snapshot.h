// One picture of what a camera sees, also of one that is switched off. It is there once the next frame has been drawn.
#pragma once

#include <memory>
#include <vector>

#include "engine/draw/view.h"

namespace engine {

class Camera;

// Uses the camera's own texture, or else one as large as the screen, with at most 4096 pixels on each side.
std::shared_ptr<Texture> takePicture(const Camera& camera);

std::vector<View> takeWantedViews();  // for the frame that draws them

}  // namespace engine
