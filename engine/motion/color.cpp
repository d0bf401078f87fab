/*
 * Turns colours into text and back, and blends them. Text with a leading # is read as hexadecimal
 * digits, and other text is looked up in a palette shared by the whole program, which nameColor
 * fills. Names must therefore be added before they are parsed; unknown or malformed text gives no
 * colour.
 */
#include "engine/motion/color.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <unordered_map>

namespace engine {

static std::unordered_map<std::string, Color>& palette() {
  static std::unordered_map<std::string, Color> colors;
  return colors;
}

void nameColor(std::string name, const Color& color) { palette()[std::move(name)] = color; }

Color::operator Color32() const {
  // Clamping comes first, as a part outside 0 to 1 would not fit into a byte.
  const auto byte = [](float part) { return static_cast<uint8_t>(std::lround(std::clamp(part, 0.0f, 1.0f) * 255)); };
  return {byte(r), byte(g), byte(b), byte(a)};
}

Color mix(const Color& a, const Color& b, float share) {
  const float s = std::clamp(share, 0.0f, 1.0f);
  return {a.r + (b.r - a.r) * s, a.g + (b.g - a.g) * s, a.b + (b.b - a.b) * s, a.a + (b.a - a.a) * s};
}

static std::optional<Color> parseNamed(std::string_view text) {
  float opacity = 1;
  // For "plum 30%" the last space splits off 30, giving opacity 0.3 and the name "plum". Without a
  // final % the spaces stay part of the name.
  if (const size_t space = text.rfind(' '); space != std::string_view::npos && text.ends_with('%')) {
    int percent = 0;
    const auto read = std::from_chars(text.data() + space + 1, text.data() + text.size() - 1, percent);
    if (read.ec != std::errc() || read.ptr != text.data() + text.size() - 1) return std::nullopt;
    opacity = static_cast<float>(percent) / 100;
    text = text.substr(0, space);
  }
  const auto found = palette().find(std::string(text));
  if (found == palette().end()) return std::nullopt;
  // The opacity scales the colour's own: 50% of a colour with alpha 0.5 gives 0.25.
  return found->second.withAlpha(found->second.a * opacity);
}

std::optional<Color> parseColor(std::string_view text) {
  if (!text.starts_with('#')) return parseNamed(text);
  text.remove_prefix(1);
  uint32_t value = 0;
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value, 16);
  if (error != std::errc() || end != text.data() + text.size()) return std::nullopt;
  const auto byte = [&](int shift) { return static_cast<uint8_t>(value >> shift); };
  // Times 17 repeats a hexadecimal digit: in "#F80", F becomes 255 and 8 becomes 136, the same as
  // "#FF8800".
  const auto half = [&](int shift) { return static_cast<uint8_t>((value >> shift & 15) * 17); };
  switch (text.size()) {
    case 3:
      return Color32{half(8), half(4), half(0), 255};
    case 6:
      return Color32{byte(16), byte(8), byte(0), 255};
    case 8:
      return Color32{byte(24), byte(16), byte(8), byte(0)};
    default:
      return std::nullopt;
  }
}

std::string toText(const Color32& color) {
  constexpr char kDigits[] = "0123456789ABCDEF";
  std::string out = "#";
  for (const uint8_t part : {color.r, color.g, color.b, color.a}) {
    out += kDigits[part >> 4];
    out += kDigits[part & 15];
  }
  return out;
}

std::string toText(const Color& color) { return toText(static_cast<Color32>(color)); }

}  // namespace engine
