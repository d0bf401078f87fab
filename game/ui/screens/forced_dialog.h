#pragma once

#include <functional>
#include <string>

namespace game {

// Keys of the package "Dialogs". The callback runs as soon as the player leaves it.
void ShowForcedDialog(std::function<void()> callback, std::string title, std::string text, std::string button,
                      std::string icon = {});

}  // namespace game
