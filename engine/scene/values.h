// How the engine's plain values are authored: vectors as [x, y, z], rotations as degrees, colours as "#FFC43A" or with
// their opacity as "#FFC43A80".
#pragma once

#include <glm/vec4.hpp>
#include <string_view>

namespace engine {

class AuthoredReader;

void registerSceneTypes();
glm::vec4 readColor(AuthoredReader& reader, std::string_view text);  // each part from 0 to 1

}  // namespace engine
