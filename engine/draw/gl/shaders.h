// The code behind the names of engine/draw/shader.h.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace engine::gl {

struct Source {
  std::string vertex, fragment;
};

// What a flat rectangle is stands in its vertices (see formOf in device.cpp). A program for one form alone spares a
// processor that draws by itself to work out all of them for each pixel.
inline constexpr int kAnyForm = -1;

// `looks` has a bit for each of kLookKeywords. `shadow` gives what only fills the shadow map.
Source shaderSource(std::string_view shader, uint32_t looks, bool shadow, int form = kAnyForm);

}  // namespace engine::gl
