#pragma once

#include "base/text/date.h"

namespace base {

// Takes the time from a server, whose clock is better than the device's. Once they differ by more than a minute,
// `utcNow` follows the server's until the program ends, whatever the device's clock does.
// Returns how far ahead `utcNow` was before; negative if it was behind, 0 if it stays as it is.
TimeSpan adoptServerTime(Date now);

// The device's own clock, right or wrong: the phone and the player's calendar day follow it.
Date deviceUtc();

}  // namespace base
