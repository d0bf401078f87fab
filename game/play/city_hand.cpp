/*
 * Turns pointer events into actions on the city. A press that rests long enough lifts a building,
 * a click goes to the first taker in a fixed order, and a drag belongs either to the screen's tool
 * or to the camera. stroke_ remembers which of the two has it, and pressed_ is set while a press
 * may still become a lift. showHeld draws the building in hand whenever the screen reports a
 * change.
 */
#include "game/play/city_hand.h"

#include <cmath>
#include <glm/geometric.hpp>

#include "engine/draw/mesh_renderer.h"
#include "engine/scene/assets.h"
#include "engine/scene/frame_time.h"
#include "engine/scene/world.h"
#include "game/data/records/building.h"
#include "game/play/city_life.h"
#include "game/view/board_touch.h"
#include "game/view/building_action.h"
#include "game/view/life/bounce.h"
#include "game/view/markers/building_markers.h"

namespace game {

using engine::PointerEvent;
using engine::SceneObject;

namespace {
constexpr double kLiftSeconds = 0.35;
constexpr float kLiftHeight = 0.6f;
constexpr float kStill = 16;  // pixels that a resting finger may stray
}  // namespace

// Fills board_ and models_ together with the Refs; other methods test eye_ or screen_ and then
// read the two optionals without a test of their own.
void CityHand::Begin(CityScreen& screen, GameboardCameraController& eye, const ShownBoard& board,
                      const BoardModels& models, BuildingMarkers& markers, CityLife& life) {
  screen_ = engine::Ref<CityScreen>(&screen);
  eye_ = engine::Ref<GameboardCameraController>(&eye);
  life_ = engine::Ref<CityLife>(&life);
  board_.emplace(board);
  models_.emplace(models);
  markers_ = engine::Ref<BuildingMarkers>(&markers);
  heldChanged_ = screen.HeldChanged.on([this] { showHeld(); });
}

// A building or a sign that one sees there, also where the ground behind it belongs to others. Plans and strokes mean
// the ground.
std::optional<TileCoordinates> CityHand::thingAt(const glm::vec2& point) const {
  const auto* camera = eye_->object().below<engine::Camera>();
  if (!camera || models_->plan.BuildMode.Value() != BuildModeType::NONE || screen_->Held()) return std::nullopt;
  const engine::Ray ray = camera->ray(point);
  return touched(ray, *board_, *models_);
}

// Falls back to the ground when no thing is touched, and gives nothing where the ray misses both.
std::optional<TileCoordinates> CityHand::tileAt(const glm::vec2& point) const {
  if (const auto thing = eye_ ? thingAt(point) : std::nullopt) return thing;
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
  // Cleared before Lift, so that one press tries to lift once, even if nothing there can be
  // lifted.
  pressed_.reset();
  if (tile && screen_->Lift(*tile)) stroke_ = Stroke::Tool;  // the same finger goes on with it
}

void CityHand::OnPointerReleased(PointerEvent&) {
  pressed_.reset();
  if (!dragging_) letGo();  // else the finger has only become a stroke
}

// The first taker ends the click: a held building is let go, then come agents, things that pop,
// the building's own action and the markers, and what is left goes to the screen. While planning,
// agents, actions and markers are passed over.
void CityHand::OnPointerClicked(PointerEvent& event) {
  pressed_.reset();
  if (!screen_) return;
  if (screen_->Held()) return letGo();
  if (eye_) eye_->OnGameboardClick();
  const bool plans = models_->plan.BuildMode.Value() != BuildModeType::NONE;
  const auto* camera = eye_ ? eye_->object().get<engine::Camera>() : nullptr;
  if (!plans && life_ && camera && life_->Tap(*camera, event.position)) return;
  const auto tile = tileAt(event.position);
  if (!tile || board_->city.HandlePop(*tile)) return;
  if (!plans) {
    AnswerTouch(*board_, *models_, *tile);
    const TileCoordinates origin = models_->board.GetOriginTile(*tile);
    const SceneObject* building = board_->city.GetBuilding(origin);
    if (auto* action = building ? building->get<IBuildingAction>() : nullptr; action && action->HandleTap(origin)) return;
  }
  // Markers are asked by origin tile, while the screen gets the tile that was touched.
  if (plans || !markers_ || !markers_->HandleClick(models_->board.GetOriginTile(*tile))) screen_->Tap(*tile);
}

void CityHand::OnDragStarted(PointerEvent& event) {
  dragging_ = true;
  // Taken from where the finger came down, since it has already moved by the time a drag starts.
  const auto tile = tileAt(event.pressPosition);
  stroke_ = screen_ && tile && screen_->BeginDrag(*tile) ? Stroke::Tool : Stroke::Camera;
  if (stroke_ == Stroke::Camera && eye_) eye_->HandleDragBegin(event.pressPosition);
}

void CityHand::OnDragMoved(PointerEvent& event) {
  // A drag that stays within 16 pixels can still become a lift; onUpdate then changes the stroke
  // from camera to tool.
  if (glm::distance(event.position, event.pressPosition) > kStill) pressed_.reset();
  if (stroke_ == Stroke::Camera && eye_) eye_->HandleDrag(event);
  if (stroke_ != Stroke::Tool || !screen_) return;
  if (const auto tile = tileAt(event.position)) screen_->Drag(*tile);
}

void CityHand::OnDragStopped(PointerEvent&) {
  // The camera is told even after a stroke of the tool, as a lift may have taken over a drag that
  // the camera had begun.
  if (eye_) eye_->HandleDragEnd();
  dragging_ = false;
  letGo();
}

void CityHand::letGo() {
  stroke_ = Stroke::None;
  if (screen_) screen_->EndDrag();
}

void CityHand::OnTwistPinch(PointerEvent& pair) {
  if (eye_) eye_->OnTwistPinch(pair);
}

void CityHand::OnBeginTiltPeek(PointerEvent&) {
  if (eye_) eye_->OnBeginTiltPeek();
}

void CityHand::OnTiltPeek(PointerEvent& middle) {
  if (eye_) eye_->OnTiltPeek(middle);
}

void CityHand::OnEndTiltPeek(PointerEvent&) {
  if (eye_) eye_->HandleDragEnd();
}

void CityHand::OnScroll(glm::vec2 position, float scrollAmount) {
  if (eye_) eye_->OnScroll(position, scrollAmount);
}

// The building floats over the tile where it would come down; its place on the board is empty meanwhile.
void CityHand::showHeld() {
  // The frames are made anew at each change, as the merge targets may differ.
  for (const auto& frame : std::exchange(frames_, {})) engine::destroy(frame);
  const HeldBuilding* held = screen_->Held();
  if (!held) {
    if (!held_) return;
    engine::destroy(held_);
    held_ = {};
    // Raised after the copy is gone, so that the board can fill the tile again that
    // ForceSpawnEmpty had cleared.
    return models_->board.OnChanged.raise(lifted_);  // it may stand where it was
  }
  if (!held_) {
    SceneObject* standing = board_->city.GetBuilding(held->Origin());
    if (!standing) return;
    lifted_ = held->Origin();
    if (markers_) markers_->Dismiss(lifted_);
    // The copy must be made before ForceSpawnEmpty clears the place it is taken from.
    held_ = engine::Ref<SceneObject>(&engine::copy(*standing, &board_->root));
    held_->setActive(true);  // the plan has hidden the one that stands there
    board_->city.ForceSpawnEmpty(lifted_);
  }
  const ProtoBuilding& building = ProtoBuilding::Find(models_->db, held->Data().Id.value_or(""));
  // Follows the target, not the origin: the building hovers 0.6 above the centre of where its
  // footprint would land.
  held_->transform().setLocalPosition(footprintCentre(held->Target(), building, held->Rotation()) +
                                      glm::vec3(0, kLiftHeight, 0));
  const auto frame = engine::load<SceneObject>("models/merge_frame");
  if (!frame) return;
  // All of its kind glow at once; those that would join stand in a larger frame.
  TileSet twins = held->CannotAfford();
  if (const TileSet* all = models_->board.GetTilesById(held->Data().Id.value_or(""))) {
    for (const int32_t tile : *all) twins.add(tile);
  }
  for (const int32_t tile : twins) {
    // The place that the held building came from gets no frame.
    if (tile == held->Origin().index) continue;
    const bool joins = std::ranges::count(held->MergeTargets(), tile) > 0;
    SceneObject& made = engine::copy(*frame, &board_->root);
    made.transform().setPosition(middleOf(board_->root.transform(), TileCoordinates(tile)) + glm::vec3(0, 0.05f, 0));
    made.transform().setLocalScale(glm::vec3(joins ? 1.14f : 1.0f));
    made.each<engine::MeshRenderer>([](engine::MeshRenderer& part) { part.order = 1; });  // over the lawn
    frames_.emplace_back(&made);
  }
}

}  // namespace game
