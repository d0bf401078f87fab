#pragma once

namespace game {

// Something needs the net: tells the player where there is none, and answers whether it had to.
bool ShowOfflineUnless(bool online);

}  // namespace game
