/*
 * Runs the shared life of an inspect screen: Enter makes room in the interface, subscribes to the
 * events that end the inspection, calls the subclass's Open and starts the light routine. Close
 * only clears isOpen_; the routine notices, fades the light and then calls Exit, which ends the
 * subscriptions, calls Leave and restores camera and materials. The camera half remembers where
 * the player was and, for screens that use LookAt, measures again whenever the camera's target
 * changes, to keep the object in the free part of the screen.
 */
#include "game/play/inspect/inspect_screen.h"

#include <algorithm>
#include <cmath>
#include <glm/geometric.hpp>

#include "engine/scene/frame_time.h"
#include "engine/scene/safely.h"
#include "game/input/input_system.h"
#include "game/play/board/gameboard_input_system.h"
#include "game/play/hud/hud_panels.h"
#include "game/play/hud/hud_room.h"
#include "game/play/hud/hud_root.h"
#include "game/play/inspect/inspect_panel.h"
#include "game/shell/sound.h"
#include "game/ui/context/ui_context.h"
#include "game/view/board/shown_board.h"
#include "game/view/camera/gameboard_camera_system.h"
#include "game/view/colors/global_shader_manager.h"

namespace game {

namespace {
constexpr float kLightsUpSeconds = 1, kLightsDownSeconds = 0.1f;
}  // namespace

InspectScreen::InspectScreen(CityRoot& root, std::string name, std::vector<std::string> alsoHidden, std::string panel)
    : root_(root), name_(std::move(name)), alsoHidden_(std::move(alsoHidden)), panel_(std::move(panel)) {}

InspectPanelViewModel* InspectScreen::Panel() const {
  const HUDPanels* panels = HUDPanels::Instance();
  HUDPanel* panel = panels ? panels->Find(panel_) : nullptr;
  return panel ? panel->object().get<InspectPanelViewModel>() : nullptr;
}

void InspectScreen::Enter() {
  // This path reaches Leave without Open, so a Leave has to cope with nothing having been opened.
  if (!root_.ShownBoard) return Exit();
  roomHold_ = HoldRoom({.alsoHidden = alsoHidden_, .panel = panel_, .pausesQuests = true});
  GameboardInputSystem& input = *root_.GameboardInputSystem;
  subscriptions_ += input.OnClick.on(engine::safely([this, &input](TileCoordinates) {
    input.ConsumeClick();
    RaiseAudio("ButtonBackClick");  // the panel's own sound comes later
    Close();
  }));
  subscriptions_ += input.OnDrag.on(engine::safely([this](TileCoordinates, engine::PointerEvent& event) {
    if (DragCloses() && glm::length(event.delta) > InputSystem::kTouchSlopPixels) Close();
  }));
  subscriptions_ += root_.InputSystem->AnyTwistPinch.on(engine::safely([this](const engine::PointerEvent& pair) {
    if (DragCloses() && std::abs(pair.delta.y) > InputSystem::kTouchSlopPixels) Close();
  }));
  subscriptions_ += root_.GameboardModel->OnGameboardInitialized.on(engine::safely([this] {  // another city was loaded
    if (InspectPanelViewModel* panel = Panel()) panel->DropPaintChoice();
    Close();
  }));
  // Offline earnings are collected first.
  subscriptions_ +=
      root_.GameboardModel->OfflineEarningsFound.on(engine::safely([this](const std::string&) { Close(); }));
  enabledUI_.push_back(root_.InputSystem->CatchAllObject);
  if (const auto* panel = Panel()) enabledUI_.emplace_back(&panel->object());
  if (root_.UIContext->VisitBar) enabledUI_.push_back(root_.UIContext->VisitBar);  // it ends the visit
  // Comes before the routine starts, since the routine asks LitArea for the ground that Open may
  // have set up.
  Open();
  root_.ShownBoard->root.start(updateLight(std::static_pointer_cast<InspectScreen>(shared_from_this())));
}

// The routine of the light keeps the screen alive, even if drawing it fails.
engine::Routine InspectScreen::updateLight(std::shared_ptr<InspectScreen> self) {
  const auto showLight = [&](float power) {
    engine::guarded(self->Name(), [&] {
      const Light light = self->LitArea();
      GlobalShaderManager::Instance().SetSpotLight(light.middle, light.sides, power);
    });
  };
  float litSeconds = 0;
  for (; self->isOpen_; litSeconds = std::min(litSeconds + engine::frameSeconds(), kLightsUpSeconds)) {
    showLight(litSeconds / kLightsUpSeconds);
    co_yield engine::NextFrame{};
  }
  // Converts the time lit into the shorter fade, so the light dims from its present power: closed
  // after 0.5 seconds, it continues at 0.05 of 0.1 seconds, which is again half power.
  for (litSeconds *= kLightsDownSeconds / kLightsUpSeconds; litSeconds > 0; litSeconds -= engine::frameSeconds()) {
    showLight(litSeconds / kLightsDownSeconds);
    co_yield engine::NextFrame{};
  }
  // The last pass of the loop still shows a power above zero, so the light is put out explicitly.
  showLight(0);
  self->Exit();
}

bool InspectScreen::OnBackButton() {
  Close();
  return true;
}

void InspectScreen::Exit() {
  // Comes first, so that the camera changes made below no longer reach keepInView.
  subscriptions_.end();
  Leave();
  // Only MoveCamera sets shownPlace_; a screen that moved the camera in another way deals with
  // that in Leave.
  if (shownPlace_) returnCamera();
  if (root_.ShownBoard) root_.ShownBoard->buildings.RestoreAllMaterials();
  GameController::Exit();
}

// ---- the camera -----------------------------------------------------------------------------------------------------

void InspectScreen::MoveCamera(const glm::vec2& place) {
  GameboardCameraSystem& camera = *root_.GameboardCameraSystem;
  // If the camera still targets the last place shown, the player has not moved it, so the older
  // focus stays the one to return to; otherwise the present focus is remembered.
  if (!isWhereShown()) focusBefore_ = camera.FocusTarget();
  zoomBefore_ = camera.Zoom.Value();
  shownPlace_ = place;
  camera.LookAtMe(place, kCameraMoveSeconds);
}

bool InspectScreen::isWhereShown() const {
  const GameboardCameraSystem& camera = *root_.GameboardCameraSystem;
  return shownPlace_ && !camera.followTransform && glm::distance(camera.FocusTarget(), *shownPlace_) < 0.01f;
}

void InspectScreen::LookAt(const glm::vec3& anchor) {
  GameboardCameraSystem& camera = *root_.GameboardCameraSystem;
  anchor_ = anchor;
  cameraArrivesAt_ = engine::frameTime().now + kCameraMoveSeconds;
  MoveCamera({anchor.x, anchor.z});
  subscriptions_ += camera.RawCameraPosition.Changed.on(engine::safely([this] { keepInView(); }));
  subscriptions_ += camera.RawFov.Changed.on(engine::safely([this] { keepInView(); }));
  keepInView();
}

float InspectScreen::ExtraZoomFor(float zoom, float enlargement) const {
  constexpr float kPhoneAspect = 9.0f / 16, kMaxPhoneWidths = 3;
  const GameboardCameraSystem& camera = *root_.GameboardCameraSystem;
  const glm::vec2 screen(engine::screenSize());
  // The window's width relative to a 9:16 phone is limited to 1 to 3 and its root taken: 1920 by
  // 1080 gives 3.16, limited to 3, and thus about 1.73, while such a phone held upright gives 1.
  const float wideWindowFactor =
      std::sqrt(std::clamp(screen.x / std::max(1.0f, screen.y) / kPhoneAspect, 1.0f, kMaxPhoneWidths));
  return (camera.ZoomToSee ? camera.ZoomToSee(zoom, wideWindowFactor * enlargement) : zoom) - camera.Zoom.Value();
}

void InspectScreen::returnCamera() {
  GameboardCameraSystem& camera = *root_.GameboardCameraSystem;
  // Read before the offset and the extra zoom change below. A different zoom also counts as the
  // player having moved the camera.
  const bool hasStayed = isWhereShown() && camera.Zoom.Value() == zoomBefore_;
  // Without an anchor, keepInView sets no new offset while the camera flies back.
  anchor_.reset();
  camera.SetCameraOffset(glm::vec2(0), kCameraMoveSeconds);
  camera.EndExtraZoom(kCameraMoveSeconds);
  if (hasStayed) camera.LookAtMe(focusBefore_, kCameraMoveSeconds);
}

void InspectScreen::Resume() { keepInView(); }

void InspectScreen::keepInView() {
  engine::Camera* cityCamera = root_.UIContext->CityCamera.get();
  if (!anchor_ || !cityCamera || isMeasuring_) return;
  // The flag stops nested calls, as moving the camera or setting the offset below may change the
  // values that keepInView listens to.
  isMeasuring_ = true;
  GameboardCameraSystem& camera = *root_.GameboardCameraSystem;
  // Moves the camera to its target for measuring and back; nothing is drawn in between.
  engine::Transform& cameraTransform = cityCamera->transform();
  const glm::vec3 currentPosition = cameraTransform.localPosition();
  const float currentFieldOfView = std::exchange(cityCamera->fieldOfView, camera.RawFov.Value());
  cameraTransform.setLocalPosition(camera.RawCameraPosition.Value());
  const glm::vec2 offset = Offset(*cityCamera, *anchor_);
  cameraTransform.setLocalPosition(currentPosition);
  cityCamera->fieldOfView = currentFieldOfView;
  // The offset shares the arrival time of the move: 0.2 seconds into it, 0.3 are left; after
  // arrival, it gets no time at all.
  camera.SetCameraOffset(offset, std::max(0.0f, static_cast<float>(cameraArrivesAt_ - engine::frameTime().now)));
  isMeasuring_ = false;
}

static std::optional<glm::vec3> groundAt(const engine::Camera& camera, float height) {
  const engine::Ray ray = camera.ray(glm::vec2(engine::screenSize()) * glm::vec2(0.5f, height));
  if (ray.direction.y > -0.001f) return std::nullopt;
  // Follows the ray down to height 0: from height 10 with a downward part of -0.5, that is 20
  // lengths of the direction.
  return ray.from - ray.direction * (ray.from.y / ray.direction.y);
}

// When the camera moves over the ground, a high roof is closer to it and shifts more than the street, so a smaller
// offset is enough.
static float offsetToShowRoof(const engine::Camera& camera, const glm::vec3& roof, float top, float offset) {
  constexpr float kOffsetStep = 0.01f, kMaxOffset = 1.5f;  // parts of the screen
  const auto middle = groundAt(camera, 0.5f);
  std::optional<float> before;
  // Lowers the offset step by step until the roof fits under the upper edge. Where the view meets
  // no ground, the height counts as fitting and the search ends.
  for (; middle && offset > -kMaxOffset; offset -= kOffsetStep) {
    const auto ground = groundAt(camera, 0.5f + offset);
    const float height = ground ? camera.worldToViewport(roof + *ground - *middle).y : top;
    // Interpolates between the last two steps: with the edge at 0.8, a height of 0.81 before and
    // 0.79 now, it goes back half a step, 0.005.
    if (height <= top) return before ? offset + kOffsetStep * (top - height) / (*before - height) : offset;
    if (before && height >= *before) break;  // the roof is higher than the camera
    before = height;
  }
  return offset;
}

// Puts the ground at the lower edge of the free area and keeps tall things below its upper edge.
glm::vec2 InspectScreen::Offset(const engine::Camera& camera, const glm::vec3& anchor) const {
  const UIRootViewModel* hud = UIRootViewModel::Instance();
  const engine::Camera* screen = root_.UIContext->UICamera.get();
  if (!hud || !screen || !hud->inspectTargetTop || !hud->inspectTargetBottom) return {0, 0};
  const float top = screen->worldToViewport(hud->inspectTargetTop->transform().position()).y,
              bottom = screen->worldToViewport(hud->inspectTargetBottom->transform().position()).y;
  // A lower edge at 0.3 of the screen starts the search at an offset of -0.2 from the middle.
  return {0, offsetToShowRoof(camera, anchor, top, bottom - 0.5f)};
}

}  // namespace game
