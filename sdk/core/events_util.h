#pragma once

#include "base/data/event.h"
#include "base/error/demangled.h"
#include "sdk/tasks/logging/log.h"

namespace sdk {

struct EventsUtil {
  // Raises an event so that one failing handler neither stops the others nor reaches the caller.
  template <class... A, class... V>
  static void SafeInvoke(const base::Event<A...>& handler, Logger& log, V&&... args) {
    handler.raiseGuarded(
        [&log](std::exception_ptr error, const std::type_info& failed) {
          log.Error(error, "Encountered exception in event handler: {0}.", base::demangled(failed.name()));
        },
        std::forward<V>(args)...);
  }
};

}  // namespace sdk
