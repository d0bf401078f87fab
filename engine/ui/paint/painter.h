// Turns boxes, pictures and texts into triangles for the "Interface" shader. Places are in units, y up.
#pragma once

#include <vector>

#include "engine/draw/mesh.h"
#include "engine/ui/text/shape.h"

namespace engine {

// How a text is coloured. Outline and shadow are parts of the size of the text.
struct TextPaint {
  Color32 color;
  Color32 outlineColor, shadowColor;
  float outline = 0;         // how far it reaches out, at most Letters::kReach
  glm::vec2 shadow{0};       // where it falls
  float shadowSoftness = 0;  // 0: as sharp as the letters
};

class Painter {
 public:
  std::vector<Vertex> vertices;  // four for each rectangle: bottom-left, top-left, top-right, bottom-right

  void clear() { vertices.clear(); }
  bool empty() const { return vertices.empty(); }

  // Round corners stay round at any size; `soft` blurs the edge that far to both sides, for shadows.
  void box(const Box& place, float radius, Color32 top, Color32 bottom, float soft = 0);
  void box(const Box& place, float radius, Color32 color) { box(place, radius, color, color); }
  void picture(const Box& place, const Box& uv, Color32 color);
  void corners(const glm::vec2 (&places)[4], Color32 color);  // any four corners, one colour
  void text(const PlacedText& text, const RichText& source, const glm::vec2& topLeft, const TextPaint& paint);

 private:
  void letters(const PlacedText& text, const glm::vec2& at, float edge, float soft, const Color32* one,
               const RichText* source, Color32 color);
};

Color32 mixed(Color32 a, Color32 b, float share);
Color32 withOpacity(Color32 color, float opacity);

}  // namespace engine
