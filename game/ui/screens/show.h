// Every screen of this room, by the function that shows it.
#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>

namespace game {

class IProtoDatabase;

void ShowExitGame();
void ShowSettings();
void ShowOutOfCurrency(int32_t missing, std::function<void()> closed = {});
// True: a gift of so many coins does not fit, and the player has been told.
bool ShowPurseFullFor(int32_t coins);
void ShowDiagram(std::string_view name);  // "MERGING", in any case
void ShowMinigameConfirm(const std::string& minigame, std::function<void()> play);
// Keys of the package "Dialogs". The callback runs as soon as the player leaves it.
void ShowForcedDialog(std::function<void()> callback, std::string title, std::string text, std::string button,
                      std::string icon = {});
// Something needs the net: tells the player where there is none, and answers whether it had to.
bool ShowOfflineUnless(bool online);
// The device takes nothing, as it is full or lets nothing be written; what he does stays in memory.
void ShowLocalSaveFailure(bool full = true);
void ShowCityReturned();  // the server had it; one that was begun meanwhile has made way
void ShowSaveMended();    // the save was damaged; the last good one counts
void ShowSaveLost();
void ShowAccountLost(std::function<void()> logInAnew);  // the services have lost the player's account
void ShowServerRollback(const IProtoDatabase& db);      // if the definitions want it told

}  // namespace game
