// With a keyboard, Enter or the space key presses the one bright button of the dialog on top. If it has several, the
// keys do nothing.
#pragma once

namespace game {

void PressPrimaryButton();

}  // namespace game
