// Small pictures of the interface. All share one large texture that fills up as they are first used, so a screen full
// of them is drawn in one go.
#pragma once

#include <glm/vec4.hpp>
#include <memory>
#include <string>

#include "engine/ui/paint/painter.h"

namespace engine {

struct Sprite {
  std::string name;
  std::shared_ptr<Texture> texture;
  Box uv{{0, 0}, {1, 1}};
  glm::vec2 size{0};    // in units, when shown as it is
  glm::vec4 border{0};  // left, bottom, right, top, in units: these parts keep their size when it is stretched
  glm::vec2 pivot{0.5f};
};

// Pictures above this size keep a texture of their own.
inline constexpr int kLargestShared = 640;

// `pixelsPerUnit`: how much finer than a unit the picture is.
Sprite makeSprite(std::string name, const Image& image, float pixelsPerUnit = 1, glm::vec4 border = glm::vec4(0));
// The whole of a texture, a camera's picture for instance.
Sprite makeSprite(std::shared_ptr<Texture> texture);
const Sprite& missingSprite();

enum class FillKind : uint8_t {
  Whole,
  Horizontal,
  Vertical,
  Radial
};  // from the left, from below, clockwise from the top

struct SpritePaint {
  Color color;
  FillKind kind = FillKind::Whole;
  float amount = 1;
  bool reversed = false;  // from the right, from above, anticlockwise
};
void paintSprite(Painter& painter, const Box& place, const Sprite& sprite, const SpritePaint& paint);

}  // namespace engine
