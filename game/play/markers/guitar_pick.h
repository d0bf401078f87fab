// A bubble of the interface that points at a thing of the city: coins on a roof, a visitor's gift. It follows the thing
// across the screen, smaller when the camera is far, and hides under screens that do not own it. A tap goes to its
// owner; a drag or a long hold means the city behind it.
//
//   GuitarPick& bubble = GuitarPick::Spawn("BuildingCollectGuitarPick");
//   bubble.Follow = house;
//   bubble.Owner = handle;   // GuitarPick::Kill(handle) takes it away again
#pragma once

#include <set>

#include "engine/motion/curve.h"
#include "engine/scene/object.h"
#include "engine/ui/pointer/roles.h"
#include "game/data/observable/observable.h"
#include "game/shell/bindable.h"
#include "game/ui/context/place_over_city.h"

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

  float MaxZoomScale = 1, MinZoomScale = 0.7f;  // near and far
  engine::Curve scaleCurve;                     // over the camera's zoom
  glm::vec3 FollowOffset{0};
  glm::vec2 ZoomOffset{0};   // in the city: along the ground, up the screen; and straight up
  glm::vec2 KeepsInside{0};  // half its width and its height, negative when it hangs: so much stays on the screen
  float Strays = 0;          // so far it leaves its place rather than go out of sight, see `FreeRoom`
  engine::Ref<engine::SceneObject> Content;  // what one sees of it
  engine::Ref<engine::SceneObject> Tail;     // of what `KeepsInside`: points at the thing, also from beside it

  engine::Ref<engine::SceneObject> Follow, Owner;
  std::function<bool()> isVisible;           // none: always
  base::Event<> OnHidden;                    // in each frame that it is
  float Room = 1;                            // of its size; nothing of it is left at 0
  bool IsWanted() const { return wanted_; }  // it is to be seen, if there is room
  float Depth() const { return depth_; }
  float FullScale() const { return scale_; }
  engine::Box Reach() const;  // what `KeepsInside` says, on the interface, and what it points at
  void SetLayer(const GameController& screen) { screens_.insert(&screen); }

  static GuitarPick& Spawn(std::string_view dialogId);  // the record names the template; throws NotFound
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
  void orderAmongSiblings();
  void pointTail(const glm::vec2& thing) const;
  std::set<const GameController*> screens_;
  float depth_ = 0, scale_ = 1;
  bool wanted_ = false;
  PlaceOverCity over_;  // of a plate
  double pressedAt_ = 0;
  bool passedOn_ = false;  // the finger means what lies behind
};

}  // namespace game

AUTHORED(GuitarPick, MaxZoomScale, MinZoomScale, scaleCurve, FollowOffset, ZoomOffset, KeepsInside, Strays, Content,
         Tail);
