// What houses must not hide: what the player inspects or the camera follows, or else what it is in front of, such as a
// building that was just unpacked or the sign of open land.
#pragma once

#include "game/play/board/view_clearer.h"

namespace game {

struct CityRoot;

std::optional<ViewClearer::Watch> WatchedPlace(const CityRoot& root);

}  // namespace game
