// Fingers from a file, for pictures and tests of the running game. A line says in which frame what happens, in pixels
// from the bottom-left:
//
//   12 down 540 900      also: move, up; a number at the end tells several fingers apart
//   40 back              the back key
#pragma once

#include <string>

#include "engine/scene/app.h"

namespace engine {

// Until the subscription ends. Throws BadFormat for a line that makes no sense.
[[nodiscard]] base::Subscription replayFingers(App& app, const std::string& file);

}  // namespace engine
