#include "engine/draw/types.h"

#include "engine/draw/camera.h"

namespace engine {

void registerDrawTypes() { registerComponent<Camera>(); }

}  // namespace engine
