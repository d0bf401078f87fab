// One picture of what a camera sees, also of one that is switched off. It is there once the next frame has been drawn.
#pragma once

#include <memory>
#include <vector>

#include "engine/draw/view.h"

namespace engine {

class Camera;

// On the camera's own texture, else on one as large as the screen, but within 4096 pixels on each side.
std::shared_ptr<Texture> takePicture(const Camera& camera);

std::vector<View> takeWantedViews();  // for the frame that draws them

}  // namespace engine
