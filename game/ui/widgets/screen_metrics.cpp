/*
 * Answers questions about the size and shape of the screen, requests a resolution, and tells
 * whether a text is Latin. The functions keep no state of their own; names of shapes come from one
 * table that is searched in order.
 */
#include "game/ui/widgets/screen_metrics.h"

#include <algorithm>
#include <cmath>

#include "base/text/text.h"
#include "engine/device/screen.h"
#include "engine/draw/camera.h"

namespace game {

static float diagonal(const glm::vec2& size) { return std::sqrt(size.x * size.x + size.y * size.y); }

bool IsTablet() {
  const engine::Screen& screen = engine::screen();
  const float ratio = static_cast<float>(screen.size().x) / static_cast<float>(std::max(screen.size().y, 1));
  if (ratio >= 0.7499f) return true;
  // 1200 by 1920 pixels have a diagonal of about 2264: 7.1 inches at 320 dpi, a tablet, but 5.7 at
  // 400.
  return diagonal(screen.native()) / (screen.dpi() > 0 ? screen.dpi() : 96) > 7;
}

float GetScreenDPI() {
  const float dpi = engine::screen().dpi();
  return dpi < 25 || dpi > 1000 ? 150 : dpi;  // some devices report nonsense
}

float GetScreenSizeInInches() { return diagonal(engine::screen().size()) / GetScreenDPI(); }

namespace {
struct Shape {
  std::string_view key;
  float ratio, tolerance;
  bool fits(float screen) const { return std::abs(screen - ratio) < tolerance; }
};
// The order matters where tolerances overlap: 0.5625 also lies within 0.08 of 10_16, but 9_16 is
// found first.
constexpr Shape kShapes[] = {{"4_3", 4 / 3.0f, 0.01f}, {"3_2", 1.5f, 0.01f},     {"16_9", 16 / 9.0f, 0.01f},
                             {"16_10", 1.6f, 0.08f},   {"2_1", 2, 0.17f},        {"3_4", 0.75f, 0.01f},
                             {"2_3", 2 / 3.0f, 0.01f}, {"9_16", 0.5625f, 0.01f}, {"10_16", 0.625f, 0.08f},
                             {"1_2", 0.5f, 0.04f}};
}  // namespace

bool IsAspectRatio(std::string_view shape, float ratio) {
  return std::ranges::any_of(kShapes, [&](const Shape& entry) { return entry.key == shape && entry.fits(ratio); });
}

std::string_view KeyNameForAspectRatio(float ratio) {
  for (const Shape& shape : kShapes) {
    if (shape.key == "1_2" && ratio <= 0.5f) return "9_18";  // longer phones count as this
    if (shape.fits(ratio)) return shape.key;
  }
  // Ratios between the entries end here: 1.7 becomes 4_3 and 0.72 becomes 3_4.
  return ratio > 1 ? "4_3" : "3_4";
}

bool IsLatin(std::string_view text) {
  for (size_t index = 0; index < text.size();) {
    // Codes up to 0xFF include accented letters such as é (0xE9), but not ő (0x151). An empty text
    // counts as Latin.
    if (base::nextCode(text, index) > 0xFF) return false;
  }
  return true;
}

bool HasUnsafeSpace() {
  const glm::vec4 safe = engine::screen().safeArea();
  return glm::ivec2(safe.z, safe.w) != engine::screen().size();
}

void SetResolution(glm::ivec2 size) {
  const bool isPortrait = engine::screen().size().x <= engine::screen().size().y;
  const int small = std::min(size.x, size.y), large = std::max(size.x, size.y);
  // The order of the two sides given does not matter: 1920 by 1080 is requested as 1080 by 1920
  // while the screen is upright.
  engine::screen().request(isPortrait ? glm::ivec2(small, large) : glm::ivec2(large, small));
}

}  // namespace game
