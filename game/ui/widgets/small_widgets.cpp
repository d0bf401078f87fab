/*
 * Gives small interface components their behaviour, each independent of the others and working on
 * the object it sits on. Some act once, on start or on an event; others check in every update. A
 * component whose reference is unset does nothing.
 */
#include "game/ui/widgets/small_widgets.h"

#include "base/text/text.h"
#include "engine/scene/frame_time.h"
#include "engine/scene/object.h"
#include "engine/ui/label.h"
#include "game/shell/web_pages.h"

namespace game {

void ClickableLinkHandler::OnPointerClicked(engine::PointerEvent& event) {
  const auto* label = object().get<engine::Label>();
  const auto link = label ? label->linkAt(event.position) : std::nullopt;
  if (link && (link->starts_with("https://") || link->starts_with("http://"))) WebPages::Open(*link);
}

void PointsAhead::onStarted() {
  auto* rect = object().get<engine::Rect>();
  if (!rect || !engine::interfaceMirrored()) return;
  rect->setPivot({1 - rect->pivot().x, rect->pivot().y});  // so it flips in place
  transform().setLocalScale(transform().localScale() * glm::vec3(-1, 1, 1));
}

// The clip is rewound and stopped as soon as it ends, so the end is noted once and the wait counts
// from there. It is started again just before the object is hidden. With a wait of 0 the object
// goes in the next update whose time is later.
void SelfDisableOnComplete::onUpdate() {
  if (!ReferenceAnim) return;
  const double now = engine::frameTime().now;
  if (ReferenceAnim->normalizedTime() >= 0.999f) {
    ReferenceAnim->setNormalizedTime(0);
    ReferenceAnim->stop();
    endedAt_ = now;
  }
  if (endedAt_ < 0 || now <= endedAt_ + WaitforSec) return;
  endedAt_ = -1;
  ReferenceAnim->play(AnimName);
  object().setActive(false);
}

void DisableChildrenWhenDisabled::onDisabled() {
  for (size_t i = 0; i < object().children().size(); ++i) object().children()[i]->setActive(false);
}

void RectTransformFollower::onLateUpdate() {
  auto* rect = object().get<engine::Rect>();
  if (!Source || !rect) return;
  rect->setPivot(Source->pivot());
  rect->setAnchorMin(Source->anchorMin());
  rect->setAnchorMax(Source->anchorMax());
  rect->setOffsets(Source->offsetMin(), Source->offsetMax());
  transform().setRotation(Source->transform().rotation());
  transform().setLocalScale(Source->transform().localScale());
}

// Puts the middle of the row at 0: four children with a width of 10 go to -15, -5, 5 and 15.
void UIGrid::Reposition() {
  const auto children = object().children();
  for (size_t i = 0; i < children.size(); ++i) {
    const float from = static_cast<float>(i) - static_cast<float>(children.size() - 1) / 2;
    children[i]->transform().setLocalPosition({cellWidth * from, 0, -0.02f});
  }
}

void LetterCells::onUpdate() {
  if (!field) return;
  const std::string& text = field->text();
  size_t index = 0;
  bool typing = field->selected();
  const auto cells = object().children();
  size_t letters = 0;
  for (size_t next = 0; next < text.size(); ++letters) base::nextCode(text, next);
  // Rounds up: 6 letters in 4 cells make 2 per cell, so the last cell stays empty.
  const size_t perCell = letters > cells.size() ? (letters - 1) / cells.size() + 1 : 1;
  for (size_t i = 0; i < cells.size(); ++i) {
    // Digits run from left to right in every language.
    const engine::SceneObject* cell = cells[engine::interfaceMirrored() ? cells.size() - 1 - i : i];
    const size_t from = index;
    for (size_t count = 0; count < perCell && index < text.size(); ++count) base::nextCode(text, index);
    cell->child("Letter").get<engine::Label>()->setText(text.substr(from, index - from));
    // Frames only the first cell that got no letter, while the field is selected; a full code
    // frames none.
    cell->child("Next").setActive(typing && index == from);
    typing = typing && index > from;
  }
}

}  // namespace game
