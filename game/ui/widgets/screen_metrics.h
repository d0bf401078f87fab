// What kind of screen this is.
#pragma once

#include <glm/vec2.hpp>
#include <string_view>

namespace game {

bool IsTablet();  // nearly as wide as high, or larger than 7 inches
float GetScreenDPI();
float GetScreenSizeInInches();
// "9_16", "4_3" ...: the nearest of the usual shapes, for a width divided by a height.
std::string_view KeyNameForAspectRatio(float ratio);
bool IsAspectRatio(std::string_view shape, float ratio);  // near the one of that name
bool IsLatin(std::string_view text);                      // nothing beyond the letters of western Europe
bool HasUnsafeSpace();                                    // a notch, or round corners
// In pixels, turned as the device is held. (0, 0): as many as the device has.
void SetResolution(glm::ivec2 size);

}  // namespace game
