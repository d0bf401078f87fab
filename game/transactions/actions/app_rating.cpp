/*
 * Stores the version and time of a rating request under its platform's name.
 */
#include "game/transactions/actions/app_rating.h"

#include "game/transactions/actions/turn.h"
#include "sdk/core/device_info.h"

namespace game {

Outcome AppRating::Process(Turn& turn) {
  // Checked before the checkpoint, so an unknown platform name leaves the history untouched.
  if (!base::parseName<sdk::Platform>(Platform)) return TransactionResultType::InvalidPlatformIdentifier;
  turn.Checkpoint();
  turn.Blob.SetAppRatingHistory(Platform, AppRatingData(Version, Timestamp));
  return turn.Done();
}

}  // namespace game

CITY_TABLE(AppRating, field<&T::Platform>("Platform").wire(1), field<&T::Version>("Version").wire(2));
