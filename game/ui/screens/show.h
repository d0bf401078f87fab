// Every screen of this room, by the function that shows it.
#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>

namespace game {

void ShowExitGame();
void ShowSettings();
void ShowOutOfCurrency(int32_t missing, std::function<void()> closed = {});
void ShowDiagram(std::string_view name);  // "MERGING", in any case
void ShowMinigameConfirm(const std::string& minigame);
// Keys of the package "Dialogs". The callback runs as soon as the player leaves it.
void ShowForcedDialog(std::function<void()> callback, std::string title, std::string text, std::string button,
                      std::string icon = {});
// The player must be online for something: shows that he is not, and answers whether it had to.
bool ShowOfflineUnlessOnline();

}  // namespace game
