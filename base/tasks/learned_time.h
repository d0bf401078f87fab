#pragma once

#include "base/text/date.h"

namespace base {

// What a server says, whose clock is better than the device's. Once they differ by more than a minute, `utcNow` follows
// the server's until the program ends, whatever the device's clock does.
void learnUtc(Date now);

// What the device's own clock says, right or wrong: the phone goes by it, and so does the player's day.
Date deviceUtc();

}  // namespace base
