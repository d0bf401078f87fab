// The dialog that tells the player of content: what is on its way, why it does not come, and that new streets are here.
#pragma once

namespace game {

class DLCUICoordinator;

void ShowContentDialog(DLCUICoordinator& content);  // in its present state; the coordinator outlives the session

void registerContentScreen();

}  // namespace game
