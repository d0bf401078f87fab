/*
 * Sets the object's state once on creation, then again after each change to the player's flags.
 */
#include "game/ui/pickups/flag_disabler.h"

#include "game/shell/local_player_info.h"
#include "game/shell/model_root.h"

namespace game {

void FlagDisabler::onCreated() {
  const ModelRoot* root = ModelRoot::Current();
  // Without a player nothing is subscribed, so the object keeps the state it has.
  if (!root || !root->LocalPlayerInfo) return;
  listen(root->LocalPlayerInfo->Blob.Flags.CollectionModified, [this](const auto&...) { showIfSet(); });
  showIfSet();
}

void FlagDisabler::showIfSet() {
  const bool isSet = ModelRoot::Instance().LocalPlayerInfo->Blob.GetFlag(flag) > 0;
  if (object().activeSelf() != isSet) object().setActive(isSet);
}

}  // namespace game
