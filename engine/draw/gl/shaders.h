// The code behind the names of engine/draw/shader.h.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace engine::gl {

struct Source {
  std::string vertex, fragment;
};

// `looks` has a bit for each of kLookKeywords. `shadow` gives what only fills the shadow map.
Source shaderSource(std::string_view shader, uint32_t looks, bool shadow);

}  // namespace engine::gl
