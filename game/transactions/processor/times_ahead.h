#pragma once

#include "base/text/date.h"

namespace game {

class PlayerBlob;

base::OffsetDate EarliestPossible();  // no city is older
base::OffsetDate LatestPossible();    // clocks differ a little

// Drops every moment of the save that lies ahead, from days when a clock was wrong: nothing that happens now could
// follow it, and the bank would reckon backwards. True when there were any. Device and server do it alike, before work
// runs on a save that is not the latest of the device. What each field forgets is told in blob_fields.cpp.
bool ForgetTimesAhead(PlayerBlob& blob);

}  // namespace game
