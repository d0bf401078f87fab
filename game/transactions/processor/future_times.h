// Which times an action or a save can have, and how those are mended that a wrong clock has written.
#pragma once

#include "base/text/date.h"

namespace game {

class PlayerBlob;
class TimeBasedTransaction;

base::OffsetDate EarliestPossible();  // no city is older
base::OffsetDate LatestPossible();    // now, with some tolerance for the clocks

// Removes all times of the save that are in the future because a clock was wrong, as otherwise no new action could
// follow them. The bank continues from now, see blob_fields.cpp, which defines what each field removes. Returns true if
// there were any. Device and server both do this, before actions run on a save that is not the device's latest.
bool RemoveFutureTimes(PlayerBlob& blob);

// The times of one device never decrease: moves an earlier one up to its last action, as its clock may have been set
// back since.
void KeepTimesInOrder(TimeBasedTransaction& action, const PlayerBlob& blob, int64_t device);

}  // namespace game
