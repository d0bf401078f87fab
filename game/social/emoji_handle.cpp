/*
 * Lets a visitor drag a smile from its panel onto a building and sends it as a like. Pulled out
 * far enough, the handle goes from IDLE to MOVING; a drop on a building makes it PLACED, and it
 * then follows the roof on the screen. Beside this, `runCooldown` sends the like once the time for
 * corrections is over, counts down the seconds and returns the handle to IDLE. State changes go
 * through `setState`, which tidies up after the former state. `Initialize` has to come first,
 * because the rest reads `root_`.
 */
#include "game/social/emoji_handle.h"

#include <cmath>
#include <glm/common.hpp>

#include "base/tasks/clock.h"
#include "engine/scene/world.h"
#include "engine/ui/opacity_group.h"
#include "engine/ui/rect.h"
#include "game/city/board/footprint.h"
#include "game/city/city_systems.h"
#include "game/data/definitions/proto_database.h"
#include "game/play/tools/refusal.h"
#include "game/shell/local_player_info.h"
#include "game/shell/model_root.h"
#include "game/shell/sound.h"
#include "game/ui/context/ui_context.h"
#include "game/view/board/board_touch.h"
#include "game/view/board/shown_board.h"
#include "game/view/buildings/roof_height.h"
#include "game/view/camera/gameboard_camera_system.h"
#include "game/view/life/bounce.h"

