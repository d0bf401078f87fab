// The player's own name. The neighbours see it, and the city is named after it.
#include "game/social/player_name.h"

#include "game/neighbours/players/player_name_cache.h"
#include "game/play/hud/name_dialog.h"
#include "game/shell/model_root.h"
#include "game/shell/player_prefs.h"
#include "game/shell/translate.h"
#include "game/social/social_screens.h"
#include "game/transactions/actions/change_player_name.h"
#include "game/transactions/processor/detached.h"
#include "game/ui/screens/to_do_list.h"

namespace game {

static constexpr const char *kNameDialog = "NameChangeDialog", *kRequiredNameDialog = "NameSetDialog";
// The player who was asked for a first name and has not answered yet, maybe because the game ended. 0: asked before a
// login.
static constexpr PrefKey<std::string> kNamelessPlayer{"namelessPlayer"};

// Created on first use and kept until the program ends, so listeners may subscribe at any time,
// whatever the order of static initialization.
base::Event<const std::string&>& OwnNameChosen() {
  static base::Event<const std::string&> event;
  return event;
}

namespace {

// The preference and the marker are the two things IsNameMissing reads, so both change together
// and at once. The cache entry lets this phone show the new name without waiting for the
// transaction.
void changeOwnName(const ModelRoot& root, const std::string& name) {
  PlayerPrefsManager::PreferredName.Set(name);
  kNamelessPlayer.Set("");
  root.PlayerNameCache->SetPlayerName(root.LocalPlayerInfo->Pid.Value().Value(), name);
  // OwnNameChosen is raised from the callback given to the transaction, not here. The callback
  // runs later and so holds its own copy of the name.
  CommitDetached(root.TransactionProcessor, std::make_shared<ChangePlayerName>(name, PlayersCulture().language()),
                 [name] { OwnNameChosen().raise(name); });
}

void askForOwnName(const char* screen, std::string currentName, std::function<void()> closed, bool isRequired) {
  const ModelRoot& root = ModelRoot::Instance();
  // The dialog holds a reference to root, which must still be valid when a name is accepted.
  AskForName({.screen = screen,
              .currentName = std::move(currentName),
              .accepted = [&root](const std::string& name) { changeOwnName(root, name); },
              .closed = std::move(closed),
              .isRequired = isRequired});
}

}  // namespace

void ShowNameChange(std::function<void()> closed) {
  askForOwnName(kNameDialog, PlayerPrefsManager::PreferredName.Value(), std::move(closed), false);
}
// The marker is written before the dialog opens. If the game ends while it is open, IsNameMissing
// finds the marker at the next start.
void RequirePlayerName() {
  kNamelessPlayer.Set(ModelRoot::Instance().LocalPlayerInfo->Pid.Value().ToString());
  askForOwnName(kRequiredNameDialog, "", {}, true);
}
// A marker with the default Pid, written before a login, counts for whichever player logs in next;
// one with another player's Pid doesn't count. A preferred name on this device settles the matter
// in any case.
bool IsNameMissing(const LocalPlayerInfo& player) {
  const std::string asked = kNamelessPlayer.Value();
  const bool isThisPlayer = asked == player.Pid.Value().ToString() || asked == sdk::Pid().ToString();
  return isThisPlayer && PlayerPrefsManager::PreferredName.Value().empty();
}
bool IsAskingForName() {
  return ToDoList::Instance().IsOnTop(kNameDialog) || ToDoList::Instance().IsOnTop(kRequiredNameDialog);
}

}  // namespace game
