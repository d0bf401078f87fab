#include "game/ui/widgets/screen_metrics.h"

#include <algorithm>
#include <cmath>

#include "engine/device/screen.h"
#include "engine/draw/camera.h"

namespace game {

static float diagonal(const glm::vec2& size) { return std::sqrt(size.x * size.x + size.y * size.y); }

bool IsTablet() {
  const engine::Screen& screen = engine::screen();
  const float ratio = static_cast<float>(screen.size().x) / static_cast<float>(std::max(screen.size().y, 1));
  if (ratio >= 0.7499f) return true;
  return diagonal(screen.native()) / (screen.dpi() > 0 ? screen.dpi() : 96) > 7;
}

float GetScreenDPI() {
  const float dpi = engine::screen().dpi();
  return dpi < 25 || dpi > 1000 ? 150 : dpi;  // some devices make it up
}

float GetScreenSizeInInches() { return diagonal(engine::screen().size()) / GetScreenDPI(); }

std::string_view KeyNameForAspectRatio(float ratio) {
  struct Shape {
    std::string_view key;
    float ratio, tolerance;
  };
  constexpr Shape kShapes[] = {{"4_3", 4 / 3.0f, 0.01f}, {"3_2", 1.5f, 0.01f},     {"16_9", 16 / 9.0f, 0.01f},
                               {"16_10", 1.6f, 0.08f},   {"2_1", 2, 0.17f},        {"3_4", 0.75f, 0.01f},
                               {"2_3", 2 / 3.0f, 0.01f}, {"9_16", 0.5625f, 0.01f}, {"10_16", 0.625f, 0.08f}};
  for (const Shape& shape : kShapes) {
    if (std::abs(ratio - shape.ratio) < shape.tolerance) return shape.key;
  }
  if (ratio <= 0.5f) return "9_18";
  if (ratio < 0.54f) return "1_2";
  return ratio > 1 ? "4_3" : "3_4";
}

void SetResolution(glm::ivec2 size) {
  const bool portrait = engine::screen().size().x <= engine::screen().size().y;
  const int small = std::min(size.x, size.y), large = std::max(size.x, size.y);
  engine::screen().request(portrait ? glm::ivec2(small, large) : glm::ivec2(large, small));
}

}  // namespace game
