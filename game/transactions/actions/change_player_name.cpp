/*
 * Stores a new player name. A late change and an unchanged name both report success without
 * touching the stored name, so Done is reached only after a real change.
 */
#include "game/transactions/actions/change_player_name.h"

#include "game/transactions/actions/turn.h"

namespace game {

Outcome ChangePlayerName::Process(Turn& turn) {
  const bool isLate = turn.RecordOrCheckLate(turn.Blob.PlayerName.Value().value_or(""));
  turn.Checkpoint();
  if (isLate || turn.Blob.PlayerName.Value() == Name) return TransactionResultType::Success;
  turn.Blob.PlayerName.SetValue(Name);
  return turn.Done();
}

}  // namespace game

CITY_TABLE(ChangePlayerName, field<&T::Name>("Name").wire(3), field<&T::LanguageCode>("LanguageCode").wire(4));
