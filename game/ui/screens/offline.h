#pragma once

namespace game {

// For actions that need a network: without one, tells the player and returns true.
bool TellIfOffline(bool isOnline);

}  // namespace game
