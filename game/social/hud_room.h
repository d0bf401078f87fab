// Screens over the whole city need the room of what usually lies around it.
#pragma once

#include <span>
#include <string>

namespace game {

using HudPieces = std::span<const char* const>;

// The pieces, the counters above, the quest card, and the panel below; another panel may take its place.
void HideHud(HudPieces pieces, const std::string& panel);
void ShowHud(HudPieces pieces);

}  // namespace game
