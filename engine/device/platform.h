// For which system the program is built. Whoever knows more (the graphics back end, a test) writes it in.
#pragma once

#include <string>
#include <vector>

namespace engine {

#if defined(__ANDROID__)
inline constexpr const char* kPlatform = "Android";
#elif defined(__APPLE__)
inline constexpr const char* kPlatform = "iOS";
#else
inline constexpr const char* kPlatform = "Linux";
#endif

struct Platform {
  std::string name = kPlatform;
  bool isPhone() const { return name == "Android" || name == "iOS"; }
  std::vector<std::string> packedTextures;  // kinds that its graphics chip reads as they are: "ASTC_RGBA_4x4"
};

inline Platform& platform() {
  static Platform platform;
  return platform;
}

}  // namespace engine
