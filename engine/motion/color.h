// Colours as displayed (not linear), each part from 0 to 1.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace engine {

// The form used in vertices and pictures.
struct Color32 {
  uint8_t r = 255, g = 255, b = 255, a = 255;
  friend bool operator==(const Color32&, const Color32&) = default;
};

struct Color {
  float r = 1, g = 1, b = 1, a = 1;
  Color() = default;
  constexpr Color(float r, float g, float b, float a = 1) : r(r), g(g), b(b), a(a) {}
  Color(Color32 c) : r(c.r / 255.0f), g(c.g / 255.0f), b(c.b / 255.0f), a(c.a / 255.0f) {}
  operator Color32() const;
  Color withAlpha(float alpha) const { return {r, g, b, alpha}; }
  friend bool operator==(const Color&, const Color&) = default;
};

Color mix(const Color& a, const Color& b, float share);  // share is clamped to 0..1

// "#RGB", "#RRGGBB", "#RRGGBBAA", or a name of the game's palette, which may be followed by its opacity: "plum 30%".
std::optional<Color> parseColor(std::string_view text);
void nameColor(std::string name, const Color& color);

std::string toText(const Color& color);  // "#RRGGBBAA"
std::string toText(const Color32& color);

}  // namespace engine
