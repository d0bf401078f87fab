#include "game/play/city_hand.h"

#include <cmath>
#include <glm/geometric.hpp>

#include "engine/scene/assets.h"
#include "engine/scene/frame_time.h"
#include "engine/scene/world.h"
#include "game/data/records/building.h"
#include "game/play/city_life.h"
#include "game/view/life/bounce.h"

namespace game {

using engine::PointerEvent;
using engine::SceneObject;

namespace {
constexpr double kLiftSeconds = 0.35;
constexpr float kLiftHeight = 0.45f, kStepOfWheel = 0.88f, kWheel = 100;
constexpr float kStill = 16;  // pixels that a resting finger may stray
}  // namespace

void CityHand::Begin(CityScreen& screen, CityEye& eye, const ShownBoard& board, const BoardModels& models,
                     CityLife& life) {
  screen_ = engine::Ref<CityScreen>(&screen);
  eye_ = engine::Ref<CityEye>(&eye);
  life_ = engine::Ref<CityLife>(&life);
  board_.emplace(board);
  models_.emplace(models);
  heldChanged_ = screen.HeldChanged.on([this] { showHeld(); });
}

std::optional<TileCoordinates> CityHand::tileAt(const glm::vec2& point) const {
  const auto ground = eye_ ? eye_->groundAt(point) : std::nullopt;
  return ground ? std::optional(game::tileAt(board_->root.transform(), *ground)) : std::nullopt;
}

void CityHand::OnPointerPressed(PointerEvent& event) {
  pressed_ = event.position;
  pressedAt_ = engine::frameTime().realNow;
}

void CityHand::onUpdate() {
  if (!pressed_ || !screen_ || stroke_ == Stroke::Tool || engine::frameTime().realNow - pressedAt_ < kLiftSeconds)
    return;
  const auto tile = tileAt(*pressed_);
  pressed_.reset();
  if (tile && screen_->Lift(*tile)) stroke_ = Stroke::Tool;  // the same finger goes on with it
}

void CityHand::OnPointerReleased(PointerEvent&) {
  pressed_.reset();
  if (!dragging_) letGo();  // else the finger has only become a stroke
}

void CityHand::OnPointerClicked(PointerEvent& event) {
  pressed_.reset();
  if (!screen_) return;
  if (screen_->Held()) return letGo();
  const bool plans = models_->plan.BuildMode.Value() != BuildModeType::NONE;
  const auto* camera = eye_ ? eye_->object().get<engine::Camera>() : nullptr;
  if (!plans && life_ && camera && life_->Tap(*camera, event.position)) return;
  const auto tile = tileAt(event.position);
  if (!tile || board_->city.HandlePop(*tile)) return;
  if (!plans) AnswerTouch(*board_, *models_, *tile);
  screen_->Tap(*tile);
}

void CityHand::OnDragStarted(PointerEvent& event) {
  dragging_ = true;
  const auto tile = tileAt(event.pressPosition);
  stroke_ = screen_ && tile && screen_->BeginDrag(*tile) ? Stroke::Tool : Stroke::Camera;
  last_ = event.pressPosition;
}

void CityHand::OnDragMoved(PointerEvent& event) {
  if (glm::distance(event.position, event.pressPosition) > kStill) pressed_.reset();
  if (stroke_ == Stroke::Camera && eye_) eye_->drag(last_, event.position);
  last_ = event.position;
  if (stroke_ != Stroke::Tool || !screen_) return;
  if (const auto tile = tileAt(event.position)) screen_->Drag(*tile);
}

void CityHand::OnDragStopped(PointerEvent&) {
  dragging_ = false;
  letGo();
}

void CityHand::letGo() {
  stroke_ = Stroke::None;
  if (screen_) screen_->EndDrag();
}

// The ground between two fingers grows and shrinks with their distance.
void CityHand::OnTwistPinch(PointerEvent& pair) {
  const float now = pair.position.y, before = now + pair.delta.y;
  if (eye_ && now > 1 && before > 1) eye_->zoom(before / now);
}

void CityHand::OnScroll(glm::vec2, float scrollAmount) {
  if (eye_) eye_->zoom(std::pow(kStepOfWheel, scrollAmount / kWheel));
}

// The building floats over the tile where it would come down; its place on the board is empty meanwhile.
void CityHand::showHeld() {
  for (const auto& frame : std::exchange(frames_, {})) engine::destroy(frame);
  const HeldBuilding* held = screen_->Held();
  if (!held) {
    if (!held_) return;
    engine::destroy(held_);
    held_ = {};
    return models_->board.OnChanged.raise(lifted_);  // it may stand where it was
  }
  if (!held_) {
    SceneObject* standing = board_->city.GetBuilding(held->Origin());
    if (!standing) return;
    lifted_ = held->Origin();
    held_ = engine::Ref<SceneObject>(&engine::copy(*standing, &board_->root));
    board_->city.ForceSpawnEmpty(lifted_);
  }
  const ProtoBuilding& building = ProtoBuilding::Find(models_->db, held->Data().Id.value_or(""));
  held_->transform().setLocalPosition(footprintCentre(held->Target(), building, held->Rotation()) +
                                      glm::vec3(0, kLiftHeight, 0));
  const auto frame = engine::load<SceneObject>("models/merge_frame");
  if (!frame) return;
  for (const int32_t tile : held->MergeTargets()) {
    SceneObject& made = engine::copy(*frame, &board_->root);
    made.transform().setPosition(middleOf(board_->root.transform(), TileCoordinates(tile)) + glm::vec3(0, 0.05f, 0));
    frames_.emplace_back(&made);
  }
}

}  // namespace game
