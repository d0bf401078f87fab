// Pieces that rearrange themselves when the screen changes its shape, or for languages written from right to left.
#pragma once

#include "engine/ui/layout_groups.h"
#include "engine/ui/widgets/slider.h"
#include "game/shell/bindable.h"

namespace game {

// Position, rotation, scale and parent for some aspect ratios; the first three are added to the object's own.
class UIAspectRatioAdjust final : public engine::Component {
 public:
  struct LandscapeTransform {
    glm::vec2 _aspectRatio{0};  // such as 4 and 3
    glm::vec2 _offset{0}, _rotate{0}, _scale{0};
    engine::Ref<engine::SceneObject> _parent;
  };
  std::vector<LandscapeTransform> _xform;
  bool RoundToClosestFit = false;  // if none fits: the nearest of the same orientation

  void onStarted() override;
  void onLateUpdate() override;
  int GetXformIndex(float ratio) const;  // -1: its own layout

  struct OriginalLayout {
    glm::vec3 _position{0}, _rotate{0}, _scale{1};
    engine::Ref<engine::SceneObject> _parent;
  };
  // Its own layout, to which the others are added. Set before the start, it replaces the template's; its parent stays
  // the same.
  void SetStartingLayout(const glm::vec3& position, const glm::vec3& rotation, const glm::vec3& scale);
  const std::optional<OriginalLayout>& GetStartingLayout() const { return originalLayout_; }

 private:
  void setLayout(int index);
  std::optional<OriginalLayout> originalLayout_;
  float ratio_ = 0;
};

// A column where there is height, a row where there is width.
class AdaptiveDirectionLayoutGroup final : public engine::LineLayout {
 public:
  float AspectRatioThreshold = 1;
  engine::Ref<engine::Rect> DriverRect;  // the rectangle whose shape decides; null: its own
  bool Invert = false;
  base::Event<> OrientationChanging;
  bool IsVertical() const { return vertical; }
  void onUpdate() override;
};

// Which children are there in a column, and which in a row.
class AdaptiveDirectionReorderer final : public engine::Component {
 public:
  engine::Ref<AdaptiveDirectionLayoutGroup> LayoutGroup;
  std::vector<engine::Ref<engine::SceneObject>> VerticalChildren, HorizontalChildren;
  void onUpdate() override;

 private:
  std::optional<bool> isShownVertical_;
};

class AdaptiveSliderDirection final : public engine::Component, public engine::RectFollower {
 public:
  float AspectRatioThreshold = 1;
  void onStarted() override { onResized(); }
  void onResized() override;
};

// For arrows and the like: mirrors its object in right-to-left languages.
class PointsAhead final : public engine::Component {
 public:
  void onStarted() override;
};

}  // namespace game

AUTHORED(UIAspectRatioAdjust::LandscapeTransform, _aspectRatio, _offset, _rotate, _scale, _parent);
AUTHORED(UIAspectRatioAdjust, _xform, RoundToClosestFit);
template <>
struct base::Fields<game::AdaptiveDirectionLayoutGroup> {
  using Base = engine::LineLayout;
  using T = game::AdaptiveDirectionLayoutGroup;
  static constexpr Entry list[] = {field<&T::AspectRatioThreshold>("AspectRatioThreshold"),
                                   field<&T::DriverRect>("DriverRect"), field<&T::Invert>("Invert")};
};
AUTHORED(AdaptiveDirectionReorderer, LayoutGroup, VerticalChildren, HorizontalChildren);
AUTHORED(AdaptiveSliderDirection, AspectRatioThreshold);
AUTHORED(PointsAhead);
