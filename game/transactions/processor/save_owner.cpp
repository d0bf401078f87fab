/*
 * Tracks which player the save on this device belongs to, with 0 for an owner not yet known. The
 * owner is kept in the save's group, and the login is compared with it.
 */
#include "game/transactions/processor/save_owner.h"

#include "game/data/save/player_blob.h"
#include "sdk/tasks/logging/log.h"

namespace game {

bool SaveOwner::IsAnotherPlayer() const {
  const int64_t player = context_.PrimaryPid().Value(), owner = save_.Group.Owner;
  return player != 0 && owner != 0 && player != owner;
}

bool SaveOwner::AwaitReplacementUnlessOwnedBy(sdk::Pid player) {
  int64_t& owner = save_.Group.Owner;
  if (owner == 0 && save_.LastSyncedBlob.Exists()) owner = player.Value();  // from an older version
  awaitsReplacement_ = owner != 0 && player != sdk::Pid() && owner != player.Value();
  if (awaitsReplacement_) {
    sdk::Log<SaveOwner>::Warn("The save belongs to another player, {0}; {1} gets their own from the server.", owner,
                              player);
  }
  return awaitsReplacement_;
}

void SaveOwner::SetIfMissing() {
  if (IsMissing()) save_.Group.Owner = context_.PrimaryPid().Value();
}

void SaveOwner::Change(sdk::Pid player) {
  // Must be asked before the owner is overwritten. With owner 5 and player 7 logged in it is true
  // here, but after `Change(7)` has set the owner it would be false and nobody would be told.
  const bool isNewPlayer = IsAnotherPlayer();
  save_.Group.Owner = player.Value();
  awaitsReplacement_ = false;
  if (!isNewPlayer) return;
  ++generation_;
  Changed.raise();
}

bool SaveOwner::WriteNow() {
  try {
    save_.Group.SealOwner();
    return true;
  } catch (const base::Error& error) {
    sdk::Log<SaveOwner>::Error(error, "The player of the save cannot be written down.");
    return false;
  }
}

bool SaveOwner::Clear() {
  const int64_t owner = std::exchange(save_.Group.Owner, 0);
  if (WriteNow()) return true;
  // Puts the owner back, so that memory still agrees with the file that could not be written.
  save_.Group.Owner = owner;
  return false;
}

}  // namespace game
