// Pieces that arrange themselves anew when the screen has another shape.
#pragma once

#include "engine/ui/layout_groups.h"
#include "engine/ui/widgets/slider.h"
#include "game/shell/bindable.h"

namespace game {

// Another place, turn, size and parent for some shapes of the screen; each is added to what the object has by itself.
class UIAspectRatioAdjust final : public engine::Component {
 public:
  struct LandscapeTransform {
    glm::vec2 _aspectRatio{0};  // 4 and 3
    glm::vec2 _offset{0}, _rotate{0}, _scale{0};
    engine::Ref<engine::SceneObject> _parent;
  };
  std::vector<LandscapeTransform> _xform;
  bool RoundToClosestFit = false;  // where none fits, the nearest on the same side of a square

  void onStarted() override;
  void onLateUpdate() override;
  int GetXformIndex(float ratio) const;  // -1: as it is

  struct OriginalLayout {
    glm::vec3 _position{0}, _rotate{0}, _scale{1};
    engine::Ref<engine::SceneObject> _parent;
  };
  // Where it stands by itself. What is set before its start stays; its parent always does.
  void SetStartingLayout(const glm::vec3& position, const glm::vec3& rotation, const glm::vec3& scale);
  const std::optional<OriginalLayout>& GetStartingLayout() const { return start_; }

 private:
  void SetLayout(int index);
  std::optional<OriginalLayout> start_;
  float ratio_ = 0;
};

// A column where there is height, a row where there is width.
class AdaptiveDirectionLayoutGroup final : public engine::LineLayout {
 public:
  float AspectRatioThreshold = 1;
  engine::Ref<engine::Rect> DriverRect;  // whose shape decides; its own by default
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
  std::optional<bool> shown_;
};

class AdaptiveSliderDirection final : public engine::Component, public engine::RectFollower {
 public:
  float AspectRatioThreshold = 1;
  void onStarted() override { onResized(); }
  void onResized() override;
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
