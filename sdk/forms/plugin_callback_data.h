#pragma once

#include "sdk/core/plugin_callbacks.h"

namespace sdk {

// An answer whose data and error are texts; of other kinds nothing arrives.
class PluginCallbackData : public PluginCallbackResult {
 public:
  explicit PluginCallbackData(const PluginCallbackResult& result)
      : PluginCallbackResult(result.CallbackId(), result.Data(), result.Error()) {}
  base::OptText DataAsString() const { return Data(); }
  base::OptText ErrorAsString() const { return Error(); }
};

inline std::string RegisterCallback(PluginCallbacks& callbacks, std::function<void(const PluginCallbackData&)> callback,
                                    bool keepRegisteredOnCallback) {
  if (!callback) return callbacks.RegisterPluginCallback(nullptr, keepRegisteredOnCallback);
  return callbacks.RegisterPluginCallback(
      [callback = std::move(callback)](const PluginCallbackResult& result) { callback(PluginCallbackData(result)); },
      keepRegisteredOnCallback);
}

}  // namespace sdk
