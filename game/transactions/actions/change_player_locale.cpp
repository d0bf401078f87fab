/*
 * Writes the chosen locale into the save, and refuses an empty one.
 */
#include "game/transactions/actions/change_player_locale.h"

#include "game/transactions/actions/turn.h"

namespace game {

Outcome ChangePlayerLocale::Process(Turn& turn) {
  if (Locale.empty()) return TransactionResultType::InvalidLocale;
  // A late change reports success but leaves the stored locale as it is, just like a change to the
  // same locale.
  if (turn.RecordOrCheckLate(turn.Blob.Locale.Value().value_or(""))) return TransactionResultType::Success;
  turn.Checkpoint();
  if (turn.Blob.Locale.Value() == Locale) return TransactionResultType::Success;
  turn.Blob.Locale.SetValue(Locale);
  return turn.Done();
}

}  // namespace game

CITY_TABLE(ChangePlayerLocale, field<&T::Locale>("Locale").wire(3));
