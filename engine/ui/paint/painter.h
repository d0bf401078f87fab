// Turns boxes, pictures and texts into triangles for the "Interface" shader. Places are in units, y up.
#pragma once

#include <vector>

#include "engine/draw/mesh.h"
#include "engine/ui/text/shape.h"

namespace engine {

// How a text is coloured. Outline and shadow are parts of the size of the text.
struct TextPaint {
  Color color;
  Color outlineColor{1, 1, 1, 0}, shadowColor{1, 1, 1, 0};
  float outline = 0;         // its width, at most GlyphAtlas::kReach
  glm::vec2 shadow{0};       // its offset
  float shadowSoftness = 0;  // 0: as sharp as the letters
};

class Painter {
 public:
  // A range of vertices with one texture. Boxes and letters need none, so they can be in any part.
  struct Part {
    std::shared_ptr<Texture> texture;
    size_t first = 0;  // index of the first vertex
  };
  std::vector<Vertex> vertices;     // four for each rectangle: bottom-left, top-left, top-right, bottom-right
  std::vector<Part> parts{Part()};  // at least one
  size_t endOf(size_t part) const { return part + 1 < parts.size() ? parts[part + 1].first : vertices.size(); }

  void clear();
  bool empty() const { return vertices.empty(); }
  void use(const std::shared_ptr<Texture>& texture);  // for the pictures that follow

  // Round corners stay round at any size; `softness` blurs the edge that far to both sides, for shadows.
  void box(const Box& area, float radius, const Color& top, const Color& bottom, float softness = 0);
  void box(const Box& area, float radius, const Color& color) { box(area, radius, color, color); }
  // Draws only the visible strip of an equal box behind this one, `rise` higher: so faded cards do not show through.
  void boxBehind(const Box& area, float radius, const Color& color, float rise);
  // Fills the area around a box, `width` to each side; 0: everything outside.
  void surround(const Box& area, float radius, const Color& color, float width);
  void picture(const Box& area, const Box& uv, const Color& color);
  void quad(const glm::vec2 (&corners)[4], const Color& color);
  void text(const PlacedText& text, const RichText& source, const glm::vec2& topLeft, const TextPaint& paint);

 private:
  void letters(const PlacedText& text, const glm::vec2& topLeft, float edge, float softness, const Color* plainColor,
               const RichText* source, const Color& color);
};

}  // namespace engine
