// Facts about the screen.
#pragma once

#include <glm/vec2.hpp>
#include <string_view>

namespace game {

bool IsTablet();  // nearly square, or larger than 7 inches
float GetScreenDPI();
float GetScreenSizeInInches();
// "9_16", "4_3" ...: the nearest of the usual shapes, for a width divided by a height.
std::string_view KeyNameForAspectRatio(float ratio);
bool IsAspectRatio(std::string_view shape, float ratio);  // near the shape of that name
bool IsLatin(std::string_view text);                      // no letters beyond those of western Europe
bool HasUnsafeSpace();                                    // a notch, or round corners
// In pixels, as the device is held now. (0, 0): the device's own resolution.
void SetResolution(glm::ivec2 size);

}  // namespace game
