// Whose save this device holds. After another player has logged in, that is the previous player until the new one's
// save arrives from the server. Meanwhile nothing of it is sent, as that would be in the new player's name.
#pragma once

#include "game/transactions/processor/player_save.h"
#include "game/transactions/processor/transaction_context.h"

namespace game {

class SaveOwner {
 public:
  static constexpr std::string_view FullName = "game.ClientTransactionProcessor.SaveOwner";  // in the log

  SaveOwner(const TransactionContext& context, PlayerSave& save) : context_(context), save_(save) {}

  // The save is the previous player's. It continues as it is, with its files, until its owner returns.
  bool IsAnotherPlayer() const;
  // The exception: the logged-in player's own save replaces it as soon as it arrives.
  bool AwaitsReplacement() const { return awaitsReplacement_; }
  // Call at the start with the player who is or will be logged in. True if the save is another player's.
  bool AwaitReplacementUnlessOwnedBy(sdk::Pid player);

  void SetIfMissing();           // call when the server has this save
  void Change(sdk::Pid player);  // call when another save has replaced it; 0 for one that the server does not know
  bool WriteNow();               // at once, without space on the disk; false if the file cannot be written
  bool Clear();                  // the city may then continue under another account; false as above
  bool IsMissing() const { return save_.Group.Owner == 0; }

  base::Event<> Changed;  // another player has logged in, and the save is now theirs
  // Rises with that event: an action that began before it was meant for another city.
  int32_t Generation() const { return generation_; }

 private:
  const TransactionContext& context_;
  PlayerSave& save_;
  bool awaitsReplacement_ = false;
  int32_t generation_ = 0;
};

}  // namespace game
