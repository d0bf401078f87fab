// How the engine's plain values are authored: vectors as [x, y, z], rotations as degrees.
#pragma once

namespace engine {

void registerSceneTypes();

}  // namespace engine
