// A bubble of the interface that points at something in the city: coins on a roof, a visitor's gift. It follows that
// object across the screen, smaller when the camera is far, and hides under screens that do not own it. A tap goes to
// its owner; a drag or a long hold goes to the city behind it.
//
//   GuitarPick& bubble = GuitarPick::Spawn("BuildingCollectGuitarPick");
//   bubble.Follow = house;
//   bubble.Owner = anchor;   // GuitarPick::Kill(anchor) takes it away again
#pragma once

#include <set>

#include "engine/motion/curve.h"
#include "engine/scene/object.h"
#include "engine/ui/pointer/pointer_handlers.h"
#include "game/data/observable/observable.h"
#include "game/shell/bindable.h"
#include "game/ui/context/overlay_place.h"

namespace engine {
class Camera;
}

namespace game {

class GameController;

class GuitarPick final : public engine::Component,
                         public engine::IPressHandler,
                         public engine::IHoldHandler,
                         public engine::IReleaseHandler,
                         public engine::IClickHandler,
                         public engine::IAllowsDragInput {
 public:
  static constexpr int kLateOrder = engine::UpdateOrder::Followers;  // the camera has moved by then

  float MaxZoomScale = 1, MinZoomScale = 0.25f;  // near and far
  engine::Curve scaleCurve;                      // size by camera zoom
  glm::vec3 FollowOffset{0};
  glm::vec2 ZoomOffset{0};                   // in city units: towards the screen's top along the ground, and upwards
  glm::vec2 KeepsInside{0};                  // half width, and height (negative if it hangs down), kept on the screen
  float MaxShift = 0;                        // how far it may move to be in the `FreeRoom`; infinite: it always is
  engine::Ref<engine::SceneObject> Content;  // its visible part
  engine::Ref<engine::SceneObject> Tail;     // needs `KeepsInside`: points at the object, also sideways

  engine::Ref<engine::SceneObject> Follow, Owner;
  std::function<bool()> isVisible;             // if empty, always visible
  base::Event<> OnHidden;                      // raised in each frame in which it is not wanted
  float RoomScale = 1;                         // scale from 0 (hidden) to 1
  bool IsWanted() const { return isWanted_; }  // should be visible if there is room
  float Depth() const { return depth_; }
  float FullScale() const { return scale_; }
  engine::Box OccupiedBox() const;  // its area in interface units by `KeepsInside`, with the object it points at
  void SetLayer(const GameController& screen) { screens_.insert(&screen); }

  static GuitarPick& Spawn(std::string_view dialogId);  // by the id of the template's record; throws NotFound
  void Leave();                                         // removes it; its picture shrinks away
  static std::vector<GuitarPick*> OwnedBy(const engine::SceneObject& owner);
  static void Kill(const engine::SceneObject& owner);
  static void KillLayer(const GameController& screen);

  void LateTick();
  void onLateUpdate() override { LateTick(); }
  void onCreated() override;
  void onDestroyed() override;
  void OnPointerPressed(engine::PointerEvent& event) override;
  void OnPointerHeld(engine::PointerEvent& event) override;
  void OnPointerReleased(engine::PointerEvent& event) override;
  void OnPointerClicked(engine::PointerEvent& event) override;

 private:
  float scaleForZoom() const;
  // Keeps the whole bubble on the screen, and beside the building if it would cover that.
  glm::vec2 placeInside(glm::vec2 position, const engine::Camera& interface) const;
  void orderAmongSiblings();
  void updateContent();  // shows or hides it
  bool shrinkAway();
  void pointTail(const glm::vec2& thing) const;
  std::set<const GameController*> screens_;
  glm::vec3 target_{0};  // the point of the city that it follows
  float depth_ = 0, scale_ = 1;
  float shrinkShare_ = 0, shrinkStartScale_ = 0;  // while it shrinks: the share left, and the scale at the beginning
  bool isWanted_ = false;
  OverlayPlace overlayPlace_;  // for bubbles with a plate
  double pressedAt_ = 0;
  bool wasPassedOn_ = false;  // the touch goes to the city behind
};

}  // namespace game

AUTHORED(GuitarPick, MaxZoomScale, MinZoomScale, scaleCurve, FollowOffset, ZoomOffset, KeepsInside, MaxShift, Content,
         Tail);