namespace game {

namespace {
constexpr double kCooldownSeconds = 3600, kShortCooldownSeconds = 60;
constexpr double kCorrectionSeconds = 5;                       // in which a placed smile can be moved; then it is sent
constexpr float kShadowGrows = 1.2f;                           // while it is pulled out
constexpr float kStickingPixels = 75, kPulledOutPixels = 150;  // of a screen 1920 high: it sticks to the panel at first
constexpr float kHoverUnits = 92;  // units from the roof to its middle, so that it doesn't cover the house
constexpr float kPlacedScale = 0.42f, kLandingOvershoot = 1.2f;  // size once placed; overshoot on landing

Footprint footprintAt(const CitySystems& systems, TileCoordinates tile) {
  const TilePtr currentTile = systems.GameboardModel->Get(tile.index);
  const auto* building =
      currentTile ? systems.Session.ProtoDB.GetDataByTypeAndId<ProtoBuilding>(currentTile->Id.value_or("")) : nullptr;
  return building ? Footprint(*building, currentTile->Rotation) : Footprint();
}
double now() { return base::utcNow().unixSeconds(); }
}  // namespace

void EmojiHandleViewModel::Initialize(const CityRoot& root, int64_t host) {
  // Set before the activation, since `onEnabled` may run during it and start the cooldown, which
  // reads this.
  root_ = &root;
  object().setActive(true);
  host_ = host;
  placedTile_.reset();
  hovered_.reset();
  placedAt_.reset();
  ViewModelBase::Initialize();
  if (state_ != State::COOLDOWN) setState(State::IDLE);  // ready again after the last visit
  startCooldown();
}

void EmojiHandleViewModel::onEnabled() {
  ViewModelBase::onEnabled();
  // Noted once: when it is enabled later, the smile may be standing over a roof.
  if (!homePosition_) homePosition_ = transform().localPosition();
  if (host_ != 0) startCooldown();
}

void EmojiHandleViewModel::startCooldown() {
  cooldownRoutine_.stop();
  if (object().active()) cooldownRoutine_ = start(runCooldown());
}

void EmojiHandleViewModel::setState(State state) {
  state_ = state;
  // The marker belongs to MOVING and the landing to PLACED. Without the reset, a smile picked up
  // during its landing would go on shrinking under the finger.
  if (state != State::MOVING) engine::destroy(std::exchange(marker_, {}));
  if (state != State::PLACED) {
    landing_.Reset();
    transform().setLocalScale(glm::vec3(1));
  }
  if (state == State::IDLE && homePosition_) transform().setLocalPosition(*homePosition_);
  castShadow(state == State::IDLE ? 0 : 1);  // it lies on the panel, so it vanishes while the smile is away
  NotifyPropertiesChanged({"GetState", "GetTint"});
}

// Counts from the last likes sent to the host, or from when the smile was dropped.
engine::Routine EmojiHandleViewModel::runCooldown() {
  // Without a drop in this visit, the handle is locked first. If the save has no earlier like for
  // this host, the loop ends at once and unlocks it.
  if (!placedAt_) setState(State::COOLDOWN);
  while (true) {
    const base::OffsetDate* last = root_->LocalPlayerInfo->Blob.LastVisitTimes.find(host_);
    if (!placedAt_ && !last) break;
    // While the smile is being moved again, the like is held back. Emptying `placedTile_` makes
    // sure that it is sent once and that `OnDragStarted` no longer picks the smile up.
    const bool isFinal = state_ == State::PLACED && placedTile_ && now() - *placedAt_ >= kCorrectionSeconds;
    if (isFinal && root_->GameboardModel->SendLike)
      root_->GameboardModel->SendLike(*std::exchange(placedTile_, {}), "like");
    const double cooldownSeconds = root_->GameboardModel->ShortLikeCooldown ? kShortCooldownSeconds : kCooldownSeconds;
    // A drop takes precedence over the saved time. 600 seconds after it, 3000 of the usual 3600
    // are left.
    const double left = cooldownSeconds - (now() - (placedAt_ ? *placedAt_ : static_cast<double>(last->unixSeconds())));
    if (left < 0) break;
    secondsLeft_ = static_cast<int32_t>(left);
    NotifyPropertyChanged("GetCooldownSeconds");
    co_yield engine::Seconds{1};
  }
  placedAt_.reset();
  setState(State::IDLE);
}

// ---- dragging ------------------------------------------------------------------------------------------------------

glm::vec3 EmojiHandleViewModel::interfacePosition(const glm::vec2& screen) const {
  return root_->UIContext->UICamera->screenToWorld(glm::vec3(screen, 0));
}

void EmojiHandleViewModel::OnDragStarted(engine::PointerEvent& event) {
  if (state_ == State::COOLDOWN || !root_->UIContext->UICamera) return;
  if (state_ == State::PLACED && placedTile_) setState(State::MOVING);
  // The distance from the finger to the handle's origin, kept during the drag so that the smile
  // doesn't jump.
  grip_ = transform().position() - interfacePosition(event.pressPosition);
}

void EmojiHandleViewModel::OnDragMoved(engine::PointerEvent& event) {
  if (state_ == State::COOLDOWN || state_ == State::PLACED || !root_->UIContext->UICamera) return;
  glm::vec2 movement = event.position - event.pressPosition;
  // The smile lags behind the finger at first. On a screen 1920 high, 37.5 pixels up give a share
  // of 0.5 and a movement of 9.4. At 75 the share reaches 1, so it comes free without a jump.
  // Downward the share is 0 and it keeps its height.
  if (state_ == State::IDLE && movement.y < ToScreenPixels(kStickingPixels)) {
    const float share = std::clamp(movement.y / ToScreenPixels(kStickingPixels), 0.0f, 1.0f);
    movement.y *= share * share;
  }
  transform().setPosition(interfacePosition(event.pressPosition + movement) + grip_);
  GameboardCameraSystem* camera = root_->GameboardCameraSystem;
  if (state_ == State::IDLE) {
    castShadow(std::clamp(std::abs(movement.y) / ToScreenPixels(kPulledOutPixels), 0.0f, 1.0f));
    // It is still IDLE up to this distance, so letting go here just brings the smile home.
    if (std::abs(movement.y) <= ToScreenPixels(kPulledOutPixels)) return;
    camera->Press();
    return setState(State::MOVING);
  }
  markHovered(event);
  if (camera->EdgeDrag) camera->EdgeDrag(event);
}

// The further it is pulled, the larger and paler its shadow, which stays on the panel.
void EmojiHandleViewModel::castShadow(float pulled) {
  if (!dropShadow || !homePosition_) return;
  if (!shadowPosition_) shadowPosition_ = dropShadow->transform().localPosition();
  engine::Transform& shadow = dropShadow->transform();
  // The shadow follows sideways but not up. Half pulled out, its scale is 1 + 0.2 * 0.25 = 1.05
  // and its opacity 0.5.
  shadow.setLocalPosition(*shadowPosition_ + glm::vec3(transform().localPosition().x - homePosition_->x, 0, 0));
  shadow.setLocalScale(glm::vec3(1 + (kShadowGrows - 1) * pulled * pulled));
  dropShadow->getOrAdd<engine::OpacityGroup>().alpha = 1 - pulled;
}

void EmojiHandleViewModel::OnDragStopped(engine::PointerEvent&) {
  if (state_ == State::IDLE && homePosition_) {
    transform().setLocalPosition(*homePosition_);
    castShadow(0);
  }
  if (state_ != State::MOVING) return;
  const auto tile = std::exchange(hovered_, std::nullopt);
  if (tile && root_->GameboardModel->ZoneAt(tile->index) != ZoneType::EMPTY) return dropOnBuilding(*tile);
  if (tile) ShowRefusal(root_->ShownBoard, *tile, "SmileNeedsBuilding");
  // Forgets an earlier placement too: a smile that is picked up again and dropped beside the
  // buildings sends no like, and the countdown goes back to the last one in the save.
  placedTile_.reset();
  placedAt_.reset();
  setState(State::IDLE);
  startCooldown();
}

// ---- the building below --------------------------------------------------------------------------------------------

std::optional<TileCoordinates> EmojiHandleViewModel::buildingAt(const glm::vec2& point) const {
  const ShownBoard* shown = root_->ShownBoard;
  const engine::Camera* camera = root_->UIContext->CityCamera.get();
  if (!shown || !camera) return std::nullopt;
  const engine::Ray ray = camera->ray(point);
  GameboardModel& board = *root_->GameboardModel;
  // The building under the finger goes before the ground behind it. The origin tile stands for the
  // whole building, whichever of its tiles is touched.
  if (const auto building = TouchedBuilding(ray, *shown, *root_->Systems)) return board.GetOriginTile(*building);
  // A level or rising ray doesn't lead down to the ground, and a level one would divide by zero
  // below. From height 10 with a slope of -0.5, the quotient is -20, so the point lies 20
  // directions ahead, at height 0.
  if (ray.direction.y >= 0) return std::nullopt;
  const glm::vec3 ground = ray.from - ray.direction * (ray.from.y / ray.direction.y);
  const glm::vec3 onBoard = shown->root.transform().toLocal(ground);
  float x = onBoard.x, z = onBoard.z;
  board.ConstrainTapCoord(x, z);
  return board.GetOriginTile(TileCoordinates::At(x, z));
}

void EmojiHandleViewModel::markHovered(const engine::PointerEvent& event) {
  const engine::Rect* panel = object().need<engine::Rect>().above();
  const bool isOverPanel = panel && panel->contains(interfacePosition(event.position));
  const auto tile = isOverPanel ? std::nullopt : buildingAt(event.position);
  // Set before the marker is dealt with, so a drop works even without a marker template. Over the
  // panel there is no tile, and letting go cancels.
  hovered_ = tile;
  if (!tile) return engine::destroy(std::exchange(marker_, {}));
  if (!footprint) return;
  if (!marker_) marker_ = &engine::copy(*footprint, &root_->ShownBoard->root);
  const Footprint ground = footprintAt(*root_->Systems, *tile);
  const float x = static_cast<float>(tile->x), z = static_cast<float>(tile->y);
  marker_->transform().setLocalPosition({x + ground.CentreX(), 0.05f, z + ground.CentreZ()});
  marker_->transform().setLocalScale({static_cast<float>(ground.x), 1, static_cast<float>(ground.z)});
}

void EmojiHandleViewModel::dropOnBuilding(TileCoordinates tile) {
  const ShownBoard* shown = root_->ShownBoard;
  if (!shown) return;
  placedTile_ = tile;
  const Footprint ground = footprintAt(*root_->Systems, tile);
  const glm::vec3 middle(static_cast<float>(tile.x) + ground.CentreX(), 0,
                         static_cast<float>(tile.y) + ground.CentreZ());
  roofPosition_ = shown->root.transform().toWorld(middle);
  // Without a roof anchor, the smile hovers over the ground in the middle of the building.
  if (const engine::SceneObject* roof = RoofAnchor(shown->buildings.GetBuilding(tile)))
    roofPosition_.y = roof->transform().position().y;
  if (!emojiSoundId.empty()) RaiseAudio(emojiSoundId);
  setState(State::PLACED);
  // Start of the flight: `followRoof` mixes from here to the place above the roof by
  // `landingShare_`, which the animation below raises from 0 to 1.
  dropPosition_ = glm::vec2(transform().position());
  landingShare_ = 0;
  // First the smile shrinks; then the house shows its joy.
  landing_.Number(
      object(), 0, 1, 0.15f, Ease::EaseOutCubic,
      [this](float share) {
        landingShare_ = share;
        transform().setLocalScale(glm::vec3(glm::mix(1.0f, kPlacedScale, share)));
      },
      0, [this, tile, middle] { celebrate(tile, middle); });
  landing_.ScaleTo(object(), glm::vec3(kPlacedScale * kLandingOvershoot), 0.12f, Ease::EaseOutQuad);
  landing_.ScaleTo(object(), glm::vec3(kPlacedScale), 0.1f, Ease::EaseInOutSine);
  // Has to be set before the countdown restarts, or that would begin in COOLDOWN and lock the
  // smile. A second drop starts the time for corrections anew.
  placedAt_ = now();
  startCooldown();
}

void EmojiHandleViewModel::celebrate(TileCoordinates tile, const glm::vec3& middle) const {
  const ShownBoard* shown = root_->ShownBoard;
  if (!shown) return;
  if (engine::SceneObject* loved = shown->buildings.GetBuilding(tile)) Bounce::Begin(*loved);
  if (MergeEffectPrefab) engine::copy(*MergeEffectPrefab, &shown->root).transform().setLocalPosition(middle);
}

void EmojiHandleViewModel::onLateUpdate() {
  if (state_ == State::PLACED) followRoof();
}

void EmojiHandleViewModel::followRoof() {
  const UIContext& context = *root_->UIContext;
  if (!context.CityCamera || !context.UICamera) return;
  // Goes from the city through the screen to the interface, again in each late update, as the
  // camera may move. The distance shrinks with the smile: at a scale of 0.42 it is about 39 units
  // instead of 92.
  const glm::vec3 roof = interfacePosition(glm::vec2(context.CityCamera->worldToScreen(roofPosition_)));
  const float size = transform().localScale().y;
  const glm::vec2 position(roof.x, roof.y + kHoverUnits * size),
      half = object().need<engine::Rect>().size() * (size / 2);
  const glm::vec2 target = position + overlayPlace_.MoveAside(OverlayKind::Pointer, {position - half, position + half});
  transform().setPosition(glm::vec3(glm::mix(dropPosition_, target, landingShare_), 0));
}

void EmojiHandleViewModel::onDestroyed() {
  // The marker is a child of the board, not of this handle, so it has to be removed separately.
  engine::destroy(marker_);
  ViewModelBase::onDestroyed();
}

void RegisterEmojiHandle() { engine::registerComponent<EmojiHandleViewModel>(); }

}  // namespace game
