// The results of native plugins as texts, for external callbacks.
#pragma once

#include "sdk/core/plugin_callbacks.h"

namespace sdk {

namespace forms {

// A callback may take the result as this type.
class PluginCallbackResult : public sdk::PluginCallbackResult {
 public:
  using sdk::PluginCallbackResult::PluginCallbackResult;
  PluginCallbackResult(const sdk::PluginCallbackResult& result) : sdk::PluginCallbackResult(result) {}
  base::OptText DataAsString() const { return Data(); }
  base::OptText ErrorAsString() const { return Error(); }
  std::string ToString() const { return AsJsonString().value_or(""); }
};

}  // namespace forms

// A result whose data and error are texts; values of other types are dropped.
class PluginCallbackData : public forms::PluginCallbackResult {
 public:
  explicit PluginCallbackData(const sdk::PluginCallbackResult& result)
      : forms::PluginCallbackResult(result.CallbackId(), result.Data(), result.Error()) {}
};

inline std::string RegisterCallback(PluginCallbacks& callbacks, std::function<void(const PluginCallbackData&)> callback,
                                    bool keepRegisteredOnCallback) {
  if (!callback) return callbacks.RegisterPluginCallback(nullptr, keepRegisteredOnCallback);
  return callbacks.RegisterPluginCallback(
      [callback = std::move(callback)](const PluginCallbackResult& result) { callback(PluginCallbackData(result)); },
      keepRegisteredOnCallback);
}

}  // namespace sdk
