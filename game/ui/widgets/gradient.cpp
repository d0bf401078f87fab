/*
 * Colours the vertices of a graphic by a gradient, and paints pictures from a layered texture.
 * `change` gives each vertex a time along the gradient, cuts the rectangles at the keys, then
 * multiplies the vertex colours by the gradient. Colours are only set at corners, so without a cut
 * a key inside a rectangle would be lost. The cutting relies on groups of four vertices and on
 * parts sorted by their first vertex.
 */
#include "game/ui/widgets/gradient.h"

#include <algorithm>

#include "engine/scene/object.h"

namespace game {

namespace {

constexpr float kNearest = 2;  // units between two cuts

engine::Vertex between(const engine::Vertex& a, const engine::Vertex& b, float share) {
  engine::Vertex made = a;
  made.position = a.position + (b.position - a.position) * share;
  made.uv = a.uv + (b.uv - a.uv) * share;
  made.uv1 = a.uv1 + (b.uv1 - a.uv1) * share;
  const auto mix = [share](uint8_t from, uint8_t to) {
    // The half rounds to the nearest value, as the cast cuts off the fraction.
    return static_cast<uint8_t>(static_cast<float>(from) + static_cast<float>(to - from) * share + 0.5f);
  };
  made.color = {mix(a.color.r, b.color.r), mix(a.color.g, b.color.g), mix(a.color.b, b.color.b), mix(a.color.a, b.color.a)};
  return made;
}

// What lies on one side of a line of equal time.
template <class F>
std::vector<engine::Vertex> sideOf(const std::vector<engine::Vertex>& form, float stop, bool before, F&& timeOf) {
  std::vector<engine::Vertex> kept;
  for (size_t i = 0; i < form.size(); ++i) {
    const engine::Vertex &from = form[i], &to = form[(i + 1) % form.size()];
    const float a = timeOf(from), b = timeOf(to);
    // A corner exactly on the line belongs to both sides, and the strict test below adds no second
    // point there. From 0.2 to 0.6 with a stop at 0.3, the new point lies at share 0.1 / 0.4 =
    // 0.25.
    if (before ? a <= stop : a >= stop) kept.push_back(from);
    if ((a < stop && b > stop) || (a > stop && b < stop)) kept.push_back(between(from, to, (stop - a) / (b - a)));
  }
  return kept;
}

// As rectangles, of which the last may be a triangle.
void add(const std::vector<engine::Vertex>& form, std::vector<engine::Vertex>& to) {
  // Fewer than three points give nothing, which drops the empty side of a cut. Five points give
  // corners 0 1 2 3 and 0 3 4 4.
  for (size_t i = 1; i + 1 < form.size(); i += 2) {
    for (const size_t corner : {size_t{0}, i, i + 1, std::min(i + 2, form.size() - 1)}) to.push_back(form[corner]);
  }
}

}  // namespace

void GradientMeshEffect::onFieldChanged() {
  if (auto* graphic = object().get<engine::Graphic>()) graphic->repaint();
}

void GradientMeshEffect::change(engine::Painter& painter) {
  glm::vec2 low(1e9f), high(-1e9f);
  for (const engine::Vertex& vertex : painter.vertices) {
    low = glm::min(low, glm::vec2(vertex.position));
    high = glm::max(high, glm::vec2(vertex.position));
  }
  const glm::vec2 size = high - low;
  const GradientType type = Type;
  const float length = type == GradientType::Horizontal ? size.x : type == GradientType::Vertical ? size.y : size.x + size.y;
  const float zoom = Zoom, offset = Offset;
  // Without vertices `high` stays below `low`, so the length is negative and the work ends here
  // too.
  if (length <= 0 || zoom == 0) return;
  // Zoom 2 hides 0.25 at each end, so times run from 0.25 to 0.75. An offset of 1 moves the
  // gradient until the form ends at time 0.
  const float hidden = (1 - 1 / zoom) * 0.5f, shift = offset * (1 - hidden) - hidden;
  const auto timeOf = [&](const engine::Vertex& vertex) {
    const glm::vec2 at = glm::vec2(vertex.position) - low;
    const float way = type == GradientType::Horizontal ? at.x
                      : type == GradientType::Vertical ? size.y - at.y
                                                       : at.x + size.y - at.y;
    return way / (length * zoom) - shift;
  };

  const engine::Gradient gradient = EffectGradient;
  std::vector<float> stops;
  const auto stop = [&](float time) {
    if (time > -shift && time < 1 / zoom - shift) stops.push_back(time);
  };
  for (const auto& key : gradient.colors) stop(key.time);
  for (const auto& key : gradient.alphas) stop(key.time);
  std::ranges::sort(stops);
  const float nearest = kNearest / (length * zoom);
  std::vector<float> cuts;
  for (const float time : stops) {
    // A colour key and an alpha key at the same time make one cut, since their distance is 0.
    if (cuts.empty() || time - cuts.back() >= nearest) cuts.push_back(time);
  }

  if (ModifyVertices && !cuts.empty()) {
    std::vector<engine::Vertex> made;
    auto part = painter.parts.begin();
    for (size_t first = 0; first + 3 < painter.vertices.size(); first += 4) {
      // Parts move with their vertices: if the first rectangle becomes three, a part that began at
      // 4 begins at 12.
      for (; part != painter.parts.end() && part->first <= first; ++part) part->first = made.size();
      std::vector<engine::Vertex> rest(painter.vertices.begin() + static_cast<std::ptrdiff_t>(first),
                                       painter.vertices.begin() + static_cast<std::ptrdiff_t>(first) + 4);
      if (rest[2] == rest[3]) rest.pop_back();
      // Needs the cuts in rising order: each takes off what lies before it and leaves the rest to
      // the next.
      for (const float cut : cuts) {
        add(sideOf(rest, cut, true, timeOf), made);
        rest = sideOf(rest, cut, false, timeOf);
      }
      add(rest, made);
    }
    painter.vertices = std::move(made);
  }
  for (engine::Vertex& vertex : painter.vertices) {
    // Comes after the cuts, so the new corners get the colour of their own time. Times outside 0
    // to 1 take the colour at the nearer end.
    const engine::Color tint = gradient.at(std::clamp(timeOf(vertex), 0.0f, 1.0f));
    const auto times = [](uint8_t channel, float by) {
      return static_cast<uint8_t>(std::clamp(static_cast<float>(channel) * by + 0.5f, 0.0f, 255.0f));
    };
    vertex.color = {times(vertex.color.r, tint.r), times(vertex.color.g, tint.g), times(vertex.color.b, tint.b),
                    times(vertex.color.a, tint.a)};
  }
}

void ImageMaterialTextureArray::paint(engine::Painter& painter, const engine::Box& box) {
  painter.picture(box, {{0, 0}, {1, 1}}, color());
  const int32_t layer = Index;
  // The layer is the same on each corner, so mixing two corners, as `between` does, leaves it
  // unchanged.
  for (engine::Vertex& vertex : painter.vertices) vertex.uv1 = {static_cast<float>(layer), 0};
}

}  // namespace game
