// The system that the program is built for. Other parts (the graphics back end, a test) fill in what they know.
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
  // Those that the graphics chip reads directly: "ASTC_RGBA_4x4".
  std::vector<std::string> compressedTextureFormats;
};

inline Platform& platform() {
  static Platform platform;
  return platform;
}

}  // namespace engine
