// Events between the parts of the tracking client.
#pragma once

#include "base/data/event.h"

namespace sdk::track {

struct Hooks {
  base::Event<int64_t> AppLoadIdInitialized, AppLoadIdRefreshed;
  base::Event<std::string_view, int32_t> CallsGenerated;  // type, count
};

}  // namespace sdk::track
