#include "sdk/device/plugin_callback_bridge.h"

#include "sdk/device/host.h"
#include "sdk/tasks/logging/log.h"

namespace sdk {
namespace {

engine::Ref<PluginCallbackBridge>& instance() {
  static engine::Ref<PluginCallbackBridge> one;
  return one;
}

}  // namespace

PluginCallbackBridge& PluginCallbackBridge::Instance() {
  if (!instance()) makeHost<PluginCallbackBridge>(ObjectName);
  return *instance();
}

void PluginCallbackBridge::onCreated() {
  if (instance()) {
    Log<PluginCallbacks>::Warn("There should only be one instance of PluginCallbackBridge. Removing this one.");
    return engine::destroy(engine::Ref<engine::SceneObject>(object()));
  }
  instance() = *this;
  object().rename(ObjectName);
}

void PluginCallbackBridge::onDestroyed() {
  if (instance() == engine::Ref<PluginCallbackBridge>(*this)) instance() = nullptr;
}

}  // namespace sdk
