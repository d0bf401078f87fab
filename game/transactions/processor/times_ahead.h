#pragma once

namespace game {

class PlayerBlob;

// Drops the moments of devices whose clocks were far ahead: nothing that happens now could follow them. True when there
// were any. Device and server do it alike, before work runs on a save that is not the latest of the device.
bool ForgetTimesAhead(PlayerBlob& blob);

}  // namespace game
