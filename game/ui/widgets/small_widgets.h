// Small pieces that need no file of their own.
#pragma once

#include "engine/motion/clip_player.h"
#include "engine/ui/pointer/pointer_handlers.h"
#include "engine/ui/rect.h"
#include "engine/ui/widgets/text_field.h"
#include "game/shell/bindable.h"

namespace game {

// Opens the link under a tap on a text. Only web pages, as the text may contain other players' words.
class ClickableLinkHandler final : public engine::Component,
                                   public engine::IPressHandler,
                                   public engine::IClickHandler {
 public:
  void OnPointerPressed(engine::PointerEvent&) override {}
  void OnPointerClicked(engine::PointerEvent& event) override;
};

// For arrows and the like: mirrors its object in right-to-left languages.
class PointsAhead final : public engine::Component {
 public:
  void onStarted() override;
};

// Hides its object some time after its clip has ended, ready to be shown again.
class SelfDisableOnComplete final : public engine::Component {
 public:
  engine::Ref<engine::ClipPlayer> ReferenceAnim;
  std::string AnimName;
  float WaitforSec = 0;
  void onUpdate() override;

 private:
  double endedAt_ = -1;
};

// Hides the direct children of its object when it is disabled.
class DisableChildrenWhenDisabled final : public engine::Component {
 public:
  void onDisabled() override;
};

// Covers another rectangle, wherever that goes.
class RectTransformFollower final : public engine::Component {
 public:
  static constexpr int kLateOrder = engine::UpdateOrder::Followers;
  engine::Ref<engine::Rect> Source;
  void onLateUpdate() override;
};

// Children in an even row around the middle.
class UIGrid final : public engine::Component {
 public:
  float cellWidth = 1;
  void Reposition();
  void onStarted() override { Reposition(); }
};

// Shows a short code with one child per letter, and frames the next one to type (children "Letter" and "Next"). The
// letters of a longer code are spread evenly over the cells.
class LetterCells final : public engine::Component {
 public:
  engine::Ref<engine::TextField> field;
  void onUpdate() override;
};

}  // namespace game

AUTHORED(ClickableLinkHandler);
AUTHORED(PointsAhead);
AUTHORED(SelfDisableOnComplete, ReferenceAnim, AnimName, WaitforSec);
AUTHORED(DisableChildrenWhenDisabled);
AUTHORED(RectTransformFollower, Source);
AUTHORED(LetterCells, field);
AUTHORED(UIGrid, cellWidth, Reposition);
