// The dialog that tells the player about content: what is being downloaded, why it fails, and that new streets are
// ready.
#pragma once

namespace game {

class DLCUICoordinator;

void ShowContentDialog(DLCUICoordinator& content);  // shows the current state; the coordinator must outlive the session

void RegisterContentScreen();

}  // namespace game
