/*
 * Keeps sizes, places, cameras and letters in step with rectangles of the interface. The model
 * scaler runs when its own rectangle is resized; the others work in late updates, in the Followers
 * order, and so pick up changes without being told of them.
 */
#include "game/ui/widgets/rect_followers.h"

#include "engine/scene/object.h"

namespace game {

void RectTo3DTransformScaler::onResized() {
  const auto* rect = object().get<engine::Rect>();
  if (!rect || !NormalTransformToControl) return;
  const glm::vec2 size = rect->size();
  std::optional<float> scale;
  for (int axis = 0; axis < 2; ++axis) {
    if (Reference2DRect[axis] <= 0) continue;
    const float fits = size[axis] / Reference2DRect[axis];
    // The smaller ratio wins, so the model fits both ways: a reference of 100 by 200 in a
    // rectangle of 150 by 200 gives 1.5 and 1, so 1.
    scale = scale ? std::min(*scale, fits) : fits;
  }
  NormalTransformToControl->transform().setLocalScale(Reference3DScale * scale.value_or(1));
}

void RectToFullScreenImage::onLateUpdate() {
  const auto* picture = object().get<engine::Picture>();
  const engine::Sprite* sprite = picture ? picture->shown() : nullptr;
  auto* rect = object().get<engine::Rect>();
  if (!ViewportRect || !sprite || !rect || sprite->size.x <= 0) return;
  glm::vec2 size = ViewportRect->size();
  const float heightPerWidth = sprite->size.y / sprite->size.x;
  // A sprite of 200 by 100 over a square of 100 is too flat, 0.5 against 1, so it takes the height
  // and becomes 200 wide.
  if (heightPerWidth > size.y / std::max(size.x, 1.0f))
    size.y = heightPerWidth * size.x;
  else
    size.x = size.y / heightPerWidth;
  if (rect->size() == size) return;
  rect->setSize(0, size.x);
  rect->setSize(1, size.y);
}

void RectToCameraViewport::onLateUpdate() {
  engine::Camera* camera = DestCamera ? DestCamera.get() : object().get<engine::Camera>();
  if (!ViewportRect || !camera) return;
  const auto corners = ViewportRect->corners();  // bottom left, top left, top right
  if (ParentCamera) {
    const glm::vec3 low = ParentCamera->worldToViewport(corners[0]), high = ParentCamera->worldToViewport(corners[2]);
    camera->part = {low.x, low.y, high.x - low.x, high.y - low.y};
  }
  if (!SetCameraPosition || !camera->parallel) return;
  camera->height = corners[1].y - corners[0].y;
  const glm::vec3 middle = (corners[0] + corners[2]) * 0.5f;
  // Moves back along z by half the depth range: 50 with nearest 0 and farthest 100.
  camera->transform().setPosition(middle - glm::vec3(0, 0, (camera->farthest - camera->nearest) / 2));
}

void SameLetters::onLateUpdate() {
  std::vector<engine::Label*> words = object().all<engine::Label>();
  std::erase_if(words, [this](const engine::Label* label) { return label->object().name() != of; });
  float fontSize = size;
  for (engine::Label* label : words) {
    const float width = label->sizeWish(0).liked / label->size();  // of letters of size 1
    // An empty word sets no limit. One that is 200 wide at size 20 needs 10 per unit, so a
    // rectangle of 240 brings all words from 28 down to 24.
    if (width > 0)
      fontSize = std::min(fontSize, std::max(*label->least, label->object().need<engine::Rect>().size().x / width));
  }
  for (engine::Label* label : words) {
    if (std::abs(label->size() - fontSize) > 0.1f) label->setSize(fontSize);
  }
}

void RectTransformFollower::onLateUpdate() {
  auto* rect = object().get<engine::Rect>();
  if (!Source || !rect) return;
  rect->setPivot(Source->pivot());
  rect->setAnchorMin(Source->anchorMin());
  rect->setAnchorMax(Source->anchorMax());
  // Offsets count from anchors in the parent, so the two rectangles coincide if their parents do.
  rect->setOffsets(Source->offsetMin(), Source->offsetMax());
  transform().setRotation(Source->transform().rotation());
  transform().setLocalScale(Source->transform().localScale());
}

}  // namespace game
