#pragma once

#include "engine/scene/component.h"
#include "sdk/core/plugin_callbacks.h"

namespace sdk {

// The scene object that native plugins send their responses to.
class PluginCallbackBridge : public engine::Component {
 public:
  static constexpr std::string_view ObjectName = "PluginCallbackBridge";

  static PluginCallbackBridge& Instance();  // made at the first use; main thread

  static std::string RegisterPluginCallback(PluginCallbacks::Callback callback, bool keepRegisteredOnCallback) {
    return Instance().callbacks_->RegisterPluginCallback(std::move(callback), keepRegisteredOnCallback);
  }
  static bool UnregisterCallback(const std::string& callbackId) {
    return Instance().callbacks_->UnregisterCallback(callbackId);
  }

  void InvokeCallback(const std::string& rawResponse) { callbacks_->InvokeCallback(rawResponse); }

  const std::shared_ptr<PluginCallbacks>& Callbacks() const { return callbacks_; }

  void onCreated() override;  // a second one removes itself

 private:
  const std::shared_ptr<PluginCallbacks> callbacks_ = std::make_shared<PluginCallbacks>();
};

}  // namespace sdk

template <>
struct base::Fields<sdk::PluginCallbackBridge> {
  static constexpr Entry list[] = {call<&sdk::PluginCallbackBridge::InvokeCallback>("InvokeCallback")};
};
