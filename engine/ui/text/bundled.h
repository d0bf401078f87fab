// The font files that the build embeds in the program.
#pragma once

#include <span>
#include <string_view>

namespace engine {

struct BundledFont {
  std::string_view name;
  std::string_view file;
};
std::span<const BundledFont> bundledFonts();

}  // namespace engine
