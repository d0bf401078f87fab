/*
 * Moves, resizes and paints a building by a single clock, which `Begin` sets to zero. `show`
 * derives the whole look from the elapsed time: first the delay, then the flight, then the scale
 * keys of the motion, during which a new building is also painted. After the last key the clock is
 * cleared, updates stop, and the time is kept for `IsNew`. Sizes go through `CombinedScale`, so
 * the factors of other effects stay in force.
 */
#include "game/view/buildings/placement_animation.h"

#include <algorithm>
#include <cmath>
#include <span>

#include "engine/draw/models_below.h"
#include "engine/scene/frame_time.h"
#include "engine/scene/object.h"
#include "game/view/buildings/combined_scale.h"

namespace game {

namespace {
struct ScaleKey {
  float time, size;
};
// Seconds since the building is at its place, scale.
constexpr ScaleKey kGrowthScales[] = {{0, 0.25f}, {0.14f, 1.16f}, {0.27f, 0.95f}, {0.4f, 1},
                                      {0.5f, 1},  {0.6f, 1.08f},  {0.8f, 1}};
constexpr ScaleKey kLeapScales[] = {{0, 1},    {0.06f, 0.7f}, {0.17f, 1.12f}, {0.28f, 0.96f},
                                    {0.4f, 1}, {0.5f, 1},     {0.6f, 1.08f},  {0.8f, 1}};
constexpr ScaleKey kLandingScales[] = {{0, 1.1f}, {0.02f, 0.8f}, {0.08f, 0.8f}, {0.17f, 1.05f}, {0.28f, 1}};
constexpr float kWidestScale = 1.12f;  // limit, so that it does not reach into its neighbours
constexpr float kPaintBeginsSeconds = 0.13f, kPaintEndsSeconds = 0.53f;

struct Timing {
  float flightSeconds;  // until it is at its place
  std::span<const ScaleKey> scales;
  bool paints;  // false: not a new building, so it stays painted, and visible during the delay
};
constexpr Timing kTimings[] = {{0, kGrowthScales, true},  // in the order of `Motion`
                               {PlacementAnimation::kFlightSeconds, kLeapScales, true},
                               {PlacementAnimation::kFallSeconds, kLandingScales, false}};
const Timing& timingOf(const PlacementAnimation::Options& options) {
  return kTimings[static_cast<size_t>(options.motion)];
}

// Smoothstep between the two keys around `time`; after the last key its size holds. Growing, at
// 0.07 s: halfway from 0.25 to 1.16, so 0.705.
float scaleAt(std::span<const ScaleKey> keys, float time) {
  for (size_t i = 1; i < keys.size(); ++i) {
    if (time >= keys[i].time) continue;
    const float share = std::clamp((time - keys[i - 1].time) / (keys[i].time - keys[i - 1].time), 0.0f, 1.0f);
    return keys[i - 1].size + (keys[i].size - keys[i - 1].size) * share * share * (3 - 2 * share);
  }
  return keys.back().size;
}
}  // namespace

void PlacementAnimation::Begin(engine::SceneObject& object, const Options& options) {
  auto* animation = object.get<PlacementAnimation>();
  if (!animation) animation = &object.add<PlacementAnimation>();
  // While an animation runs, the object may be on its way, so the resting place noted earlier is
  // kept.
  if (!animation->elapsedSeconds_) animation->restPosition_ = object.transform().localPosition();
  const bool isPainting = animation->elapsedSeconds_ && timingOf(animation->options_).paints;
  if (isPainting && !timingOf(options).paints) setValue(object, "_Bare", 0.0f);  // nothing would finish it
  animation->options_ = options;
  animation->startsSmall_ = false;
  animation->elapsedSeconds_ = 0;
  animation->setUpdates(Updates::Update);
  // Applies the first state at once, so that the building does not appear finished until the next
  // update.
  animation->show();
}

// Call it after `Begin`, which clears the flag, and before the building settles: `show` needs a
// running clock.
void PlacementAnimation::StartSmall() {
  startsSmall_ = true;
  show();
}

void PlacementAnimation::onUpdate() {
  if (!elapsedSeconds_) return;
  *elapsedSeconds_ += engine::frameSeconds();
  show();
}

void PlacementAnimation::show() {
  engine::Transform& ownTransform = transform();
  const auto& [flightSeconds, scales, paints] = timingOf(options_);
  const float secondsSinceStart = *elapsedSeconds_ - options_.delaySeconds,
              secondsSinceLanding = secondsSinceStart - flightSeconds;
  const auto resize = [this](const glm::vec3& size) {
    CombinedScale::Set(object(), CombinedScale::Cause::Growing, size);
  };
  if (secondsSinceStart < 0) return resize(glm::vec3(paints ? 0 : 1));
  // Never true for `Grow`, whose flight takes 0 seconds, so the division below is never by zero.
  if (secondsSinceLanding < 0) {
    const float share = secondsSinceStart / flightSeconds;
    const bool leaps = options_.motion == Motion::Leap;
    const glm::vec3 way = restPosition_ - options_.from;
    glm::vec3 now = options_.from + way * (leaps ? share : 1 - (1 - share) * (1 - share));
    // The height changes slowly at first, as in a fall. The leap's arc is added: 0 at both ends
    // and the full `leapHeight` at half time, as 4 * 0.5 * 0.5 = 1.
    now.y = options_.from.y + way.y * share * share + options_.leapHeight * 4 * share * (1 - share);
    ownTransform.setLocalPosition(now);
    if (paints) setValue(object(), "_Bare", kUnpaintedShare);
    return resize(glm::vec3(startsSmall_ ? 0.1f + 0.9f * share : leaps ? 0.55f + 0.45f * share : 1));
  }
  // The last frame in flight ends somewhat before the goal; this puts the building exactly there.
  ownTransform.setLocalPosition(restPosition_);
  const float size = scaleAt(scales, secondsSinceLanding);
  // Keeps the volume while the height changes, up to the limit: height 1.16 gives width 0.93, but
  // 0.7 would give 1.2 and is cut to 1.12.
  const float width = std::min(1 / std::sqrt(size), kWidestScale);
  resize({width, size, width});
  // Falls from bare to painted, for example to 0.5 at 0.33 s. It reaches 0 at 0.53 s, before the
  // last key ends the updates.
  if (paints)
    setValue(
        object(), "_Bare",
        std::min(1 - std::clamp((secondsSinceLanding - kPaintBeginsSeconds) / (kPaintEndsSeconds - kPaintBeginsSeconds),
                                0.0f, 1.0f),
                 kUnpaintedShare));
  if (secondsSinceLanding < scales.back().time) return;
  resize(glm::vec3(1));
  elapsedSeconds_.reset();
  settledAt_ = engine::frameTime().now;
  setUpdates(Updates::None);
}

bool PlacementAnimation::IsNew() const {
  constexpr double kNewSeconds = 3;
  // Zero means that it has never settled; without this check, such a building would count as new
  // during the clock's first seconds.
  return elapsedSeconds_ || (settledAt_ > 0 && engine::frameTime().now < settledAt_ + kNewSeconds);
}

}  // namespace game
