// Raises an event whose handlers may fail:
//
//   EventsUtil::SafeInvoke(SessionExpired, Log<ServiceClient>::Instance());
#pragma once

#include "base/data/event.h"
#include "base/error/demangled.h"
#include "sdk/tasks/logging/log.h"

namespace sdk {

struct EventsUtil {
  // Logs the exception of a handler, which neither stops the other handlers nor reaches the caller.
  template <class... A, class... V>
  static void SafeInvoke(const base::Event<A...>& handler, Logger& log, V&&... args) {
    handler.raiseGuarded(
        [&log](std::exception_ptr error, const std::type_info& failed) {
          log.Error(error, "Encountered exception in event handler: {0}.", base::demangled(failed.name()));
        },
        std::forward<V>(args)...);
  }
  template <class... A, class... V>
  static void SafeInvoke(const std::function<void(A...)>& callback, Logger& log, V&&... args) {
    base::Event<A...> event;
    const auto subscription = callback ? event.on(callback) : base::Subscription();
    SafeInvoke(event, log, std::forward<V>(args)...);
  }
};

}  // namespace sdk
