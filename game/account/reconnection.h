#pragma once

#include "sdk/services/realtime/settings.h"

namespace game {

// Delay before the next attempt to reconnect: longer each time, up to a minute.
inline base::TimeSpan ReconnectionDelay(const sdk::TesselSettings& settings, int32_t attempts) {
  return std::min(base::TimeSpan::exactSeconds(60), settings.ReconnectionInterval * attempts);
}

}  // namespace game
