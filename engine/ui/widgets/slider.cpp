/*
 * Keeps a value between two ends and shows it through the anchors of a filled part and a handle.
 * Touches are turned into a fraction of the track and then a value, which goes through set() like
 * one from code. There it is rounded, limited and compared before the handle moves and listeners
 * are told.
 */
#include "engine/ui/widgets/slider.h"

#include <algorithm>
#include <cmath>

#include "engine/scene/object.h"

namespace engine {

float Slider::share() const { return most > least ? std::clamp((value_ - least) / (most - least), 0.0f, 1.0f) : 0; }

void Slider::set(float value) {
  if (whole) value = std::round(value);
  // The ends are sorted because clamp needs its lower limit first.
  value = std::clamp(value, std::min(*least, *most), std::max(*least, *most));
  if (!(value != value_)) return;
  value_ = value;
  updateHandle();
  // A handler of `moved` may destroy the slider, and then `changed` must not be read.
  const Ref<Slider> self(this);
  moved.raise(value);
  if (self) callAll(changed, value);
}

void Slider::setDirection(Direction direction) {
  direction_ = direction;
  updateHandle();
}

// From the right or from the top; in a mirrored interface left and right change places.
bool Slider::backwards() const {
  // Relies on the order of the enum: the vertical directions come last.
  if (direction_ >= Direction::BottomToTop) return direction_ == Direction::TopToBottom;
  return (direction_ == Direction::RightToLeft) != interfaceMirrored();
}

void Slider::slideTo(const PointerEvent& event) {
  const Rect& track = object().getOrAdd<Rect>();
  const auto point = screenToRect(track, event.position);
  if (!point) return;
  const Box box = track.box();
  // The minimum size avoids a division by zero on an empty track.
  const glm::vec2 part = (*point - box.low) / glm::max(box.size(), glm::vec2(1e-3f));
  const float fraction = direction_ >= Direction::BottomToTop ? part.y : part.x;
  set(least + (most - least) * std::clamp(backwards() ? 1 - fraction : fraction, 0.0f, 1.0f));
}

void Slider::updateHandle() {
  const int axis = direction_ >= Direction::BottomToTop ? 1 : 0;
  // With a share of 0.3, the filled part covers 0 to 0.3 with the handle at 0.3; backwards, it
  // covers 0.7 to 1 with the handle at 0.7.
  const float from = backwards() ? 1 - share() : 0, to = backwards() ? 1 : share(), at = backwards() ? from : to;
  const auto set = [axis](Rect& rect, float low, float high) {
    glm::vec2 min = rect.anchorMin(), max = rect.anchorMax();
    min[axis] = low;
    max[axis] = high;
    rect.setAnchorMin(min);
    rect.setAnchorMax(max);
  };
  if (filled) set(*filled, from, to);
  if (handle) set(*handle, at, at);
}

}  // namespace engine

CITY_TABLE_OF(engine, Slider, field<&T::value_>("value"), watched<&T::least>("least"), watched<&T::most>("most"),
              watched<&T::whole>("whole"), field<&T::filled>("filled"), field<&T::handle>("handle"),
              field<&T::direction_>("direction"), field<&T::changed>("changed"));
