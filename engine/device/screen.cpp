/*
 * Holds the size, orientation and insets of the one shared screen, and raises an event when they
 * change so that listeners can lay out again. Insets are stored in native pixels and converted
 * only when read.
 */
#include "engine/device/screen.h"

namespace engine {

Screen& screen() {
  static Screen instance;
  return instance;
}

glm::vec4 Screen::safeArea() const {
  // With a native size of 1080x1920 and a requested 540x960, the scale is 0.5, so a top inset of
  // 100 takes 50 from the height.
  const glm::vec2 scale = glm::vec2(size()) / glm::vec2(nativeSize_);
  const float left = insets_.x * scale.x, bottom = insets_.y * scale.y;
  return {left, bottom, static_cast<float>(size().x) - left - insets_.z * scale.x,
          static_cast<float>(size().y) - bottom - insets_.w * scale.y};
}

Orientation Screen::orientation() const {
  const bool isWide = size().x > size().y;
  const bool isHeldWide =
      reportedOrientation_ == Orientation::LandscapeLeft || reportedOrientation_ == Orientation::LandscapeRight;
  // A window on a desktop need not have the shape of the display.
  if (reportedOrientation_ != Orientation::Unknown && isWide == isHeldWide) return reportedOrientation_;
  return isWide ? Orientation::LandscapeLeft : Orientation::Portrait;
}

void Screen::request(glm::ivec2 size) {
  if (size == requestedSize_) return;
  requestedSize_ = size;
  changed_.raise();
}

void Screen::setNative(glm::ivec2 size, float dpi) {
  // Refusing empty sizes keeps the native size above zero, as `safeArea` divides by it.
  if (size.x <= 0 || size.y <= 0 || (size == nativeSize_ && dpi == dpi_)) return;
  // A rotated device keeps its requested resolution, rotated too.
  if (requestedSize_.x > 0 && (size.x > size.y) != (nativeSize_.x > nativeSize_.y))
    requestedSize_ = {requestedSize_.y, requestedSize_.x};
  nativeSize_ = size;
  dpi_ = dpi;
  changed_.raise();
}

void Screen::setOrientation(Orientation reported) {
  // Compares the resulting orientations: a report that contradicts the window's shape may change
  // nothing.
  const Orientation before = orientation();
  reportedOrientation_ = reported;
  if (orientation() != before) changed_.raise();
}

void Screen::setInsets(const glm::vec4& pixels) {
  insets_ = pixels;
  changed_.raise();
}

}  // namespace engine
