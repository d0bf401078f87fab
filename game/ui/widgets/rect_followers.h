// Things whose size follows a piece of the interface.
#pragma once

#include "engine/draw/camera.h"
#include "engine/ui/label.h"
#include "engine/ui/picture.h"
#include "game/shell/bindable.h"

namespace game {

// A model on a panel that grows with its rectangle and keeps its proportions.
class RectTo3DTransformScaler final : public engine::Component, public engine::RectFollower {
 public:
  engine::Ref<engine::SceneObject> NormalTransformToControl;
  glm::vec2 Reference2DRect{0};  // a side of 0 is ignored
  glm::vec3 Reference3DScale{1};
  void onStarted() override { onResized(); }
  void onResized() override;
};

// A picture that covers another rectangle completely; the excess hangs over.
class RectToFullScreenImage final : public engine::Component {
 public:
  static constexpr int kLateOrder = engine::UpdateOrder::Followers;
  engine::Ref<engine::Rect> ViewportRect;
  void onLateUpdate() override;
};

// A camera whose picture fills a piece of the interface.
class RectToCameraViewport final : public engine::Component {
 public:
  static constexpr int kLateOrder = engine::UpdateOrder::Followers;
  engine::Ref<engine::Rect> ViewportRect;
  engine::Ref<engine::Camera> ParentCamera, DestCamera;  // null: its own
  bool SetCameraPosition = false;                        // also moves it over the rectangle, if it is orthographic
  void onLateUpdate() override;
};

// Words of a list, in single lines: if one has to shrink to fit, all of them do.
class SameLetters final : public engine::Component {
 public:
  static constexpr int kLateOrder = engine::UpdateOrder::Followers;
  std::string of;  // name of the labels below this object
  float size = 28;
  void onLateUpdate() override;
};

// Covers another rectangle, wherever that goes.
class RectTransformFollower final : public engine::Component {
 public:
  static constexpr int kLateOrder = engine::UpdateOrder::Followers;
  engine::Ref<engine::Rect> Source;
  void onLateUpdate() override;
};

}  // namespace game

AUTHORED(SameLetters, of, size);
AUTHORED(RectTo3DTransformScaler, NormalTransformToControl, Reference2DRect, Reference3DScale);
AUTHORED(RectToFullScreenImage, ViewportRect);
AUTHORED(RectToCameraViewport, ViewportRect, ParentCamera, DestCamera, SetCameraPosition);
AUTHORED(RectTransformFollower, Source);
