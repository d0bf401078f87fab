// Handles taps on objects that are not buttons.
#pragma once

#include "engine/ui/pointer/pointer_handlers.h"
#include "engine/ui/widgets/listener.h"
#include "game/input/locks.h"
#include "game/ui/binding/function_binders.h"
#include "game/ui/binding/view_model.h"

namespace game {

// Takes every touch and ignores it, so that the city behind a sheet gets none.
class InputBlocker final : public engine::Component,
                           public engine::IPressHandler,
                           public engine::IReleaseHandler,
                           public engine::IClickHandler,
                           public engine::IDragStartHandler,
                           public engine::IDragMoveHandler,
                           public engine::IDragStopHandler {
 public:
  static constexpr std::string_view kLayer = "InputBlocker";
  void onCreated() override;
  void OnPointerPressed(engine::PointerEvent&) override {}
  void OnPointerReleased(engine::PointerEvent&) override {}
  void OnPointerClicked(engine::PointerEvent&) override {}
  void OnDragStarted(engine::PointerEvent&) override {}
  void OnDragMoved(engine::PointerEvent&) override {}
  void OnDragStopped(engine::PointerEvent&) override {}
};

// A picture or a card that can be tapped inside a list; the list can still be dragged there.
class TapReceiver final : public engine::Component, public engine::IClickHandler, public engine::IAllowsDragInput {
 public:
  engine::Listeners OnTap;
  engine::Ref<UITouchTrackingBinder> touchTrackingBinder;  // null: the one on its own object
  void onCreated() override;
  void OnPointerClicked(engine::PointerEvent& event) override;
};

// A larger touch area around a small button.
class TapForwarder final : public engine::Component, public engine::IClickHandler, public engine::IAllowsDragInput {
 public:
  engine::Ref<engine::Component> _target;  // the first click handler of its object is called
  void OnPointerClicked(engine::PointerEvent& event) override;
};

// Whether the camera is locked because the player draws or swipes: "GetState" is FREE or LOCKED.
class CameraLockScrim final : public ViewModelBase {
 public:
  CameraLockSystem::LockState GetState() const { return CameraLockSystem::Instance().State.Value(); }
  void onStarted() override;
};

// Opens the link under a tap on a text. Only web pages, as the text may contain other players' words.
class ClickableLinkHandler final : public engine::Component,
                                   public engine::IPressHandler,
                                   public engine::IClickHandler {
 public:
  void OnPointerPressed(engine::PointerEvent&) override {}
  void OnPointerClicked(engine::PointerEvent& event) override;
};

}  // namespace game

AUTHORED(InputBlocker);
AUTHORED(TapReceiver, OnTap, touchTrackingBinder);
AUTHORED(TapForwarder, _target);
BINDABLE(CameraLockScrim, ViewModelBase, GetState);
AUTHORED(ClickableLinkHandler);
