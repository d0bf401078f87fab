#include "game/view/camera/gameboard_camera_controller.h"

#include <cmath>
#include <glm/geometric.hpp>
#include <glm/trigonometric.hpp>

#include "engine/draw/light.h"
#include "engine/scene/frame_time.h"
#include "game/input/locks.h"
#include "game/shell/model_root.h"

namespace game {

using engine::PointerEvent;

namespace {
constexpr float kHazeMargin = 10, kHazePerDistance = 0.96f, kHazeDepth = 60, kHazeOpacity = 0.75f;
constexpr float kDiagonalDegrees = 45;   // yaw 0 looks along the board's diagonal
constexpr float kSoftStartSquare = 256;  // in squared pixels; below this the board moves less than the finger
constexpr float kZoomPerPixel = 0.001f;  // for pinching, on a phone of this width or wider
constexpr float kPhoneWidthPixels = 1080;
constexpr float kScrollForFullZoom = 900;
constexpr float kFlatDegrees = 10;       // below the horizon
constexpr float kBeyondBorderTiles = 2;  // how far the player can pull the city beyond its border
constexpr float kLockedSlackTiles = 0.5f, kLockedReturnSeconds = 0.12f;  // while the tutorial locks the camera
constexpr float kLockedSlackPerPixel = 0.005f;                           // for pinching
// Part of the ground between the picture's centre and its edges that must be land.
constexpr float kLandBesideShare = 0.7f, kLandBelowShare = 0.6f;
constexpr float kLandBelowNearerShare = 0.8f;  // where zooming leads: less forest before a small town

bool isCameraLocked() { return CameraLockSystem::Instance().State.Value() == CameraLockSystem::LockState::LOCKED; }
}  // namespace

GameboardCameraSystem& GameboardCameraController::CameraSystem() { return *system_; }

const GameboardCameraSettings* GameboardCameraController::settings() const {
  if (!settings_) settings_ = engine::Ref<GameboardCameraSettings>(object().below<GameboardCameraSettings>());
  return settings_ ? &*settings_ : nullptr;
}

void GameboardCameraController::onCreated() {
  ModelRoot* root = ModelRoot::Current();
  system_ = root ? root->GameboardCameraSystem : nullptr;
  if (!system_) system_ = (ownSystem_ = std::make_unique<GameboardCameraSystem>()).get();
  system_->ClampFocusPoint = [this](const glm::vec2& focus) { return clampToLand(focus, kLandBelowShare); };
  system_->GetPitch = [this](float percent) { return settings() ? settings()->GetPitch(percent) : 45; };
  system_->GetPitchPct = [this](float pitch) { return settings() ? settings()->GetPitchPercent(pitch) : 0.5f; };
  system_->ZoomToSee = [this](float zoom, float times) {
    return settings() ? settings()->ZoomToSee(zoom, times) : zoom;
  };
  system_->EdgeDrag = [this](PointerEvent& event) { OnEdgeDrag(event); };
  if (!system_->IsInitialized()) system_->SetCameraFocus(glm::vec2(0));
  listen(system_->FocusPoint.Changed, [this] { placeCamera(); });
  listen(system_->Offset.Changed, [this] { placeCamera(); });
  listen(system_->Pitch.Changed, [this] { updateRotation(); });
  listen(system_->ExtraPitch.Changed, [this] { updateRotation(); });
  listen(system_->MinPitch.Changed, [this] { updateRotation(); });
  listen(system_->Yaw.Changed, [this] { updateRotation(); });
  listen(system_->Zoom.Changed, [this] { updateZoom(); });
  listen(system_->ExtraZoom.Changed, [this] { updateZoom(); });
  listen(system_->ResetZoom, [this] { system_->Zoom.SetValue(settings() ? settings()->StartingZoom : 0.5f); });
}

void GameboardCameraController::onStarted() {
  system_->ResetZoom.raise();
  if (settings()) system_->SetYaw(settings()->StartingYaw);
  updateZoom();
  updateRotation();
}

// With a session, the session updates the camera.
void GameboardCameraController::onLateUpdate() {
  const auto seconds = engine::frameSeconds();
  if (ownSystem_) ownSystem_->LateTick(seconds);
  // The shape of the window decides how near the camera is.
  if (std::exchange(lastScreenSize_, engine::screenSize()) != engine::screenSize()) updateZoom();
  if (isPulled_ || pullOffset_ == glm::vec3(0)) return;
  pullOffset_ *= std::exp(-seconds / kLockedReturnSeconds);
  if (glm::length(pullOffset_) < 0.001f) pullOffset_ = glm::vec3(0);
  placeCamera();
}

void GameboardCameraController::onDestroyed() {
  if (!system_) return;
  system_->ClampFocusPoint = {};
  system_->GetPitch = system_->GetPitchPct = {};
  system_->ZoomToSee = {};
  system_->EdgeDrag = {};
}

// ---- position ----

glm::vec3 GameboardCameraController::positionFor(const glm::vec2& focus, float zoom) const {
  const float distance = settings() ? settings()->GetDistance(zoom) : 100;
  const glm::vec2 target = focus + (settings() ? settings()->TowardsShore(zoom) : glm::vec2(0));
  return glm::vec3(target.x, 0, target.y) - transform().forward() * distance;
}

void GameboardCameraController::placeCamera() {
  const float zoom = system_->Zoom.Value();
  const float finalZoom = zoom + system_->ExtraZoomTarget();
  system_->RawCameraPosition.SetValue(positionFor(system_->FocusTarget(), finalZoom));
  system_->RawFov.SetValue(settings() ? settings()->GetFOV(finalZoom) : 0.5f);
  glm::vec3 position = positionFor(system_->FocusPoint.Value(), zoom + system_->ExtraZoom.Value()) + pullOffset_;
  transform().setLocalPosition(position);
  const glm::vec2 offset = system_->Offset.Value();
  if (glm::dot(offset, offset) < 1e-6f) return;
  const glm::vec2 screen(engine::screenSize());
  const auto middle = GroundAt(screen * 0.5f), shifted = GroundAt(screen * (0.5f + offset));
  if (!middle || !shifted) return;
  transform().setLocalPosition(position - glm::vec3(shifted->x - middle->x, 0, shifted->z - middle->z));
}

float GameboardCameraController::pitch() const {
  const float total = std::max(system_->Pitch.Value() + system_->ExtraPitch.Value(), system_->MinPitch.Value());
  return settings() ? std::min(total, settings()->maxPitch) : total;
}

void GameboardCameraController::updateRotation() {
  transform().setLocalEuler({pitch(), system_->Yaw.Value() + kDiagonalDegrees, 0});
  placeCamera();
}

// While the game zooms by itself, the pitch changes linearly between start and end, ignoring the curve in between.
float GameboardCameraController::pitchForZoom() {
  const engine::Curve& curve = settings()->pitchByZoom;
  const float zoom = system_->Zoom.Value(), extra = system_->ExtraZoom.Value();
  const glm::vec2 range(system_->ExtraZoomStart(), system_->ExtraZoomTarget());
  if (extra == range.y || range.x == range.y) {
    gameZoom_ = {};
    return curve.at(zoom + extra);
  }
  if (gameZoom_.range != range) gameZoom_ = {range, zoomPitch_.value_or(curve.at(zoom + extra))};
  const float share = std::clamp((extra - range.x) / (range.y - range.x), 0.0f, 1.0f);
  return gameZoom_.startPitch + (curve.at(zoom + range.y) - gameZoom_.startPitch) * share;
}

// Close to the streets the camera tilts up until the sky is visible; the player's own tilt is added to that.
void GameboardCameraController::updateZoom() {
  const float zoom = system_->Zoom.Value() + system_->ExtraZoom.Value();
  for (engine::Camera* camera : object().all<engine::Camera>(engine::Search::All))
    camera->fieldOfView = settings() ? settings()->GetFOV(zoom) : 0.5f;
  if (settings()) {
    // Keeps the haze behind the city at any distance.
    const float begins = kHazeMargin + kHazePerDistance * settings()->GetDistance(zoom);
    engine::globalValues().set(engine::propertyId("_HazeRange"),
                               glm::vec4(begins, begins + kHazeDepth, kHazeOpacity, 0));
  }
  if (settings() && !settings()->pitchByZoom.empty()) {
    const float playersPitch = zoomPitch_ ? system_->Pitch.Value() - *zoomPitch_ : 0;
    zoomPitch_ = pitchForZoom();
    system_->Pitch.SetValue(std::clamp(*zoomPitch_ + playersPitch, settings()->minPitch, settings()->maxPitch));
  }
  placeCamera();
}

// The more land is visible, the closer the camera stays to the centre, as there is nothing beyond the border.
glm::vec2 GameboardCameraController::clampToLand(const glm::vec2& focus, float belowShare) const {
  if (!settings()) return focus;
  const float zoom = system_->Zoom.Value(), distance = settings()->GetDistance(zoom);
  const float half = glm::radians(settings()->GetFOV(zoom)) / 2, down = glm::radians(pitch());
  const glm::vec2 screen(engine::screenSize());
  const float beside = kLandBesideShare * distance * std::tan(half) * std::min(screen.x / screen.y, 1.0f);
  const float below = belowShare * distance * std::sin(half) / std::sin(down + half);
  const glm::vec3 right = transform().right();
  const glm::vec2 ahead = glm::vec2(-right.z, right.x) * std::max(below - beside, 0.0f);
  const glm::vec2 inside = settings()->ClampFocusPoint(focus - ahead, beside) + ahead;
  // Although the view has moved towards the shore, the city's other end can still be reached.
  const glm::vec2 back = -settings()->TowardsShore(zoom), beyond = focus - inside;
  const float squaredLength = glm::dot(back, back);
  return squaredLength > 0 ? inside + back * std::clamp(glm::dot(beyond, back) / squaredLength, 0.0f, 1.0f) : inside;
}

std::optional<glm::vec3> GameboardCameraController::GroundAt(const glm::vec2& screenPoint, float height) const {
  const auto* camera = object().below<engine::Camera>();
  if (!camera) return std::nullopt;
  const engine::Ray ray = camera->ray(screenPoint);
  if (ray.direction.y >= -0.001f) return std::nullopt;
  return ray.from + ray.direction * ((height - ray.from.y) / ray.direction.y);
}

// ---- touches ----

// The board position under a touch. Towards the horizon a pixel covers more and more land, and the sky has none; so
// above a certain height each pixel counts as much as the one below it.
glm::vec2 GameboardCameraController::boardPointAt(const glm::vec2& point) const {
  const auto* camera = object().below<engine::Camera>();
  if (!camera) return glm::vec2(0);
  const float half = std::tan(glm::radians(camera->fieldOfView) / 2);
  const float above = std::tan(glm::radians(pitch() - kFlatDegrees)) / half;  // relative to the picture's centre
  const float highest = (above + 1) / 2 * static_cast<float>(engine::screenSize().y);
  const auto groundPoint = [this](float x, float y) {
    const auto ground = GroundAt({x, y});
    return ground ? glm::vec2(ground->x, ground->z) : glm::vec2(0);
  };
  if (point.y <= highest) return groundPoint(point.x, point.y);
  const glm::vec2 last = groundPoint(point.x, highest);
  return last + (last - groundPoint(point.x, highest - 1)) * (point.y - highest);
}

// Pulling at a camera locked by the tutorial moves it slightly, and it returns, so that the player feels the lock.
void GameboardCameraController::pullLockedCamera(const glm::vec3& pull) {
  isPulled_ = true;
  const glm::vec3 offset = pull * (kLockedSlackTiles / (kLockedSlackTiles + glm::length(pull)));
  if (std::exchange(pullOffset_, offset) != offset) placeCamera();
}

void GameboardCameraController::HandleDragBegin(const glm::vec2& pressPosition) {
  const glm::vec2 focus = system_->FocusPoint.Value();
  pressPoint_ = boardPointAt(pressPosition);
  pressedBeyondBorder_ = glm::distance(focus, clampToLand(focus, kLandBelowShare));
  system_->Press();
  if (!isCameraLocked()) system_->Drag(focus);
}

void GameboardCameraController::HandleDrag(PointerEvent& event) {
  if (system_->IsCameraLockedForFTUE()) {
    if (isCameraLocked()) return;  // the touch is drawing
    const glm::vec2 pull = pressPoint_ - (boardPointAt(event.position) - glm::vec2(pullOffset_.x, pullOffset_.z));
    return pullLockedCamera({pull.x, 0, pull.y});
  }
  if (isCameraLocked()) return;
  if (glm::dot(event.delta, event.delta) <= 1) return system_->Damp();
  // Ignore most of a pressing finger's small movements.
  const glm::vec2 movement = event.pressPosition - event.position;
  const float share = std::min(1.0f, glm::dot(movement, movement) / kSoftStartSquare);
  const glm::vec2 focus =
      system_->FocusPoint.Value() - (boardPointAt(event.pressPosition - movement * share) - pressPoint_);
  // Beyond the border the resistance grows; back to the starting point there is none.
  const glm::vec2 inside = clampToLand(focus, kLandBelowShare), beyond = focus - inside;
  const float distance = glm::length(beyond), more = distance - pressedBeyondBorder_;
  if (more <= 0) return system_->Drag(focus);
  const float resisted = pressedBeyondBorder_ + more * kBeyondBorderTiles / (kBeyondBorderTiles + more);
  system_->Drag(inside + beyond * (resisted / distance));
}

void GameboardCameraController::HandleDragEnd() {
  isPulled_ = false;
  system_->EndDrag();
}

glm::vec2 GameboardCameraController::edgeMagnitude(const glm::vec2& position) const {
  const glm::vec2 half = glm::vec2(engine::screenSize()) / 2.0f;
  const glm::vec2 away = (position - half) / (half * EdgeDragThreshold);
  const float length = glm::length(away);
  return length < 1 ? glm::vec2(0) : away * ((length - 1) * (length - 1) / length);
}

void GameboardCameraController::OnEdgeDrag(PointerEvent& event) {
  // Independent of the direction and of the frame rate.
  const glm::vec2 magnitude = edgeMagnitude(event.position);
  const glm::vec2 pull =
      magnitude / std::max(1.0f, glm::length(magnitude)) * EdgeDragScale * (engine::frameSeconds() * 60);
  const glm::vec3 right = transform().right();
  const glm::vec3 forward = glm::normalize(glm::cross(right, glm::vec3(0, 1, 0)));
  const glm::vec3 move = right * pull.x + forward * pull.y;
  // Stop at the border, however long the finger stays there.
  system_->Drag(clampToLand(system_->FocusPoint.Value() + glm::vec2(move.x, move.z), kLandBelowShare));
}

void GameboardCameraController::OnBeginTiltPeek() {
  peekedShare_ = 0;
  startYaw_ = system_->Yaw.Value();
  startZoom_ = system_->Zoom.Value();
}

void GameboardCameraController::OnTiltPeek(const PointerEvent& middle) {
  if (system_->IsCameraLockedForFTUE() || !settings()) return;
  const float share = settings()->pitchSpeed * 2 * (middle.position.y - middle.pressPosition.y) /
                      static_cast<float>(engine::screenSize().y);
  // Apply only the change, as the same touches also zoom, which tilts too. Clamp it, so that turning back at the limit
  // works at once.
  system_->SetPitch(std::clamp(system_->GetPitchPercent() + share - std::exchange(peekedShare_, share), 0.0f, 1.0f));
}

void GameboardCameraController::OnTwistPinch(const PointerEvent& pair) {
  if (system_->IsCameraLockedForFTUE())
    return pullLockedCamera(transform().forward() * ((pair.position.y - pair.pressPosition.y) * kLockedSlackPerPixel));
  system_->SetYaw(startYaw_ + std::remainder(glm::degrees(pair.pressPosition.x - pair.position.x), 360.0f));
  if (system_->zoomFrozen) return;
  // On a smaller display the fingers have less room, but one pinch must still reach the far view.
  const glm::vec2 screen(engine::screenSize());
  const float perPixel =
      kZoomPerPixel * std::max(1.0f, kPhoneWidthPixels / std::max(1.0f, std::min(screen.x, screen.y)));
  zoomTowards(system_->FocusPoint.Value(),
              std::clamp(startZoom_ + (pair.position.y - pair.pressPosition.y) * perPixel, 0.0f, 1.0f));
}

// Zooms. Coming nearer brings `place`, or the part of the town next to it, to the middle of the picture.
void GameboardCameraController::zoomTowards(const glm::vec2& place, float zoom) {
  const float before = system_->Zoom.Value();
  system_->Zoom.SetValue(zoom);
  if (!settings() || !system_->IsFree() || system_->ExtraZoomTarget() != 0) return;  // the game leads the camera
  constexpr float kApproachPower = 4;  // 1: what was there keeps its place on the screen
  const float left = std::pow(std::min(settings()->GetSpan(zoom) / settings()->GetSpan(before), 1.0f), kApproachPower);
  const glm::vec2 focus = clampToLand(place, kLandBelowNearerShare);
  system_->Press();
  system_->Drag(glm::mix(focus, system_->FocusPoint.Value(), left));
  system_->Kill();  // glides back over the land
}

void GameboardCameraController::OnScroll(const glm::vec2& position, float scrollAmount) {
  if (system_->IsCameraLockedForFTUE() || isCameraLocked() || system_->zoomFrozen) return;
  const float zoom =
      std::clamp(system_->Zoom.Value() + std::clamp(scrollAmount / kScrollForFullZoom, -1.0f, 1.0f), 0.0f, 1.0f);
  const auto ground = GroundAt(position);
  if (!system_->IsDraggedOrFollowing()) {
    // While the wheel turns, the same place stays the target, although the pointer then shows another one.
    constexpr double kRestSeconds = 0.5;
    const double now = engine::frameTime().now;
    if (wheel_.pointer != position || now > wheel_.turnedAt + kRestSeconds)
      wheel_.place = ground ? glm::vec2(ground->x, ground->z) : system_->FocusPoint.Value();
    wheel_.pointer = position;
    wheel_.turnedAt = now;
    zoomTowards(wheel_.place, zoom);
    return;
  }
  system_->Zoom.SetValue(zoom);
  const auto after = ground ? GroundAt(position, ground->y) : std::nullopt;
  if (after) system_->Drag(system_->FocusPoint.Value() - glm::vec2(after->x - ground->x, after->z - ground->z));
}

}  // namespace game
