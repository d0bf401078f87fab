/*
 * Keeps a bubble over the thing in the city that it marks. A late update projects the followed
 * point into the interface, scales the bubble by zoom, pushes it inside the screen or the free
 * room, moves it towards its drawing order and shows or hides its content. MakesRoom runs after
 * that, reads depth and wish to be seen, and writes RoomScale for the next late update. A quick
 * tap goes to the owner, a longer hold to the city.
 */
#include "game/play/markers/guitar_pick.h"

#include "engine/scene/frame_time.h"
#include "engine/scene/world.h"
#include "engine/ui/graphic.h"
#include "engine/ui/opacity_group.h"
#include "engine/ui/pointer/event_system.h"
#include "game/input/input_system.h"
#include "game/play/markers/leaving_bubble.h"
#include "game/play/markers/makes_room.h"
#include "game/shell/model_root.h"
#include "game/ui/context/dialog_data.h"
#include "game/ui/context/free_room.h"
#include "game/ui/context/ui_context.h"
#include "game/ui/screens/to_do_list.h"
#include "game/view/camera/gameboard_camera_system.h"

namespace game {

using engine::SceneObject;

static std::vector<GuitarPick*> existingBubbles;

void GuitarPick::onCreated() { existingBubbles.push_back(this); }
void GuitarPick::onDestroyed() { std::erase(existingBubbles, this); }

// The content stays inactive until a late update has placed the bubble, so it does not flash at
// the template's position. The caller must set Follow before that update, or the bubble removes
// itself.
GuitarPick& GuitarPick::Spawn(std::string_view dialogId) {
  SceneObject* instance = SpawnFromRecord(dialogId, UIContext::Instance().GuitarPickRoot.get());
  if (!instance) throw base::NotFound("There is no marker " + std::string(dialogId) + ", or no parent for it.");
  instance->rename(dialogId);
  auto* bubble = instance->below<GuitarPick>(engine::Search::All);
  if (!bubble) throw base::NotFound("The template of " + std::string(dialogId) + " has no GuitarPick.");
  if (bubble->Content) bubble->Content->setActive(false);
  if (bubble->object().get<MakesRoom>()) bubble->RoomScale = 0;  // until MakesRoom has found some
  return *bubble;
}

std::vector<GuitarPick*> GuitarPick::OwnedBy(const SceneObject& owner) {
  std::vector<GuitarPick*> owned;
  std::ranges::copy_if(existingBubbles, std::back_inserter(owned),
                       [&](const GuitarPick* bubble) { return bubble->Owner.get() == &owner; });
  return owned;
}

// A visible bubble hands its whole object to LeavingBubble, which removes this component and later
// destroys the object. A hidden one has nothing to shrink and is destroyed directly.
void GuitarPick::Leave() {
  if (gone()) return;
  const bool isSeen = Content && Content->active() && transform().localScale().x > 0;
  if (!isSeen) return engine::destroy(engine::Ref<SceneObject>(&object()));
  LeavingBubble::Begin(object(), target_,
                       screens_.empty() ? LeavingBubble::kSeconds : LeavingBubble::kSecondsWithScreen);
}

void GuitarPick::Kill(const SceneObject& owner) {
  for (GuitarPick* bubble : OwnedBy(owner)) bubble->Leave();
}

void GuitarPick::KillLayer(const GameController& screen) {
  // Goes through a copy, because Leave destroys bubbles or their components, and onDestroyed
  // erases from the list.
  for (GuitarPick* bubble : std::vector(existingBubbles)) {
    if (bubble->screens_.contains(&screen)) bubble->Leave();
  }
}

// Shrinks the bubble while another screen is open, or it is not wanted. Returns false once nothing is left of it.
bool GuitarPick::shrinkAway() {
  const float seconds = ToDoList::Instance().Controller() ? LeavingBubble::kSecondsWithScreen : LeavingBubble::kSeconds;
  // At 60 frames per second and 0.2 seconds, each frame takes off about 0.083, so it is gone after
  // about 12 frames.
  shrinkShare_ = std::max(shrinkShare_ - engine::frameSeconds() / seconds, 0.0f);
  transform().setLocalScale(glm::vec3(shrinkStartScale_ * shrinkShare_));
  return shrinkShare_ > 0;
}

void GuitarPick::LateTick() {
  const UIContext& context = UIContext::Instance();
  if (!Follow) return Leave();
  if (!context.CityCamera || !context.UICamera) return;
  const glm::vec3 up = context.CityCamera->transform().up();
  // The camera's up vector, laid flat on the ground. The lower limit avoids a division by zero
  // when the camera looks level.
  const glm::vec3 forward = glm::vec3(up.x, 0, up.z) / std::max(std::hypot(up.x, up.z), 1e-3f);
  target_ = Follow->transform().position() + FollowOffset + forward * ZoomOffset.x + glm::vec3(0, ZoomOffset.y, 0);
  glm::vec3 screen = context.CityCamera->worldToScreen(target_);
  constexpr float kLeastDepth = 0.1f;
  if ((KeepsInside.x > 0 || MaxShift == INFINITY) && screen.z < kLeastDepth) {  // behind the camera: below the picture
    // A step along the ground changes the depth by its length times the dot product: from depth
    // -5, with a product of 0.5, the target moves 10.2 units to reach 0.1.
    target_ += forward * ((kLeastDepth - screen.z) / glm::dot(forward, context.CityCamera->transform().forward()));
    screen = context.CityCamera->worldToScreen(target_);
  }
  depth_ = screen.z;
  scale_ = scaleForZoom();
  transform().setLocalScale(glm::vec3(scale_ * RoomScale));

  const glm::vec2 aimed(context.UICamera->screenToWorld({screen.x, screen.y, 0}));
  glm::vec2 position = aimed;
  if (KeepsInside.x > 0) {
    position = placeInside(aimed, *context.UICamera);
    if (Tail) pointTail((aimed - position) / scale_);
  }
  if (MaxShift > 0) {
    const engine::Box plate = object().need<engine::Rect>().box();
    const glm::vec2 middle = position + plate.centre() * scale_;
    const glm::vec2 shift = FreeRoom::NearestCentre(middle, plate.size() * scale_ * 0.5f) - middle;
    // With a MaxShift of 30 and a free place 120 away, it goes a quarter of the way; an infinite
    // MaxShift gives the full shift.
    if (const float away = glm::length(shift); away > 0) position += shift * std::min(MaxShift / away, 1.0f);
  }
  transform().setPosition({position, 0});
  orderAmongSiblings();
  if (Content) updateContent();
}

// Without a curve, zoom 0 gives MinZoomScale and 1 gives MaxZoomScale; with the default limits,
// 0.5 gives 0.625. If there is no camera system, the zoom counts as 1.
float GuitarPick::scaleForZoom() const {
  const ModelRoot* root = ModelRoot::Current();
  const GameboardCameraSystem* camera = root ? root->GameboardCameraSystem : nullptr;
  const float zoom = camera ? camera->Zoom.Value() + camera->ExtraZoom.Value() : 1;
  const float share = scaleCurve.empty() ? std::clamp(zoom, 0.0f, 1.0f) : scaleCurve.at(zoom);
  return MinZoomScale + (MaxZoomScale - MinZoomScale) * share;
}

glm::vec2 GuitarPick::placeInside(glm::vec2 position, const engine::Camera& interface) const {
  const glm::vec2 low(interface.viewportToWorld({0, 0, 0})), high(interface.viewportToWorld({1, 1, 0}));
  const glm::vec2 room = KeepsInside * scale_, tip = position;
  const float floor = low.y + std::max(-room.y, 0.0f);
  // std::clamp needs ordered limits, so the outer max raises the upper one if the bubble is taller
  // than the screen; the lower edge then wins.
  position.y = std::clamp(position.y, floor, std::max(high.y - std::max(room.y, 0.0f), floor));
  // If the edge pushes it down onto its own building, move it to the side with more room.
  const float sideShift = FreeRoom::ShiftOffHouse(tip.y - position.y, room.x, scale_);
  position.x += 2 * tip.x > low.x + high.x ? -sideShift : sideShift;
  position.x = std::clamp(position.x, low.x + room.x, std::max(high.x - room.x, low.x + room.x));
  return position;
}

void GuitarPick::updateContent() {
  const GameController* top = ToDoList::Instance().Controller();
  const bool isBeforeCamera = depth_ > 0;
  isWanted_ = isBeforeCamera && (!isVisible || isVisible()) && (!top || screens_.contains(top));
  const bool isShown = isWanted_ && RoomScale > 0;
  if (isWanted_) {
    // A bubble that is wanted but has no room gets share 0, so it does not reappear just to shrink
    // when a screen opens.
    shrinkShare_ = isShown ? 1.0f : 0.0f;
    shrinkStartScale_ = scale_ * RoomScale;
  }
  // The order matters: shrinkAway changes the share and the scale, so it may run only for a bubble
  // that is not shown. It replaces the scale that LateTick has set before.
  const bool staysActive = isShown || (shrinkShare_ > 0 && isBeforeCamera && shrinkAway());
  if (Content->activeSelf() != staysActive) Content->setActive(staysActive);
  if (staysActive) Content->getOrAdd<engine::OpacityGroup>().takesTouches = isShown;
  if (auto* touched = object().get<engine::NonDrawingGraphic>()) touched->touchTarget = isShown;
  if (!isWanted_) OnHidden.raise();
  if (isShown && KeepsInside.x > 0) overlayPlace_.Take(OverlayKind::Opened, OccupiedBox());
}

// With KeepsInside (100, 200) and scale 0.5, the box reaches 50 to each side, 100 above the tip
// and 85 below it. A bubble that hangs down gets no extra space for the building.
engine::Box GuitarPick::OccupiedBox() const {
  constexpr float kBuildingHeight = 170;  // kept free below its tip
  const glm::vec2 reach = KeepsInside * scale_, tip(transform().position());
  return {tip + glm::vec2(-reach.x, reach.y > 0 ? -kBuildingHeight * scale_ : reach.y),
          tip + glm::vec2(reach.x, std::max(reach.y, 0.0f))};
}

// `thing`: its position relative to the end of the tail, when that hangs from the middle of the plate.
void GuitarPick::pointTail(const glm::vec2& thing) const {
  constexpr float kTailLength = 30, kFromCorners = 45, kScreenMargin = 12;
  constexpr float kBelowRoof = 30, kLowest = 72, kHighest = 150;  // when the tail points sideways
  auto& tail = Tail->need<engine::Rect>();
  // With KeepsInside.x at 112, half is 100: a thing at x 60 puts the tail at 55, and one at -130
  // turns it by -90 degrees at x -130. KeepsInside.x must be at least 57, or the limits for the
  // tail below the plate would cross.
  const float half = KeepsInside.x - kScreenMargin, side = thing.x < 0 ? -1.0f : 1.0f;
  const bool isBeside = std::abs(thing.x) > half;
  tail.setAnchored(isBeside
                       ? glm::vec2(side * (half + kTailLength), std::clamp(thing.y - kBelowRoof, kLowest, kHighest))
                       : glm::vec2(std::clamp(thing.x, kFromCorners - half, half - kFromCorners), 0));
  Tail->transform().setLocalEuler({0, 0, isBeside ? side * 90 : 0});
}

static float orderOf(const SceneObject& bubble, float depth) {
  constexpr float kDepthBehindAll = 1e4f;
  const auto* room = bubble.get<MakesRoom>();
  return room && room->TargetMoves ? depth + kDepthBehindAll : depth;
}

// The nearest bubble is drawn last. Each bubble moves at most one step per frame before those farther away, so the
// order settles within a few frames and then stays.
void GuitarPick::orderAmongSiblings() {
  SceneObject* root = object().parent();
  const int index = object().siblingIndex();
  if (!root || index <= 0) return;
  SceneObject* previousBubble = root->children()[static_cast<size_t>(index - 1)];
  const auto* previousPick = previousBubble->get<GuitarPick>();
  // If the previous bubble has depth 20 and this one 35, this one steps back to be drawn earlier.
  // The small tolerance stops bubbles of nearly equal depth from swapping in every frame.
  if (previousPick && orderOf(*previousBubble, previousPick->depth_) < orderOf(object(), depth_) - 1e-3f)
    object().setSiblingIndex(index - 1);
}

// Passes a touch on to the city, if the city accepts input now.
template <class Role>
static void passToCity(void (Role::*call)(engine::PointerEvent&), engine::PointerEvent& event) {
  InputSystem& input = InputSystem::Instance();
  if (!input.CheckEnabledUI(input.CatchAllObject.get())) return;
  engine::eachWithRole<Role>(*input.CatchAllObject, [&](Role& role) { (role.*call)(event); });
}

void GuitarPick::OnPointerPressed(engine::PointerEvent&) {
  pressedAt_ = engine::frameTime().now;
  wasPassedOn_ = false;
}

// Holds are dropped until the touch is too long for a tap. Then the city gets the delayed press
// first and the hold after it, so it sees a complete touch.
void GuitarPick::OnPointerHeld(engine::PointerEvent& event) {
  constexpr double kTapSeconds = 0.25;  // longer than a slow tap
  if (!wasPassedOn_ && engine::frameTime().now - pressedAt_ < kTapSeconds) return;
  if (!std::exchange(wasPassedOn_, true)) passToCity(&engine::IPressHandler::OnPointerPressed, event);
  passToCity(&engine::IHoldHandler::OnPointerHeld, event);
}

void GuitarPick::OnPointerReleased(engine::PointerEvent& event) {
  if (std::exchange(wasPassedOn_, false)) passToCity(&engine::IReleaseHandler::OnPointerReleased, event);
}

void GuitarPick::OnPointerClicked(engine::PointerEvent& event) {
  const auto* others = object().get<MakesRoom>();
  // Collected before the owner reacts, since its handlers may remove bubbles; the references are
  // checked again below. A represented bubble has given way itself and so represents none, which
  // ends the recursion after one level.
  const auto represented = others ? others->RepresentedPicks() : std::vector<engine::Ref<GuitarPick>>();
  if (Owner)
    engine::eachWithRole<engine::IClickHandler>(*Owner,
                                                [&](engine::IClickHandler& role) { role.OnPointerClicked(event); });
  for (const auto& other : represented)
    if (other) other->OnPointerClicked(event);
}

}  // namespace game
