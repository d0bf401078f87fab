/*
 * Lays out children in a centred row, and deals the text of a field out to letter cells. The row
 * is set on start or on request, while the letters are dealt again on each update.
 */
#include "game/ui/widgets/cells.h"

#include "base/text/text.h"
#include "engine/scene/object.h"
#include "engine/ui/label.h"

namespace game {

void UIGrid::Reposition() {
  const auto children = object().children();
  for (size_t i = 0; i < children.size(); ++i) {
    // Four children get -1.5, -0.5, 0.5 and 1.5 cell widths.
    const float from = static_cast<float>(i) - static_cast<float>(children.size() - 1) / 2;
    children[i]->transform().setLocalPosition({cellWidth * from, 0, -0.02f});
  }
}

void LetterCells::onUpdate() {
  if (!field) return;
  const std::string& text = field->text();
  size_t index = 0;
  bool isTyping = field->selected();
  const auto cells = object().children();
  size_t letters = 0;
  for (size_t next = 0; next < text.size(); ++letters) base::nextCode(text, next);
  // Rounded up: 7 letters on 4 cells give 6 / 4 + 1 = 2 per cell, dealt as 2, 2, 2, 1.
  const size_t perCell = letters > cells.size() ? (letters - 1) / cells.size() + 1 : 1;
  for (size_t i = 0; i < cells.size(); ++i) {
    // Digits run from left to right in every language.
    const engine::SceneObject* cell = cells[engine::interfaceMirrored() ? cells.size() - 1 - i : i];
    const size_t from = index;
    for (size_t count = 0; count < perCell && index < text.size(); ++count) base::nextCode(text, index);
    cell->child("Letter").get<engine::Label>()->setText(text.substr(from, index - from));
    // The first cell left empty gets the frame; after it `isTyping` is false for the rest.
    cell->child("Next").setActive(isTyping && index == from);
    isTyping = isTyping && index > from;
  }
}

}  // namespace game
