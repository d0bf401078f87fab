/*
 * Animates the model of a car or pedestrian that follows a route computed elsewhere. ChooseLook
 * resets the object for a new trip; then, in each frame, HideBeyondGate or Fold decides whether it
 * is hidden, Show turns that and the fade into materials and activity, and Place sets the
 * transform from the route plus lean, hop and jump. Touch merely starts timers, which Place counts
 * down. A positive `steps` is what marks a pedestrian.
 */
#include "game/view/life/mover.h"

#include <cmath>
#include <glm/geometric.hpp>
#include <glm/trigonometric.hpp>

#include "base/data/random.h"
#include "engine/draw/camera.h"
#include "engine/draw/models_below.h"
#include "engine/scene/frame_time.h"
#include "engine/scene/world.h"
#include "game/city/traffic/traffic_settings.h"
#include "game/shell/sound.h"
#include "game/view/colors/material_mapper.h"
#include "game/view/life/blips.h"

namespace game {

namespace {
constexpr float kRoadHeight = 0.015f, kPavementHeight = 0.035f;
constexpr float kFastestTurn = 150;  // degrees per second in the narrowest curve
constexpr float kSettleRate = 8;     // fraction of the difference per second
constexpr float kCrouchSeconds = 0.07f, kJumpSeconds = 0.25f, kLandingSeconds = 0.1f;
constexpr float kCrouchHeight = 0.82f, kLandingHeight = 0.93f;
constexpr float kGreetingSeconds = 0.8f, kTurnRate = 18;  // of the difference, per second
constexpr float kStandingSpeed = 0.01f;                   // tiles per second

// 0 at shares 0 and 1, with its peak of 1 at 0.5.
float parabola(float share) { return 4 * share * (1 - share); }
}  // namespace

void Mover::ChooseLook(uint64_t seed) {
  // Has to run before look_ changes, because it restores the materials of the old look.
  setFade(0);  // the previous user may have left it faded
  // Look and colours both come from this generator, so the same seed gives the same appearance.
  base::Random random(seed);
  if (auto* blips = object().get<BlipQueue>()) blips->Clear();
  const auto looks = object().children();
  const auto chosen = static_cast<size_t>(random.between(0, std::max(static_cast<int32_t>(looks.size()), 1)));
  for (size_t i = 0; i < looks.size(); ++i) looks[i]->setActive(i == chosen);
  // A template without children is its own look, and keeps its own colours.
  look_ = engine::Ref<engine::SceneObject>(chosen < looks.size() ? looks[chosen] : &object());
  if (chosen < looks.size() && !colors.empty()) chooseColors(*look_, random);
  // Moving objects would force the city's shadows to be redrawn in each frame; the model has a soft shadow of its own.
  disableShadows(object());
  isPlaced_ = wasFullyHidden_ = false;
  // Needs the new look_, to which it writes the cleared gate.
  HideBeyondGate({});
  leaning_ = greetSeconds_ = facingShare_ = standSeconds_ = 0;
  touchedSeconds_ = -1;
  jumpScale_ = 1;
  routeOffset_ = {0, 0};
  answerEffect_ = nullptr;
  // Drawn from the shared generator rather than the seed, so walkers start at different points of
  // their step.
  stride_ = base::random().between(0.0f, 1.0f);
}

void Mover::chooseColors(engine::SceneObject& look, base::Random& random) const {
  glm::mat4 chosen(0);  // one colour per row; transparent keeps the model's own
  // The matrix has room for four colours, so further palettes are ignored. An empty entry leaves
  // its row at zero.
  for (size_t part = 0; part < std::min<size_t>(colors.size(), 4); ++part) {
    if (!colors[part]) continue;
    const auto variation = static_cast<uint32_t>(random.between(0, 1 << 30));
    const engine::Color color = colors[part]->GetColorFromPalette(variation, false);
    const float channels[] = {color.r, color.g, color.b, color.a};
    // glm indexes columns first: the channel picks the column and the part the row.
    for (int c = 0; c < 4; ++c) chosen[c][static_cast<int>(part)] = channels[c];
  }
  setValue(look, "_ColorSetA", chosen);
}

void Mover::Show(bool isVisible) {
  const float end = TrafficSettings::FadeSeconds(), step = engine::frameSeconds();
  // 0 is fully visible and `end` fully faded. Before the first Place it is held at `end`, so a new
  // mover fades in from nothing.
  fadeSeconds_ = isPlaced_ ? std::clamp(fadeSeconds_ + (isVisible ? -step : step), 0.0f, end) : end;
  // The exchange stands first so that it runs in each frame. The fade is skipped while hidden and
  // also in the first frame after, when the mover comes out of the gate at full opacity.
  if (std::exchange(wasFullyHidden_, isFullyHidden_) || isFullyHidden_)
    fadeSeconds_ = isVisible ? 0 : end;  // no one sees that
  setFade(fadeSeconds_ > 0 ? TrafficSettings::Faded(fadeSeconds_) : 0);
  object().setActive(fadeAmount_ < 1 && !isFullyHidden_);
}

void Mover::HideBeyondGate(std::optional<Gate> gate) {
  constexpr float kFarthestGate = 0.9f;
  float back = 0, front = 0;
  if (look_ && gate)
    look_->each<engine::MeshFilter>(
        [&](const engine::MeshFilter& part) {
          if (!part.mesh()) return;
          back = std::min(back, part.mesh()->bounds().low.z);
          front = std::max(front, part.mesh()->bounds().high.z);
        },
        engine::Search::All);  // it is inactive behind the gate
  // Converts the distance into the model's own units, in which the mesh bounds are given: at a
  // scale of 2, 0.6 becomes 0.3.
  if (gate) gate->ahead /= look_ ? look_->transform().localScale().z : 1;
  foldScale_ = 1;
  // With a model from -0.3 to 0.3, one that enters is gone once the gate is 0.3 behind its centre,
  // and one that leaves is hidden as long as the gate is 0.3 or more ahead.
  isFullyHidden_ = gate && (gate->enters ? gate->ahead <= back : gate->ahead >= front);
  // One number holds both distance and direction: 0.2 ahead becomes 1.2 when entering and -0.8
  // when leaving. The clamp keeps the two ranges apart, and away from 0, which means no gate.
  const float shaderGate =
      gate ? std::clamp(gate->ahead, -kFarthestGate, kFarthestGate) + (gate->enters ? 1.0f : -1.0f) : 0;
  if (std::exchange(shaderGate_, shaderGate) != shaderGate && look_) setValue(*look_, "_Gate", shaderGate);
}

void Mover::Fold(float height) {
  // Comes first, since it resets the scale and the hidden flag that are set next.
  HideBeyondGate({});
  // The scale never reaches zero; a height of 0 is hidden by the flag instead.
  foldScale_ = std::clamp(height, 0.01f, 1.0f);
  isFullyHidden_ = height <= 0;
}

// The fading materials are only used while it is partly visible.
void Mover::setFade(float amount) {
  // The new amount is stored even without a look, so the state is right for the next call.
  const float before = std::exchange(fadeAmount_, amount);
  if (!look_ || before == amount) return;
  MaterialMapper& mapper = MaterialMapper::Instance();
  if (amount <= 0) return mapper.RestoreMaterials(*look_, MaterialMapType::FADE);
  if (before <= 0) mapper.RemapMaterials(*look_, MaterialMapType::FADE);
  setValue(*look_, "_Fade", 1 - amount);
}

float Mover::Height() const {
  float top = 0;
  if (look_)
    look_->each<engine::MeshFilter>(
        [&](const engine::MeshFilter& part) {
          if (part.mesh()) top = std::max(top, part.mesh()->bounds().high.y);
        },
        engine::Search::All);
  // Includes the look's own scale, but not the squash of a jump or fold, which is on the parent.
  return look_ ? top * look_->transform().localScale().y : top;
}

void Mover::Place(const glm::vec2& routePosition, const glm::vec2& heading) {
  const auto seconds = engine::frameSeconds();
  const glm::vec2 position = routePosition + updateRouteOffset(routePosition, seconds);
  const float yaw = glm::degrees(std::atan2(heading.x, heading.y));
  // The turn rate needs an earlier yaw and a time above zero to divide by.
  if (isPlaced_ && seconds > 0) {
    // The remainder takes the short way round: from 179 to -179 degrees is a turn of 2, not -358.
    const float turning = std::remainder(yaw - yaw_, 360.0f) / seconds;
    // Turning at 75 degrees per second with a lean of 5 aims at 2.5 degrees.
    const float targetLean = std::clamp(turning / kFastestTurn, -1.0f, 1.0f) * lean;
    // The limit of 1 keeps a long frame from overshooting the target.
    leaning_ += (targetLean - leaning_) * std::min(kSettleRate * seconds, 1.0f);
  }
  yaw_ = yaw;
  const glm::vec3 before = transform().localPosition();
  // Uses the shown position, not the route's, so a pedestrian who stands still for a greeting does
  // not count as walking.
  const bool isMoving = !isPlaced_ || glm::distance(glm::vec2(before.x, before.z), position) > kStandingSpeed * seconds;
  isPlaced_ = true;
  transform().setLocalPosition(
      {position.x, (steps > 0 ? kPavementHeight : kRoadHeight) + liftHeight(seconds, isMoving), position.y});
  transform().setLocalEuler({0, yawTowardsPlayer(yaw, seconds), leaning_});
  transform().setLocalScale({1, jumpScale_ * foldScale_, 1});
  // After the transform is set, because the effect is placed from the new position.
  if (answerEffect_) keepAnswerOverHead();
}

glm::vec2 Mover::updateRouteOffset(const glm::vec2& routePosition, float seconds) {
  constexpr float kCatchUpSpeed = 0.6f;  // tiles per second, in addition to its own speed
  const glm::vec2 before = std::exchange(lastRoutePosition_, routePosition);
  // Cancels the route's progress: if the route goes from 3.0 to 3.1, the offset becomes -0.1 and
  // the figure stays at 3.0.
  if ((standSeconds_ -= seconds) > 0) return routeOffset_ += before - routePosition;
  const float distance = glm::length(routeOffset_);
  // Shortens the offset by a fixed length: 0.3 tiles become 0.24 after 0.1 s. The maximum stops it
  // at zero instead of swinging past, and an offset of zero is not divided by.
  return routeOffset_ *= distance > 0 ? std::max(0.0f, 1 - kCatchUpSpeed * seconds / distance) : 0;
}

void Mover::keepAnswerOverHead() const {
  constexpr float kHeightOverHead = 0.06f;
  const glm::vec3 head = transform().position() + glm::vec3(0, Height() + kHeightOverHead, 0);
  answerEffect_->transform().setPosition(head);
  answerEffect_->transform().setLocalScale(glm::vec3(Blip::ScaleAt(head)));
}

// A pedestrian turns to the player who has touched them.
float Mover::yawTowardsPlayer(float yaw, float seconds) {
  greetSeconds_ -= seconds;
  const bool greets = greetSeconds_ > 0 && steps > 0;
  // Eases both towards the player and back, so the end of a greeting causes no snap.
  facingShare_ += ((greets ? 1.0f : 0.0f) - facingShare_) * std::min(kTurnRate * seconds, 1.0f);
  const engine::Camera* camera = facingShare_ > 0.01f ? engine::Camera::main() : nullptr;
  if (!camera) return yaw;
  const glm::vec3 to = camera->transform().position() - transform().position();
  // Blends along the shorter turn: with a yaw of 350, the player at 10 and a share of 0.5, the
  // result is 360.
  return yaw + facingShare_ * std::remainder(glm::degrees(std::atan2(to.x, to.z)) - yaw, 360.0f);
}

// Somebody who stops finishes the current step.
float Mover::liftHeight(float seconds, bool walks) {
  if (walks || stride_ > 0) stride_ += steps * seconds;
  // A walker keeps the surplus, 1.2 becoming 0.2, so the rhythm does not depend on the frame rate.
  if (stride_ >= 1) stride_ = walks ? std::fmod(stride_, 1.0f) : 0;
  const float step = steps > 0 ? stepHeight * parabola(stride_) : 0;
  if (touchedSeconds_ < 0) return step;
  touchedSeconds_ += seconds;
  // The crouch lasts until 0.07 s, the flight until 0.32 s and the landing until 0.42 s after the
  // touch.
  const float flown = touchedSeconds_ - kCrouchSeconds, landed = flown - kJumpSeconds;
  jumpScale_ = 1;
  if (flown < 0)
    jumpScale_ = 1 - (1 - kCrouchHeight) * touchedSeconds_ / kCrouchSeconds;
  else if (landed >= 0 && landed < kLandingSeconds)
    jumpScale_ = 1 - (1 - kLandingHeight) * parabola(landed / kLandingSeconds);
  // Ends the jump, and with it IsJumping. The scale is already back at 1.
  if (landed >= kLandingSeconds) touchedSeconds_ = -1;
  // Replaces the step's height during a jump, though the stride above goes on.
  return flown > 0 && landed < 0 ? jump * parabola(flown / kJumpSeconds) : 0;
}

void Mover::Touch(const std::string& ownSound, bool stops) {
  touchedSeconds_ = 0;
  greetSeconds_ = kGreetingSeconds;
  // Waits until an earlier delay has been caught up completely.
  if (stops && routeOffset_ == glm::vec2(0))
    standSeconds_ = kGreetingSeconds;  // many touches must not keep it from its way
  if (const std::string& soundId = ownSound.empty() ? sound : ownSound; !soundId.empty()) RaiseAudio(soundId);
  if (!answer) return;
  // The copy gets the mover's parent, not the mover, so it is not squashed by the jump but has to
  // be moved along in Place.
  answerEffect_ = &engine::copy(*answer, object().parent());
  keepAnswerOverHead();
}

}  // namespace game
