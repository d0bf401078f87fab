// The shader code for the names in engine/draw/shader.h.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace engine::gl {

struct Source {
  std::string vertex, fragment;
};

// The kind of a flat rectangle is in its vertices (see shapeOf in device.cpp). A program for a single kind saves a
// processor that draws by itself from computing all kinds for each pixel.
inline constexpr int kAnyShape = -1;

enum class Target : uint8_t { Picture, ShadowMap };
// `variants` has a bit for each of kVariantKeywords.
Source shaderSource(std::string_view shader, uint32_t variants, Target target, int shape = kAnyShape);

}  // namespace engine::gl
