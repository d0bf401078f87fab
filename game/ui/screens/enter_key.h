// Whoever sits at a keyboard answers a question with Enter: it presses the one bright button of the dialog on top.
// Where there are several, none is meant.
#pragma once

namespace game {

void PressBrightButton();

}  // namespace game
