#include "sdk/device/plugin_callback_bridge.h"

#include "sdk/device/persistent_component.h"
#include "sdk/tasks/logging/log.h"

namespace sdk {

PluginCallbackBridge& PluginCallbackBridge::Instance() {
  const auto& instance = engine::singleton<PluginCallbackBridge>;
  return instance ? *instance : MakePersistentComponent<PluginCallbackBridge>(ObjectName);
}

void PluginCallbackBridge::onCreated() {
  if (engine::singleton<PluginCallbackBridge>) {
    Log<PluginCallbacks>::Warn("There should only be one instance of PluginCallbackBridge. Removing this one.");
    return engine::destroy(engine::Ref<engine::SceneObject>(object()));
  }
  engine::singleton<PluginCallbackBridge> = this;
  object().rename(ObjectName);
}

}  // namespace sdk
