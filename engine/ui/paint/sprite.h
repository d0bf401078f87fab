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
  glm::vec2 size{0};    // natural size in units
  glm::vec4 border{0};  // left, bottom, right, top, in units: these parts keep their size when it is stretched
  glm::vec2 pivot{0.5f};
};

// Pictures with a longer side get their own texture.
inline constexpr int kMaxSharedPixels = 640;

// `pixelsPerUnit` is the picture's resolution.
Sprite makeSprite(std::string name, const Image& image, float pixelsPerUnit = 1, glm::vec4 border = glm::vec4(0));
// A sprite of a whole texture, such as a camera's picture.
Sprite makeSprite(std::shared_ptr<Texture> texture);
const Sprite& missingSprite();

// The direction in which a sprite fills: from the left, from the bottom, clockwise from the top.
enum class FillKind : uint8_t { Whole, Horizontal, Vertical, Radial };

struct SpritePaint {
  Color color;
  FillKind kind = FillKind::Whole;
  float amount = 1;
  bool reversed = false;  // from the right, from above, anticlockwise
};
void paintSprite(Painter& painter, const Box& area, const Sprite& sprite, const SpritePaint& paint);

}  // namespace engine
