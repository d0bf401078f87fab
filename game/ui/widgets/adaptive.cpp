/*
 * Fits interface objects to the shape of the screen and to the reading direction.
 * `UIAspectRatioAdjust` picks an entry for the current ratio and adds it to a remembered starting
 * layout. The layout group chooses between column and row, and the reorderer follows it by showing
 * the children that belong to that direction. `PointsAhead` acts just once, at its start.
 */
#include "game/ui/widgets/adaptive.h"

#include "engine/device/screen.h"
#include "engine/scene/world.h"

namespace game {

using engine::SceneObject;

static float screenRatio() {
  const glm::vec2 size = engine::screen().size();
  return size.y > 0 ? size.x / size.y : 0;
}

void UIAspectRatioAdjust::onStarted() {
  if (!originalLayout_)
    SetStartingLayout(transform().localPosition(), transform().localEuler(), transform().localScale());
  onLateUpdate();
}

void UIAspectRatioAdjust::SetStartingLayout(const glm::vec3& position, const glm::vec3& rotation,
                                            const glm::vec3& scale) {
  // The first parent is kept, as `setLayout` may have moved the object under another one since.
  const auto parent = originalLayout_ ? originalLayout_->_parent : engine::Ref<SceneObject>(object().parent());
  originalLayout_ = OriginalLayout{position, rotation, scale, parent};
  ratio_ = 0;  // makes the next update lay it out again
}

void UIAspectRatioAdjust::onLateUpdate() {
  const float ratio = screenRatio();
  // A ratio of 0 comes from a screen without height; the last layout then stays.
  if (std::abs(ratio - ratio_) < 1e-4f || ratio <= 0) return;
  ratio_ = ratio;
  setLayout(GetXformIndex(ratio));
}

// Rounding lets 1920 x 1080 match an entry of 16 and 9, both 1.78. Without a match,
// `RoundToClosestFit` takes the smallest difference: for 1.6, an entry of 1.78 (0.18 away) beats
// one of 1.33 (0.27 away). Of equally near entries the first wins.
int UIAspectRatioAdjust::GetXformIndex(float ratio) const {
  const auto rounded = [](float value) { return std::round(value * 100) / 100; };  // to two decimals
  const float now = rounded(ratio);
  int best = -1;
  float smallestDifference = 1e9f;
  for (size_t i = 0; i < _xform.size(); ++i) {
    const glm::vec2& parts = _xform[i]._aspectRatio;
    if (parts.x == 0 || parts.y == 0) continue;
    const float candidate = rounded(parts.x / parts.y);
    if (candidate == now) return static_cast<int>(i);
    const bool isOtherOrientation = (candidate < 1 && now > 1) || (candidate > 1 && now < 1);
    if (!RoundToClosestFit || isOtherOrientation || std::abs(candidate - now) >= smallestDifference) continue;
    smallestDifference = std::abs(candidate - now);
    best = static_cast<int>(i);
  }
  return best;
}

void UIAspectRatioAdjust::setLayout(int index) {
  const LandscapeTransform none;
  const LandscapeTransform& change = index < 0 ? none : _xform[static_cast<size_t>(index)];
  const engine::Ref<SceneObject> parent = change._parent ? change._parent : originalLayout_->_parent;
  // The parent has to change first: keeping the world placement alters the local values, which the
  // lines below then set.
  if (parent && parent.get() != object().parent()) object().setParent(parent.get(), engine::Keep::World);
  transform().setLocalPosition(originalLayout_->_position + glm::vec3(change._offset, 0));
  transform().setLocalEuler(originalLayout_->_rotate + glm::vec3(change._rotate, 0));
  // The scale is added, not multiplied: 1 with a `_scale` of 0.2 gives 1.2.
  transform().setLocalScale(originalLayout_->_scale + glm::vec3(change._scale, 0));
}

void AdaptiveDirectionLayoutGroup::onUpdate() {
  const auto* rect = DriverRect ? DriverRect.get() : object().get<engine::Rect>();
  if (!rect) return;
  // `Invert` swaps the answer: at a threshold of 1, a rectangle of 400 x 600 is a column, or a row
  // if inverted.
  const bool isColumn = (rect->size().x < AspectRatioThreshold * rect->size().y) != Invert;
  if (isColumn == vertical) return;
  vertical = isColumn;
  OrientationChanging.raise();
  rebuild();
}

void AdaptiveDirectionReorderer::onUpdate() {
  // `isShownVertical_` starts empty, which equals neither direction, so the first update with a
  // group arranges the children.
  if (!LayoutGroup || isShownVertical_ == LayoutGroup->IsVertical()) return;
  isShownVertical_ = LayoutGroup->IsVertical();
  const auto& chosen = *isShownVertical_ ? VerticalChildren : HorizontalChildren;
  int index = 0;
  for (const auto& child : chosen) {
    if (!child) continue;
    if (child->parent() != &object()) child->setParent(&object());
    child->setSiblingIndex(index++);
    child->setActive(true);
  }
  const auto children = object().children();
  // The chosen children now fill the places from 0 to `index` - 1; whatever comes after them is
  // hidden.
  for (size_t i = static_cast<size_t>(index); i < children.size(); ++i) children[i]->setActive(false);
}

void AdaptiveSliderDirection::onResized() {
  auto* slider = object().get<engine::Slider>();
  const auto* rect = object().get<engine::Rect>();
  if (!slider || !rect) return;
  const bool isUpright = rect->size().x < AspectRatioThreshold * rect->size().y;
  slider->setDirection(isUpright ? engine::Slider::Direction::BottomToTop : engine::Slider::Direction::LeftToRight);
}

void PointsAhead::onStarted() {
  auto* rect = object().get<engine::Rect>();
  if (!rect || !engine::interfaceMirrored()) return;
  // Scaling by -1 mirrors around the pivot, so a pivot at 0.2 has to move to 0.8 to cover the same
  // area.
  rect->setPivot({1 - rect->pivot().x, rect->pivot().y});  // so it flips in place
  transform().setLocalScale(transform().localScale() * glm::vec3(-1, 1, 1));
}

}  // namespace game
