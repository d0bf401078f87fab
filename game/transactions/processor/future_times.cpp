/*
 * Sets the limits of possible times, clears later ones from a save and keeps one device's actions
 * in order.
 */
#include "game/transactions/processor/future_times.h"

#include "base/tasks/clock.h"
#include "game/data/save/blob_fields.h"
#include "game/transactions/processor/transaction.h"

namespace game {

base::OffsetDate EarliestPossible() { return base::OffsetDate::utc(base::Date::of(2018, 6, 1)); }
base::OffsetDate LatestPossible() { return base::offsetNow().plus({2 * base::TimeSpan::kHour}); }

bool RemoveFutureTimes(PlayerBlob& blob) {
  const base::OffsetDate latest = LatestPossible();
  bool hasChanged = false;
  // The call stands to the left of `||`, as otherwise the first change would keep all later fields
  // from being mended.
  for (const BlobField& field : BlobFields()) hasChanged = field.removeFuture(blob, latest) || hasChanged;
  return hasChanged;
}

void KeepTimesInOrder(TimeBasedTransaction& action, const PlayerBlob& blob, int64_t device) {
  const base::OffsetDate* last = blob.MostRecentTransactionMap.TryGetValue(device);
  // Equal times are allowed, and a device's first action stays as it is.
  if (last && action.Timestamp < *last) action.Timestamp = last->withOffset(action.Timestamp.offset);
}

}  // namespace game
