// Touches from a file, for screenshots and tests of the running game. Each line gives a frame and what happens in it,
// in pixels from the bottom-left:
//
//   12 down 540 900      also: move, up; a number at the end tells several fingers apart
//   40 back              the back key
#pragma once

#include <string>

#include "engine/scene/app.h"

namespace engine {

// Replays until the subscription ends. Throws BadFormat for an invalid line.
[[nodiscard]] base::Subscription replayFingers(App& app, const std::string& file);

}  // namespace engine
