#include "sdk/core/native_plugins.h"

namespace sdk {

static std::shared_ptr<NativePlugins>& current() {
  static std::shared_ptr<NativePlugins> plugins = std::make_shared<NativePlugins>();
  return plugins;
}

NativeObjectPtr NativePlugins::Create(const std::string&, const NativeArguments&) { return nullptr; }
NativeObjectPtr NativePlugins::Class(const std::string&) { return nullptr; }
NativeObjectPtr NativePlugins::CurrentActivity() { return nullptr; }

NativePlugins& NativePlugins::Current() { return *current(); }
void NativePlugins::SetCurrent(std::shared_ptr<NativePlugins> plugins) {
  current() = plugins ? std::move(plugins) : std::make_shared<NativePlugins>();
}

}  // namespace sdk
