// Small pieces that need no file of their own.
#pragma once

#include "engine/motion/clip_player.h"
#include "engine/ui/pointer/roles.h"
#include "engine/ui/rect.h"
#include "engine/ui/widgets/text_field.h"
#include "game/shell/bindable.h"

namespace game {

// Opens the address under a tap on a text. Only web pages: the text may hold words of other players.
class ClickableLinkHandler final : public engine::Component,
                                   public engine::IPressHandler,
                                   public engine::IClickHandler {
 public:
  void OnPointerPressed(engine::PointerEvent&) override {}
  void OnPointerClicked(engine::PointerEvent& event) override;
};

// For arrows and the like: where people read from right to left, ahead is the other way.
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
  double ended_ = -1;
};

// Hides what is directly below its object when it is switched off itself.
class DisableChildrenWhenDisabled final : public engine::Component {
 public:
  void onDisabled() override;
};

// Lies over another rectangle, wherever that goes.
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

// The letters of a short code, each in a child of its own; the next one to be typed is framed ("Letter", "Next"). Those
// of a longer one share them evenly.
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
