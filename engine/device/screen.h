// The picture that the player sees, in pixels of the drawing buffer. A requested resolution changes that buffer, never
// a desktop window.
#pragma once

#include <glm/vec2.hpp>
#include <glm/vec4.hpp>

#include "base/data/event.h"

namespace engine {

enum class Orientation { Unknown, Portrait, PortraitUpsideDown, LandscapeLeft, LandscapeRight };

class Screen {
 public:
  glm::ivec2 size() const { return requestedSize_.x > 0 ? requestedSize_ : nativeSize_; }
  glm::ivec2 native() const { return nativeSize_; }
  float dpi() const { return dpi_; }                // 0: unknown
  int refreshRate() const { return refreshRate_; }  // frames per second that the display can show; 0: unknown
  Orientation orientation() const;                  // by its shape; the device tells which way up it is held
  glm::vec4 safeArea() const;                       // left, bottom, width, height, clear of notches

  void request(glm::ivec2 size);  // (0, 0): the native one again
  base::Event<>& changed() { return changed_; }

  // For the window, and for tests that turn or notch the device.
  void setNative(glm::ivec2 size, float dpi = 0);
  void setInsets(const glm::vec4& pixels);  // left, bottom, right, top, of the native size
  void setOrientation(Orientation reported);
  void setRefreshRate(int framesPerSecond) { refreshRate_ = framesPerSecond; }

 private:
  glm::ivec2 nativeSize_{1080, 1920}, requestedSize_{0, 0};
  float dpi_ = 0;
  int refreshRate_ = 0;
  Orientation reportedOrientation_ = Orientation::Unknown;
  glm::vec4 insets_{0};
  base::Event<> changed_;
};

Screen& screen();

}  // namespace engine
