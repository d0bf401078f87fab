// Whoever sits at a keyboard answers a question with Enter or the space key: they press the one bright button of the
// dialog on top. Where there are several, none is meant.
#pragma once

namespace game {

void PressBrightButton();

}  // namespace game
