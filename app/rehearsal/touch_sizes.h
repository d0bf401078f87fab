// Whether a phone's player could use the screen: see `measure` in tests/rehearsals/README.md.
#pragma once

namespace app {

// Throws BadOperation if a finger would miss something on the screen, or if a text is hard to read.
void checkTouchSizes();

}  // namespace app
