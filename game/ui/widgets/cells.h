// Rows of cells.
#pragma once

#include "engine/ui/widgets/text_field.h"
#include "game/shell/bindable.h"

namespace game {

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

AUTHORED(UIGrid, cellWidth, Reposition);
AUTHORED(LetterCells, field);
