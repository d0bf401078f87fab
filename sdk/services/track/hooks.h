// What the parts of the tracking client tell each other.
#pragma once

#include "base/data/event.h"

namespace sdk::track {

struct Hooks {
  base::Event<int64_t> AppLoadIdInitialized, AppLoadIdRefreshed;
  base::Event<std::string_view, int32_t> CallsGenerated;  // of which type, how many
};

}  // namespace sdk::track
